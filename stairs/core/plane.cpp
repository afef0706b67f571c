/*
 * Makes and cuts the outlines of flat pieces, as lists of points whose last one joins the first
 * again. Rectangles, and bands along a two-point line, run lower start, lower end, upper end,
 * upper start, and the bays of the balustrade index their corners in that order. Cuts from above
 * and from below share one routine that differs only in a sign.
 */
#include "stairs/core/plane.h"

#include <cmath>

namespace stairs
{
namespace
{
/// `kept` is 1 for what lies above the height, -1 for what lies below.
Outline cutAt(const Outline &outline, double height, int kept)
{
    Outline rest;
    for (size_t i = 0; i < outline.size(); ++i) {
        const Point2D a = outline[i], b = outline[(i + 1) % outline.size()];
        const double atA = (a.y - height) * kept, atB = (b.y - height) * kept;
        if (!(atA < 0))
            rest.push_back(a);
        // Only an edge whose ends lie strictly on opposite sides gets a new point, so a corner on
        // the cut isn't doubled. From y = 0 to y = 10, cut at 4 with the lower part kept, the
        // distances are 4 and -6, which puts the point at 4/10 of the edge.
        if (atA * atB < 0)
            rest.push_back({a.x + (b.x - a.x) * atA / (atA - atB), height});
    }
    return rest;
}
} // namespace

std::optional<Point2D> IntersectSegments(Point2D a1, Point2D a2, Point2D b1, Point2D b2)
{
    const Point2D a{a1.x - a2.x, a1.y - a2.y}, b{b2.x - b1.x, b2.y - b1.y};
    const double determinant = a.x * b.y - a.y * b.x;
    // Also true when either segment has no length.
    if (std::abs(determinant) < 1e-10)
        return {};
    // Counts from a2 towards a1 and isn't held to 0..1, so the crossing may lie beyond the
    // segments.
    const double t = ((b2.x - a2.x) * b.y - (b2.y - a2.y) * b.x) / determinant;
    return Point2D{a2.x + t * a.x, a2.y + t * a.y};
}

Point2D RotatedAbout(Point2D point, double angle, Point2D centre)
{
    const double dx = point.x - centre.x, dy = point.y - centre.y, cos = std::cos(angle), sin = std::sin(angle);
    return {centre.x + dx * cos - dy * sin, centre.y + dx * sin + dy * cos};
}

Outline rectangle(double from, double to, double bottom, double top)
{
    return {{from, bottom}, {to, bottom}, {to, top}, {from, top}};
}

Outline band(const Outline &line, double bottom, double top)
{
    Outline outline;
    for (const Point2D &point : line)
        outline.push_back({point.x, point.y + bottom});
    for (const Point2D &point : reversed(line))
        outline.push_back({point.x, point.y + top});
    return outline;
}

Outline joined(Outline first, const Outline &second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

Outline reversed(const Outline &line) { return {line.rbegin(), line.rend()}; }
Outline partBelow(const Outline &outline, double height) { return cutAt(outline, height, -1); }
Outline partAbove(const Outline &outline, double height) { return cutAt(outline, height, 1); }
} // namespace stairs
