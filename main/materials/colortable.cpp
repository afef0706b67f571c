#include "main/materials/colortable.h"

#include "controls/maylose.h"
#include "engine/blocks.h"
#include "main/core/undoinfo.h"
#include "main/foundation/product.h"
#include "main/mainwindow/mainwindow.h"
#include "main/materials/colorfiles.h"
#include "main/materials/materialdialogs.h"
#include "platform/files.h"

#include <QApplication>
#include <QFileInfo>
#include <QMessageBox>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

static bool mayDelete()
{
    return mayLose(MainWindow::instance(), u"色削除"_s, u"この色を削除します。よろしいですか？"_s);
}

std::vector<ColorTableEntry> COL_MAIN::LoadColorList()
{
    std::vector<ColorTableEntry> table;
    QString name;
    QByteArray added;
    for (int color = Qmi_GetTopColorIndex(name); color >= 0; color = Qmi_GetNextColorIndex(color, name))
        if (table.empty() || Qmi_GetColorUsed(color) || Qmi_GetColorExtendBlockData(color, AddedColorBlock, added) >= 0)
            table.push_back({color, name});
    return table;
}

int COL_MAIN::CreateNamedColor(const QString &name, const ColorRecord &record)
{
    const int color = Qmi_CreateColor();
    Qmi_SetColor(color, record, name);
    return color;
}

bool COL_MAIN::ColorPaletteCommand(Command command, int color, const QString &folder, const QString &file)
{
    using namespace Col_MainForm2;
    const bool inUse = folder.isEmpty(), isNew = command == Command::New;
    const QString path = folder + u'/' + file;
    if (!isNew && (inUse ? color < 0 : !QFileInfo(path).isFile()))
        return false;
    if (command == Command::Delete)
        return inUse ? DeleteUsedColor(color) : DeleteColorFile(path);
    const OpenType type = isNew ? OpenType::New : OpenType::Edit;
    return inUse ? OpenUsingPalette(type, color) : OpenFilePalette(type, folder, file);
}

bool COL_MAIN::DeleteUsedColor(int color)
{
    if (!mayDelete())
        return false;
    if (color == 0 || Qmi_GetColorUsed(color)) {
        QMessageBox::warning(MainWindow::instance(), u"確認"_s, u"この色は使用中なので削除できません。"_s);
        return false;
    }
    UndoRecord record(QME_UNDO_COLOR_OTHER, u"色削除"_s);
    if (Qmi_DelColor(color) < 0)
        return false;
    record.keep();
    return true;
}

bool COL_MAIN::DeleteColorFile(const QString &path)
{
    if (!mayDelete())
        return false;
    if (QFile::remove(path))
        return true;
    QMessageBox::warning(MainWindow::instance(), ProductTitle, u"この色ファイルは削除できません。"_s);
    return false;
}

int COL_MAIN::saveColorsInUse(const QString &folder)
{
    const std::vector<ColorTableEntry> table = LoadColorList();
    for (const ColorTableEntry &entry : table) {
        ColorFile color;
        Qmi_GetColor(entry.Index, color.record, color.name);
        Qmi_GetColorExtendBlockData(entry.Index, MaterialDataBlock, color.data);
        const QString stem = folder + u'/' + colorFileStem(color.name);
        const auto holdsAnother = [&](const QString &path) {
            const std::optional<ColorFile> there = RX_UTIL::LoadColorFile(path);
            return there ? there->record != color.record || there->name != color.name : !findFile(path).isEmpty();
        };
        QString path = stem + u".rxc"_s;
        for (int number = 2; holdsAnother(path); ++number)
            path = stem + u"_%1.rxc"_s.arg(number);
        if (findFile(path).isEmpty() && !RX_UTIL::SaveColorFileFromImage(path, color))
            return -1;
    }
    return int(table.size());
}

QString colorFileStem(const QString &name)
{
    static const QRegularExpression unfit(uR"([/\\:*?"<>|\x00-\x1f]|^\.)"_s);
    const QString stem = name.trimmed().left(60).replace(unfit, u"_"_s);
    return stem.isEmpty() ? u"色"_s : stem;
}
