#pragma once
// Files of the user that the program renames, moves or deletes. Whoever does it tells it here, and whoever knows such
// a file by its path goes with it.

#include <QObject>

class FileMoves : public QObject
{
    Q_OBJECT
signals:
    void moved(const QString &from, const QString &to);
    void deleted(const QString &path);
};

FileMoves &fileMoves();

/// Whether both paths lead to the same name in the same folder, be it there or not.
bool isSamePlace(const QString &a, const QString &b);
