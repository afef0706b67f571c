/*
 * Makes a plan of one storey from the walls in the scene, and tells which room lies before a
 * wall's side, at a place or over a floor. Upright walls become rectangles, those at head height
 * are united with Clipper, and the holes of that union are rooms. The outlines are then matched
 * back to the sides of the walls to give the stretches, so findRooms has to run before
 * findStretches. Outlines stand Slit before the real faces, which later steps allow for. Room
 * numbers and wall indices hold within one plan.
 */
#include "main/core/wallplan.h"

#include "engine/data/scenedata.h"
#include "engine/placement.h"
#include "main/core/fittings.h"
#include "main/core/house.h"
#include "main/core/wallsection.h"

#include <algorithm>
#include <clipper.hpp>

namespace
{
constexpr double Slit = 5;           // mm; walls with less between them touch
constexpr double UnitsInMm = 100;    // of the outlines
constexpr double SkirtingDepth = 30; // what lies on a wall belongs to the same side
constexpr double Lowest = 30;        // above the floor: the top of a skirting

glm::dvec2 pointOf(const QPointF &point) { return {point.x(), point.y()}; }

ClipperLib::Path slabOf(const WallBody &wall)
{
    ClipperLib::Path path;
    for (const glm::dvec2 &corner : wall.corners()) {
        // The signs of the corner's place push it outwards along and across, so the slab grows by
        // Slit on its four sides. Two walls 8 mm apart then overlap by 2 mm and unite, where a
        // crack would join two rooms.
        const glm::dvec2 out = glm::sign(wall.inWall(corner)) * Slit;
        const glm::dvec2 point = (corner + wall.along * out.x + wall.across * out.y) * UnitsInMm;
        path.emplace_back(std::llround(point.x), std::llround(point.y));
    }
    // A mirrored wall lists its corners the other way round. Under the non-zero rule its winding
    // of -1 would cancel the +1 of a wall that it overlaps, and leave a hole.
    if (!ClipperLib::Orientation(path))
        ClipperLib::ReversePath(path);
    return path;
}

ClipperLib::Path pathOf(const QPolygonF &polygon)
{
    ClipperLib::Path path;
    for (const QPointF &point : polygon)
        path.emplace_back(std::llround(point.x() * UnitsInMm), std::llround(point.y() * UnitsInMm));
    if (!ClipperLib::Orientation(path))
        ClipperLib::ReversePath(path);
    return path;
}

QPolygonF polygonOf(const ClipperLib::Path &path)
{
    QPolygonF polygon;
    for (const ClipperLib::IntPoint &point : path)
        polygon << QPointF(double(point.X), double(point.Y)) / UnitsInMm;
    return polygon;
}
} // namespace

WallBody::WallBody(const WholeWall &whole) : wall(whole)
{
    const glm::dmat4 toScene = matrixBetween(whole.part, 0) * placementMatrix(whole.placement);
    const Vec3 x(toScene[0]), y(toScene[1]), z(toScene[2]);
    const Vec3 foot = transformed(toScene, (whole.box.min + whole.box.max) / 2.0 - Vec3(0, 0, 0.5));
    // The columns still carry the scale, so the limit is a rise of 1 mm per metre. The strict
    // comparison also makes a wall without length or thickness not upright; wallBodies then drops
    // it, with the NaN in its directions.
    isUpright = std::abs(x.z) < 1e-3 * glm::length(x) && std::abs(y.z) < 1e-3 * glm::length(y) && z.z > 0;
    middle = glm::dvec2(foot);
    length = glm::length(x);
    thickness = glm::length(y);
    along = glm::dvec2(x) / length;
    across = glm::dvec2(y) / thickness;
    bottom = foot.z;
    top = bottom + z.z;
}

std::array<glm::dvec2, 4> WallBody::corners() const
{
    const glm::dvec2 half = along * (length / 2), side = across * (thickness / 2);
    return {middle - half - side, middle + half - side, middle + half + side, middle - half + side};
}

glm::dvec2 WallBody::inWall(const glm::dvec2 &point) const
{
    return {glm::dot(point - middle, along), glm::dot(point - middle, across)};
}

std::vector<WallBody> wallBodies()
{
    std::vector<WallBody> bodies;
    for (const WholeWall &wall : wallsWithin(0))
        if (const WallBody body(wall); body.isUpright)
            bodies.push_back(body);
    return bodies;
}

WholeWall sideInRoom(const WholeWall &wall, int piece, int face)
{
    if (wall.pieces.size() < 2 || (face != WallFront && face != WallBack))
        return wall;
    // The storey is the one on which the wall itself stands. If the plan lacks the wall, number is
    // -1, its pieces all count as room -1, and the whole wall comes back.
    const WallPlan plan(WallBody(wall).bottom);
    const int number = plan.wallOf(wall.part, piece);
    std::vector<double> middles; // of the pieces, in fractions of the length
    for (double from = 0; const auto &shape : wall.shapes) {
        // The shapes must run from left to right and match the pieces by index. Pieces of 1000,
        // 2000 and 1000 mm in a wall of 4000 have their middles at 0.125, 0.5 and 0.875.
        const double share = shape->placement.scale.x / wall.placement.scale.x;
        middles.push_back(from + share / 2);
        from += share;
    }
    const auto roomBefore = [&](size_t i) {
        const WallStretch *stretch = plan.stretchAt(number, face, middles[i]);
        return stretch ? stretch->room : -1;
    };
    const int room = roomBefore(size_t(std::ranges::find(wall.pieces, piece) - wall.pieces.begin()));
    WholeWall side = wall;
    side.pieces.clear();
    side.shapes.clear();
    for (size_t i = 0; i < wall.pieces.size(); ++i)
        if (roomBefore(i) == room) {
            side.pieces.push_back(wall.pieces[i]);
            side.shapes.push_back(wall.shapes[i]);
        }
    return side;
}

WallPlan::WallPlan(double floor) : m_floor(floor), m_walls(wallBodies())
{
    findRooms();
    findStretches();
}

void WallPlan::findRooms()
{
    ClipperLib::Clipper clipper;
    for (const WallBody &wall : m_walls)
        if (encloses(wall))
            clipper.AddPath(slabOf(wall), ClipperLib::ptSubject, true);
    ClipperLib::PolyTree tree;
    clipper.Execute(ClipperLib::ctUnion, tree, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
    // The lambda takes itself as an argument to recurse. A contour at the top gets a number for
    // the space around the house, a hole gets one for its room, and a contour inside that hole
    // takes over the room's number.
    const auto add = [&](auto &&self, const ClipperLib::PolyNode &node, int around) -> void {
        // A wall that stands free in a room is of that room.
        const int room = node.IsHole() || around < 0 ? m_roomCount++ : around;
        // Parents are stored before their children. isAround and floorOf rely on finding a room's
        // own outline before those of walls that stand free in it.
        m_outlines.push_back({polygonOf(node.Contour), room, !node.IsHole()});
        for (const ClipperLib::PolyNode *child : node.Childs)
            self(self, *child, node.IsHole() ? room : -1);
    };
    for (const ClipperLib::PolyNode *house : tree.Childs)
        add(add, *house, -1);
}

bool WallPlan::encloses(const WallBody &wall) const
{
    return wall.bottom < m_floor + HeadRoom && m_floor + HeadRoom < wall.top;
}

double WallPlan::topBehind(const glm::dvec2 &outline) const
{
    double top = -HUGE_VAL;
    for (const WallBody &wall : m_walls) {
        // How far the point lies outside the rectangle. An outline runs 5 mm before its wall and
        // passes; 12 mm would not. If no wall is there, the result is minus infinity and
        // findStretches takes no stretch.
        const glm::dvec2 beyond = glm::abs(wall.inWall(outline)) - glm::dvec2(wall.length, wall.thickness) / 2.0;
        if (encloses(wall) && std::max(beyond.x, beyond.y) < 2 * Slit)
            top = std::max(top, wall.top);
    }
    return top;
}

/// Walls are on the left of an outline, wherever it runs. Skirtings and mouldings lie on those that enclose the room,
/// and begin below their top: what stands on them is of the next storey.
void WallPlan::findStretches()
{
    const auto add = [&](const glm::dvec2 &from, const glm::dvec2 &to, int room) {
        const glm::dvec2 way = glm::normalize(to - from), outwards(way.y, -way.x);
        for (int i = 0; i < int(m_walls.size()); ++i) {
            const WallBody &wall = m_walls[i];
            const double facing = glm::dot(outwards, wall.across);
            if (std::abs(facing) < 0.9999 || wall.top < m_floor + Lowest)
                continue;
            const glm::dvec2 start = wall.inWall(from), end = wall.inWall(to);
            // This is 0 for the wall that makes the outline, and 15 for a skirting 15 mm deep that
            // lies on it. Well below 0 the side is buried in other walls; from SkirtingDepth on,
            // it stands too far into the room.
            const double before = wall.thickness / 2 + Slit - start.y * facing; // the side lies before the outline
            const auto [left, right] = std::minmax(start.x, end.x);
            const double low = std::max(left, -wall.length / 2), high = std::min(right, wall.length / 2);
            if (before > -Slit / 2 && before < SkirtingDepth && high > low + 2 * Slit &&
                wall.bottom < topBehind(wall.middle + wall.along * ((low + high) / 2) + wall.across * start.y) - Slit)
                m_stretches.push_back(
                    {i, facing > 0 ? WallBack : WallFront, low / wall.length + 0.5, high / wall.length + 0.5, room});
        }
    };
    for (const auto &[polygon, room, isOutside] : m_outlines)
        for (qsizetype i = 0; i < polygon.size(); ++i)
            add(pointOf(polygon[i]), pointOf(polygon[(i + 1) % polygon.size()]), room);

    std::ranges::sort(m_stretches, {}, [](const WallStretch &s) { return std::tuple(s.wall, s.face, s.from); });
    std::vector<WallStretch> joined;
    for (const WallStretch &next : m_stretches) {
        const bool goesOn = !joined.empty() && joined.back().wall == next.wall && joined.back().face == next.face;
        if (goesOn && joined.back().room == next.room) {
            joined.back().to = std::max(joined.back().to, next.to);
            continue;
        }
        joined.push_back(next);
        if (goesOn) // the joint is behind the partition
            joined.back().from = joined[joined.size() - 2].to = (joined[joined.size() - 2].to + next.from) / 2;
    }
    m_stretches = std::move(joined);
    // The outermost stretches are drawn out to the wall's ends, which walls at the corners may
    // hide. As the joints are closed above, a side with a stretch is then covered from 0 to 1
    // without gaps. For i = 0, i - 1 wraps to a huge number, which isOther takes as past the end.
    for (size_t i = 0; i < m_stretches.size(); ++i) {
        const auto isOther = [&](size_t other) {
            return other >= m_stretches.size() || m_stretches[other].wall != m_stretches[i].wall ||
                   m_stretches[other].face != m_stretches[i].face;
        };
        if (isOther(i - 1))
            m_stretches[i].from = 0;
        if (isOther(i + 1))
            m_stretches[i].to = 1;
    }
}

int WallPlan::wallOf(int part, int shape) const
{
    const auto found = std::ranges::find_if(m_walls, [&](const WallBody &body) {
        return body.wall.part == part && std::ranges::count(body.wall.pieces, shape) > 0;
    });
    return found != m_walls.end() ? int(found - m_walls.begin()) : -1;
}

// At a joint both stretches contain the place, and the left one wins. The pointer leads into the
// plan and lives no longer than it.
const WallStretch *WallPlan::stretchAt(int wall, int face, double place) const
{
    const auto found = std::ranges::find_if(m_stretches, [&](const WallStretch &stretch) {
        return stretch.wall == wall && stretch.face == face && stretch.from <= place && place <= stretch.to;
    });
    return found != m_stretches.end() ? &*found : nullptr;
}

std::vector<WallStretch> WallPlan::stretchesOf(int room) const
{
    std::vector<WallStretch> found;
    std::ranges::copy_if(m_stretches, std::back_inserter(found),
                         [room](const WallStretch &stretch) { return stretch.room == room; });
    return found;
}

QPolygonF WallPlan::floorOf(int room, double belowWalls) const
{
    const auto found = std::ranges::find(m_outlines, room, &Outline::room);
    if (found == m_outlines.end() || found->isAround)
        return {};
    const auto grown = [](const Outline &outline, double way) {
        ClipperLib::ClipperOffset offset(2);
        offset.AddPath(pathOf(outline.polygon), ClipperLib::jtMiter, ClipperLib::etClosedPolygon);
        ClipperLib::Paths paths;
        offset.Execute(paths, way * UnitsInMm);
        return paths;
    };
    ClipperLib::Clipper clipper;
    // The room's outline stands Slit before the faces: with belowWalls = 20 it grows by 25 mm, and
    // so ends 20 mm below the walls.
    clipper.AddPaths(grown(*found, Slit + belowWalls), ClipperLib::ptSubject, true);
    for (const Outline &outline : m_outlines) // without its own they enclose the walls and this room
        if (&outline != &*found)
            clipper.AddPaths(grown(outline, outline.isAround ? 0 : Slit), ClipperLib::ptClip, true);
    ClipperLib::Paths floor;
    // Even-odd goes by how many other outlines hold a point. In this room and the walls around it
    // that is 1, the contour of the house; in a neighbouring room it is 2 and outside 0, so both
    // are cut away.
    clipper.Execute(ClipperLib::ctIntersection, floor, ClipperLib::pftNonZero, ClipperLib::pftEvenOdd);
    // Holes have a negative area, so the largest outer contour wins, and the floor runs on below a
    // wall that stands free in the room.
    const auto whole = std::ranges::max_element(floor, {}, ClipperLib::Area);
    return whole == floor.end() ? QPolygonF() : polygonOf(*whole);
}

bool WallPlan::isAround(int room) const
{
    const auto found = std::ranges::find(m_outlines, room, &Outline::room);
    return found != m_outlines.end() && found->isAround;
}

std::vector<int> WallPlan::roomsIn(const QPolygonF &area) const
{
    std::vector<int> rooms;
    for (const Outline &outline : m_outlines)
        if (!outline.isAround && outline.polygon.intersects(area))
            rooms.push_back(outline.room);
    return rooms;
}

// A place in a wall that stands free gets the room around that wall, because outlines with
// isAround are passed over.
int WallPlan::roomAt(const glm::dvec2 &place) const
{
    int room = -1;
    for (const Outline &outline : m_outlines) // inner ones come later
        if (!outline.isAround && outline.polygon.containsPoint({place.x, place.y}, Qt::OddEvenFill))
            room = outline.room;
    return room;
}

WallPlan::FloorOwner WallPlan::ownerOfFloorAt(const glm::dvec2 &place) const
{
    FloorOwner owner{roomAt(place)};
    const auto isWithin = [&place](const Outline &outline) {
        return outline.polygon.containsPoint({place.x, place.y}, Qt::OddEvenFill);
    };
    if (owner.room >= 0 || std::ranges::none_of(m_outlines, isWithin))
        return owner;
    const auto wayTo = [&place](const Outline &outline) {
        double way = HUGE_VAL;
        for (qsizetype i = 0; i < outline.polygon.size(); ++i) {
            const glm::dvec2 from = pointOf(outline.polygon[i]),
                             to = pointOf(outline.polygon[(i + 1) % outline.polygon.size()]);
            way = std::min(way, glm::distance(nearestOn(from, to, place), place));
        }
        return way;
    };
    double wayIn = HUGE_VAL, wayOn = HUGE_VAL; // to its room, and through the wall
    for (const Outline &outline : m_outlines) {
        const double way = wayTo(outline);
        if (!outline.isAround && way < wayIn) {
            // The outline that was nearest so far becomes a candidate for the second nearest;
            // without the exchange its distance would be lost.
            wayOn = std::min(wayOn, std::exchange(wayIn, way));
            owner.room = outline.room;
        } else {
            wayOn = std::min(wayOn, way);
        }
    }
    // In a wall of 100 mm, 30 mm from the nearer room, the ways to the outlines are 35 and 75.
    // Less two slits that makes 100, the thickness, so the room gets the floor below the whole
    // wall.
    owner.belowWalls = std::max(owner.belowWalls, wayIn + wayOn - 2 * Slit);
    return owner;
}
