#pragma once
// The library of parts, textures, colours and lights, and the houses to open (docs/library.md).
// Folders have no separator at their end.

#include <QString>

/// The library that the palettes show and the user adds to. An office may share one: setting "CommonDataDir" of the
/// key "Directories". Else each user has his own, which the installed one fills.
QString libraryFolder();
/// The user's own, also while he works with that of an office: for lists of what he searched and used.
QString ownLibraryFolder();
/// False when the installed library could not be copied there; the next start tries again.
bool isLibraryComplete();

/// A folder of the library as the user reads it: "リビング" of "01ﾘﾋﾞﾝｸﾞ", "スタイル別" of "98STYLE".
QString shownFolderName(const QString &folder);

/// What the build has generated, to be read only: `library/`, `samples/`, `Environment/` and the default colour.
QString generatedFolder();
QString samplesFolder();
/// Whether the file or folder lies among the installed houses, which are never written to.
bool isSample(const QString &path);

/// Sets the first folder of the colour, texture and parts palettes to that of the library, unless the user chose one.
void setDefaultLibraryFolders();

/// Folders and files of a library with a digest of each: the content of `library.txt` beside the installed one.
QByteArray listOfLibrary(const QString &folder);
/// Brings into the target what is new in the list since the last call, and new versions of files that are still as
/// they were delivered or cut short. What the user has changed or deleted stays so. After a failure the next call goes
/// on.
bool deliverLibrary(const QString &source, const QByteArray &list, const QString &target);
