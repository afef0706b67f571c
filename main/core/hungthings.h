#pragma once
// Pictures, curtains, wall lamps: what is flat, has its back to a wall or a window, and doesn't stand on the floor.

#include "engine/views.h"

struct HungThing {
    int part;
    PickHit on; // a wall, a window or a door
};
/// All of the current level; searched once for each state of the design.
const std::vector<HungThing> &thingsOnWalls();
