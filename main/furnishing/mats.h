#pragma once
// Tatami that are dropped on a floor are laid as a carpenter lays them in that room (matplan.h).

#include "main/furnishing/droptargets.h"

namespace Furnishing
{

/// A new texture for the floor, made from that of the file; -1 where the file shows no tatami or the target is no
/// floor.
int layMats(const QString &file, const DropInfo &target);

} // namespace Furnishing
