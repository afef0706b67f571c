#pragma once
// Writes part files for the library, in an engine of their own: the design stays as it is.

#include <QString>

namespace Furnishing
{

/// The part of the design as a file, at the origin and with a picture of itself. With a name its product is called so.
/// False after a failure.
bool saveAsPartFile(int part, const QString &path, const QString &name = {});

/// The target file gets the light of the source file in the place of its own; after a failure it is as it was.
bool Qmb_SetPartsLighting(const QString &source, const QString &target);

} // namespace Furnishing
