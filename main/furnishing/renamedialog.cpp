/*
 * Lets the user rename one item of the palette: a part or a texture by its file name, a color by
 * the name in its record. The dialog offers the old name, and accept() hands the new one to
 * renameColor or renameFile, closing only when that returns true. A renamed file leaves its new
 * path in m_item, and PartsReNameForm returns that.
 */
#include "main/furnishing/itemdialogs.h"

#include "controls/fielddialog.h"
#include "dialogs/twins.h"
#include "engine/materials.h"
#include "main/core/undoinfo.h"
#include "main/foundation/product.h"
#include "main/materials/colorfiles.h"
#include "main/palette/srch_main.h"
#include "main/palette/thumbnails.h"
#include "platform/filemoves.h"
#include "platform/files.h"
#include "platform/http.h"

#include <QDialogButtonBox>
#include <QFileInfo>
#include <QGridLayout>
#include <QLabel>
#include <QMessageBox>
#include <QPushButton>
#include <QRegularExpression>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace Furnishing
{
namespace
{
/// Libraries travel to other systems too, so their reserved names and characters are kept out.
bool isUsableFileName(const QString &name)
{
    // Reserved names are refused as a whole or before a dot: "con" and "COM1.x" are, while
    // "console" and "COM10" pass. The characters are refused anywhere in the name.
    static const QRegularExpression refused(uR"(^(NUL|CON|AUX|PRN|COM\d|LPT\d)(\.|$)|[\\/:*?"<>|])"_s,
                                            QRegularExpression::CaseInsensitiveOption);
    return plainFileName(name) == name && !name.contains(refused);
}

class RenameDialog : public FieldDialog
{
public:
    RenameDialog(QWidget *parent, PaletteKind kind, const PaletteFileInfo &item)
        : FieldDialog(parent), m_color(kind == PaletteKind::Color), m_item(item), m_old(QFileInfo(item.path).fileName())
    {
        setWindowTitle((m_color                        ? u"色"_s
                        : kind == PaletteKind::Texture ? u"テクスチャ"_s
                                                       : u"パーツ"_s) +
                       u"の名称変更"_s);
        // m_old starts as the file name and is handed over here to receive the color's own name. A
        // color index of 0 or more means a color of the scene, a negative one a color file.
        if (m_color)
            item.color >= 0 ? Qmi_GetColor(item.color, m_record, m_old) : Qmi_LoadColorFile(item.path, m_record, m_old);
        // A color of the scene has no file of its own to write to, so only items with a negative
        // index can be read-only.
        const bool readOnly = item.color < 0 && !QFileInfo(item.path).isWritable();
        auto *picture = new QLabel;
        const QSize size(98, 98);
        picture->setPixmap(QPixmap::fromImage(thumbnailLoader(kind, {item})(thumbnailKey(item), size)
                                                  .scaled(size, Qt::KeepAspectRatio, Qt::SmoothTransformation)));
        auto *old = new QLabel(m_old);
        old->setTextFormat(Qt::PlainText);
        m_name->setText(m_old);
        m_name->setMinimumWidth(240);
        m_name->setReadOnly(readOnly);
        QGridLayout *grid = fieldGrid();
        addRow(grid, m_color ? u"元の色名称"_s : u"元のファイル名"_s, old);
        addRow(grid, m_color ? u"新しい色名称"_s : u"新しいファイル名"_s, m_name);
        auto *line = new QHBoxLayout;
        line->setSpacing(16);
        line->addWidget(picture);
        line->addLayout(grid, 1);
        auto *column = new QVBoxLayout;
        column->addLayout(line);
        if (readOnly)
            column->addWidget(new QLabel(u"読み取り専用（名称変更不可）"_s));
        setContent(column, true);
        findChild<QDialogButtonBox *>()->buttons().constFirst()->setEnabled(!readOnly);
        m_name->setFocus();
        // Of a file only the title is marked, so typing over it leaves the ending in place.
        m_name->setSelection(0, int(m_color ? m_old.size() : PathTitle(m_old).size()));
    }

    void accept() override
    {
        const QString name = m_name->text().trimmed();
        // An empty name closes the dialog and changes nothing. When a rename returns false, the
        // dialog stays open for another try.
        if (name.isEmpty() || (m_color ? renameColor(name) : renameFile(name)))
            FieldDialog::accept();
    }
    QString path() const { return m_item.path; }

private:
    bool warn(const QString &text)
    {
        QMessageBox::warning(this, ProductTitle, text);
        return false;
    }

    bool renameColor(const QString &name)
    {
        if (name == m_old)
            return true;
        // A color file is written at once and gets no undo step, unlike a color of the scene
        // below.
        if (m_item.color < 0)
            return Qmi_SaveColorFile(m_item.path, m_record, name) >= 0 || warn(u"名称を変更できませんでした。"_s);
        UndoRecord record(QME_UNDO_COLOR_OTHER, u"色の名称変更"_s);
        RX_UTIL::SetColor(m_item.color, m_record, name);
        record.keep();
        return true;
    }

    bool renameFile(QString name)
    {
        const QFileInfo file(m_item.path);
        // The ending can't be changed: for "chair.abc" the input "stool" becomes "stool.abc", and
        // "stool.ABC" stays as typed.
        if (const QString ending = u'.' + file.suffix(); !name.endsWith(ending, Qt::CaseInsensitive))
            name += ending;
        // Comes before the search for an existing file, which would otherwise find the item
        // itself. A name that differs only in case counts as unchanged.
        if (name.compare(m_old, Qt::CaseInsensitive) == 0)
            return true;
        if (!isUsableFileName(name))
            return warn(u"指定のファイル名は使用できません。別の名前を指定してください。"_s);
        QString target = file.path() + u'/' + name;
        if (const QString there = findFile(target); !there.isEmpty()) {
            if (QMessageBox::question(this, u"確認"_s, u"「%1」は、既に存在します。\n上書きしますか。"_s.arg(name),
                                      QMessageBox::Yes | QMessageBox::No, QMessageBox::No) != QMessageBox::Yes)
                return false;
            // The path that was found replaces the typed one, so the file the user agreed to
            // overwrite is the one that goes.
            target = there;
        }
        // In one go, so that a failure loses neither file.
        if (std::rename(QFile::encodeName(m_item.path).constData(), QFile::encodeName(target).constData()) != 0)
            return warn(u"名称を変更できませんでした。"_s);
        // Needs the old path, which the next line overwrites.
        emit fileMoves().moved(m_item.path, target);
        SRCH_MAIN::AddPartsToDB({m_item.path = target});
        return true;
    }

    const bool m_color;
    PaletteFileInfo m_item;
    QString m_old;
    ColorRecord m_record;
    QLineEdit *m_name = new QLineEdit;
};
} // namespace

QString PartsReNameForm(QWidget *parent, PaletteKind kind, const PaletteFileInfo &item)
{
    RenameDialog dialog(parent, kind, item);
    dialog.Execute();
    return dialog.path();
}

} // namespace Furnishing
