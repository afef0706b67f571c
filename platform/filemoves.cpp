/*
 * Keeps the one object that tells of file moves, and compares paths by folder and name.
 */
#include "platform/filemoves.h"

#include <QFileInfo>

FileMoves &fileMoves()
{
    static FileMoves moves;
    return moves;
}

bool isSamePlace(const QString &a, const QString &b)
{
    const QFileInfo one(a), other(b);
    // Folders are compared as files, so different spellings of one folder match.
    return !a.isEmpty() && one.fileName() == other.fileName() &&
           QFileInfo(one.absolutePath()) == QFileInfo(other.absolutePath());
}
