#pragma once
// Pictures, curtains, wall lamps: what is flat, has its back to a wall or a window, and doesn't stand on the floor.

#include "engine/views.h"

struct HungThing {
    int part;
    std::vector<PickHit> on; // a wall, a window or a door, and others in the same place; never empty
};
/// All of the current level; searched once for each state of the design.
const std::vector<HungThing> &thingsOnWalls();
