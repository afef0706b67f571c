#include "main/palette/palettemodel.h"

#include "catalog/db/folders.h"
#include "main/materials/colortable.h"
#include "main/materials/textures.h"
#include "main/palette/listfiles.h"
#include "platform/files.h"
#include "platform/log.h"

#include <QFileInfo>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace
{

using Special = SpecialFolderType;

/// The sub-folders of all parents by their exact names, in the order of these.
std::map<QString, QStringList> mergedSubFolders(const QStringList &parents)
{
    std::map<QString, QStringList> merged;
    for (const QString &parent : parents)
        for (const QString &folder : ObjForm::subFolders(parent))
            merged[folder.section(u'/', -1)] << folder;
    return merged;
}

PaletteTabRecord makeTab(const QString &caption, TabSource source, const QStringList &folders, bool inCatalogue = false)
{
    PaletteTabRecord tab{caption, {}, source, inCatalogue, {{u"すべて"_s, folders}}};
    for (const auto &[name, merged] : mergedSubFolders(folders))
        tab.items.push_back({ObjForm::GetTabName(name), merged});
    return tab;
}

QStringList partsCategories()
{
    QStringList folders = ObjForm::subFolders(libraryRoot(PaletteKind::Parts));
    folders.removeIf(Pal_IsExcludedPartsFolder);
    return folders;
}

QStringList inEveryCategory(const QString &name)
{
    QStringList folders;
    for (const QString &category : partsCategories())
        if (const QString folder = findFile(category + u'/' + name); !folder.isEmpty())
            folders << folder;
    return folders;
}

/// Those of the doors and windows lie in their tabs.
QStringList favouriteParts()
{
    QStringList folders = inEveryCategory(u"99MYPRTS"_s);
    for (const QString &category : partsCategories())
        for (const QString &tab : ObjForm::subFolders(category))
            for (const QString &folder : ObjForm::subFolders(tab))
                if (ChkSpecialFolder(PaletteKind::Parts, folder) == Special::Favourites)
                    folders << folder;
    return folders;
}

std::vector<PaletteTabRecord> specialTabs(PaletteKind kind)
{
    std::vector<PaletteTabRecord> tabs;
    const bool parts = kind == PaletteKind::Parts;
    if (!parts && kind != PaletteKind::Color && kind != PaletteKind::Texture)
        return tabs;
    const auto addResults = [&](const QString &caption, TabSource source, Special type) {
        if (const QString file = GetSpecialFolder(kind, type); QFileInfo::exists(file)) {
            tabs.push_back(makeTab(caption, source, {file}));
            tabs.back().hint = Pal_ReadSearchHeader(file);
        }
    };
    DBG_UTIL::PutLog(u"特殊tabを作成"_s);
    addResults(u"検索結果"_s, TabSource::SearchResults, Special::SearchResults);
    addResults(u"ｲﾝﾀｰﾈｯﾄ検索"_s, TabSource::InternetResults, Special::InternetResults);
    tabs.push_back(makeTab(u"お気に入り"_s, TabSource::Favourites,
                           parts ? favouriteParts() : QStringList{GetSpecialFolder(kind, Special::Favourites)}, true));
    if (!parts)
        tabs.push_back(makeTab(u"使用中"_s, TabSource::InUse, {}));
    if (const QString history = GetSpecialFolder(kind, Special::History); !history.isEmpty())
        tabs.push_back(makeTab(u"履歴"_s, TabSource::History, {history}));
    if (!GetSpecialFolder(kind, Special::Styles).isEmpty())
        tabs.push_back(makeTab(u"ｽﾀｲﾙ別"_s, TabSource::Styles, inEveryCategory(u"98STYLE"_s), true));
    return tabs;
}

bool shareFolder(const QStringList &a, const QStringList &b)
{
    return std::ranges::any_of(a, [&b](const QString &folder) { return b.contains(folder); });
}

void keepPlaces(const PaletteTabRecord &former, PaletteTabRecord &tab)
{
    for (int i = 0; i < int(tab.items.size()); ++i) {
        PalettePopupItemRecord &item = tab.items[i];
        const auto old = i == 0 ? former.items.begin()
                                : std::find_if(former.items.begin() + 1, former.items.end(), [&item](const auto &each) {
                                      return shareFolder(each.folders, item.folders);
                                  });
        if (old == former.items.end())
            continue;
        item.FilePt = old->FilePt;
        item.SelFile = old->SelFile;
        if (old - former.items.begin() == former.PopupItemPos)
            tab.PopupItemPos = i;
    }
}

PaletteFiles filesOf(const QStringList &paths)
{
    PaletteFiles files;
    files.reserve(paths.size());
    for (const QString &path : paths)
        files.push_back({path, {}});
    return files;
}

/// The first colour is the one that new shapes get, so it is always there.
PaletteFiles colorsInUse()
{
    PaletteFiles colors;
    for (const auto &[color, name] : COL_MAIN::LoadColorList())
        colors.push_back({{}, !name.isEmpty() ? name : color == 0 ? u"ﾃﾞﾌｫﾙﾄ色"_s : u"名称なし"_s, color});
    return colors;
}

PaletteFiles texturesInUse()
{
    QStringList paths;
    for (const RX_MAIN::UsedTexture &used : RX_MAIN::CollectUsedTextures())
        paths << used.path;
    PaletteFiles files = filesOf(paths);
    for (PaletteFileInfo &file : files)
        file.caption = pictureName(file.path);
    return files;
}

PaletteFiles filesInFolders(PaletteKind kind, const PaletteTabRecord &tab)
{
    QStringList paths;
    for (const PalettePopupItemRecord &item : tab.items)
        if (tab.PopupItemPos == 0 || &item == &tab.item())
            for (const QString &folder : item.folders)
                paths << ObjForm::paletteFiles(folder, kind);
    PaletteFiles files = filesOf(paths);
    if (rootSettingStem(kind).isEmpty()) // packs are sorted by digits, like folders
        for (PaletteFileInfo &file : files)
            file.caption = ObjForm::GetTabName(QFileInfo(file.path).completeBaseName());
    return files;
}

int firstTab(const PaletteRecord &record, auto &&wanted)
{
    const auto found = std::ranges::find_if(record.tabs, wanted);
    return found == record.tabs.end() ? -1 : int(found - record.tabs.begin());
}

} // namespace

int PaletteRecord::find(TabSource source) const
{
    return firstTab(*this, [source](const PaletteTabRecord &tab) { return tab.source == source; });
}

int PaletteRecord::find(const PaletteTabRecord &tab) const
{
    if (tab.source != TabSource::Folders)
        return find(tab.source);
    return firstTab(*this, [&tab](const PaletteTabRecord &each) {
        return each.source == tab.source && shareFolder(each.folders(), tab.folders());
    });
}

PaletteClass::PaletteClass()
{
    if (const QString file = findFile(libraryRoot(PaletteKind::Parts) + u"/tabxfer.ini"_s); !file.isEmpty())
        m_custom = Pal_Custom::LoadCustomTabs(file);
}

PaletteRecord &PaletteClass::palette(PaletteKind kind)
{
    if (!m_palettes.contains(kind))
        m_palettes[kind] = build(kind);
    return m_palettes[kind];
}

void PaletteClass::Pal_SetupPalettes(PaletteKind kind)
{
    const PaletteRecord former = std::exchange(m_palettes[kind], build(kind));
    PaletteRecord &record = m_palettes[kind];
    for (int i = 0; i < int(former.tabs.size()); ++i)
        if (const int tab = record.find(former.tabs[i]); tab >= 0) {
            keepPlaces(former.tabs[i], record.tabs[tab]);
            if (i == former.TabPos)
                record.TabPos = tab;
        }
}

PaletteRecord PaletteClass::build(PaletteKind kind) const
{
    PaletteRecord record{specialTabs(kind)};
    for (const QString &root : paletteRoots(kind))
        Pal_AddRootTabs(kind, root, record);
    record.TabPos = std::max(record.find(kind == PaletteKind::Color ? TabSource::InUse : TabSource::Folders), 0);
    return record;
}

void PaletteClass::Pal_AddRootTabs(PaletteKind kind, const QString &root, PaletteRecord &record) const
{
    const bool ownLibrary = samePath(root, libraryRoot(kind));
    const bool inCatalogue = kind == PaletteKind::Texture || kind == PaletteKind::Parts;
    for (auto &[name, folders] :
         mergedSubFolders(ownLibrary && kind == PaletteKind::Parts ? partsCategories() : QStringList{root})) {
        const auto isSpecial = [kind](const QString &folder) { return ChkSpecialFolder(kind, folder).has_value(); };
        folders.removeIf(isSpecial);
        if (folders.isEmpty())
            continue;
        record.tabs.push_back(makeTab(Pal_Custom::GetTabNameForPath(m_custom, folders.first()), TabSource::Folders,
                                      folders, inCatalogue));
        std::erase_if(record.tabs.back().items, [&](PalettePopupItemRecord &item) {
            item.folders.removeIf(isSpecial);
            return item.folders.isEmpty();
        });
    }
}

PaletteFiles PaletteClass::Pal_ListItemFiles(PaletteKind kind, const PaletteTabRecord &tab) const
{
    if (tab.source == TabSource::InUse)
        return kind == PaletteKind::Color ? colorsInUse() : texturesInUse();
    if (tab.source == TabSource::History)
        return filesOf(Pal_ListFilesFromListFile(tab.folders().first()));
    const bool results = tab.source == TabSource::SearchResults || tab.source == TabSource::InternetResults;
    CatalogueQuery query{kind, tab.source, Pal_Custom::GetTabNameForFolder(m_custom, tab.caption), tab.item().caption};
    if (const QString folder = tab.item().folders.value(0);
        tab.source == TabSource::Folders && !folder.startsWith(libraryRoot(kind) + u'/', Qt::CaseInsensitive)) {
        query.tabName = folder;
        query.itemName = FolderPathKey;
    }
    if (kind != PaletteKind::Color && (results || tab.UseDB))
        if (auto files = Pal_ListCatalogueFiles(query))
            return *files;
    return filesInFolders(kind, tab);
}
