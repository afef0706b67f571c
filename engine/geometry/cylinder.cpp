/*
 * Builds cylinders and poles, which may taper towards the top, by turning two rows of points about
 * the upright axis. The side is a band between the rows, discs close the ends, and a cylinder with
 * less than a full turn gets two cut faces.
 */
#include "engine/geometry/lathe.h"

namespace engine
{

enum { Side, Top, Bottom, Cut };

void build(SurfaceBuilder &surface, const CylinderParameter &p)
{
    const Turn turn(p.start, p.end);
    Lathe lathe(surface, turn, std::clamp(p.divisions, 3, 80));
    const double bottomRadius = 0.5, topRadius = bottomRadius * fraction(p.topRatio);
    const int axis[2] = {surface.vertex({0, 0, 0}), surface.vertex({0, 0, 1})};
    const int bottom = lathe.row(bottomRadius, 0), top = lathe.row(topRadius, 1);
    // At right angles to the slanting side, whose height is 1: with a top radius of 0 the side
    // runs along (-0.5, 1) and the normal is (1, 0.5).
    const Vec2 normal{1, bottomRadius - topRadius};
    lathe.band(bottom, top, normal, normal, Side);
    lathe.disc(top, axis[1], true, Top);
    lathe.disc(bottom, axis[0], false, Bottom);
    if (p.closed && !turn.whole) {
        const int last = lathe.divisions();
        // If the top has shrunk to a point, the row's own vertex is used there instead of the one
        // on the axis.
        const int peak = topRadius > 0 ? axis[1] : lathe.at(top, 0);
        surface.flat({axis[0], lathe.at(bottom, 0), lathe.at(top, 0), peak}, Cut);
        surface.flat({lathe.at(bottom, last), axis[0], peak, lathe.at(top, last)}, Cut);
    }
}

void build(SurfaceBuilder &surface, const PoleParameter &p)
{
    Lathe lathe(surface, Turn(0, 360), std::clamp(p.corners, 3, 100));
    const int bottom = lathe.row(0.5, 0), top = lathe.row(0.5 * fraction(p.topRatio), 1);
    const Vec2 normal{1, 0.5 - 0.5 * fraction(p.topRatio)};
    lathe.band(bottom, top, normal, normal, Side, false);
    if (p.closed) {
        lathe.disc(top, -1, true, Top);
        lathe.disc(bottom, -1, false, Bottom);
    }
}

} // namespace engine
