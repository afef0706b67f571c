#pragma once
#include <QString>

namespace workshop
{
/// For each style an interior pack, with a picture of a room in it, and a ready-made filter in family.ini.
/// The textures must have been written: one of them gets such a picture as its photo.
void writeInteriors(const QString &library);
} // namespace workshop
