#pragma once
// Where the palettes find their files: the roots that the user has set, the special folders of the library, and what
// the folder of a part tells about it. Paths have no separator at their end.

#include "main/core/palettepages.h"

#include <QStringList>

/// Colours, textures, parts and the three packs: the kinds that show a row of files.
bool isRowKind(PaletteKind kind);

/// "PartsLibDir" and the like: with a number behind it, a setting of the key "Directories". Empty for the packs.
QString rootSettingStem(PaletteKind kind);
inline constexpr int MostRoots = 10;
/// The folders whose sub-folders become tabs.
QStringList paletteRoots(PaletteKind kind);
/// The kind's own folder in the library.
QString libraryRoot(PaletteKind kind);

enum class SpecialFolderType { SearchResults, Favourites, History, Styles, InternetResults };
/// Empty where the kind has none. Only the folder of styles is sure to exist.
QString GetSpecialFolder(PaletteKind kind, SpecialFolderType type);
/// Nothing for an ordinary folder, which may become a tab.
std::optional<SpecialFolderType> ChkSpecialFolder(PaletteKind kind, const QString &folder);
bool Pal_IsExcludedPartsFolder(const QString &folder);

enum class PartsCategory {
    None = -1,
    Lighting = 0,
    Equipment = 1,
    Furniture = 2,
    SmallThings = 3,
    Ceiling = 4,
    Exterior = 5,
    Symbol = 6,
    Door = 7,
    Window = 8,
    Stairs = 9,
};
PartsCategory Pal_GetPartsCategory(const QString &folder);
/// Wall lamps, curtains and blinds.
bool isFolderForWalls(const QString &folder);
int Pal_GetCategoryPriority(PartsCategory category);
bool Pal_IsLowerCategoryPriority(PartsCategory a, PartsCategory b);

/// As the disk spells it, as far as it is there.
QString spelt(const QString &path);
bool samePath(const QString &a, const QString &b);

namespace ObjForm
{
/// Full paths in the order of their names; none for a folder that cannot be read.
QStringList subFolders(const QString &folder);
/// Likewise the files that the kind shows, in natural order.
QStringList paletteFiles(const QString &folder, PaletteKind kind);
/// The last name of the path without the one or two digits that sort it.
QString GetTabName(const QString &path);
} // namespace ObjForm
