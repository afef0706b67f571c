#pragma once
// Somebody who goes in a straight line from one click in the plan to the next, over floors, steps and stairs.

#include "engine/basics.h"

#include <vector>

namespace Walk
{

/// Where his feet are at the clicked place. Who comes from nowhere starts on the floor nearest to `from`.
Vec3 footAt(const Vec3 &from, const Vec3 &clicked);
/// The places after the first where his way begins to rise or fall, and the last one.
std::vector<Vec3> footWay(const Vec3 &from, const Vec3 &to);

} // namespace Walk
