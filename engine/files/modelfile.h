#pragma once
// Model files (.q3d, .rxm, .y3d): a picture that any program can show, and behind it a scene or a part.
// Pure functions of values: a snapshot can be saved on any thread while the user goes on.

#include "engine/files.h"
#include "engine/files/scenecode.h"

namespace engine
{

/// The whole file. Throws a FileFault.
QByteArray packModelFile(const SceneData &scene, int part, const QImage &picture, const QString &comment,
                         int saveOption);

/// Throws a FileFault.
SceneFile readModelFile(QIODevice &device);

/// The length of the picture at the beginning; the container lies behind it. Throws a FileFault when there is none.
qint64 pictureLength(QIODevice &device);

/// Replaces a file safely; 0 or a FileCode.
int writeFile(const QString &path, const QByteArray &content);

} // namespace engine
