/*
 * Turns a drawn section into a clean polyline with walls and, where it encloses something, an
 * area. The steps build on each other: points are filtered and halved, the direction is made
 * anticlockwise, each piece is tested for the side on which its inside lies, and only then are
 * walls and normals made. Piece i always runs from point i to the next one, so points may not be
 * dropped or reordered after the test.
 */
#include "engine/geometry/outline.h"

#include <algorithm>
#include <cmath>

namespace engine
{

namespace
{
constexpr double Touching = 1e-9;

bool same(const Vec2 &a, const Vec2 &b) { return std::abs(a.x - b.x) < Touching && std::abs(a.y - b.y) < Touching; }

double signedArea(const std::vector<Vec2> &points)
{
    // Positive for an anticlockwise outline; the last point is joined to the first.
    double sum = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        const Vec2 &a = points[i], &b = points[(i + 1) % points.size()];
        sum += a.x * b.y - a.y * b.x;
    }
    return sum / 2;
}

/// Whether the point lies inside the joined outline; what is enclosed twice is a hole.
bool isInside(const std::vector<Vec2> &points, const Vec2 &p)
{
    bool inside = false;
    for (size_t i = 0, j = points.size() - 1; i < points.size(); j = i++) {
        const Vec2 &a = points[i], &b = points[j];
        // Counts the edges crossed on the way to the right. The first condition rules out level
        // edges, so the division never meets a zero height.
        if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x)
            inside = !inside;
    }
    return inside;
}

Vec2 unit(double x, double y)
{
    const double length = std::hypot(x, y);
    return length > 0 ? Vec2{x / length, y / length} : Vec2{};
}
} // namespace

Outline outlineOf(const Section &section, bool joined)
{
    Outline outline;
    std::vector<bool> &smooth = outline.smooth;
    for (const SectionPoint &p : section) {
        if (!std::isfinite(p.point.x) || !std::isfinite(p.point.y))
            continue;
        constexpr double Farthest = 1e9;
        const Vec2 point{std::clamp(p.point.x, -Farthest, Farthest) / 2,
                         std::clamp(p.point.y, -Farthest, Farthest) / 2};
        // A repeated point would make a piece without length, which has no normal.
        if (!outline.points.empty() && same(outline.points.back(), point))
            continue;
        outline.points.push_back(point);
        smooth.push_back(p.smooth);
    }
    std::vector<Vec2> &points = outline.points;
    // An outline that returns to its first point counts as joined, whatever the caller asked for.
    if (points.size() > 2 && same(points.front(), points.back())) {
        points.pop_back();
        smooth.pop_back();
        joined = true;
    }
    const int count = int(points.size());
    if (count < 2)
        return outline;

    const double area = signedArea(points);
    const bool solid = std::abs(area) > 1e-12;
    if (area < 0) {
        std::reverse(points.begin(), points.end());
        // The joining piece stays the one from the last point to the first.
        smooth = std::vector<bool>(smooth.rbegin(), smooth.rend());
    }

    enum Side { Left, Right, None }; // where the inside of a piece is
    // Left holds for an anticlockwise outline, and it also serves lines that enclose nothing,
    // whose outside is then on the right.
    std::vector<Side> inside(count, Left);
    if (solid && count <= 4000) // beyond that nobody draws by hand, and the test would take long
        for (int i = 0; i < count; ++i) {
            const Vec2 &a = points[i], &b = points[(i + 1) % count];
            const Vec2 left = unit(a.y - b.y, b.x - a.x);
            const double step = 1e-7;
            const Vec2 middle{(a.x + b.x) / 2, (a.y + b.y) / 2};
            // Probes just beside the middle of the piece. On the bottom edge of an anticlockwise
            // square, left points up into the square, so the result is Left. A slit that is run
            // there and back has the same on both sides and becomes None, which gives no wall.
            const bool atLeft = isInside(points, {middle.x + step * left.x, middle.y + step * left.y});
            const bool atRight = isInside(points, {middle.x - step * left.x, middle.y - step * left.y});
            inside[i] = atLeft == atRight ? None : atLeft ? Left : Right;
        }

    const bool loop = joined && solid;
    const int pieces = loop ? count : count - 1;
    const auto normal = [&](int piece) {
        const Vec2 &a = points[piece], &b = points[(piece + 1) % count];
        const double side = inside[piece] == Right ? -1 : 1;
        return unit(side * (b.y - a.y), side * (a.x - b.x));
    };
    const auto normalAt = [&](int piece, int point) {
        // At its first point a piece meets the one before it, at its other point the one after it.
        // In a loop of 4, piece 0 gets -1 here, which wraps to 3 below.
        const int other = point == piece ? piece - 1 : piece + 1;
        const Vec2 own = normal(piece);
        if (!smooth[point] || (!loop && (other < 0 || other >= pieces)))
            return own;
        const int neighbour = (other + count) % count;
        if (inside[neighbour] != inside[piece])
            return own;
        const Vec2 next = normal(neighbour), sum{own.x + next.x, own.y + next.y};
        // Where the line folds back on itself the two normals nearly cancel, and their sum has no
        // usable direction.
        return std::hypot(sum.x, sum.y) > 1e-3 ? unit(sum.x, sum.y) : own;
    };
    for (int i = 0; i < pieces; ++i) {
        const int next = (i + 1) % count;
        if (inside[i] == Left)
            outline.walls.push_back({i, next, normalAt(i, i), normalAt(i, next)});
        else if (inside[i] == Right)
            outline.walls.push_back({next, i, normalAt(i, next), normalAt(i, i)});
    }
    if (solid)
        for (int i = 0; i < count; ++i) {
            outline.area.push_back(i);
            outline.slit.push_back(inside[i] == None);
        }
    return outline;
}

} // namespace engine
