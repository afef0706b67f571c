#pragma once

/// Walls are drawn along their centre lines and end where these meet, which leaves a notch of half their thickness at
/// an outer corner. So the new wall reaches over to the far side of those that end there, without jutting out. At an
/// oblique corner the other wall does as well.
void closeCorners(int part, int newWall);
