#pragma once
// How the catalogue names files and compares texts. A key is a path from the library's marker folder on, in upper
// case and with backslashes: \PARTS\DOOR\01GENKAN\A.Q3D.

#include <QStringList>

enum class SearchKind { Parts = 0, Textures = 1, Changer = 2 };

/// "PARTS", "TEXTURE" or "CHANGER".
QString kindFolder(SearchKind kind);

/// The path from its last marker folder on, as it is spelt; all of it when it has none.
QString CatalogueKeyOfPath(const QString &path, SearchKind kind);
/// Upper case and backslashes.
QString storedKey(const QString &path);
/// Whether what follows a folder of the library leads out of it again, to a file that lies beside the library.
inline bool liesBeside(QStringView below) { return below.startsWith(u"../") || below.startsWith(u"..\\"); }
/// \PARTS\DOOR\ or \TEXTURE\.
QString TopFolderOfKey(const QString &key);

/// フォルダ名, フォルダ名2 and フォルダ名3.
struct FolderColumns {
    QString top, first, rest;
    /// The folder's key again, with a backslash at its end.
    QString joined() const;
    bool operator==(const FolderColumns &) const = default;
};
FolderColumns SplitCatalogueFolder(const QString &folderKey);

/// A folder's own name without the digits that sort it.
QString GetCategoryName(const QString &folder);

/// Full width, hiragana and upper case, with plain blanks and none at the ends.
QString NormaliseForSearch(const QString &text);
/// Other ways to write a word in search form, itself first: フロアー for フロア, ジュータン for じゅうたん, ウイング
/// for ウィング, 二段 for 2段.
QStringList spellingsOf(const QString &word);
/// Katakana, letters, digits and signs in their narrow forms.
QString halfWidth(const QString &text);

/// A text as a column takes it: cut to so many bytes of code page 932, in search form, and null when it is blank.
QString columnText(const QString &value, int mostBytes);

/// "2012/05/01 10:15:05", local time.
QString dateText(qint64 secondsSinceEpoch);
bool IsSameMinute(QStringView dateA, QStringView dateB);
