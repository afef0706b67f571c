#pragma once
// Doors open for whoever comes to them: in the walk, in playback and in every piece of a film.

#include "engine/basics.h"

#include <vector>

namespace Walk
{

/// The motions to start so that a door or window stands open; none when it does, or can't be opened.
std::vector<int> startsThatOpen(int fitting);
/// The same for what is shut close before one who goes in this direction.
std::vector<int> startsAhead(const Vec3 &eye, const Vec3 &direction);

struct Opening {
    double time;
    int fitting;
};
/// When to open what is shut on a path, but for what the path itself opens in time. In the order of the times.
std::vector<Opening> openingsOn(int lead);

} // namespace Walk
