#pragma once
// Searching a folder tree for parts without the catalogue, for programs that have none.
// (x, y) is the middle of a window's bottom edge on the screen.
// Only other programs of the suite call this: nothing here does.

#include <QString>

class QWidget;

/// Asks for the words, and keeps the last 25. False, and `word` stays, when the user cancelled or typed only blanks.
bool SearchWordDoModal(QWidget *parent, int x, int y, const QString &caption, QString &word);

/// Looks at the files below `root` whose names have one of the endings (parted by blanks) for those whose name, or
/// whose maker or attribute texts, hold all the words; at most 1000. The result file gets "#" and the search text, then
/// their paths. `count` is the number of files that is expected, and afterwards that of those looked at.
/// False when the user cancelled, which keeps what was found until then, or when there is no word.
bool SearchProgressDoModal(QWidget *parent, int x, int y, const QString &caption, const QString &root,
                           const QString &searchText, const QString &endings, int &count, const QString &resultFile,
                           int &found);
