// The catalogue in the main window: its start and end, the rows that it lists, the search and the popularity order.

#include "catalog/db/folders.h"
#include "catalog/qx_lib.h"
#include "catalog/settings.h"
#include "controls/picturebutton.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/palette/itemproperties.h"
#include "main/palette/palettebrowser.h"
#include "main/palette/palettepanel.h"
#include "main/palette/recommendations.h"
#include "main/palette/srch_main.h"
#include "main/uistate/uictl.h"
#include "platform/log.h"
#include "platform/usersettings.h"

using namespace Qt::StringLiterals;
using SRCH_MAIN::ItemSource;

namespace
{
/// The kinds whose rows were compared with their files since the library last changed.
QList<SearchKind> upToDate;

SearchKind searchKindOf(PaletteKind kind)
{
    return kind == PaletteKind::Parts ? SearchKind::Parts : SearchKind::Textures;
}

bool Pal_ReadPopularitySort() { return settingNumber("Others", "PopularitySort", 0) != 0; }

void search(QWidget &button, PaletteKind palette)
{
    ClosePropPanel();
    const std::optional<SRCH_MAIN::HitCounts> hits = Srch_Dialog(button, searchKindOf(palette));
    if (!hits)
        return;
    PaletteBrowser &browser = paletteBrowser();
    browser.rebuildTabs();
    browser.selectTabOf(hits->local == 0 && hits->online > 0 ? TabSource::InternetResults : TabSource::SearchResults);
    browser.relist(true);
    const int found = hits->local + hits->online;
    const QString outcome = found > 0 ? u"%1件見つかりました"_s.arg(found) : u"見つかりませんでした"_s;
    RX_UICTL::ShowStatusMessage(
        outcome + (GetFamilyNameText() == EverythingName ? QString() : u"（おすすめだけを表示しています）"_s));
}

void addButtons(PaletteKind kind)
{
    auto *searching = new PictureButton(u"palette/search"_s, SRCH_MAIN::GetSearchTitle(searchKindOf(kind)));
    searching->setObjectName(u"SearchCmd"_s);
    QObject::connect(searching, &PictureButton::Click, searching, [=] { search(*searching, kind); });
    palettePanel().addButton(kind, searching, PalettePanel::Find);

    auto *popular = new PictureButton(u"palette/ranking"_s, u"人気順に並べる"_s);
    popular->setObjectName(u"PopularitySortCheck"_s);
    popular->setTwoState(true);
    const auto Pal_ShowPopularitySort = [popular] {
        const bool served = catalogue::hasService(catalogue::Service::Popularity);
        popular->setPressed(Pal_ReadPopularitySort());
        popular->setEnabled(served || popular->isPressed());
        popular->setToolTip(served ? u"人気順に並べる"_s : u"人気順に並べる\n人気ランキングのサーバーが必要です。"_s);
    };
    QObject::connect(&paletteEvents(), &PaletteEvents::kindShown, popular, Pal_ShowPopularitySort);
    // Queued, for the click comes with the press, and a window may open.
    QObject::connect(
        popular, &PictureButton::Click, popular,
        [=] {
            setSetting("Others", "PopularitySort", !Pal_ReadPopularitySort());
            Pal_ShowPopularitySort();
            if (popular->isPressed())
                QX_UpdatePopularity(true);
            paletteBrowser().relist(true);
        },
        Qt::QueuedConnection);
    Pal_ShowPopularitySort();
    palettePanel().addButton(kind, popular, PalettePanel::Find);
}

void describeOnlineItem()
{
    const auto selected = [] {
        const PaletteBrowser &browser = paletteBrowser();
        return browser.currentTabIs(TabSource::InternetResults) ? browser.palSelFile() : -1;
    };
    const int item = selected();
    if (item < 0)
        return;
    RX_UICTL::ShowStatusMessage(paletteBrowser().selectedFile()->caption);
    SRCH_MAIN::describeItem(item, [=] {
        const QString text = SRCH_MAIN::GetItemAttributes(item).texts.first();
        if (!text.isEmpty() && selected() == item)
            RX_UICTL::ShowStatusMessage(text);
    });
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    DBG_UTIL::PutLog(u"QX_Init呼出"_s);
    SRCH_MAIN::InitCatalogue(&window);
    QObject::connect(&events(), &ProgramEvents::ending, &window, SRCH_MAIN::TermCatalogue);
    QObject::connect(&window, &QObject::destroyed, QX_Terminate);

    upToDate.clear();
    QObject::connect(&paletteEvents(), &PaletteEvents::libraryChanged, &window, [] { upToDate.clear(); });
    for (const PaletteKind kind : {PaletteKind::Parts, PaletteKind::Texture})
        addButtons(kind);
    QObject::connect(&paletteBrowser(), &PaletteBrowser::selectionChanged, &window, describeOnlineItem,
                     Qt::QueuedConnection);

    actions.on("AlbumLogin", QX_LoginAlbum);
    actions.enable("AlbumLogin", catalogue::hasService(catalogue::Service::Album));
    actions.on("ExportDataMenu(1)", [&window] { QX_EstOut(&window); });
});
} // namespace

std::optional<PaletteFiles> Pal_ListCatalogueFiles(const CatalogueQuery &query)
{
    const SearchKind kind = searchKindOf(query.kind);
    const QString taste = GetFamilyNameText();
    const bool popular = Pal_ReadPopularitySort(), narrowed = taste != EverythingName;
    if (query.itemName == FolderPathKey && !popular && !narrowed)
        return {}; // such folders also hold drawings, which the catalogue doesn't know
    if ((popular || narrowed) && !upToDate.contains(kind)) {
        upToDate += kind;
        SRCH_MAIN::bringUpToDate(kind);
    }
    const ItemSource source = query.source == TabSource::InternetResults ? ItemSource::InternetResults
                              : query.source == TabSource::SearchResults ? ItemSource::SearchResults
                                                                         : ItemSource::Folders;
    PaletteFiles files;
    for (const PARTNAME &entry : SRCH_MAIN::SelectItems(query.tabName, query.itemName, kind, popular, taste, source))
        if (source == ItemSource::InternetResults)
            files.push_back({entry.ThumbnailPath, entry.FileName.trimmed()});
        else
            files.push_back({entry.Folder + entry.FileName, {}});
    if (files.empty() && !narrowed && source == ItemSource::Folders)
        return {}; // such as a category that the catalogue does not know
    return files;
}
