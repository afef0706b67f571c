#pragma once
// The houses to open (tables/house-*.txt), built as the floor-plan program builds one.

#include <QString>

namespace workshop
{
/// The library must have its skies. With a folder for them, also writes a picture from each viewpoint.
void writeHouses(const QString &folder, const QString &library, const QString &pictures = {});
} // namespace workshop
