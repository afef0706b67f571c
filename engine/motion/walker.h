#pragma once
// How an eye gets through the scene: stopped by what is shown, carried by the floors.

#include "engine/basics.h"

namespace engine
{

struct WalkResult {
    Vec3 eye;
    bool stopped = false; // by a wall or a step that is too high
};
struct WalkManner {
    bool onFloors = false; // moves level and sets the eye at its height above the floor
    bool sliding = false;  // goes on along what stops it
};

/// Follows the walk mode of the engine as to collisions, eye height and steps.
WalkResult walk(const Vec3 &eye, const Vec3 &way, WalkManner manner);

} // namespace engine
