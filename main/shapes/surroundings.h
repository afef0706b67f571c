#pragma once
// What the house tells of a shape that is drawn into it. Points are in the coordinates of the panes.

#include "engine/basics.h"

#include <optional>

/// Of what is drawn in the plan from one point to the other, a wall or what fills the rectangle between them. It stands
/// on their plane, in a garden that lies lower on the ground there, unless it touches the edge of a floor.
double footBetween(const Vec3 &from, const Vec3 &to, bool isWall);

/// Of a wall with these ends of its foot: a storey bears on it, and in a ready room or joined to its walls it is as
/// high as they are. Nothing where the settings tell its height, as of one that leads from the house into the garden.
std::optional<double> wallHeightBetween(const Vec3 &from, const Vec3 &to);
