#include "main/furnishing/download.h"

#include "HostUtil/download.h"
#include "companions/archives.h"
#include "controls/progressbox.h"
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

/// Others than those for the palettes are passed over. False after Cancel.
bool DownloadClass::place(const QStringList &files)
{
    std::map<PaletteKind, QString> folders;
    for (const PaletteKind kind : {PaletteKind::Parts, PaletteKind::Texture, PaletteKind::Color})
        folders[kind] =
            kind == m_kind && !m_folder.isEmpty() ? m_folder : GetSpecialFolder(kind, SpecialFolderType::Favourites);
    QStringList faults;
    std::atomic<int> done = 0;
    std::atomic<bool> stop = false;
    ProgressBox box(MainWindow::instance(), u"取り込み"_s, u"ファイルを取り込んでいます。"_s);
    const auto take = [&] {
        for (const QString &file : files) {
            if (stop)
                return;
            const auto folder = folders.find(paletteOfFile(file));
            const LibraryFile taken = folder != folders.end() && QFileInfo(file).isFile()
                                          ? takeIntoLibrary(file, folder->second)
                                          : LibraryFile();
            (taken.path.isEmpty() ? faults : m_placed) += taken.path.isEmpty() ? taken.fault : taken.path;
            ++done;
        }
    };
    box.run(take, [&] {
        stop = box.isCancelled();
        box.setPercent(int(100 * done / std::max<qsizetype>(files.size(), 1)));
        box.setDetail(QFileInfo(files.value(done)).fileName());
    });
    box.hide();
    SRCH_MAIN::AddPartsToDB(m_placed);
    faults.removeAll(QString());
    if (!faults.isEmpty())
        tellRefused(faults);
    else if (m_placed.isEmpty() && !box.isCancelled())
        tellUnreadable();
    return !box.isCancelled();
}

bool DownloadClass::Execute(const QList<QUrl> &addresses)
{
    m_placed.clear();
    if (!std::ranges::all_of(addresses, takes)) {
        RX_UICTL::ShowStatusMessage(u"パーツ・画像・色のファイルではないため、取り込めません"_s);
        return false;
    }
    if (!CheckTargetFolder() || workFolder().isEmpty())
        return false;
    std::vector<std::unique_ptr<QTemporaryDir>> scratch; // one for each: names may be the same
    QStringList files;
    for (const QUrl &address : addresses) {
        const QString folder =
            scratch.emplace_back(std::make_unique<QTemporaryDir>(workFolder() + u"/~lzhfiles"_s))->path();
        const QString file = address.isLocalFile() ? address.toLocalFile() : download(address, folder);
        QStringList unpacked;
        if (file.isEmpty() && files.isEmpty())
            return false;
        if (file.isEmpty())
            break;
        if (fileKind(file) != FileArchive)
            files += file;
        else if (UnlhaExtract(file, folder, &unpacked) == 0)
            files += unpacked;
    }
    return place(files) && !m_placed.isEmpty();
}

} // namespace Furnishing
