#pragma once
#include <QString>

namespace workshop
{
/// For each style two interior and two exterior packs, with pictures of a room and a house in them, and a ready-made
/// filter in family.ini. The textures must have been written: one of them gets such a picture as its photo.
void writePacks(const QString &library);
} // namespace workshop
