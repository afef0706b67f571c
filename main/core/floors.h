#pragma once
// A floor may be drawn in pieces, as around the stairs: slabs that lie against each other at one height are one floor,
// ceiling or deck, however narrow they are. A table beside a floor has another height.

#include "engine/basics.h"

#include <vector>

struct FloorPiece {
    int part = -1, shape = -1;
    Box3 box; // in the coordinates of the panes
};

/// All that the shape of this part lies against, and itself; nothing for what isn't of the building, and for what is
/// altogether no wider than furniture.
const std::vector<FloorPiece> &floorAround(int part, int shape);
/// Of all that lie there the one with the largest area; empty without any.
const std::vector<FloorPiece> &widestFloor();
