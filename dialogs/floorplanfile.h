#pragma once
// What a document of the floor-plan program (.qwd, an OLE compound file) tells about itself. For any thread.

#include <QImage>
#include <QString>

/// Empty and null when the file has none or cannot be read.
QString ReadDiruvaComment(const QString &path);
QImage ReadDiruvaThumbnail(const QString &path);
