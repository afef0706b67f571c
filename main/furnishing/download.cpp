#include "main/furnishing/download.h"

#include "HostUtil/download.h"
#include "companions/archives.h"
#include "main/foundation/filekind.h"
#include "main/foundation/libraryfile.h"
#include "main/foundation/workfolder.h"
#include "main/furnishing/cargo.h"
#include "main/mainwindow/mainwindow.h"
#include "main/palette/libraryfolders.h"
#include "main/palette/srch_main.h"
#include "main/uistate/uictl.h"
#include "platform/http.h"
#include "platform/usersettings.h"

#include <QFileInfo>
#include <QMessageBox>
#include <QStorageInfo>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using namespace RX_FileInfo;

namespace Furnishing
{
namespace
{
/// Empty after Cancel or a failure.
QString download(const QUrl &address, const QString &folder)
{
    bool atOnce = settingNumber("Environment", "AutoDownload", 0) == 1;
    QString name;
    if (!DownloadProgressDoModal(MainWindow::instance(), u"ダウンロード"_s, address, folder, name, atOnce))
        return {};
    setSetting("Environment", "AutoDownload", atOnce);
    return folder + u'/' + name;
}

void tellRefused(const QStringList &faults)
{
    constexpr int Shown = 5;
    QString text = faults.first(std::min<qsizetype>(faults.size(), Shown)).join(u'\n');
    if (faults.size() > Shown)
        text += u"\nほか%1個"_s.arg(faults.size() - Shown);
    QMessageBox box(QMessageBox::Warning, u"確認"_s, text, QMessageBox::Ok, MainWindow::instance());
    box.setTextFormat(Qt::PlainText); // the names come from outside
    box.exec();
}
} // namespace

PaletteKind paletteOfFile(const QString &file)
{
    const RxFileKind kind = GetFileKind(file);
    return isFileFor(UseAsPart, file) ? PaletteKind::Parts
           : IsTextureKind(kind)      ? PaletteKind::Texture
           : IsColorKind(kind)        ? PaletteKind::Color
                                      : PaletteKind::None;
}

bool DownloadClass::takes(const QUrl &address)
{
    const QString name = address.isLocalFile() ? address.toLocalFile() : plainFileName(address.path());
    return (address.isLocalFile() || isWebAddress(address)) &&
           (paletteOfFile(name) != PaletteKind::None || fileKind(name) == FileArchive);
}

bool DownloadClass::CheckTargetFolder() const
{
    if (const QFileInfo folder(m_folder); !folder.exists() || folder.isWritable())
        return true;
    const QByteArray medium = QStorageInfo(m_folder).fileSystemType();
    QMessageBox::warning(MainWindow::instance(), u"確認"_s,
                         medium == "iso9660" || medium == "udf" ? u"CD-ROMドライブにはコピーできません"_s
                                                                : u"読み取り専用フォルダにはコピーできません"_s);
    return false;
}

/// Gives the reason where a file is not taken; others than those for the palettes are passed over.
QString DownloadClass::place(const QString &file)
{
    const PaletteKind kind = paletteOfFile(file);
    if (kind == PaletteKind::None || !QFileInfo(file).isFile())
        return {};
    const QString folder =
        kind == m_kind && !m_folder.isEmpty() ? m_folder : GetSpecialFolder(kind, SpecialFolderType::Favourites);
    const LibraryFile taken = takeIntoLibrary(file, folder);
    if (taken.path.isEmpty())
        return taken.fault;
    if (kind != PaletteKind::Color)
        SRCH_MAIN::AddPartsToDB(taken.path);
    m_placed += taken.path;
    return {};
}

bool DownloadClass::Execute(const QUrl &address)
{
    m_placed.clear();
    if (!takes(address)) {
        RX_UICTL::ShowStatusMessage(u"パーツ・画像・色のファイルではないため、取り込めません"_s);
        return false;
    }
    if (!CheckTargetFolder())
        return false;
    QStringList faults;
    const QTemporaryDir scratch(workFolder() + u"/~lzhfiles"_s);
    if (!workFolder().isEmpty() && scratch.isValid()) {
        const QString file = address.isLocalFile() ? address.toLocalFile() : download(address, scratch.path());
        if (file.isEmpty())
            return false;
        QStringList files;
        if (fileKind(file) != FileArchive)
            files += file;
        else if (UnlhaExtract(file, scratch.path(), &files) != 0)
            files.clear();
        for (const QString &each : std::as_const(files))
            faults += place(each);
        faults.removeAll(QString());
    }
    if (!faults.isEmpty())
        tellRefused(faults);
    else if (m_placed.isEmpty())
        tellUnreadable();
    return !m_placed.isEmpty();
}

} // namespace Furnishing
