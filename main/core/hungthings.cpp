/*
 * Finds which parts of the design hang on walls, doors or windows, and which hit surfaces each one
 * hangs on. For each candidate part, a ray runs from inside its box out through its back, and the
 * wall surfaces it meets are measured by their gap to that back. What is too deep, has something
 * else behind it, or stands on the floor or on furniture drops out, with exceptions for curtains
 * and for things that have given way. Callers get the list through a store held per design.
 */
#include "main/core/hungthings.h"

#include "HostUtil/walldisplay.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "main/core/belonging.h"
#include "main/core/fittings.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/core/perdesign.h"
#include "main/foundation/state.h"

namespace
{
constexpr double Touch = 2; // what is nearer touches

// Doors and windows count as wall, so a curtain before a pane still has wall behind it.
bool isOfWall(const PickHit &hit) { return isWall(hit) || fittingOf(hit); }

/// Like a television on its board.
bool standsOnFurniture(const SceneObject &thing, std::span<const SceneObject> without)
{
    const Box3 box = thing.viewBox();
    const Vec3 foot((box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2, box.min.z);
    // Starting 2 above the foot and accepting up to 4 finds a top that lies slightly above or
    // below the thing's underside.
    const auto below = wholeHouseAlong({foot + Vec3(0, 0, Touch), {0, 0, -1}}, without);
    return !below.empty() && below[0].distance <= 2 * Touch && !isOfWall(below[0]) && isThing(objectOf(below[0]));
}

/// Like a curtain that reaches down to the floor, and unlike a lamp that stands before the window.
bool coversOpening(const SceneObject &thing, const PickHit &behind)
{
    constexpr double Below = 150; // the head of the window
    const auto fitting = fittingOf(behind);
    // With a window head at 2100, a thing must reach above 1950 to count.
    return fitting && thing.viewBox().max.z > fitting->viewBox().max.z - Below;
}

/// The thing itself, and what hangs in the same place, as when a house is read in twice.
std::vector<SceneObject> allInPlaceOf(const SceneObject &thing, const std::vector<PickHit> &behind, const Vec3 &middle)
{
    std::vector<SceneObject> all{thing};
    for (const PickHit &hit : behind) {
        SceneObject other = SceneObject::Part(hit.part);
        const auto holderOf = [](const SceneObject &part) {
            return SceneObject::Part(Qmi_GetParentPartsIndex(part.part));
        };
        while (holderOf(other).part > 0 && isThing(holderOf(other)))
            other = holderOf(other);
        const Box3 box = other.viewBox();
        // The ray may hit several faces of one thing, so the count keeps it from being listed
        // twice.
        if (!isOfWall(hit) && hit.part > 0 && isThing(other) && std::ranges::count(all, other) == 0 &&
            glm::all(glm::lessThan(box.min, middle)) && glm::all(glm::lessThan(middle, box.max)))
            all.push_back(other);
    }
    return all;
}

/// How far it hangs from the face of the wall around a door or window.
double gapToWall(const SceneObject &thing, const SceneObject &fitting, const std::vector<WallFrame> &walls)
{
    // Stays infinite if no wall runs along the thing; the caller's minimum then keeps the gap to
    // the fitting itself.
    double gap = HUGE_VAL;
    for (const int wall : wallsThrough(fitting, walls)) {
        const Box3 box = walls[wall].boxOf(thing.corners());
        if ((box.max.y - box.min.y) * walls[wall].size().y <= DeepestOnWall) // it hangs along that wall
            gap = std::min(gap, std::max({box.min.y - 1, -box.max.y, 0.0}) * walls[wall].size().y);
    }
    return gap;
}

std::vector<HungThing> findThingsOnWalls()
{
    constexpr double Near = 120, Recess = 400;
    std::vector<HungThing> hung;
    const std::vector<WallFrame> walls = framesOf(wallsWithin(0));
    forEachPart(EditSelection.CurrentParts, [&](int part, const glm::dmat4 &toRoot) {
        Box3 box;
        const int around = Qmi_GetParentPartsIndex(part); // a piece of a thing doesn't hang by itself
        if ((around > 0 && isThing(SceneObject::Part(around))) || Qmi_GetPartsLayerDispSW(part) ||
            isOfFloorPlan(part) || isFitting(part) || belongsToCeiling(part) ||
            Qmi_GetPartsBoundary(part, BoxFrame::Own, box) < 0)
            return;
        const SceneObject itself = SceneObject::Part(part);
        const bool hasGivenWay = whereaboutsOf(itself).hasGivenWay(); // to a wall that may end below its middle
        const double x = (box.min.x + box.max.x) / 2, z = glm::mix(box.min.z, box.max.z, hasGivenWay ? 0.05 : 0.5);
        const Vec3 middle = transformed(toRoot, {x, (box.min.y + box.max.y) / 2, z});
        const Vec3 back = transformed(toRoot, {x, box.max.y, z});
        const double half = glm::distance(back, middle);
        // A part without depth has no direction to its back, and the division below would fail.
        if (half < 1e-6 || 2 * half > DeepestOnWall)
            return;
        const Ray backwards{middle, (back - middle) / half};
        std::vector<PickHit> behind = wholeHouseAlong(backwards, {&itself, 1});
        std::erase_if(behind, [&](const PickHit &hit) { return hit.distance > half + Recess; });
        const std::vector<SceneObject> without = allInPlaceOf(itself, behind, middle);
        std::erase_if(behind, [&](const PickHit &hit) {
            return std::ranges::any_of(without, [&](const SceneObject &object) { return isOf(object, hit); });
        });
        if (!hasGivenWay && !behind.empty() && !isOfWall(behind[0]))
            return;
        std::erase_if(behind, std::not_fn(isOfWall));
        const auto gapTo = [&](const PickHit &hit) {
            // Both distances start at the middle; a back that sinks into the wall gives a negative
            // difference, hence the absolute value.
            const double gap = std::abs(hit.distance - half);
            const auto fitting = fittingOf(hit);
            return fitting ? std::min(gap, gapToWall(itself, *fitting, walls)) : gap;
        };
        std::vector<double> gaps;
        std::ranges::transform(behind, std::back_inserter(gaps), gapTo);
        // Without any wall behind, this is infinite and the next check returns, so behind[0]
        // exists further down.
        const double least = gaps.empty() ? HUGE_VAL : std::ranges::min(gaps);
        if (least > Near)
            return;
        const bool isLow = itself.viewBox().min.z <= spaceAt(middle, {&itself, 1}).floor + RugHeight;
        if (!hasGivenWay && (isLow ? !coversOpening(itself, behind[0]) : standsOnFurniture(itself, without)))
            return;
        HungThing &thing = hung.emplace_back(part);
        // Gaps of 20, 21 and 300 keep the first two, as where walls coincide.
        for (size_t i = 0; i < behind.size(); ++i)
            if (gaps[i] <= least + Touch)
                thing.on.push_back(behind[i]);
    });
    return hung;
}
} // namespace

const std::vector<HungThing> &thingsOnWalls()
{
    static PerDesign<std::vector<HungThing>> known;
    return known.get(findThingsOnWalls);
}
