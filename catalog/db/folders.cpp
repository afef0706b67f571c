#include "catalog/db/folders.h"

#include "formats/filekinds.h"
#include "platform/files.h"

#include <QDir>
#include <dirent.h>
#include <fcntl.h>
#include <future>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace
{
constexpr int DeepestLevel = 16; // links may lead in a circle

const QStringList categoryRoots = u"DOOR EXTERIOR KAGU KOMONO SETSUBI STAIRS TENJO WINDOW Shomei"_s.split(u' ');
/// The folders that hold a "99Myprts".
const QStringList userPartsFolders =
    u"DOOR/19ﾄﾞｱ DOOR EXTERIOR KAGU KOMONO SETSUBI STAIRS Shomei WINDOW/20窓 WINDOW"_s.split(u' ');

bool hasAlias(const QString &name, const QString &alias)
{
    const auto is = [&](const QString &text) { return text.compare(alias, Qt::CaseInsensitive) == 0; };
    // Only two digits sort: "014.5畳" is shown as "4.5畳".
    return is(name) || is(GetCategoryName(name)) ||
           (name.size() > 2 && name[0].isDigit() && name[1].isDigit() && is(name.mid(2)));
}

bool isOwnFolder(const QString &path)
{
    return path.endsWith("/99MYPRTS"_L1, Qt::CaseInsensitive) || path.endsWith("/99MYTX"_L1, Qt::CaseInsensitive);
}

QStringList favouriteFolders(const QString &library, SearchKind kind)
{
    if (kind != SearchKind::Parts)
        return {findFile(library + u"/TEXTURE/99MYTX"_s)};
    QStringList folders;
    for (const QString &folder : userPartsFolders)
        folders += findFile(library + u"/PARTS/"_s + folder + u"/99Myprts"_s);
    return folders;
}

bool isListed(const QString &name, SearchKind kind)
{
    if (kind == SearchKind::Parts)
        return isFileFor(InPartsSearch, name);
    return fileKind(name) == FileBmp || (kind == SearchKind::Textures && isFileFor(InTextureSearch, name));
}

void addOwnFiles(const QString &folder, QStringList names, SearchKind kind, QStringList &files)
{
    names.removeIf([kind](const QString &name) { return !isListed(name, kind); });
    std::sort(names.begin(), names.end(), naturalOrder());
    for (const QString &name : std::as_const(names))
        files += folder + u'/' + name;
}

void ScanFolderFiles(const QString &folder, SearchKind kind, QStringList &files, int level = 0)
{
    FolderListing listing = listFolder(folder);
    listing.folders.sort();
    if (level < DeepestLevel)
        for (const QString &name : std::as_const(listing.folders))
            ScanFolderFiles(folder + u'/' + name, kind, files, level + 1);
    addOwnFiles(folder, listing.files, kind, files);
}

/// The tabs' sub-folders of one name stand together, and the tabs' own files come last.
void scanTabs(const QStringList &tabs, const QString &key, SearchKind kind, QStringList &files)
{
    QStringList items;
    for (const QString &tab : tabs)
        items += subFolders(tab, key);
    items.removeIf(isOwnFolder);
    std::ranges::stable_sort(items, {}, [](const QString &item) { return item.section(u'/', -1).toUpper(); });
    for (const QString &item : std::as_const(items))
        ScanFolderFiles(item, kind, files);
    if (meansEverything(key))
        for (const QString &tab : tabs)
            addOwnFiles(tab, listFolder(tab).files, kind, files);
}
} // namespace

FolderListing listFolder(const QString &folder)
{
    FolderListing listing;
    const std::unique_ptr<DIR, int (*)(DIR *)> directory(opendir(QFile::encodeName(folder).constData()), closedir);
    while (const dirent *entry = directory ? readdir(directory.get()) : nullptr) {
        if (entry->d_name[0] == '.')
            continue;
        struct stat target;
        if (entry->d_type == DT_DIR || entry->d_type == DT_REG)
            target.st_mode = DTTOIF(entry->d_type);
        else if (fstatat(dirfd(directory.get()), entry->d_name, &target, 0) != 0)
            continue;
        if (S_ISDIR(target.st_mode) || S_ISREG(target.st_mode))
            (S_ISDIR(target.st_mode) ? listing.folders : listing.files) += QFile::decodeName(entry->d_name);
    }
    return listing;
}

QString pathBelow(const QString &library, const QString &path, SearchKind kind)
{
    const QString top = u'/' + kindFolder(kind) + u'/';
    if (path.startsWith(library + top, Qt::CaseInsensitive))
        return path.mid(library.size());
    if (!QFileInfo::exists(path))
        return CatalogueKeyOfPath(path, kind);
    return top + QDir(library + top).relativeFilePath(path) + (path.endsWith(u'/') ? u"/"_s : QString());
}

QStringList existingFiles(const QString &root, QStringList files)
{
    // Asking the disk takes as long as the search itself, and far longer over a network: so several ask at once.
    constexpr qsizetype LeastShare = 250, MostThreads = 8;
    const qsizetype share = std::max(LeastShare, files.size() / MostThreads + 1);
    const auto find = [&root, all = files.data(), share, size = files.size()](qsizetype first) {
        for (qsizetype at = first; at < std::min(first + share, size); ++at)
            all[at] = findFile(all[at].contains("/../"_L1) ? QDir::cleanPath(root + all[at]) : root + all[at]);
    };
    std::vector<std::future<void>> others;
    for (qsizetype first = share; first < files.size(); first += share)
        others.push_back(std::async(find, first));
    find(0);
    for (std::future<void> &other : others)
        other.get();
    files.removeAll(QString());
    return files;
}

QStringList subFolders(const QString &folder, const QString &alias)
{
    QStringList paths;
    for (const QString &name : listFolder(folder).folders)
        if (meansEverything(alias) || hasAlias(name, alias))
            paths += folder + u'/' + name;
    paths.sort();
    return paths;
}

QStringList FindTreeFolders(const QString &library, const QString &alias, SearchKind kind)
{
    if (meansEverything(alias) || kind == SearchKind::Changer)
        return {};
    QStringList tabs;
    if (kind == SearchKind::Textures)
        tabs = subFolders(findFile(library + u"/TEXTURE"_s), alias);
    else
        for (const QString &category : categoryRoots)
            tabs += subFolders(findFile(library + u"/PARTS/"_s + category), alias == u"ｽﾀｲﾙ別"_s ? u"STYLE"_s : alias);
    tabs.removeIf(isOwnFolder);
    return tabs;
}

QString folderOfPlace(const QString &library, const CataloguePlace &place)
{
    const QString folder = QString(place.folder).replace(u'\\', u'/');
    const bool complete = folder.startsWith(library, Qt::CaseInsensitive) || QFileInfo::exists(folder);
    return QDir::cleanPath(complete ? folder : library + u'/' + folder);
}

QStringList filesOfPlace(const QString &library, const CataloguePlace &place)
{
    QStringList files;
    if (place.key == FolderPathKey) {
        const QString folder = findFile(folderOfPlace(library, place));
        const FolderColumns columns = SplitCatalogueFolder(CatalogueKeyOfPath(folder + u'/', place.kind));
        if (!columns.first.isEmpty() && columns.rest.isEmpty())
            scanTabs({folder}, {}, place.kind, files);
        else
            ScanFolderFiles(folder, place.kind, files);
    } else if (place.folder != FavouritesName) {
        scanTabs(FindTreeFolders(library, place.folder, place.kind), place.key, place.kind, files);
    } else {
        for (const QString &own : favouriteFolders(library, place.kind))
            for (const QString &folder : meansEverything(place.key) ? QStringList{own} : subFolders(own))
                if (folder == own || folder.section(u'/', -1).contains(place.key))
                    ScanFolderFiles(folder, place.kind, files);
    }
    return files;
}
