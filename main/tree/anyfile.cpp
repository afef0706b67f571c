#include "main/tree/anyfile.h"

#include "dialogs/designfiles.h"
#include "platform/newfile.h"

#include <QFileDialog>

using namespace Qt::StringLiterals;

namespace
{
QString chosenIn(QFileDialog &dialog)
{
    static QString folder;
    dialog.setDirectory(dialog.acceptMode() == QFileDialog::AcceptSave ? folderToSaveIn({folder})
                                                                       : folderOrDocuments(folder));
    dialog.setNameFilter(u"すべてのファイル (*)"_s);
    if (dialog.exec() != QDialog::Accepted)
        return {};
    const QString path = dialog.selectedFiles().value(0);
    folder = QFileInfo(path).path();
    return path;
}
} // namespace

QString Etc_File::ShowOpenAnyFileDialog(QWidget *owner)
{
    QFileDialog dialog(owner, u"ファイル選択"_s);
    dialog.setFileMode(QFileDialog::ExistingFile);
    return chosenIn(dialog);
}

QString Etc_File::ShowSaveAnyFileDialog(QWidget *owner, const QString &proposed)
{
    QFileDialog dialog(owner, u"ファイルを保存"_s);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    dialog.setDefaultSuffix(QFileInfo(proposed).suffix());
    dialog.selectFile(proposed);
    return chosenIn(dialog);
}
