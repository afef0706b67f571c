#pragma once
// The program's front of the catalogue library: searching, the result files, the history of words, online items.

#include "catalog/entries.h"
#include "catalog/keys.h"

class QWidget;

/// What the data centre tells of an item.
struct CatalogueItemInfo {
    QStringList texts; // fifteen, in the property window's order; the first names the item
    QImage thumbnail;
    QString address; // of its file
};

struct SearchHistory {
    QStringList words; // the newest first
    bool internet = false;
};

namespace SRCH_MAIN
{
void InitCatalogue(QWidget *window);
/// Sends the counts of uses, for those who take part, and closes the catalogue.
void TermCatalogue();

/// PARTS or TEXTURE of the library, and what the user has added to the palette.
QStringList searchedFolders(SearchKind kind);
/// Compares the catalogue with the files there.
void bringUpToDate(SearchKind kind);
QString GetSearchTitle(SearchKind kind);

SearchHistory LoadSearchHistory(SearchKind kind);
void SaveSearchHistory(SearchKind kind, const SearchHistory &history);

struct HitCounts {
    int local = 0, online = 0;
};
/// Brings the kind's folders up to date, searches them and writes SEARCH.DAT; with the internet option also
/// SEARCH_DC.DAT, which names the thumbnails of the online hits.
HitCounts RunSearch(QWidget *owner, SearchKind kind, const QString &word, bool internet);

enum class ItemSource { Folders, SearchResults, InternetResults };
/// The entries of a tab's item, or of the last search; `Folder` is a full path. Of online entries `ThumbnailPath` is
/// the picture to show, and their positions are those that the two functions below take.
QList<PARTNAME> SelectItems(const QString &tab, const QString &item, SearchKind kind, bool popular,
                            const QString &taste, ItemSource source);

/// Asks the data centre beside the window; `done` comes when `GetItemAttributes` has the answer without waiting.
void describeItem(int item, const std::function<void()> &done);
CatalogueItemInfo GetItemAttributes(int item);
/// Downloads an item of the tab of internet results into the temporary folder, with a progress window, and gives the
/// file: a part, a texture or an archive of them. Empty after Cancel, and after a failure, which the user was told.
QString fetchOnlineItem(QWidget *owner, int item);

/// After parts or textures were written into the library.
bool AddPartsToDB(const QStringList &files);
/// After a file of the library was dropped into the scene.
void CountUpUse(const QString &file);
} // namespace SRCH_MAIN

/// Asks for a word above the button, and searches. Nothing when the user cancelled.
std::optional<SRCH_MAIN::HitCounts> Srch_Dialog(QWidget &button, SearchKind kind);
