#pragma once
// Pictures that are computed: the textures, which tile without a seam, skies and what glossy things reflect.

#include "library/table.h"

#include <QImage>

namespace workshop
{
/// The picture of a line of tables/textures.txt.
QImage paintTexture(const Line &texture);
/// The picture of a `sky` or `reflection` line of tables/scenery.txt.
QImage paintSky(const Line &sky, const QSize &size);
QImage paintReflection(const Line &reflection);
} // namespace workshop
