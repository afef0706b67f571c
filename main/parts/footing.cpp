#include "main/parts/footing.h"

#include "engine/angles.h"
#include "engine/views.h"
#include "main/core/fittings.h"
#include "main/core/house.h"
#include "main/core/hungthings.h"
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

/// On the chosen storey; without one the floor nearest in height.
Space spaceFor(const Vec3 &place, Objects without)
{
    return MDL_MAIN::GetAllocateParts() != EditSelection.CurrentParts ? workspaceAt(place, without)
                                                                      : spaceAt(place, without);
}

/// Where an upright ray comes out of the body again, which may surround its start.
bool leavesThere(const PickHit &hit, const Vec3 &direction)
{
    const Box3 box = boxOf(hit);
    return direction.z < 0 ? hit.point.z < box.min.z + Touch && hit.point.z < box.max.z - Touch
                           : direction.z > 0 && hit.point.z > box.max.z - Touch && hit.point.z > box.min.z + Touch;
}

/// The surfaces nearest to the place among those that the ray enters up to so far before and behind it.
std::vector<PickHit> touching(const Vec3 &place, const Vec3 &direction, Objects without, double before = Touch)
{
    std::vector<PickHit> hits = wholeHouseAlong({place - direction * before, direction}, without);
    std::erase_if(hits,
                  [&](const PickHit &hit) { return hit.distance > before + Touch || leavesThere(hit, direction); });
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

/// What stands on the floor may come to stand on a rug; what stands on furniture, on other furniture too.
double heightAt(const Vec3 &place, bool onFurniture, Objects without)
{
    if (onFurniture && !touching(place, -Up, without).empty())
        return place.z;
    const Space space = spaceFor(place, without);
    return standingHeight(space, place, without, onFurniture ? HUGE_VAL : space.floor + RugHeight);
}

/// The nearest walls around what touches nothing, such as a lamp in a room without a ceiling.
std::vector<PickHit> wallsAround(const SceneObject &thing)
{
    constexpr int Ways = 8, MostOpen = 2, Nearest = 3;
    const Box3 box = thing.viewBox();
    std::vector<PickHit> walls;
    int open = 0;
    for (int way = 0; way < Ways; ++way) {
        std::vector<PickHit> hits =
            wholeHouseAlong({(box.min + box.max) / 2.0, unitVector(0, way * 360.0 / Ways)}, {&thing, 1});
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

Hold holdOf(const SceneObject &thing)
{
    if (thing.isShape() || !isThing(thing))
        return {Hold::Standing, floorUnder(thing)};
    const Box3 box = thing.viewBox();
    const double deepest = std::min(Deepest, (box.max.z - box.min.z) / 2); // a flat lamp is below its ceiling
    const auto &hung = thingsOnWalls();
    if (const auto found = std::ranges::find(hung, thing.part, &HungThing::part); found != hung.end())
        return {Hold::OnWall, {found->on}};
    for (const Vec3 &foot : pointsOf(box, box.min.z))
        if (const auto below = touching(foot, -Up, {&thing, 1}, deepest); !below.empty())
            return {Hold::Standing, below, std::max(0.0, below[0].point.z - foot.z)};
    constexpr double Hairline = 10; // nobody sees it under what stands on a balcony or on a rug that has gone
    for (const Vec3 &foot : pointsOf(box, box.min.z - Hairline))
        if (const auto below = touching(foot, -Up, {&thing, 1}, Hairline); !below.empty())
            return {Hold::Standing, below};
    if (std::abs(box.min.z) <= Touch || std::abs(box.min.z - g_BasePlane.z) <= Touch)
        return {Hold::Standing};                            // on the bare ground
    for (const Vec3 &top : pointsOf(box, box.max.z, 0.499)) // the highest corner touches a slope
        if (const auto above = touching(top, Up, {&thing, 1}); !above.empty())
            return {Hold::Hanging, above};
    return {Hold::None, wallsAround(thing)};
}

bool standsOnRoot(const SceneObject &thing)
{
    constexpr double Share = 0.1; // what has its origin in its middle stands on its foot
    if (thing.isShape() || !isThing(thing))
        return false;
    const Box3 box = thing.viewBox();
    const double below = thing.toView(thing.placement().position).z - box.min.z;
    return below > 0 && below < std::min(Deepest, Share * (box.max.z - box.min.z));
}

Box3 standingBox(const SceneObject &thing)
{
    Box3 box = thing.viewBox();
    if (standsOnRoot(thing))
        box.min.z = thing.toView(thing.placement().position).z;
    return box;
}

Footing::Footing(Objects moving) : m_objects(moving.begin(), moving.end())
{
    for (const SceneObject &object : moving)
        m_rests.push_back(restOf(object));
}

Footing::Rest Footing::restOf(const SceneObject &object) const
{
    const Box3 box = object.viewBox();
    if (object.isShape() || !isThing(object) || (isFitting(object.part) && wallOf(object.part)))
        return {box};
    const Hold hold = holdOf(object);
    if (hold.kind == Hold::Standing) {
        const auto bearer = std::ranges::find_if(m_objects, [&](const SceneObject &other) {
            return std::ranges::any_of(hold.by, [&](const PickHit &hit) { return isOf(other, hit); });
        });
        if (bearer != m_objects.end() && bearer->viewBox().min.z < box.min.z)
            return {box, On::Companion, 0, size_t(bearer - m_objects.begin())};
        const Vec3 foot = hold.by.empty() ? pointsOf(box, box.min.z)[0] : hold.by[0].point;
        return {box, foot.z <= spaceFor(foot, m_objects).floor + RugHeight ? On::Floor : On::Furniture, hold.depth};
    }
    if (hold.kind == Hold::Hanging)
        return {box, On::Ceiling};
    if (hold.kind == Hold::OnWall)
        return {box, On::Wall};
    const auto corners = object.corners();
    const Vec3 back = (corners[2] + corners[7]) / 2.0, backwards = corners[2] - corners[0];
    const auto behind =
        backwards == Vec3(0) ? std::vector<PickHit>() : touching(back, glm::normalize(backwards), {&object, 1});
    return {box, !behind.empty() && (isWall(behind[0]) || fittingOf(behind[0])) ? On::Wall : On::Nothing};
}

double Footing::lift(size_t object, const Vec3 &way) const
{
    const auto &[start, on, depth, companion] = m_rests[object];
    if (on == On::Nothing || on == On::Wall)
        return 0;
    if (on == On::Companion)
        return lift(companion, way);
    const Box3 box{start.min + way, start.max + way};
    double lift = 0;
    if (on == On::Ceiling) {
        const Vec3 top = pointsOf(box, box.max.z)[0];
        const double ceiling = spaceFor(top - Up * (HeadRoom / 2), m_objects).ceiling;
        lift = std::isfinite(ceiling) ? ceiling - top.z : 0;
    } else {
        const auto riseTo = [&, onFurniture = on == On::Furniture](const Vec3 &foot) {
            return heightAt(foot, onFurniture, m_objects) - foot.z;
        };
        const auto feet = pointsOf(box, box.min.z + depth);
        lift = riseTo(feet[0]);
        for (size_t i = 1; i < feet.size() && lift < -Touch; ++i) // it falls only when nothing holds it any more
            lift = std::max(lift, std::min(0.0, riseTo(feet[i])));
    }
    return std::abs(lift) <= Touch ? 0 : std::round(lift * 100) / 100;
}
