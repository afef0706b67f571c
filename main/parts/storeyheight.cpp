#include "main/parts/storeyheight.h"

#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"

#include <algorithm>

namespace
{
constexpr double Near = 20;        // of things that touch; walls stand on the edge of a floor
constexpr double FloorDepth = 400; // walls end below a floor, stairs at its top, and eaves hang below the top of walls

bool overlap(const Box3 &one, const Box3 &other)
{
    const Vec3 common = glm::min(one.max, other.max) - glm::max(one.min, other.min);
    return common.x > Near && common.y > Near;
}

/// With more than the corner of a wall that leads away from there.
bool isUnderneath(const Box3 &object, const Box3 &storey)
{
    constexpr double Corner = 250;
    const Vec3 common = glm::min(object.max, storey.max) - glm::max(object.min, storey.min);
    const Vec3 least = glm::min((object.max - object.min) / 3.0, Vec3(Corner));
    return common.x > least.x && common.y > least.y;
}

/// In the plan.
bool isWithin(const Vec3 &point, const Box3 &storey)
{
    constexpr double Edge = 150; // walls may stand on the edge of a floor
    const Vec3 outside = glm::max(storey.min - point, point - storey.max);
    return outside.x < Edge && outside.y < Edge;
}

/// Not what closes the gap between two ceilings around the stairs: that is a wall, however low.
bool isCeiling(const SceneObject &shape, const Box3 &box)
{
    const Vec3 middle = (box.min + box.max) / 2.0;
    return box.max.z - box.min.z < FloorDepth && std::ranges::any_of(
                                                     wholeHouseAlong({{middle.x, middle.y, box.max.z + 1}, {0, 0, -1}}),
                                                     [&](const PickHit &hit) { return isOf(shape, hit); });
}

double heightOfBase(const SceneObject &storey) { return storey.toView(storey.placement().position).z; }

void listWalls(const SceneObject &object, std::vector<Box3> &walls)
{
    if (!object.isShape())
        for (const WholeWall &wall : wallsWithin(object.part))
            walls.push_back(SceneObject::Shape(wall.model, wall.pieces.front()).viewBox());
}
} // namespace

std::vector<StoreyHeight> StoreyHeight::of(const std::vector<SceneObject> &moving)
{
    std::vector<StoreyHeight> storeys;
    for (const SceneObject &object : moving)
        if (isStorey(object) && object.part != EditSelection.CurrentParts &&
            isPartWithin(object.part, EditSelection.CurrentParts))
            storeys.push_back(StoreyHeight(object));
    return storeys;
}

StoreyHeight::StoreyHeight(const SceneObject &storey) : m_storey(storey), m_base(heightOfBase(storey))
{
    const Box3 box = storey.viewBox();
    m_underside = std::clamp(box.min.z, m_base - FloorDepth, m_base);
    if (m_base >= HeadRoom) // else it stands on the ground
        sortBelow(EditSelection.CurrentParts, box);
    std::erase_if(m_lamps, [this](const Follower &lamp) {
        return std::abs(lamp.box.max.z - m_underside) > Near &&
               std::ranges::none_of(m_ceilings, [&](const Follower &ceiling) {
                   return std::abs(lamp.box.max.z - ceiling.box.min.z) < Near && overlap(lamp.box, ceiling.box);
               });
    });
    leaveBodiesOfOthers(box);
    addHanging();
    addAbove();
}

StoreyHeight::Follower StoreyHeight::followerOf(const SceneObject &object)
{
    const Placement start = object.placement();
    return {object, start, object.toView(start.position), object.viewBox()};
}

void StoreyHeight::sortBelow(int part, const Box3 &storey)
{
    const int model = Qmi_GetPartsModelIndex(part);
    for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
        addBelow(SceneObject::Shape(model, shape), storey);
    for (const int child : childrenOf(part))
        if (child == m_storey.part || isFitting(child))
            continue;
        else if (isThing(SceneObject::Part(child)) || isStairs(child))
            addBelow(SceneObject::Part(child), storey);
        else
            sortBelow(child, storey);
}

void StoreyHeight::addBelow(const SceneObject &object, const Box3 &storey)
{
    Follower follower = followerOf(object);
    Box3 &box = follower.box;
    const auto head = object.isShape() ? std::nullopt : headOfStairs(object.part);
    if (head) // the handrail goes on upstairs
        box.max.z = object.toView(transformed(placementMatrix(follower.start), *head)).z;
    const double height = box.max.z - box.min.z;
    const bool isUnder = isUnderneath(box, storey);
    const bool reaches =
        isUnder && box.min.z < m_base - Near && box.max.z > m_underside - Near && box.max.z < m_base + FloorDepth;
    if (!object.isShape() && Qmi_GetPartsVisibleGroup(object.part) == GroupOnCeilings) {
        if (isUnder && box.min.z < m_base)
            m_lamps.push_back(follower);
    } else if (reaches && (head ? height >= HeadRoom : object.isShape() && !isCeiling(object, box))) {
        m_bearing.push_back(follower);
    } else if (reaches && object.isShape() && isWithin((box.min + box.max) / 2.0, storey)) {
        m_ceilings.push_back(follower);
    } else if (object.isShape() || head) {
        m_staying.push_back(box);
    }
}

/// The solid body of a whole building, which also bears another roof, would carry that and all its floors along.
void StoreyHeight::leaveBodiesOfOthers(const Box3 &storey)
{
    const auto staying = m_staying;
    std::erase_if(m_bearing, [&](const Follower &wall) {
        const auto isOnIt = [&](const Box3 &other) {
            return std::abs(other.min.z - wall.box.max.z) < Near && overlap(other, wall.box) &&
                   !isWithin((other.min + other.max) / 2.0, storey);
        };
        const bool bearsOther = wall.object.isShape() && !isWallShape(wall.object.model, wall.object.shape) &&
                                std::ranges::any_of(staying, isOnIt);
        if (bearsOther)
            m_staying.push_back(wall.box);
        return bearsOther;
    });
}

/// Where a lower roof begins, the storey's corner stands on a wall that stays with that roof: there the storey's wall
/// reaches down to it. One beside the roof does so when it would leave the roof's top.
void StoreyHeight::addHanging()
{
    const auto touch = [](const Box3 &one, const Box3 &other) {
        const Vec3 gap = glm::max(one.min, other.min) - glm::min(one.max, other.max);
        return gap.x < Near && gap.y < Near;
    };
    for (const WholeWall &wall : wallsWithin(m_storey.part)) {
        const SceneObject object = SceneObject::Shape(wall.model, wall.pieces.front());
        Hanging hanging{followerOf(object), 0, HUGE_VAL};
        const Box3 &box = hanging.wall.box;
        const auto isBorneAt = [&](double share) {
            const Vec3 point = object.toView(
                transformed(placementMatrix(wall.placement), {glm::mix(wall.box.min.x, wall.box.max.x, share), 0, 0}));
            return std::ranges::any_of(m_bearing,
                                       [&](const Follower &bearing) { return touch(bearing.box, {point, point}); });
        };
        const double corner = std::min(0.5, std::abs(wall.placement.scale.y / wall.placement.scale.x) / 2);
        if (isBorneAt(corner) && isBorneAt(0.5) && isBorneAt(1 - corner))
            continue;
        hanging.foot = box.min.z;
        for (const Follower &bearing : m_bearing) // it may have reached down before
            if (touch(bearing.box, box) && bearing.box.max.z < m_base + Near)
                hanging.foot = std::max(hanging.foot, bearing.box.max.z);
        double besideIt = 0;
        for (const Box3 &other : m_staying)
            if (touch(other, box) && other.min.z < box.min.z + Near && other.max.z > box.min.z - Near) {
                const double top = std::max(other.max.z, box.min.z);
                overlap(other, box) ? hanging.highest = std::min(hanging.highest, top)
                                    : besideIt = std::max(besideIt, top);
            }
        if (hanging.highest == HUGE_VAL)
            hanging.highest = besideIt;
        if (hanging.highest > 0)
            m_hanging.push_back(hanging);
    }
}

/// Further storeys and roofs, with what stands and hangs there.
void StoreyHeight::addAbove()
{
    const Box3 storey = m_storey.viewBox();
    std::vector<Follower> holders;
    const auto add = [&](const SceneObject &object) {
        const Follower follower = followerOf(object);
        const Box3 &box = follower.box;
        const Vec3 middle = (box.min + box.max) / 2.0;
        if (!isThing(object) && box.min.z >= storey.min.z && isWithin(middle, storey))
            holders.push_back(follower);
    };
    const std::function<void(int)> addFrom = [&](int part) {
        const int model = Qmi_GetPartsModelIndex(part);
        for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
            add(SceneObject::Shape(model, shape));
        for (const int child : childrenOf(part))
            if (child != m_storey.part)
                isPartWithin(m_storey.part, child) ? addFrom(child) : add(SceneObject::Part(child));
    };
    addFrom(EditSelection.CurrentParts);
    std::ranges::sort(holders, {}, [](const Follower &holder) { return holder.box.min.z; });
    std::vector<Box3> walls;
    std::vector<SceneObject> above;
    listWalls(m_storey, walls);
    for (const Follower &holder : holders)
        if (isBorne(holder.box, walls)) {
            m_above.push_back(holder);
            above.push_back(holder.object);
            listWalls(holder.object, walls);
        }
    m_things = Company(above);
}

/// A loft stands between the walls and a roof on them. But the roof over a loft rests on walls that pass by the loft.
bool StoreyHeight::isBorne(const Box3 &object, const std::vector<Box3> &walls) const
{
    const auto bears = [&](const Box3 &wall) {
        return overlap(wall, object) && object.min.z > wall.min.z && object.min.z < wall.max.z + FloorDepth;
    };
    const auto endsThere = [&](const Box3 &wall) {
        return overlap(wall, object) && wall.max.z - wall.min.z >= HeadRoom && wall.min.z < m_base - Near &&
               std::abs(wall.max.z - object.min.z) < FloorDepth;
    };
    return std::ranges::any_of(walls, bears) && std::ranges::none_of(m_staying, endsThere);
}

void StoreyHeight::raise(const Follower &follower, double rise) const
{
    Placement to = follower.object.placement();
    Vec3 place = follower.object.toView(to.position);
    place.z = follower.place.z + rise;
    to.position = follower.object.fromView(place);
    if (rise == 0)
        to.position.z = follower.start.position.z;
    follower.object.setPlacement(to);
}

void StoreyHeight::stretch(const Follower &follower, double rise) const
{
    const double height = follower.box.max.z - follower.box.min.z, foot = follower.object.ownBox().min.z;
    Placement to = follower.object.placement();
    to.scale.z = follower.start.scale.z * (height + rise) / height;
    to.position.z = follower.start.position.z - foot * (to.scale.z - follower.start.scale.z);
    follower.object.setPlacement(to);
}

void StoreyHeight::reachDown(const Hanging &hanging, double rise) const
{
    const Follower &wall = hanging.wall;
    const double foot = std::min(hanging.foot + rise, hanging.highest),
                 growth = (wall.box.min.z + rise - foot) / (wall.box.max.z - wall.box.min.z) * wall.start.scale.z;
    Placement to = wall.start;
    to.scale.z += growth;
    to.position.z -= growth;
    wall.object.setPlacement(to);
}

void StoreyHeight::follow() const
{
    const double rise = std::round((heightOfBase(m_storey) - m_base) * 1e6) / 1e6;
    if (std::exchange(m_rise, rise) == 0 && rise == 0)
        return;
    for (const Follower &follower : m_above)
        raise(follower, rise);
    m_things.follow();
    // Where it leaves room for another storey, it has come to stand elsewhere.
    const double reach = std::abs(rise) < HeadRoom ? rise : 0;
    for (const std::vector<Follower> *hanging : {&m_ceilings, &m_lamps})
        for (const Follower &follower : *hanging)
            raise(follower, reach);
    for (const Follower &follower : m_bearing)
        stretch(follower, reach);
    for (const Hanging &hanging : m_hanging)
        reachDown(hanging, reach);
}

void StoreyHeight::letDown() const
{
    const auto next = std::ranges::min_element(
        m_above, {}, [&](const Follower &follower) { return isStorey(follower.object) ? follower.place.z : HUGE_VAL; });
    if (next == m_above.end() || !isStorey(next->object))
        return;
    const auto goesOrFalls = [this](int part) {
        return isPartWithin(part, m_storey.part) || std::ranges::any_of(m_above, [part](const Follower &follower) {
                   return !follower.object.isShape() && isPartWithin(part, follower.object.part);
               });
    };
    for (const WholeWall &wall : wallsWithin(EditSelection.CurrentParts)) {
        const Box3 box = SceneObject::Shape(wall.model, wall.pieces.front()).viewBox();
        if (!goesOrFalls(wall.part) && overlap(box, next->box) && std::abs(box.max.z - next->box.min.z) < FloorDepth)
            return;
    }
    for (const Follower &follower : m_above)
        raise(follower, m_base - next->place.z);
    m_things.follow();
}
