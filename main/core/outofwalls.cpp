/*
 * Moves things out of walls, in plan only. All shifts that bring a thing onto one side of a wall
 * form a convex polygon, so the thing is free of the wall sides when the zero shift lies in none
 * of these polygons, and the shortest ways out end on the border of their union. wayOutOfWalls
 * searches from where a thing stands, through a StandingRoom of growing reach. wayBackFromWalls
 * corrects a move already made. Heights only decide which walls count.
 */
#include "main/core/outofwalls.h"

#include "main/core/holding.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/core/wallsection.h"

#include <algorithm>
#include <clipper.hpp>

using glm::dvec2;

namespace
{
constexpr double Touch = 0.5; // so deep in a wall still counts as against it
constexpr double UnitsOfMillimetre = 1000;
constexpr double Skirting = 100; // boards of this height are in nobody's way
constexpr double Stair = 800;    // from the garden to the floor of a house

double cross(const dvec2 &a, const dvec2 &b) { return a.x * b.y - a.y * b.x; }

using ClipperLib::Path;

// One pass over the sorted points builds the lower side, a second over the reversed points the
// upper side. The result runs anticlockwise, on which depthIn and shareUpTo rely.
Path hullOf(std::vector<dvec2> points)
{
    std::ranges::sort(points, [](const dvec2 &a, const dvec2 &b) { return std::pair(a.x, a.y) < std::pair(b.x, b.y); });
    std::vector<dvec2> hull;
    for (const bool back : {false, true}) {
        const size_t start = hull.size();
        for (const dvec2 &point : points) {
            // The second pass must not take away points of the first, hence the start. Points on a
            // straight line and double ones go as well.
            while (hull.size() > start + 1 && cross(hull.back() - hull[hull.size() - 2], point - hull.back()) <= 0)
                hull.pop_back();
            hull.push_back(point);
        }
        // The last point of each pass is the first one of the other.
        hull.pop_back();
        if (!back)
            std::ranges::reverse(points);
    }
    Path path;
    // Clipper reckons in whole numbers: 12.3456 becomes 12346.
    for (const dvec2 &point : hull)
        path.emplace_back(std::llround(point.x * UnitsOfMillimetre), std::llround(point.y * UnitsOfMillimetre));
    return path;
}

dvec2 pointOf(const ClipperLib::IntPoint &point) { return dvec2(point.X, point.Y) / UnitsOfMillimetre; }

/// How deep the place lies in the polygon, which runs anticlockwise.
double depthIn(const Path &hull, const dvec2 &place)
{
    // The least distance to the left of any edge. In a square from 0 to 10 the place (3, 5) lies 3
    // deep, and (-2, 5) gives -2.
    double depth = HUGE_VAL;
    for (size_t i = 0; i < hull.size(); ++i) {
        const dvec2 a = pointOf(hull[i]), way = pointOf(hull[(i + 1) % hull.size()]) - a;
        depth = std::min(depth, cross(way, place - a) / glm::length(way));
    }
    return depth;
}

dvec2 middleOf(const SceneObject &thing)
{
    const Box3 box = thing.viewBox();
    return dvec2(box.min + box.max) / 2.0;
}

/// At the height of the thing, and where it was before it rose so far. Nothing is low enough for the gap between the
/// ground and an outer wall; what is above the ceiling is in nobody's way.
WallSection wallsAround(const SceneObject &thing, double reach, std::span<const SceneObject> without, double rise = 0)
{
    constexpr double Gap = 500;
    Box3 box = thing.viewBox();
    if (isForRoofs(thing)) // the walls that bear its roof reach up behind its lower edge
        box.min.z = box.max.z;
    // Skirting boards are passed over, but a low thing is still cut no higher than its middle: one
    // 60 high at 30, not at 100.
    const double foot = std::min(box.min.z + Skirting, (box.min.z + box.max.z) / 2);
    double top = box.max.z - Touch;
    // A thing 60 high on a floor at 0 counts as reaching up to 500, or to the ceiling if that is
    // lower.
    if (top < box.min.z + Gap)
        top = std::max(top, std::min(box.min.z + Gap, spaceAt(Vec3(middleOf(thing), foot), without).ceiling));
    // After a rise of 300 a foot at 100 is looked for from -200 on; after a descent the top goes
    // up instead. So walls at the former height count too.
    return WallSection({Vec3(dvec2(box.min) - reach, std::min(foot, foot - rise)),
                        Vec3(dvec2(box.max) + reach, std::max(top, top - rise))},
                       without);
}

/// The ways over the plan that lead the thing into these walls, with so much air before it; of those that are longer
/// than `reach` not all.
ClipperLib::Paths waysInto(const WallSection &walls, const SceneObject &thing, double before = 0,
                           double reach = HUGE_VAL)
{
    std::array<Vec3, 8> corners = thing.corners();
    // Four corners are pushed along the direction from corner 2 to corner 0, so the thing grows by
    // this much on that side alone.
    const Vec3 front = before > 0 ? glm::normalize(corners[0] - corners[2]) * before : Vec3(0);
    for (const int corner : {0, 1, 4, 5})
        corners[corner] += front;
    dvec2 low(HUGE_VAL), high(-HUGE_VAL);
    for (const Vec3 &corner : corners) {
        low = glm::min(low, dvec2(corner) - reach);
        high = glm::max(high, dvec2(corner) + reach);
    }
    ClipperLib::Paths taken;
    // A side wholly beyond the widened box can't be met within the reach. With the default reach
    // none is left out.
    for (const WallSection::Side &side : walls.sides()) {
        if (glm::any(glm::lessThan(glm::max(side.from, side.to), low)) ||
            glm::any(glm::greaterThan(glm::min(side.from, side.to), high)))
            continue;
        // Each end of the side less each corner of the thing. For a thing from 0 to 600 and a wall
        // at 500 the shifts run from -100 to 500: 0 is among them, and -100 is the short way out.
        std::vector<dvec2> ways;
        for (const Vec3 &corner : corners)
            for (const dvec2 &end : {side.from, side.to})
                ways.push_back(end - dvec2(corner));
        if (Path hull = hullOf(std::move(ways)); std::ranges::count(taken, hull) == 0) // a wall is cut at many heights
            taken.push_back(std::move(hull));
    }
    return taken;
}

bool leadsInto(const ClipperLib::Paths &taken, const dvec2 &way)
{
    return std::ranges::any_of(taken, [&way](const Path &hull) { return depthIn(hull, way) > Touch; });
}

/// Those that lead just past all of them, the shortest first.
std::vector<dvec2> waysBeside(const ClipperLib::Paths &taken)
{
    ClipperLib::Clipper clipper;
    clipper.AddPaths(taken, ClipperLib::ptSubject, true);
    ClipperLib::Paths edges;
    // Once the polygons are merged, a way past one wall can't end within another. Borders of holes
    // are kept, so a free spot with walls all round is found too.
    clipper.Execute(ClipperLib::ctUnion, edges, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
    std::vector<dvec2> ways;
    for (const Path &edge : edges)
        for (size_t i = 0; i < edge.size(); ++i)
            ways.push_back(nearestOn(pointOf(edge[i]), pointOf(edge[(i + 1) % edge.size()]), dvec2(0)));
    std::ranges::sort(ways, {}, [](const dvec2 &way) { return glm::length(way); });
    return ways;
}

bool isStoppedByWalls(const SceneObject &object)
{
    return !object.isShape() && isThing(object) && !isFitting(object.part);
}

bool standFree(std::span<const SceneObject> things)
{
    return std::ranges::all_of(things, [things](const SceneObject &thing) {
        // The things don't stand in each other's way, so all are left out. The test of the middle
        // catches one that is wholly within a thick wall and meets none of its sides.
        const WallSection walls = wallsAround(thing, 0, things);
        return !walls.isInWall(middleOf(thing)) && !leadsInto(waysInto(walls, thing), dvec2(0));
    });
}

/// The share of the way at which it would lead deeper into the polygon than this; 1 where it never does.
double shareUpTo(const Path &hull, const dvec2 &from, const dvec2 &way, double depth)
{
    // Each edge narrows the share of the way that lies inside. If a thing starts 200 before an
    // edge and comes 500 nearer to it, it reaches the edge at 0.4 and is deeper than Touch from
    // 0.401 on; the answer is then 0.4.
    double enters = 0, leaves = 1, reached = 0;
    for (size_t i = 0; i < hull.size(); ++i) {
        const dvec2 a = pointOf(hull[i]), side = glm::normalize(pointOf(hull[(i + 1) % hull.size()]) - a);
        const double start = cross(side, from - a) - depth, growth = cross(side, way);
        if (growth > 0) {
            enters = std::max(enters, (Touch - start) / growth);
            reached = std::max(reached, -start / growth);
        } else if (start + growth < Touch) {
            // What starts outside this edge and doesn't come nearer never gets in, so nothing is
            // left between entering and leaving.
            leaves = start < Touch ? 0 : std::min(leaves, (Touch - start) / growth);
        }
    }
    // An empty span means that the way misses the polygon, and all of it may be gone.
    return enters < leaves ? std::min(reached, 1.0) : 1;
}

double widthOf(const SceneObject &thing)
{
    // Taken between corners, since the view box of a turned thing is wider than the thing.
    const std::array<Vec3, 8> corners = thing.corners();
    return glm::distance(dvec2(corners[0]), dvec2(corners[3]));
}
} // namespace

// The walls are gathered further out than the reach by the thing's width, so that those around the
// end of the longest way are known too.
StandingRoom::StandingRoom(const SceneObject &thing, const dvec2 &side, double reach)
    : m_reach(reach), m_walls(wallsAround(thing, reach + widthOf(thing), {&thing, 1})), m_side(side)
{
    if (const auto face = m_walls.isInWall(side) ? m_walls.faceNear(side, reach) : std::nullopt)
        m_side = face->point + face->out; // or the thing would go to the other side
}

std::optional<dvec2> StandingRoom::wayTo(const SceneObject &thing, double before) const
{
    if (!isStoppedByWalls(thing))
        return dvec2(0);
    const std::array<Vec3, 8> corners = thing.corners();
    const Path outline = hullOf({corners.begin(), corners.end()});
    const dvec2 middle = middleOf(thing);
    // The middle has to end up outside the walls and in sight of the chosen side, or the moved
    // outline has to cover that side.
    const auto isHere = [&](const dvec2 &way) { // or it ends round a corner of the room
        return glm::length(way) <= m_reach && !m_walls.isInWall(middle + way) &&
               (m_walls.isFree(m_side, middle + way) || depthIn(outline, m_side - way) > 0);
    };
    // Frames are disregarded only when no way is found that respects them. If that fails too, the
    // answer is empty.
    for (const bool withFrames : {true, false}) {
        const ClipperLib::Paths taken =
            waysInto(withFrames ? m_walls : m_walls.withoutFrames(), thing, before, m_reach);
        if (!leadsInto(taken, dvec2(0)) && isHere(dvec2(0)))
            return dvec2(0);
        const std::vector<dvec2> ways = waysBeside(taken);
        if (const auto way = std::ranges::find_if(ways, isHere); way != ways.end())
            return *way;
    }
    return {};
}

std::vector<dvec2> StandingRoom::waysAnywhere(const SceneObject &thing) const
{
    // As in wayTo, but a way may end on the other side of a wall; wayOutOfWalls judges which of
    // them to prefer.
    std::vector<dvec2> ways = waysBeside(waysInto(m_walls, thing, 0, m_reach));
    std::erase_if(ways, [this, middle = middleOf(thing)](const dvec2 &way) {
        return glm::length(way) > m_reach || m_walls.isInWall(middle + way);
    });
    return ways;
}

std::optional<dvec2> StandingRoom::outOfWall() const
{
    const auto face = m_walls.faceNear(m_side, m_reach);
    return face ? std::optional(face->out) : std::nullopt;
}

Vec3 wayOutOfWalls(const SceneObject &thing, const std::optional<dvec2> &side)
{
    if (!isStoppedByWalls(thing) || standFree({&thing, 1}))
        return Vec3(0);
    const double foot = thing.viewBox().min.z;
    const dvec2 middle = middleOf(thing), place = side.value_or(middle);
    const auto floorAt = [&](const dvec2 &there) { return spaceAt(Vec3(there, foot + Skirting), {&thing, 1}).floor; };
    const auto isInside = [](const dvec2 &there, double floor) {
        return isBetweenWalls(Vec3(there, floor + HeadRoom));
    };
    const double here = floorAt(place);
    const bool isHereInside = isInside(place, here);
    // Of those behind a wall: a room like this one, one on the same floor, any place.
    const auto strangeness = [&](const dvec2 &there) {
        const double floor = floorAt(there);
        // A floor at 2700 seen from one at 0 gives 2; the garden seen from a room 500 above it
        // gives 1.
        return std::abs(floor - here) > Stair ? 2 : int(isInside(there, floor) != isHereInside);
    };
    dvec2 next(0);
    int least = INT_MAX;
    constexpr int Widenings = 6;
    double reach = widthOf(thing);
    // The reach doubles: a thing 600 wide is tried with 600, 1200 and so on up to 19200. After two
    // rounds a place like the present one is good enough, and the search ends.
    for (int i = 0; i < Widenings && !(least == 0 && i > 1); ++i, reach *= 2) {
        const StandingRoom room(thing, place, reach);
        if (const auto way = room.wayTo(thing))
            return Vec3(*way, 0);
        // The ways come shortest first and only a less strange place replaces the one found, so
        // among equals of one round the shortest wins.
        for (const dvec2 &way : room.waysAnywhere(thing))
            if (const int found = least > 0 ? strangeness(middle + way) : least; found < least) {
                least = found;
                next = way;
            }
    }
    // Still zero if no round has found a way: the thing then stays where it is.
    return Vec3(next, 0);
}

// The things are already at their new place and came there by `way`, so the result is to be added
// to that place. There must be a rise for each thing.
Vec3 wayBackFromWalls(std::span<const SceneObject> things, const dvec2 &way, std::span<const double> rises,
                      const std::optional<Vec3> &grabbed)
{
    // Without a grabbed point even things that now stand free go on to the check below, as they
    // may have passed through a wall.
    if (things.empty() || !std::ranges::all_of(things, isStoppedByWalls) || (grabbed && standFree(things)))
        return Vec3(0);
    const Box3 box = things[0].viewBox();
    const dvec2 middle = middleOf(things[0]), size(box.max - box.min);
    const double length = glm::length(way), width = std::max(size.x, size.y);
    std::vector<WallSection> around;
    ClipperLib::Paths taken;
    for (size_t i = 0; i < things.size(); ++i) {
        around.push_back(wallsAround(things[i], length + width, things, rises[i]));
        std::ranges::copy(waysInto(around[i], things[i]), std::back_inserter(taken));
    }
    const WallSection &walls = around[0];
    std::vector<double> depths; // what stood in a wall may stay there
    // The shift -way is the place they came from. What was 30 deep in a wall there may be up to
    // 30.5 deep now.
    for (const Path &hull : taken)
        depths.push_back(std::max(depthIn(hull, -way), 0.0));
    const auto isFree = [&](const dvec2 &there) {
        for (size_t i = 0; i < taken.size(); ++i)
            if (depthIn(taken[i], there) > depths[i] + Touch)
                return false;
        return !walls.isInWall(middle + there);
    };
    if (grabbed) {
        if (isFree(dvec2(0)))
            return Vec3(0);
        constexpr double Step = 10, Near = 100;
        const dvec2 from(*grabbed);
        // Goes back towards the start in steps of 10 until it is out of the wall or within 10 of
        // the start.
        dvec2 mouse = from + way; // in a wall it counts as before it
        while (walls.isInWall(mouse) && glm::distance(mouse, from) > Step)
            mouse += glm::normalize(from - mouse) * Step;
        const bool isInNextRoom = !walls.isFree(from, mouse);
        // In the next room a thing 600 wide must have its middle within 400 of the mouse, along
        // each axis. In the same room the correction may not be longer than the move.
        const auto isNear = [&](const dvec2 &further) { // there it stays under the mouse
            return isInNextRoom ? glm::all(glm::lessThan(glm::abs(mouse - middle - further), size / 2.0 + Near))
                                : glm::length(further) <= length;
        };
        // Each thing is checked along the line from its own former middle to the corrected one.
        const auto staysOnItsSide = [&](const dvec2 &further) { // also what goes along
            for (size_t i = 0; i < things.size(); ++i)
                if (const dvec2 now = middleOf(things[i]); !around[i].isFree(now - way, now + further))
                    return false;
            return true;
        };
        for (const dvec2 &further : waysBeside(taken))
            if (isNear(further) && isFree(further) && walls.isFree(mouse, middle + further) &&
                (isInNextRoom || staysOnItsSide(further)))
                return Vec3(further, 0);
    }
    // No mouse, or no fitting way beside the walls: all stop together where the first of them
    // would go deeper than it was.
    double share = 1;
    for (size_t i = 0; i < taken.size(); ++i)
        share = std::min(share, shareUpTo(taken[i], -way, way, depths[i]));
    // The whole way has been gone already, so the rest is taken back: a share of 0.4 of a way of
    // 1000 gives -600.
    return Vec3(way * (share - 1), 0);
}
