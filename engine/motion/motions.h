#pragma once
// What the sources about motions share.

#include "engine/motion/motionstate.h"

namespace engine
{

/// Null when the part has no motion.
const MotionData *motionOf(int part);
/// The time of the last key.
double lengthOf(const MotionData &motion);
MotionKey keyAt(const MotionData &motion, double time);

/// The part and the parts on its route, and on theirs in turn, each once.
std::vector<int> withRoute(int part);

/// Starts the motions of the part and its route as at that time of a time line. False when none of them has one.
bool startMotions(int part, TimeLine line, double time, bool mayStop);
/// The same at the moment of the time line that was set last.
bool startMotions(int part, bool mayStop);
/// Moves the motions of a time line on to a time.
void moveMotions(TimeLine line, double time);

} // namespace engine
