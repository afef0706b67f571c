// The colour editor on a colour file. The scene is not touched, and the window stays open until the file is written.

#include "controls/commandbutton.h"
#include "main/core/palettepages.h"
#include "main/foundation/product.h"
#include "main/mainwindow/mainwindow.h"
#include "main/materials/coloreditor.h"
#include "main/materials/colorfiles.h"
#include "main/materials/colortable.h"
#include "main/materials/materialdialogs.h"
#include "platform/files.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{

// Adds a page with the file name and the folder to the colour editor, and writes the file when the
// dialog is accepted. m_folder and m_file stay what was opened, which revert() and save() rely on;
// the boxes hold what the user wants now.
class ColorFileEditor : public ColorEditor
{
public:
    /// An empty `file` makes a new one.
    ColorFileEditor(const ColorFile &color, const QString &folder, const QString &file);
    void done(int result) override;

private:
    QString fileName() const;
    void revert() override;
    void focusFileName();
    bool save();

    const QString m_folder, m_file;
    // What the file held besides colour and name. It is handed back unchanged on saving, so that
    // it is not lost.
    const QByteArray m_data;
    // The boxes are filled from m_file and m_folder, which must therefore be declared before them.
    QLineEdit *m_fileBox = new QLineEdit(m_file), *m_folderBox = new QLineEdit(m_folder);
    bool m_named = !m_file.isEmpty(); // else the file is called as the colour
};

ColorFileEditor::ColorFileEditor(const ColorFile &color, const QString &folder, const QString &file)
    : ColorEditor(file.isEmpty() ? u"色編集 - パレットに色を追加する"_s : u"色編集 - 色ファイルを編集"_s),
      m_folder(folder), m_file(file), m_data(color.data)
{
    auto *change = commandButton(u"ﾌｫﾙﾀﾞ変更(&C)..."_s, [this] {
        const QString chosen = QFileDialog::getExistingDirectory(this, u"保存フォルダー"_s, m_folderBox->text());
        if (!chosen.isEmpty())
            m_folderBox->setText(chosen);
    });
    QGridLayout *grid = fieldGrid();
    addRow(grid, u"色ﾌｧｲﾙ名(&F):"_s, m_fileBox);
    addRow(grid, u"保存ﾌｫﾙﾀﾞ(&O):"_s, m_folderBox);
    grid->addWidget(change, 2, 1, Qt::AlignRight);
    m_pages->widget(m_pages->addTab(new QWidget, u"他"_s))->setLayout(grid);

    // Emitted for typing only, not for setText(), so the name filled in below does not count as
    // chosen by the user.
    connect(m_fileBox, &QLineEdit::textEdited, this, [this] { m_named = true; });
    connect(m_fileBox, &QLineEdit::editingFinished, this, [this] { m_fileBox->setText(fileName()); });
    m_fields.onShow([this] {
        if (!m_named)
            m_fileBox->setText(colorFileStem(name()) + u".rxc"_s);
    });
    load(color.record, color.name);
    layOut(nameBox(), !file.isEmpty());
}

// The name that will be written, with its ending put right. "wood" and "wood.png" both use the
// stem "wood" with .rxc, since left(-1) returns the whole text when there is no dot. An empty
// name, or one whose only dot comes first, falls back to the opened file or to the name for new
// colours.
QString ColorFileEditor::fileName() const
{
    const QString typed = m_fileBox->text().trimmed();
    const qsizetype dot = typed.lastIndexOf(u'.');
    if (typed.isEmpty() || dot == 0)
        return m_file.isEmpty() ? NewColorName + u".rxc"_s : m_file;
    // The unchanged name is kept as it is, even if its ending is neither .rxc nor .qtm.
    if (typed == m_file)
        return m_file;
    // The ending .qtm is accepted only when an existing file is edited; for a new colour "a.qtm"
    // becomes a name with .rxc.
    const bool material = !m_file.isEmpty() && typed.endsWith(u".qtm", Qt::CaseInsensitive);
    return colorFileStem(typed.left(dot)) + (material ? u".qtm"_s : u".rxc"_s);
}

void ColorFileEditor::revert()
{
    // Must come before the base class reverts: that shows the fields again, and for a new file the
    // name is then derived from the colour once more.
    m_named = !m_file.isEmpty();
    m_fileBox->setText(m_file);
    m_folderBox->setText(m_folder);
    ColorEditor::revert();
}

void ColorFileEditor::focusFileName()
{
    // From here on the name counts as the user's, or the next refresh would replace it with the
    // one from the colour. The page for the file is the last one, as the constructor adds it after
    // the others.
    m_named = true;
    m_pages->setCurrentIndex(m_pages->count() - 1);
    m_fileBox->setFocus();
    m_fileBox->selectAll();
}

bool ColorFileEditor::save()
{
    const QString folder = m_folderBox->text().trimmed(), path = folder + u'/' + fileName(), there = findFile(path);
    // Writing back to the file that was opened needs no question; any other existing file does.
    // After a change of name the opened file stays where it is, as nothing here deletes it.
    const bool own = !m_file.isEmpty() && QFileInfo(there) == QFileInfo(m_folder + u'/' + m_file);
    if (!there.isEmpty() && !own &&
        QMessageBox::question(this, u"確認"_s, u"同名の色ファイル[%1]が存在します。上書きしますか？"_s.arg(fileName()),
                              QMessageBox::Yes | QMessageBox::No, QMessageBox::No) != QMessageBox::Yes)
        return false;
    // A relative folder is refused, because it would depend on the current directory of the
    // program. If a file was found, its path as found is used for writing.
    if (QDir::isAbsolutePath(folder) &&
        RX_UTIL::SaveColorFileFromImage(there.isEmpty() ? path : there, {record(), name(), m_data})) {
        emit paletteEvents().libraryChanged(); // the folder may be a new tab
        return true;
    }
    QMessageBox::warning(this, ProductTitle, u"ファイルを保存できません。保存パスを変更してください。"_s);
    return false;
}

// Accepting closes the window only if the numbers pass the check and the file is written;
// otherwise the method returns early and the window stays open. Cancelling goes straight through.
void ColorFileEditor::done(int result)
{
    if (result == Accepted && !checkNumbers(this))
        return;
    if (result == Accepted && !save())
        return focusFileName();
    ColorEditor::done(result);
}

} // namespace

bool Col_MainForm2::OpenFilePalette(OpenType type, const QString &folder, const QString &file)
{
    if (type == OpenType::New) {
        ColorFile color;
        // A new colour starts with the values of colour 0 and its own name; its data stays empty.
        Qmi_GetColor(0, color.record, color.name);
        color.name = NewColorName;
        QDir().mkpath(folder);
        return ColorFileEditor(color, folder, {}).Execute();
    }
    if (const std::optional<ColorFile> color = RX_UTIL::LoadColorFile(folder + u'/' + file))
        return ColorFileEditor(*color, folder, file).Execute();
    QMessageBox::warning(MainWindow::instance(), u"エラー"_s, u"「%1」は色ファイルとして読み込めません。"_s.arg(file));
    return false;
}
