#include "main/palette/libraryfolders.h"

#include "formats/filekinds.h"
#include "platform/codepage.h"
#include "platform/files.h"
#include "platform/library.h"
#include "platform/usersettings.h"

#include <QDirIterator>

using namespace Qt::StringLiterals;

namespace
{

struct RowKind {
    PaletteKind kind;
    QString root, favourites, stem;
    FileUse listed;
};

const RowKind *rowKind(PaletteKind kind)
{
    static const RowKind kinds[] = {
        {PaletteKind::Color, u"COLOR"_s, u"/99MYCOL"_s, u"ColorLibDir"_s, InColorRow},
        {PaletteKind::Texture, u"TEXTURE"_s, u"/99MYTX"_s, u"TextureLibDir"_s, InTextureRow},
        {PaletteKind::Parts, u"PARTS"_s, u"/Kagu/99MYPRTS"_s, u"PartsLibDir"_s, InPartsRow},
        {PaletteKind::ExteriorPack, u"Changer/外装"_s, u"/99MyStyle"_s, {}, InTextureRow},
        {PaletteKind::InteriorPack, u"Changer/内装"_s, u"/99MyStyle"_s, {}, InTextureRow},
        {PaletteKind::LightPack, u"LightAndBack"_s, {}, {}, InTextureRow},
    };
    const auto found = std::ranges::find(kinds, kind, &RowKind::kind);
    return found == std::end(kinds) ? nullptr : found;
}

QString lastName(const QString &path) { return path.sliced(path.lastIndexOf(u'/') + 1); }

PartsCategory lampCategory(const QString &below)
{
    const auto holds = [&below](std::initializer_list<QStringView> folders) {
        return std::ranges::any_of(folders, [&below](QStringView folder) { return below.contains(folder); });
    };
    if (holds({u"05壁付け/", u"06床置き/"}))
        return PartsCategory::Furniture;
    if (holds({u"01天井直付け/", u"02吊ﾗｲﾄ/", u"03ｼｬﾝﾃﾞﾘｱ/", u"04ｽﾎﾟｯﾄ･ﾀﾞｳﾝﾗｲﾄ/"}))
        return PartsCategory::Ceiling;
    return PartsCategory::Lighting;
}

struct CategoryRow {
    QStringView folder;
    PartsCategory category;
    int priority;
};
constexpr CategoryRow categories[] = {
    {u"Shomei/", PartsCategory::Lighting, -1}, {u"Setsubi/", PartsCategory::Equipment, 80},
    {u"Kagu/", PartsCategory::Furniture, 30},  {u"Komono/", PartsCategory::SmallThings, 10},
    {u"Tenjo/", PartsCategory::Ceiling, 20},   {u"Exterior/", PartsCategory::Exterior, 40},
    {u"Kigo/", PartsCategory::Symbol, -1},     {u"Door/", PartsCategory::Door, 70},
    {u"Window/", PartsCategory::Window, 60},   {u"Stairs/", PartsCategory::Stairs, 50},
};

} // namespace

QString spelt(const QString &path)
{
    const QString found = findFile(path);
    const qsizetype name = path.lastIndexOf(u'/');
    return !found.isEmpty() ? found : name > 0 ? spelt(path.left(name)) + path.sliced(name) : path;
}

bool isRowKind(PaletteKind kind) { return rowKind(kind); }

bool samePath(const QString &a, const QString &b) { return a.compare(b, Qt::CaseInsensitive) == 0; }

QString rootSettingStem(PaletteKind kind) { return isRowKind(kind) ? rowKind(kind)->stem : QString(); }

QString libraryRoot(PaletteKind kind)
{
    return isRowKind(kind) ? spelt(libraryFolder() + u'/' + rowKind(kind)->root) : QString();
}

QStringList paletteRoots(PaletteKind kind)
{
    const QString stem = rootSettingStem(kind);
    if (stem.isEmpty())
        return {libraryRoot(kind)};
    if (const QString seed = storedText("Directories", stem + u'0', Branch::Machine); !seed.isEmpty())
        settingText("Directories", stem + u'0', seed);

    QStringList roots;
    for (QString root; !(root = storedText("Directories", stem + QString::number(roots.size()))).isNull();)
        roots << spelt(QDir::cleanPath(root));
    return roots.isEmpty() ? QStringList{libraryRoot(kind)} : roots;
}

QString GetSpecialFolder(PaletteKind kind, SpecialFolderType type)
{
    if (!isRowKind(kind))
        return {};
    const QString root = libraryRoot(kind);
    const auto listFile = [&](QStringView name) {
        return kind == PaletteKind::Texture || kind == PaletteKind::Parts
                   ? spelt(ownLibraryFolder() + u'/' + rowKind(kind)->root + u'/' + name.toString())
                   : QString();
    };
    switch (type) {
    case SpecialFolderType::Favourites:
        return spelt(root + rowKind(kind)->favourites);
    case SpecialFolderType::Styles:
        return kind == PaletteKind::Parts ? findFile(root + u"/Kagu/98STYLE"_s) : QString();
    case SpecialFolderType::History:
        return listFile(u"HISTORY.DAT");
    case SpecialFolderType::SearchResults:
        return listFile(u"SEARCH.DAT");
    case SpecialFolderType::InternetResults:
        return listFile(u"SEARCH_DC.DAT");
    }
    return {};
}

std::optional<SpecialFolderType> ChkSpecialFolder(PaletteKind kind, const QString &folder)
{
    if (kind != PaletteKind::Parts) {
        if (kind != PaletteKind::LightPack && samePath(folder, GetSpecialFolder(kind, SpecialFolderType::Favourites)))
            return SpecialFolderType::Favourites;
        return {};
    }
    const bool favourites = folder.endsWith(u"99MYPRTS", Qt::CaseInsensitive);
    if ((!favourites && !folder.endsWith(u"98STYLE", Qt::CaseInsensitive)) ||
        Pal_GetPartsCategory(folder) == PartsCategory::None)
        return {};
    return favourites ? SpecialFolderType::Favourites : SpecialFolderType::Styles;
}

bool Pal_IsExcludedPartsFolder(const QString &folder)
{
    const QString root = libraryRoot(PaletteKind::Parts);
    return samePath(folder, root + u"/Kigo"_s) || samePath(folder, root + u"/Expired"_s);
}

PartsCategory Pal_GetPartsCategory(const QString &folder)
{
    const QString path = folder + u'/', root = libraryFolder() + u"/PARTS/"_s;
    if (!path.startsWith(root, Qt::CaseInsensitive))
        return PartsCategory::None;
    const QString below = path.sliced(root.size());
    for (const CategoryRow &row : categories)
        if (below.startsWith(row.folder, Qt::CaseInsensitive))
            return row.category == PartsCategory::Lighting ? lampCategory(below) : row.category;
    return PartsCategory::None;
}

bool isFolderForWalls(const QString &folder)
{
    return Pal_GetPartsCategory(folder) == PartsCategory::Furniture &&
           (folder.endsWith(u"05壁付け"_s) || folder.endsWith(u"01ｶｰﾃﾝ"_s) || folder.endsWith(u"02ﾌﾞﾗｲﾝﾄﾞ"_s));
}

int Pal_GetCategoryPriority(PartsCategory category)
{
    const auto found = std::ranges::find(categories, category, &CategoryRow::category);
    return found == std::end(categories) ? -1 : found->priority;
}

bool Pal_IsLowerCategoryPriority(PartsCategory a, PartsCategory b)
{
    return Pal_GetCategoryPriority(a) < Pal_GetCategoryPriority(b);
}

QStringList ObjForm::subFolders(const QString &folder)
{
    QStringList folders;
    if (folder.isEmpty()) // Qt would list the working folder
        return folders;
    for (QDirIterator entries(folder, QDir::Dirs | QDir::NoDotAndDotDot); entries.hasNext();)
        folders << entries.next();
    folders.sort();
    return folders;
}

QStringList ObjForm::paletteFiles(const QString &folder, PaletteKind kind)
{
    QStringList names;
    const RowKind *row = rowKind(kind);
    if (folder.isEmpty() || !row)
        return names;
    for (QDirIterator entries(folder, QDir::Files); entries.hasNext();) {
        const QString name = lastName(entries.next());
        if (isFileFor(row->listed, name))
            names << name;
    }
    std::sort(names.begin(), names.end(), naturalOrder());
    for (QString &name : names)
        name = folder + u'/' + name;
    return names;
}

QString ObjForm::GetTabName(const QString &path)
{
    QString name = lastName(path);
    for (int i = 0; i < 2 && !name.isEmpty() && name.front() >= u'0' && name.front() <= u'9'; ++i)
        name.remove(0, 1);
    return name;
}
