#pragma once
// A drawn wall, floor or roof is one shape for the room and for the outside, but each side has its own paper.

#include "engine/views.h"

namespace Furnishing
{

/// What is papered with the surface that was hit. Outside that is also what shows around it: the ends of a wall, the
/// edges of a roof. Empty for what has no two sides.
std::vector<int> facesOfSide(const PickHit &hit, bool inside);

/// A lean-to roof is a slab that leans: by how many degrees a picture turns on this face to run up the slope.
int turnUpTheSlope(int part, int shape, int face);

/// A gable roof without thickness has one surface for both sides. It becomes a board, so that there are two.
void separateSides(int part, int shape);

} // namespace Furnishing
