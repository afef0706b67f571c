#pragma once
// Walls are drawn along their centre lines and end where these meet, which would leave a notch of half their thickness
// at an outer corner.

#include "engine/walls.h"

/// The placement of a wall whose ends reach over to the far side of the walls that end there. It never juts out.
Placement closingCorners(Placement wall, const std::vector<WholeWall> &others);
