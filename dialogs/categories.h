#pragma once
// The folders of the parts library as categories, and sending a file to another one. No windows here.

#include "dialogs/kvzdlg.h"

#include <QStringList>

/// The product's library folders, in the order of its settings.
QStringList partsLibraries(const QString &regKey);

/// The paths of the folders in a folder, sorted; without hidden ones and "expired".
QStringList categoriesIn(const QString &folder);
/// The folders of the first library, and each other library as a whole: it has no categories of its own.
QStringList categoriesOf(const QStringList &libraries);
/// What the folder's "tabname.txt" says, else the name without digits.
QString shownCategoryName(const QString &folder);
/// The category that holds the file, and up to two folders in it; none when no library does.
QStringList levelsOf(const QString &file, const QStringList &libraries);

/// Where the file would lie in the folder: under its own name or, where that is taken, as name_01 and so on; one of
/// a pair as name_01L. `withTwin`: the name of its twin must be free, too.
QString freePath(const QString &source, const QString &folder, bool withTwin);

struct Transfer {
    bool arrived = false; ///< all files are at the target. If not, nothing has changed
    QString fault;        ///< in the user's words; empty when all went well
};
/// Never replaces a file, and deletes no source before all copies are whole.
Transfer transferFile(MoveMode mode, const QString &source, const QString &target, bool withTwin);

/// "移動" or "コピー".
QString verbOf(MoveMode mode);
/// Why the file cannot be sent anywhere; empty when it can.
QString faultOfSource(MoveMode mode, const QString &source);
