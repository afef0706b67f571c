/*
 * Remembers which file the open design belongs to and puts faults of reading and writing into the
 * user's words. adoptFile takes over a path, its comment and the file's size and time together,
 * and replacedByOthers later compares that stamp with the disk. In between, the signals of
 * fileMoves() let the path follow a moved file or clear it when the file is deleted.
 */
#include "main/commands/documentfile.h"

#include "engine/files.h"
#include "engine/shapes.h"
#include "main/commands/autosave.h"
#include "main/commands/document.h"
#include "main/commands/recentfiles.h"
#include "main/commands/recovery.h"
#include "main/core/changes.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/uictl.h"
#include "main/views/viewlist.h"
#include "platform/filemoves.h"

#include <QDateTime>
#include <QFileInfo>
#include <QMessageBox>

using namespace Qt::StringLiterals;

QString CurrentDocumentComment;

namespace
{
using Stamp = std::pair<qint64, QDateTime>;
Stamp stampOf(const QFileInfo &file) { return {file.size(), file.lastModified()}; }

Stamp adopted;
QString suggested;

void followFile(const QString &from, const QString &to)
{
    // The two paths are tested separately, since setSuggestedPath can give the proposal a place of
    // its own while the design has another file or none.
    if (isSamePlace(suggested, from))
        suggested = to;
    if (isSamePlace(g_DocumentPath, from))
        g_DocumentPath = to;
    RX_UICTL::UpdateMenus();
}

/// The design lives on in the window alone, as one that was never saved.
void loseFile(const QString &path)
{
    if (!isSamePlace(g_DocumentPath, path))
        return;
    g_DocumentPath.clear();
    // The file is gone, so the design must count as changed. The suggested path stays and can
    // still be proposed for the next save.
    g_SceneModified = true;
    RX_UICTL::UpdateMenus();
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&fileMoves(), &FileMoves::moved, &window, followFile);
    QObject::connect(&fileMoves(), &FileMoves::deleted, &window, loseFile);
});
} // namespace

void adoptFile(const QString &path, const QString &comment)
{
    g_DocumentPath = suggested = path;
    CurrentDocumentComment = comment;
    // The file must be completely written by now, or the program's own writing would later look
    // like somebody else's.
    adopted = stampOf(QFileInfo(path));
    {
        const DesignAtRest atRest; // as it was written
        markDocumentSaved();
    }
    restartAutoSave();
    dropRecoveryCopy();
    Mai_KeepSavedView();
    if (!path.isEmpty())
        RX_MAIN::SaveRecentFile(RecentKind::Manual, path);
}

bool replacedByOthers()
{
    const QFileInfo file(g_DocumentPath);
    // A missing file does not count as replaced, nor does the empty path of a new design. A
    // difference in either size or time is enough.
    return file.exists() && stampOf(file) != adopted;
}

QString suggestedPath() { return suggested; }
void setSuggestedPath(const QString &path) { suggested = path; }

bool isDesignEmpty() { return Qmi_GetChildPartsNum(0) == 0 && Qmi_GetPartsModelIndex(0) < 0; }

bool fileExistsOrTell(const QString &path)
{
    if (QFileInfo(path).isFile())
        return true;
    QMessageBox::warning(MainWindow::instance(), u"確認"_s, u"ファイル [%1] は存在しません"_s.arg(path));
    return false;
}

QString readFault(int code)
{
    switch (code) {
    case FileUnreadable:
        return u"ファイルを読み取れません。アクセス権や接続を確認してください。"_s;
    case FileWrongKind:
        return u"このプログラムで読み込める形式のファイルではありません。"_s;
    case FileTooNew:
        return u"より新しいバージョンで保存されたファイルです。"_s;
    case FileDamaged:
        return u"ファイルが壊れています。"_s;
    case FileNoMemory:
        return u"メモリが足りません。使っていないプログラムを終了してから、もう一度開いてください。"_s;
    default:
        return u"ファイルの内容を読み込めません。"_s;
    }
}

QString saveFault(int code, const QString &folder)
{
    if (code == FileDiskFull)
        return u"ディスクの空き容量が足りません。"_s;
    if (code == FileNoPermission)
        return u"ファイルまたはフォルダーが読み取り専用か、書き込む権限がありません。"_s;
    if (code == FileNoMemory)
        return u"メモリが足りません。使っていないプログラムを終了してください。"_s;
    // The folder decides the text only when the code has named no cause above.
    if (!QFileInfo(folder).isDir())
        return u"保存先のフォルダーが見つかりません。ネットワークやディスクの接続を確認してください。"_s;
    return u"ファイルに書き込めませんでした。"_s;
}
