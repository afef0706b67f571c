#include "main/palette/srch_main.h"

#include "catalog/qx_lib.h"
#include "catalog/windows/progressdialog.h"
#include "main/foundation/product.h"
#include "main/palette/libraryfolders.h"
#include "platform/codepage.h"
#include "platform/files.h"
#include "platform/library.h"
#include "platform/system.h"
#include "platform/usersettings.h"

#include <QDir>
#include <QMessageBox>

using namespace Qt::StringLiterals;

namespace SRCH_MAIN
{
namespace
{
constexpr int HistoryLength = 25;
constexpr qint64 LongestItem = 256 << 20;

PaletteKind paletteOf(SearchKind kind) { return kind == SearchKind::Parts ? PaletteKind::Parts : PaletteKind::Texture; }

QString historyName(SearchKind kind, int position)
{
    return (kind == SearchKind::Parts ? u"History"_s : u"TEXTUREHistory"_s) +
           QString::number(position).rightJustified(2, u'0');
}

/// The library itself may be an office's, which others search too and nobody may write to.
QString inResultsFolder(SearchKind kind, const QString &name)
{
    return spelt(ownLibraryFolder() + u'/' + kindFolder(kind) + u'/' + name);
}

/// For an online item without a thumbnail; empty where the library has none.
QString placeholder(SearchKind kind) { return findFile(libraryRoot(paletteOf(kind)) + u"/-.BMP"_s); }

void writeResults(QWidget *owner, const QString &path, const QStringList &lines)
{
    if (replaceFile(path, toStoredText(lines.join("\r\n"_L1) + u"\r\n"_s)) != WriteResult::Done)
        QMessageBox::warning(owner, ProductTitle, u"検索結果を保存できませんでした。\n"_s + path);
}

QStringList fetchThumbnails(QWidget *owner, SearchKind kind, int count)
{
    const QString fetching = u"データセンターから取得中です"_s;
    qdProgressDialog window(owner, fetching);
    const HttpProgress watching = window.watchingTransfer();
    QX_FetchThumbnails([&](qint64 got, qint64 all) {
        window.progress.step(int(got * 100 / all), u"%1　%2／%3"_s.arg(fetching).arg(got).arg(all));
        return watching(got, all);
    });
    QStringList files;
    for (int hit = 0; hit < count; ++hit) {
        const QString file = QX_GetAt(hit, CatalogueResultList::Online).ThumbnailPath;
        files += file.isEmpty() ? placeholder(kind) : file;
    }
    return files;
}
} // namespace

void InitCatalogue(QWidget *window) { QX_Init(u"265"_s, libraryFolder() + u"/PARTS/index.mdb"_s, window); }

void TermCatalogue()
{
    QX_UploadPopularity();
    QX_Terminate();
}

QStringList searchedFolders(SearchKind kind)
{
    QStringList folders;
    for (const QString &root : QStringList{libraryRoot(paletteOf(kind))} + paletteRoots(paletteOf(kind)))
        if (std::ranges::none_of(folders, [&](const QString &folder) {
                return samePath(root, folder) || root.startsWith(folder + u'/', Qt::CaseInsensitive);
            }))
            folders += root;
    return folders;
}

void bringUpToDate(SearchKind kind)
{
    for (const QString &folder : searchedFolders(kind))
        QX_UpdateDB(folder, kind);
}

QString GetSearchTitle(SearchKind kind) { return kind == SearchKind::Parts ? u"パーツ検索"_s : u"テクスチャ検索"_s; }

SearchHistory LoadSearchHistory(SearchKind kind)
{
    SearchHistory history{{}, settingNumber("Search", kindFolder(kind) + u"DcCheck"_s, 0) == 1};
    QString word;
    for (int position = 0;
         position < HistoryLength && !(word = storedText("Search", historyName(kind, position))).isNull(); ++position)
        if (!word.isEmpty())
            history.words += word;
    return history;
}

void SaveSearchHistory(SearchKind kind, const SearchHistory &history)
{
    const SettingsTogether together;
    setSetting("Search", kindFolder(kind) + u"DcCheck"_s, history.internet);
    for (int position = 0; position < history.words.size(); ++position)
        setSetting("Search", historyName(kind, position), history.words[position]);
}

HitCounts RunSearch(QWidget *owner, SearchKind kind, const QString &word, bool internet)
{
    QDir().mkpath(libraryRoot(paletteOf(kind)));
    QDir().mkpath(inResultsFolder(kind, {}));
    bringUpToDate(kind);
    HitCounts hits;
    QX_FindDBStart(word);
    for (const QString &folder : searchedFolders(kind))
        hits.local += QX_FindDBFind(folder, kind, internet, -1);
    QX_FindDBEnd();
    QStringList lines{u"#検索結果："_s + word};
    for (int index = 0; index < hits.local; ++index) {
        const PARTNAME hit = QX_GetAt(index, CatalogueResultList::Hits);
        lines += hit.Folder + hit.FileName;
    }
    writeResults(owner, inResultsFolder(kind, u"SEARCH.DAT"_s), lines);
    if (internet) {
        hits.online = QX_FindDC(word, 0, kind);
        QX_SaveFileDC(inResultsFolder(kind, u"DCSEARCH.dat"_s));
        writeResults(owner, inResultsFolder(kind, u"SEARCH_DC.DAT"_s),
                     QStringList{u"#インターネット検索結果："_s + word} + fetchThumbnails(owner, kind, hits.online));
    }
    return hits;
}

QList<PARTNAME> SelectItems(const QString &tab, const QString &item, SearchKind kind, bool popular,
                            const QString &taste, ItemSource source)
{
    const bool online = source == ItemSource::InternetResults;
    const int count = online ? QX_LoadFileDCEx(inResultsFolder(kind, u"DCSEARCH.dat"_s), kind, popular, taste)
                      : source == ItemSource::Folders
                          ? QX_SelectDB(tab, item, kind, popular, taste)
                          : QX_SelectFile(inResultsFolder(kind, u"SEARCH.DAT"_s), kind, popular, taste);
    QList<PARTNAME> entries;
    for (int index = 0; index < count; ++index) {
        PARTNAME &entry = entries.emplace_back(
            QX_GetAt(index, online ? CatalogueResultList::Online : CatalogueResultList::Selection));
        if (online && entry.ThumbnailPath.isEmpty())
            entry.ThumbnailPath = placeholder(kind);
        else if (!online && !entry.Folder.isEmpty())
            entry.Folder = QDir::cleanPath(libraryFolder() + entry.Folder) + u'/';
    }
    return entries;
}

void describeItem(int item, const std::function<void()> &done) { QX_Describe(item, done); }

CatalogueItemInfo GetItemAttributes(int item)
{
    constexpr int Unfilled = -1;
    const QStringList attributes = QX_GetAttr(item);
    CatalogueItemInfo info{{}, QX_GetThumbnail(item), attributes[DataUrlAttribute]};
    for (const int slot : {2, 3, 4, 5, 6, 8, 9, 10, 11, 12, 7, 13, 14, Unfilled, 15})
        info.texts += attributes.value(slot);
    return info;
}

QString fetchOnlineItem(QWidget *owner, int item)
{
    qdProgressDialog window(owner, u"ダウンロード中..."_s);
    const QUrl address(QX_GetAttr(item, window.watchingTransfer())[DataUrlAttribute]);
    const HttpReply reply = fetch({.url = address, .longest = LongestItem}, window.watchingTransfer());
    window.hide();
    if (window.progress.cancelled)
        return {};
    // Named as the palette shows it, not by its number on the server.
    const QString ending = u'.' + QFileInfo(plainFileName(address.fileName())).suffix();
    const QString name = plainFileName(QX_GetAt(item, CatalogueResultList::Online).FileName);
    const QString folder = Qmi_GetTempFolder() + u"/online"_s;
    const QString file = folder + u'/' + (name.endsWith(ending, Qt::CaseInsensitive) ? name : name + ending);
    if (reply.ok() && QDir().mkpath(folder) && replaceFile(file, reply.body) == WriteResult::Done)
        return file;
    QMessageBox::warning(owner, ProductTitle, u"データセンターからダウンロードできませんでした。"_s);
    return {};
}

bool AddPartsToDB(const QStringList &files) { return QX_AddParts(files); }
void CountUpUse(const QString &file) { QX_CountUp(file); }
} // namespace SRCH_MAIN
