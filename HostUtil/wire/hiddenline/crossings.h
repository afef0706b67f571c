#pragma once
// Where two shapes pass through each other, the eye sees an edge that neither of them has: in the corners of a room
// whose walls overlap, or where a roof runs into a wall.

#include "HostUtil/wire/hiddenline/hiding.h"

namespace hle
{

/// Between this shape and those with more triangles, so that each pair has its turn once.
std::vector<Segment> crossings(const Screens &screens, int shape, const Work &work);

} // namespace hle
