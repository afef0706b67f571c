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

/// Like a television on its board.
static bool standsOnFurniture(const SceneObject &thing)
{
    constexpr double Touch = 2;
    const Box3 box = thing.viewBox();
    const Vec3 foot((box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2, box.min.z);
    const auto below = wholeHouseAlong({foot + Vec3(0, 0, Touch), {0, 0, -1}}, {&thing, 1});
    return !below.empty() && below[0].distance <= 2 * Touch && !isWall(below[0]) && !fittingOf(below[0]) &&
           isThing(objectOf(below[0]));
}

/// How far it hangs from the face of the wall around a door or window.
static double gapToWall(const SceneObject &thing, const SceneObject &fitting)
{
    const std::vector<WallFrame> walls = framesOf(wallsWithin(0));
    double gap = HUGE_VAL;
    for (const int wall : wallsThrough(fitting, walls)) {
        const Box3 box = walls[wall].boxOf(thing.corners());
        gap = std::min(gap, std::max(box.min.y - 1, -box.max.y) * walls[wall].size().y);
    }
    return gap;
}

static std::vector<HungThing> findThingsOnWalls()
{
    constexpr double Near = 120, Touch = 2, Recess = 400;
    const auto isOfWall = [](const PickHit &hit) { return isWall(hit) || fittingOf(hit); };
    std::vector<HungThing> hung;
    forEachPart(EditSelection.CurrentParts, [&](int part, const glm::dmat4 &toRoot) {
        Box3 box;
        if (Qmi_IsTopParts(part) != 0 || Qmi_GetPartsLayerDispSW(part) || isOfFloorPlan(part) || isFitting(part) ||
            belongsToCeiling(part) || Qmi_GetPartsBoundary(part, BoxFrame::Own, box) < 0)
            return;
        const SceneObject itself = SceneObject::Part(part);
        const bool hasGivenWay = whereaboutsOf(itself).hasGivenWay(); // to a wall that may end below its middle
        const double x = (box.min.x + box.max.x) / 2, z = glm::mix(box.min.z, box.max.z, hasGivenWay ? 0.05 : 0.5);
        const Vec3 middle = transformed(toRoot, {x, (box.min.y + box.max.y) / 2, z});
        const Vec3 back = transformed(toRoot, {x, box.max.y, z});
        const double half = glm::distance(back, middle);
        if (half < 1e-6 || 2 * half > DeepestOnWall)
            return;
        std::vector<PickHit> behind = wholeHouseAlong({middle, (back - middle) / half}, {&itself, 1});
        if (!hasGivenWay && !behind.empty() && !isOfWall(behind[0]))
            return;
        std::erase_if(behind, std::not_fn(isOfWall));
        const double gap = behind.empty() ? HUGE_VAL : behind[0].distance - half;
        const auto fitting = gap < Recess ? fittingOf(behind[0]) : std::nullopt;
        if (gap > Near && (!fitting || gapToWall(itself, *fitting) > Near))
            return;
        const bool isLow = itself.viewBox().min.z <= spaceAt(middle, {&itself, 1}).floor + RugHeight;
        if (!hasGivenWay && (isLow ? !fitting : standsOnFurniture(itself))) // curtains reach down to the floor
            return;
        const auto gapTo = [half](const PickHit &hit) { return std::abs(hit.distance - half); };
        const double least = gapTo(std::ranges::min(behind, {}, gapTo));
        std::erase_if(behind, [&](const PickHit &hit) { return gapTo(hit) > least + Touch; });
        hung.push_back({part, behind});
    });
    return hung;
}

const std::vector<HungThing> &thingsOnWalls()
{
    static PerDesign<std::vector<HungThing>> known;
    return known.get(findThingsOnWalls);
}
