/*
 * Pushes a section upwards from height 0 to 1. Both rows of vertices follow the outline's points
 * in order, so the numbers in its walls and area fit either row. Walls become upright sides, and a
 * closed shape gets caps at both ends.
 */
#include "engine/geometry/surfaces.h"

namespace engine
{

enum { Side, Start, End };

void build(SurfaceBuilder &surface, const PullParameter &p)
{
    const Outline outline = outlineOf(p.section, p.closed);
    std::vector<int> bottom, top;
    for (const Vec2 &point : outline.points) {
        bottom.push_back(surface.vertex({point.x, point.y, 0}));
        top.push_back(surface.vertex({point.x, point.y, 1}));
    }
    for (const Outline::Wall &wall : outline.walls) {
        const Vec3 from(wall.normalFrom.x, wall.normalFrom.y, 0), to(wall.normalTo.x, wall.normalTo.y, 0);
        surface.polygon({{bottom[wall.from], from}, {bottom[wall.to], to}, {top[wall.to], to}, {top[wall.from], from}},
                        Side);
    }
    if (p.closed) {
        surface.cap(outline, bottom, true, Start);
        surface.cap(outline, top, false, End);
    }
}

} // namespace engine
