#pragma once
// What has to give way to a smaller wall keeps in the design where it belongs, and takes that size and place again as
// soon as there is room: a door whose wall was low for a while, a clock that had to hang lower.
//
//     const Whereabouts start = whereaboutsOf(clock);          // before a change
//     setWhereabouts(clock, {whereThereIsRoom(home), home});   // after each step, `home` carried along from `start`
//
// Who carries the thing along carries both places. What gives way always counts from the one that it belongs to, never
// from the squeezed one, so nothing adds up. That ends by itself as soon as anybody else places or sizes the thing:
// then it no longer stands where it had given way to.

#include "main/core/sceneobject.h"

/// In the coordinates of the thing's own frame, so that both go along with a room or storey around it.
struct Whereabouts {
    Placement now, home; // the same, unless it has given way
    bool operator==(const Whereabouts &) const = default;
    bool hasGivenWay() const { return now != home; }
};
Whereabouts whereaboutsOf(const SceneObject &thing);
void setWhereabouts(const SceneObject &thing, const Whereabouts &to);

/// How far what hangs on a wall has to go along one of the wall's axes, from where it is `now`, to reach beyond the
/// wall no more than this share of what it did at the start. What is too large comes to the foot or the middle.
double wayWithinWall(const Box3 &wall, const Box3 &start, const Box3 &now, int axis, double share);
