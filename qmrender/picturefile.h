#pragma once

#include <QImage>

namespace qmrender
{
/// In the format that the ending names. False leaves a former file as it was.
bool savePicture(const QImage &picture, const QString &path);
} // namespace qmrender
