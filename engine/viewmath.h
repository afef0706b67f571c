#pragma once
// The two forms of a view, by eye and by angles, and turning a view about a point.

#include "engine/views.h"

#include <array>

View toView(const ViewAngles &angles);
ViewAngles toAngles(const View &view);

/// The start view carried along when the scene around the pivot is seen from other angles: eye and line of sight
/// keep their place relative to the pivot.
View turnedAbout(const View &start, const Vec3 &pivot, double elevation, double direction);

/// The view turned as a whole, head included, about an axis (a unit vector) through its eye.
View turnedInPlace(const View &start, const Vec3 &axis, double degrees);

std::array<Vec3, 8> corners(const Box3 &box);
