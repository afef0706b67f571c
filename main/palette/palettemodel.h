#pragma once
// What the six palettes with rows of files hold: tabs made of the library's folders, the sub-folders of each tab, and
// the files that one of these lists. It needs no window.

#include "main/palette/customtabs.h"
#include "main/palette/libraryfolders.h"

#include <map>

struct PaletteFileInfo {
    QString path;    // empty for a colour in use
    QString caption; // empty: the file's name without its ending
    int color = -1;  // the engine's index of a colour in use
    bool operator==(const PaletteFileInfo &) const = default;
};
using PaletteFiles = std::vector<PaletteFileInfo>;

/// An entry of a tab's menu. The first one stands for the whole tab, each other for the sub-folders of one name.
struct PalettePopupItemRecord {
    QString caption;
    QStringList folders; // of the history and of search results, the list's file
    int FilePt = 0;      // the first file that is shown
    int SelFile = -1;
};

enum class TabSource { Folders, Favourites, Styles, InUse, History, SearchResults, InternetResults };

struct PaletteTabRecord {
    QString caption, hint;
    TabSource source = TabSource::Folders;
    bool UseDB = false;                        // the catalogue knows its files
    std::vector<PalettePopupItemRecord> items; // never empty
    int PopupItemPos = 0;

    /// Folders of the same name in several categories make one tab.
    const QStringList &folders() const { return items.front().folders; }
    PalettePopupItemRecord &item() { return items.at(PopupItemPos); }
    const PalettePopupItemRecord &item() const { return items.at(PopupItemPos); }
};

struct PaletteRecord {
    std::vector<PaletteTabRecord> tabs; // a pack may have none
    int TabPos = 0;

    /// The first such tab; -1 none.
    int find(TabSource source) const;
    /// The tab of the same folders, whatever it is called now. Captions may be there twice.
    int find(const PaletteTabRecord &tab) const;
};

struct CatalogueQuery {
    PaletteKind kind; // textures or parts
    TabSource source;
    QString tabName;  // the standard name, also of a tab that was renamed; beside the library the folder's path
    QString itemName; // "すべて" or the caption of a sub-folder; beside the library `FolderPathKey`
};
/// For search results and for tabs with `UseDB`. Where the catalogue gives nothing, the tab's folders are listed.
std::optional<PaletteFiles> Pal_ListCatalogueFiles(const CatalogueQuery &query);

class PaletteClass
{
public:
    PaletteClass();

    /// Built when it is first asked for, with its first folder as the current tab.
    PaletteRecord &palette(PaletteKind kind);
    /// Reads the folders again. Tabs that are still there keep their places in the row, the current one stays.
    void Pal_SetupPalettes(PaletteKind kind);
    /// Every palette is built anew when it is next asked for.
    void clear() { m_palettes.clear(); }

    /// The files of the tab's current item.
    PaletteFiles Pal_ListItemFiles(PaletteKind kind, const PaletteTabRecord &tab) const;

private:
    PaletteRecord build(PaletteKind kind) const;
    void Pal_AddRootTabs(PaletteKind kind, const QString &root, PaletteRecord &record) const;

    CustomPaletteTabs m_custom;
    std::map<PaletteKind, PaletteRecord> m_palettes;
};
