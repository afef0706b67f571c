/*
 * Works out which furniture a moving floor edge leaves hanging or reaches. Each call of settle
 * first puts back what the previous one moved, then compares every standing thing's place with
 * each floor before and now, and lets it fall or lifts it. Both go through take, which records the
 * thing and its load in m_moved for the next call.
 */
#include "main/parts/bystanders.h"

#include "engine/placement.h"
#include "engine/scene.h"
#include "main/core/fittings.h"
#include "main/foundation/state.h"
#include "main/parts/company.h"

constexpr double Touch = 2; // what is nearer touches

namespace
{
struct Cover {
    bool any, all;
};
/// How much of the thing is over the floor.
Cover coverOf(const SlabPlan &floor, const Box3 &thing)
{
    // The corners are drawn in by Touch, so a thing 60 wide is tested 28 either side of its middle
    // and a mere graze doesn't count.
    const glm::dvec2 middle = (thing.min + thing.max) / 2.0,
                     half = glm::max(glm::dvec2(thing.max) - middle - Touch, 0.0);
    const std::array<glm::dvec2, 5> points = {middle, middle + half, middle - half,
                                              middle + glm::dvec2(half.x, -half.y),
                                              middle + glm::dvec2(-half.x, half.y)};
    const auto covers = [&](const glm::dvec2 &point) { return floor.covers(point); };
    return {std::ranges::any_of(points, covers), std::ranges::all_of(points, covers)};
}

/// Of a plant only over its trunk: its leaves may hang through a window.
Box3 placeOf(const SceneObject &thing)
{
    const Box3 box = standingBox(thing);
    if (!standsOnRoot(thing))
        return box;
    // A box without width makes all five test points coincide, so any and all agree for a plant.
    const Vec3 root = thing.toView(thing.placement().position);
    return {root, {root.x, root.y, box.max.z}};
}
} // namespace

std::vector<SceneObject> Bystanders::take(const SceneObject &thing)
{
    std::vector<SceneObject> things = thingsOn({&thing, 1}, true);
    things.push_back(thing);
    for (const SceneObject &one : things)
        m_moved.emplace_back(one, whereaboutsOf(one));
    return things;
}

/// Below it may be another storey or the garden. There all keeps in the design where it belongs.
void Bystanders::letFall(const SceneObject &thing)
{
    // Earlier falls of the same step are already in the list; only entries from here on get their
    // old home back.
    const size_t first = m_moved.size();
    take(thing);
    letDown({thing});
    for (const auto &[one, start] : std::span(m_moved).subspan(first))
        setWhereabouts(one, {one.placement(), start.home});
}

void Bystanders::lift(const SceneObject &thing, double rise)
{
    // Read before anything moves, so that the whole load is treated like its bearer.
    const bool comesBack = whereaboutsOf(thing).hasGivenWay();
    for (const SceneObject &one : take(thing))
        if (const Placement home = whereaboutsOf(one).home; comesBack)
            setWhereabouts(one, {home, home});
        else
            one.shift({0, 0, rise});
}

void Bystanders::settle(const std::vector<MovedFloor> &floors)
{
    // Comes before the early return, so a call without floors simply undoes the last step.
    for (const auto &[thing, start] : std::exchange(m_moved, {}))
        setWhereabouts(thing, start);
    if (floors.empty())
        return;
    const glm::dmat4 toScene = matrixBetween(asLevel(EditSelection.CurrentParts), 0);
    for (const SceneObject &thing : standingIn(EditSelection.CurrentParts)) {
        const Box3 place = transformed(toScene, placeOf(thing));
        const bool hasFallen = whereaboutsOf(thing).hasGivenWay();
        for (const auto &[before, now] : floors) {
            const Cover was = coverOf(before, place), is = coverOf(now, place);
            const double rise = now.top - place.min.z;
            // A fallen thing returns as soon as the floor touches its place; one that hasn't needs
            // full cover.
            const bool isReached =
                hasFallen ? !was.any && is.any : !was.all && is.all && rise < TerraceHeight && place.max.z > now.top;
            if (was.any && !is.any && std::abs(rise) < Touch)
                letFall(thing);
            else if (isReached && rise > Touch)
                lift(thing, rise);
            else
                continue;
            // The first floor that moves it decides, since place is outdated afterwards.
            break;
        }
    }
}
