#pragma once
// Where the lines of a drawing run together.

#include <QImage>

namespace engine
{

/// How crowded with lines each pixel of `cover` is, from 0 to 255, where a large area is so, as in a fence of many
/// bars. Nothing on its rim, and among the few lines of smaller things. Lines up to the share `pale` don't count.
QImage crowdedAreas(const QImage &cover, float lineWidth, int pale);

} // namespace engine
