#pragma once

#include <QImage>

namespace qmrender
{
/// Whether the ending names a format, and a file can be written there now.
bool canSavePicture(const QString &path);

/// The file's bytes, in the format that the ending names; empty after a failure.
QByteArray packPicture(const QImage &picture, const QString &path);

/// Writes them. False leaves a former file as it was.
bool savePicture(const QImage &picture, const QString &path);
} // namespace qmrender
