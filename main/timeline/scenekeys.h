#pragma once
// Paths and motions of the scene as tracks, and back.

#include "main/timeline/sheet.h"

namespace Timeline
{

/// The views, then a track of starts for each part in the order of their first ones. Deleted parts are left out.
std::vector<Track> readPath(int lead);
/// The path keeps its name. A track without starts is kept as one at a time below 0.
void writePath(int lead, const std::vector<Track> &tracks);

struct MotionOptions {
    MotionEnd end = MotionEnd::Stay;
    int repetitions = 1; // 0: until the part is clicked again
    bool sound = false;
    bool operator==(const MotionOptions &) const = default;
};

/// A part without a motion gives one key that changes nothing.
Track readMotion(int part);
MotionOptions readMotionOptions(int part);
/// Gives the part a model and a motion where it has none.
void writeMotion(const Track &track, const MotionOptions &options);
/// Seconds from a start to the end of the last repetition; infinite when there is none.
double runningTime(int part);

/// Where a part that rests at `base` in its parent stands with the values of the key, and the key that puts it at
/// `placed`.
Placement ToPartsOffset(const Placement &base, const MotionKey &key, int parent = 0);
MotionKey keyOf(const Placement &base, const Placement &placed, int parent = 0);

} // namespace Timeline
