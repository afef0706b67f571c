#pragma once
// The library's folders as they are on the disk. Nothing is remembered, so a new folder is seen at once.

#include "catalog/keys.h"

#include <QStringList>

/// In the place of a folder's alias: the tab of the user's own items. In the place of a key: the folder is a path.
inline const QString FavouritesName = QStringLiteral("お気に入り"), FolderPathKey = QStringLiteral("FolderPath");
/// In the place of a key or a taste: no narrowing.
inline const QString EverythingName = QStringLiteral("すべて");
inline bool meansEverything(const QString &name) { return name.isEmpty() || name == EverythingName; }

/// A place in the catalogue: a folder's path and `FolderPathKey`, or the aliases of a first-level folder, in whichever
/// categories it occurs, and of a folder in it. An alias is the name without the digits that sort it.
struct CataloguePlace {
    QString folder, key;
    SearchKind kind;
};

struct FolderListing {
    QStringList folders, files; // names as the disk gives them, without hidden ones
};
FolderListing listFolder(const QString &folder);

/// The path below the library, as it is spelt: "/PARTS/Kagu/a.q3d". A file or folder beside the library has one, too:
/// "/PARTS/../../own/a.q3d". Of one that is nowhere, as in a list from another machine, the part from the marker folder
/// on.
QString pathBelow(const QString &library, const QString &path, SearchKind kind);

/// The full paths, as the disk spells them, of those files below the root that exist; in the same order.
QStringList existingFiles(const QString &root, QStringList files);

/// The full paths of the first-level folders with this alias.
QStringList FindTreeFolders(const QString &library, const QString &alias, SearchKind kind);
/// The full paths of a folder's sub-folders with this alias, or all of them, by name.
QStringList subFolders(const QString &folder, const QString &alias = {});
/// The folder that a place with `FolderPathKey` names, whether it exists or not.
QString folderOfPlace(const QString &library, const CataloguePlace &place);

/// The full paths of the parts or textures at a place: of each folder first its sub-folders, then its own files in
/// natural order.
QStringList filesOfPlace(const QString &library, const CataloguePlace &place);
