/*
 * Turns a section about the Z axis. The section is first brought to one side of the axis and made
 * into an outline; each of its points becomes a row of the lathe and each wall a band between two
 * rows. The rows keep the order of the points, so wall and area numbers serve for both.
 */
#include "engine/geometry/lathe.h"

namespace engine
{

enum { Side, Cut };

/// What lies beyond the axis counts as lying on it. Pieces that cross the axis are cut there.
static Section besideAxis(const Section &section, bool mirrored)
{
    Section result;
    double former = 0;
    for (SectionPoint next : section) {
        if (mirrored)
            next.point.x = -next.point.x;
        const double x = next.point.x;
        if (!result.empty() && former * x < 0) {
            const double y = result.back().point.y;
            // From (2, 0) to (-2, 4) this adds (0, 2). It needs the former x as it was before
            // clamping, while the height comes from the last stored point.
            result.push_back({{0, y + (next.point.y - y) * former / (former - x)}, false});
        }
        next.point.x = std::max(x, 0.0);
        result.push_back(next);
        former = x;
    }
    return result;
}

void build(SurfaceBuilder &surface, const RevolveParameter &p)
{
    double left = 0, right = 0;
    for (const SectionPoint &p : p.section) {
        left = std::max(left, -p.point.x);
        right = std::max(right, p.point.x);
    }
    const bool mirrored = left > right; // drawn on the other side, that is half a turn away
    const Turn turn(p.start + 180 * mirrored, p.end + 180 * mirrored);
    Lathe lathe(surface, turn, std::clamp(p.divisions, 2, 80));
    const Outline outline = outlineOf(besideAxis(p.section, mirrored), false);
    std::vector<int> rows;
    for (const Vec2 &point : outline.points)
        rows.push_back(lathe.row(point.x, point.y));
    const auto normal = [&](int point, const Vec2 &own) {
        // A smooth point on the axis gets a normal along the axis, so all pieces round it shade
        // alike.
        const bool pole = outline.smooth[point] && std::abs(outline.points[point].x) < 1e-9;
        return pole ? Vec2{0, own.y < 0 ? -1.0 : 1.0} : own;
    };
    for (const Outline::Wall &wall : outline.walls)
        lathe.band(rows[wall.from], rows[wall.to], normal(wall.from, wall.normalFrom), normal(wall.to, wall.normalTo),
                   Side, p.smoothTurn);
    if (p.closed && !turn.whole)
        for (int division : {0, lathe.divisions()}) {
            std::vector<int> vertices;
            for (int row : rows)
                vertices.push_back(lathe.at(row, division));
            surface.cap(outline, vertices, division > 0, Cut);
        }
}

} // namespace engine
