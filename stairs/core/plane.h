#pragma once
// Outlines in a plane: in the plan (x, y), or in the plane of a side (x along it, y upwards).

#include "engine/basics.h"

#include <optional>
#include <vector>

namespace stairs
{
using Point2D = Vec2;
using Outline = std::vector<Point2D>;

/// On the line through p with slope k; a level line gives p's own x.
inline double XOnLineAtY(Point2D p, double k, double y) { return k == 0 ? p.x : p.x + (y - p.y) / k; }
inline double YOnLineAtX(Point2D p, double k, double x) { return p.y + (x - p.x) * k; }
/// Where the lines through both segments cross; nothing when they are parallel.
std::optional<Point2D> IntersectSegments(Point2D a1, Point2D a2, Point2D b1, Point2D b2);
/// Anticlockwise, by an angle in radians.
Point2D RotatedAbout(Point2D point, double angle, Point2D centre);

Outline rectangle(double from, double to, double bottom, double top);
/// The strip that follows a line, between two heights above it.
Outline band(const Outline &line, double bottom, double top);
Outline joined(Outline first, const Outline &second);
Outline reversed(const Outline &line);
/// What is left of an outline that is cut off at a height.
Outline partBelow(const Outline &outline, double height);
Outline partAbove(const Outline &outline, double height);
} // namespace stairs
