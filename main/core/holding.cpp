#include "main/core/holding.h"

#include "HostUtil/partsattributes.h"
#include "HostUtil/walldisplay.h"
#include "engine/angles.h"
#include "engine/blocks.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/coordinates.h"
#include "main/core/fittings.h"
#include "main/core/hungthings.h"
#include "main/core/outofwalls.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/foundation/grid.h"
#include "main/foundation/state.h"

#include <algorithm>

namespace
{
constexpr double Touch = 2;    // what is nearer touches
constexpr double Deepest = 60; // what reaches further into something doesn't stand on it
constexpr Vec3 Up(0, 0, 1);

using Objects = std::span<const SceneObject>;

/// On the chosen storey, else on the floor nearest in height.
Space spaceFor(const Vec3 &place, bool followsTab, Objects without)
{
    return followsTab ? workspaceAt(place, without) : spaceBelow(place + Up * StepHeight, without);
}

/// Where an upright ray comes out of the body again, which may surround its start.
bool leavesThere(const PickHit &hit, const Vec3 &direction)
{
    const Box3 box = boxOf(hit);
    return direction.z < 0 ? hit.point.z < box.min.z + Touch && hit.point.z < box.max.z - Touch
                           : direction.z > 0 && hit.point.z > box.max.z - Touch && hit.point.z > box.min.z + Touch;
}

/// The surfaces nearest to the place among those that the ray enters up to so far before and behind it. A lamp holds
/// nothing.
std::vector<PickHit> touching(const Vec3 &place, const Vec3 &direction, Objects without, double before = Touch)
{
    std::vector<PickHit> hits = wholeHouseAlong({place - direction * before, direction}, without);
    std::erase_if(hits, [&](const PickHit &hit) {
        return hit.distance > before + Touch || leavesThere(hit, direction) || bearsNothing(hit);
    });
    const auto gap = [before](const PickHit &hit) { return std::abs(hit.distance - before); };
    const double least = hits.empty() ? 0 : gap(std::ranges::min(hits, {}, gap));
    std::erase_if(hits, [&](const PickHit &hit) { return gap(hit) > least + Touch; });
    return hits;
}

/// The middle of the box's foot or top, and four points around it.
std::array<Vec3, 5> pointsOf(const Box3 &box, double height, double share = 0.3)
{
    const Vec3 middle((box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2, height);
    const double x = (box.max.x - box.min.x) * share, y = (box.max.y - box.min.y) * share;
    return {middle, middle + Vec3(x, y, 0), middle + Vec3(-x, y, 0), middle + Vec3(x, -y, 0), middle - Vec3(x, y, 0)};
}

Vec3 middleOfUnderside(const SceneObject &thing)
{
    const std::array<Vec3, 8> corners = thing.corners();
    return (corners[0] + corners[3]) / 2.0;
}

Vec3 upOf(const SceneObject &thing)
{
    const std::array<Vec3, 8> corners = thing.corners();
    return glm::normalize(corners[4] - corners[0]);
}

/// The surface on which it lies, however steep that is.
std::vector<PickHit> surfaceUnder(const SceneObject &thing)
{
    constexpr double Upright = 0.1;
    const Vec3 up = upOf(thing);
    return up.z > Upright ? touching(middleOfUnderside(thing), -up, {&thing, 1}) : std::vector<PickHit>();
}

/// The same where it lies askew.
std::vector<PickHit> slopeUnder(const SceneObject &thing)
{
    constexpr double Askew = 0.9999;
    return upOf(thing).z < Askew ? surfaceUnder(thing) : std::vector<PickHit>();
}

/// Along a slope, up it and out of it; of a level surface those of the panes.
glm::dmat3 axesOf(const Vec3 &normal)
{
    constexpr double Level = 1e-4;
    const double fall = glm::length(glm::dvec2(normal));
    const Vec3 along = fall > Level ? Vec3(-normal.y, normal.x, 0) / fall : Vec3(1, 0, 0);
    return fall > Level ? glm::dmat3(along, glm::cross(normal, along), normal) : glm::dmat3(1);
}

/// On which something lies there that comes from a slope. No solar panel lies on another one.
std::optional<PickHit> surfaceBelow(const Vec3 &place, Objects without)
{
    const std::vector<PickHit> hits = wholeHouseAlong({place + Up * HeadRoom, -Up}, without);
    const auto surface = std::ranges::find_if_not(
        hits, [](const PickHit &hit) { return bearsNothing(hit) || isForRoofs(objectOf(hit)); });
    return surface != hits.end() ? std::optional(*surface) : std::nullopt;
}

/// What stands on the floor may come to stand on a rug; what stands on furniture, on other furniture too: where that
/// goes on or is about as high, whatever is above it, such as the cupboard over a kitchen counter.
double heightAt(const Vec3 &place, const Rest &rest, Objects without)
{
    const bool onFurniture = rest.on == Rest::Furniture;
    if (onFurniture && !touching(place, -Up, without).empty())
        return place.z;
    const Space space = spaceFor(place, rest.followsTab, without);
    if (rest.on == Rest::Storey)
        return stairsHeight(space, place, rest.followsTab, without);
    if (!onFurniture)
        return groundHeight(space, place, without);
    const double near = standingHeight(space, place, without, place.z + RugHeight);
    return near > std::max(place.z - StepHeight, space.floor + RugHeight) ? near
                                                                          : standingHeight(space, place, without);
}

/// At the back of a cupboard or a shelf that is too deep to be one of `thingsOnWalls`, or of a curtain. Its middle may
/// be before a window.
std::optional<PickHit> wallBehind(const SceneObject &thing)
{
    constexpr double Recess = 120; // of a window pane in its wall
    const auto corners = thing.corners();
    const Vec3 middle = (corners[2] + corners[7]) / 2.0, backwards = corners[2] - corners[0];
    if (backwards == Vec3(0))
        return {};
    const Vec3 way = glm::normalize(backwards), high = glm::mix(middle, (corners[6] + corners[7]) / 2.0, 0.8);
    const auto behind = [&](const Vec3 &back, double reach) -> std::optional<PickHit> {
        for (const PickHit &hit : wholeHouseAlong({back - way * Touch, way}, {&thing, 1}))
            if (hit.distance < 2 * Touch || (hit.distance < reach && (isWall(hit) || fittingOf(hit))))
                return hit;
        return {};
    };
    for (const Vec3 &edge : {middle, corners[2], corners[3], corners[6], corners[7]})
        if (const auto hit = behind(glm::mix(middle, edge, 0.95), 0))
            return hit;
    if (glm::length(backwards) <= DeepestOnWall) // a plant only stands near the wall
        for (const Vec3 &back : {middle, high})
            if (const auto hit = behind(back, Recess))
                return hit;
    return {};
}

/// The building below something that was built into a room or storey, down to its foot. A wall stands on the floor's
/// edge.
std::vector<PickHit> floorUnder(const SceneObject &built)
{
    const Box3 box = built.viewBox();
    std::vector<PickHit> floors;
    for (const Vec3 &from : pointsOf(box, (box.min.z + box.max.z) / 2)) {
        std::vector<PickHit> hits = wholeHouseAlong({from, -Up}, {&built, 1});
        std::erase_if(hits, [&](const PickHit &hit) {
            return hit.point.z < box.min.z - Touch || leavesThere(hit, -Up) || isWall(hit) || fittingOf(hit) ||
                   isThing(objectOf(hit));
        });
        std::erase_if(hits, [&](const PickHit &hit) { return hit.distance > hits[0].distance + Touch; });
        floors.insert(floors.end(), hits.begin(), hits.end());
    }
    return floors;
}

} // namespace

std::array<Vec3, 5> footPoints(const Box3 &box) { return pointsOf(box, box.min.z); }

std::vector<Vec3> feetOf(const SceneObject &thing)
{
    constexpr double Foot = 20;
    if (standsOnRoot(thing)) // its leaves may lie on the floor around it
        return {thing.toView(thing.placement().position)};
    const double highest = standingBox(thing).min.z + Foot;
    std::array<std::optional<Vec3>, 4> feet;
    forEachPart(thing.part, [&](int part, const glm::dmat4 &) {
        const int model = Qmi_GetPartsModelIndex(part);
        for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape) {
            PolygonMesh mesh;
            Qmi_GetPrimitivePolygon(model, shape, -1, mesh);
            Qmi_TransferPoints(mesh.vertices, part, asLevel(EditSelection.CurrentParts));
            for (const Vec3 &point : mesh.vertices)
                for (int i = 0; i < 4 && point.z < highest; ++i)
                    if (!feet[i] || glm::dot(point - *feet[i], Vec3(i & 1 ? 1 : -1, i & 2 ? 1 : -1, 0)) > 0)
                        feet[i] = point;
        }
    });
    return feet[0] ? std::vector<Vec3>{*feet[0], *feet[1], *feet[2], *feet[3]} : std::vector<Vec3>();
}

Box3 footprintOf(const SceneObject &thing)
{
    Box3 box = standingBox(thing);
    const std::vector<Vec3> feet = feetOf(thing);
    for (int axis = 0; axis < 2 && !feet.empty(); ++axis) {
        const auto [least, most] = std::ranges::minmax(feet, {}, [axis](const Vec3 &foot) { return foot[axis]; });
        box.min[axis] = least[axis];
        box.max[axis] = most[axis];
    }
    return box;
}

Hold holdOf(const SceneObject &thing)
{
    if (thing.isShape() || !isThing(thing))
        return {Hold::Standing, floorUnder(thing)};
    const Box3 box = standingBox(thing);
    if (isStairs(thing.part))
        if (const auto floor = floorNear(pointsOf(box, box.min.z)[0], {&thing, 1}))
            if (const auto below = touching({floor->x, floor->y, box.min.z}, -Up, {&thing, 1}); !below.empty())
                return {Hold::Standing, below};
    if (!belongsToCeiling(thing.part)) {
        const auto &hung = thingsOnWalls();
        if (const auto found = std::ranges::find(hung, thing.part, &HungThing::part); found != hung.end())
            return {Hold::OnWall, found->on};
        if (const auto slope = slopeUnder(thing); !slope.empty())
            return {Hold::Standing, slope};
        const double deepest = std::min(Deepest, (box.max.z - box.min.z) / 2); // a flat thing is below its ceiling
        for (const Vec3 &foot : pointsOf(box, box.min.z))
            if (const auto below = touching(foot, -Up, {&thing, 1}, deepest); !below.empty())
                return {Hold::Standing, below, std::max(0.0, below[0].point.z - foot.z)};
        constexpr double Hairline = 10; // nobody sees it under what stands on a balcony or on a rug that has gone
        for (const Vec3 &foot : pointsOf(box, box.min.z - Hairline))
            if (const auto below = touching(foot, -Up, {&thing, 1}, Hairline); !below.empty())
                return {Hold::Standing, below};
        const double foot = standingBox(thing).min.z;
        if (foot <= Touch || std::abs(foot - baseHeight()) <= Touch)
            return {Hold::Standing, {}, foot - box.min.z}; // on the bare ground, or sunk into it
    }
    for (const Vec3 &top : pointsOf(box, box.max.z, 0.499)) // the highest corner touches a slope
        if (const auto above = touching(top, Up, {&thing, 1}); !above.empty())
            return {Hold::Hanging, above};
    if (const auto wall = belongsToCeiling(thing.part) ? std::nullopt : wallBehind(thing))
        return {Hold::OnWall, {*wall}};
    return {Hold::None, wallsAround((box.min + box.max) / 2.0, {&thing, 1})};
}

std::vector<PickHit> wallsAround(const Vec3 &place, Objects without)
{
    constexpr int Ways = 8, MostOpen = 2, Nearest = 3;
    std::vector<PickHit> walls;
    int open = 0;
    for (int way = 0; way < Ways; ++way) {
        std::vector<PickHit> hits = wholeHouseAlong({place, unitVector(0, way * 360.0 / Ways)}, without);
        std::erase_if(hits, [](const PickHit &hit) { return !isWall(hit) && !fittingOf(hit); });
        open += hits.empty();
        if (!hits.empty() && !fittingOf(hits[0])) // of two rooms wall in wall its own comes first
            walls.push_back(hits[0]);
    }
    if (open > MostOpen || walls.size() < Nearest)
        return {};
    std::ranges::sort(walls, {}, &PickHit::distance);
    walls.resize(Nearest);
    return walls;
}

Box3 standingBox(const SceneObject &thing)
{
    Box3 box = thing.viewBox();
    if (standsOnRoot(thing))
        box.min.z = thing.toView(thing.placement().position).z;
    return box;
}

Rest restOf(const SceneObject &thing, const Hold &hold, Objects without)
{
    if (thing.isShape() || !isThing(thing) || (isFitting(thing.part) && wallOf(thing.part)))
        return {};
    if (hold.kind == Hold::OnWall) // a door beside its wall waits for it
        return isFitting(thing.part) ? Rest() : Rest{Rest::Wall};
    const Box3 box = standingBox(thing);
    const bool stands = hold.kind == Hold::Standing;
    const Vec3 foot = stands && !hold.by.empty() ? hold.by[0].point : pointsOf(box, box.min.z)[0];
    if (stands && hold.by.empty() && foot.z < std::min({g_BasePlane.z, 0.0, gardenHeight()}) - Touch)
        return {}; // a pond keeps its depth
    const Space here = spaceBelow(foot + Up * StepHeight, without);
    const bool followsTab =
        isStoreyChosen() && (std::isinf(here.ceiling) || std::abs(here.floor - baseHeight()) <= StepHeight);
    if (stands && isStairs(thing.part))
        return {Rest::Storey, hold.depth, followsTab};
    if (stands && !slopeUnder(thing).empty())
        return {Rest::Slope};
    if (stands)
        return {foot.z <= groundHeight(here, foot, without) + Touch ? Rest::Floor : Rest::Furniture, hold.depth,
                followsTab};
    if (hold.kind == Hold::None && !belongsToCeiling(thing.part))
        return {};
    const double room = hold.kind == Hold::Hanging ? 0 : liftTo({Rest::Ceiling, 0, followsTab}, box, without);
    return {Rest::Ceiling, std::max(room, 0.0), followsTab};
}

double liftTo(const Rest &rest, const Box3 &box, Objects without)
{
    double lift = 0;
    if (rest.on == Rest::Ceiling) {
        const Vec3 top = pointsOf(box, box.max.z)[0];
        lift = hangingHeight(box, spaceFor(top - Up * (HeadRoom / 2), rest.followsTab, without), without) - top.z;
        if (rest.depth > 0) // but it goes below a slope
            lift = std::min(lift, 0.0);
    } else if (rest.on == Rest::Slope) {
        const Vec3 middle = (box.min + box.max) / 2.0;
        const auto surface = surfaceBelow(middle, without);
        lift = surface ? surface->point.z - middle.z : 0;
    } else if (rest.on == Rest::Storey) {
        const Vec3 foot = pointsOf(box, box.min.z)[0];
        lift = heightAt(foot, rest, without) - foot.z;
    } else if (rest.on == Rest::Floor || rest.on == Rest::Furniture) {
        const auto riseTo = [&](const Vec3 &foot) { return heightAt(foot, rest, without) - foot.z; };
        const auto feet = pointsOf(box, box.min.z + rest.depth);
        lift = riseTo(feet[0]);
        for (size_t i = 1; i < feet.size() && lift < -Touch; ++i) // it falls only when nothing holds it any more
            if (const double rise = riseTo(feet[i]); rise < (rest.on == Rest::Furniture ? Touch : StepHeight))
                lift = std::max(lift, std::min(0.0, rise));
        if (std::abs(lift) > Touch)
            lift += rest.depth;
    }
    return std::abs(lift) <= Touch ? 0 : std::round(lift * 100) / 100;
}

double hangingHeight(const Box3 &box, const Space &space, Objects without)
{
    constexpr double UsualCeiling = 2400; // above the floor
    constexpr double OverWalls = 400;     // at most, of the ceiling that lies on them
    double ceiling = space.ceiling;
    const double below = // beside a stairwell the floor is higher
        std::isfinite(ceiling) ? std::max(ceiling - HeadRoom / 2, space.floor) : space.floor + HeadRoom / 2;
    for (const Vec3 &corner : pointsOf(box, below, 0.5))
        ceiling = std::min(ceiling, spaceAt(corner, without).ceiling);
    const Vec3 foot = pointsOf(box, space.floor + 100)[0];
    const auto walls = topOfWallsAround(foot, ceiling, without);
    if (walls && *walls >= space.floor + HeadRoom && ceiling > *walls + OverWalls)
        return *walls;
    return std::isfinite(ceiling) ? ceiling : space.floor + std::max(UsualCeiling, box.max.z - box.min.z);
}

std::optional<double> topOfWallsAround(Vec3 place, double highest, std::span<const SceneObject> without)
{
    constexpr double NextFoot = 600; // above the top of a wall
    const auto encloses = [](const PickHit &hit) { return isWallShape(hit.model, hit.shape) || isRoof(hit); };
    std::optional<double> top;
    for (bool goesOn = true; goesOn && place.z < highest;) {
        goesOn = false;
        for (const Vec3 &around : {Vec3(1, 0, 0), Vec3(0, 1, 0), Vec3(-1, 0, 0), Vec3(0, -1, 0)}) {
            const std::vector<PickHit> hits = wholeHouseAlong({place, around}, without);
            const auto wall = std::ranges::find_if(hits, encloses);
            if (wall == hits.end() || !isWallShape(wall->model, wall->shape))
                continue;
            top = std::max(top.value_or(-HUGE_VAL), SceneObject::Shape(wall->model, wall->shape).viewBox().max.z);
            goesOn = true;
        }
        place.z = top.value_or(0) + NextFoot;
    }
    return top;
}

bool isForRoofs(const SceneObject &thing)
{
    constexpr double Flat = 0.1;
    constexpr int Generated = PartsAttributeId(PartsFixedBlock, 6); // in watts
    const Box3 box = thing.ownBox();
    const Vec3 size = (box.max - box.min) * glm::abs(thing.realPlacement().scale);
    if (thing.isShape() || size.z >= Flat * std::min(size.x, size.y))
        return false;
    const auto data = GetPartsAttributeBlock(thing.part);
    return data && GetPartsAttributeVar(*data, Generated).toDouble() > 0;
}

void lieOn(const SceneObject &thing, const Vec3 &point, const Vec3 &normal)
{
    const int panes = asLevel(EditSelection.CurrentParts);
    Placement placement = placementIn(thing.placement(), thing.frame(), panes);
    const glm::dmat3 turn = rotationMatrix(placement.rotation);
    placement.rotation = anglesOf(axesOf(normal) * glm::transpose(axesOf(turn[2])) * turn);
    thing.setPlacement(placementIn(placement, panes, thing.frame()));
    thing.shift(point - middleOfUnderside(thing));
}

void lieThere(const SceneObject &thing)
{
    if (const auto surface = surfaceBelow(middleOfUnderside(thing), {&thing, 1}))
        lieOn(thing, surface->point, surface->normal);
}

bool liesOnSurface(const SceneObject &thing) { return !surfaceUnder(thing).empty(); }

Vec3 alongSlope(const SceneObject &thing, const Vec3 &way)
{
    const Vec3 up = upOf(thing);
    return way - Up * (glm::dot(way, up) / up.z);
}

bool liesWhole(const SceneObject &panel, const Vec3 &way, Objects without)
{
    constexpr double Play = 5, Above = 100, Edge = 0.495; // of its sides
    const std::array<Vec3, 8> corners = panel.corners();
    const Vec3 up = upOf(panel), from = middleOfUnderside(panel) + alongSlope(panel, way) + up * Above;
    for (const double across : {-Edge, 0.0, Edge})
        for (const double along : {-Edge, 0.0, Edge}) {
            const Vec3 place = from + (corners[1] - corners[0]) * across + (corners[2] - corners[0]) * along;
            const std::vector<PickHit> hits = wholeHouseAlong({place, -up}, without);
            if (hits.empty() || std::abs(hits[0].distance - Above) > Play)
                return false;
        }
    return true;
}

std::optional<Vec3> wayOnRoof(const SceneObject &panel, double farthest, Objects without)
{
    constexpr double Step = 100;
    const std::array<Vec3, 8> corners = panel.corners();
    const Vec3 across = glm::normalize(corners[1] - corners[0]), along = glm::normalize(corners[2] - corners[0]);
    const int steps = int(farthest / Step);
    std::vector<Vec3> ways;
    for (int aside = -steps; aside <= steps; ++aside)
        for (int ahead = -steps; ahead <= steps; ++ahead)
            ways.push_back((across * double(aside) + along * double(ahead)) * Step);
    std::ranges::stable_sort(ways, {}, [](const Vec3 &way) { return glm::length(way); });
    const auto way = std::ranges::find_if(ways, [&](const Vec3 &way) { return liesWhole(panel, way, without); });
    return way != ways.end() ? std::optional(*way) : std::nullopt;
}

void turnFront(const SceneObject &part, const glm::dvec2 &out)
{
    const Vec3 way = part.fromView(Vec3(out, 0) * 1000.0) - part.fromView(Vec3(0));
    Placement placement = part.placement();
    placement.rotation.z = atan2Degrees(way.x, -way.y);
    part.setPlacement(placement);
}

/// The nearest that reaches up behind the upper half of something in this box: a railing holds no curtain.
static std::optional<WallSection::Face> wallNear(const glm::dvec2 &place, const Box3 &box, Objects without)
{
    constexpr double Everywhere = 100'000;
    for (const double reach : {AtWall, Everywhere}) {
        const glm::dvec2 around(reach);
        const Box3 space{Vec3(place - around, (box.min.z + box.max.z) / 2), Vec3(place + around, box.max.z)};
        if (const auto wall = WallSection(space, without).faceNear(place, reach))
            return wall;
    }
    return {};
}

void hangOnNearestWall(const SceneObject &part)
{
    constexpr int Looks = 3; // beside a window's frame the wall is next
    constexpr double Frame = 100;
    for (int look = 0; look < Looks; ++look) {
        const Box3 box = part.viewBox();
        const glm::dvec2 middle((box.min + box.max) / 2.0);
        const auto wall = wallNear(middle, box, {&part, 1});
        if (!wall)
            return;
        turnFront(part, wall->out);
        const auto corners = part.corners();
        const glm::dvec2 along(-wall->out.y, wall->out.x), turned((corners[0] + corners[7]) / 2.0);
        const double width = glm::distance(corners[0], corners[1]), depth = glm::distance(corners[0], corners[2]);
        double beside = glm::dot(middle - wall->point, along);
        if (look > 0 && std::abs(beside) > 1) // past the end of the wall
            beside = -std::copysign(1, beside);
        part.shift(Vec3(wall->point + along * beside + wall->out * (depth / 2) - turned, 0));
        const glm::dvec2 way(wayOutOfWalls(part));
        if (std::abs(glm::dot(way, wall->out)) < Frame && glm::length(way) < width / 2 + Frame)
            part.shift(Vec3(way, 0));
    }
}
