#include "main/core/hungthings.h"

#include "HostUtil/walldisplay.h"
#include "engine/placement.h"
#include "engine/scene.h"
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

static std::vector<HungThing> findThingsOnWalls()
{
    constexpr double Near = 120;
    std::vector<HungThing> hung;
    forEachPart(EditSelection.CurrentParts, [&](int part, const glm::dmat4 &toRoot) {
        Box3 box;
        if (Qmi_IsTopParts(part) != 0 || Qmi_GetPartsLayerDispSW(part) || isOfFloorPlan(part) || isFitting(part) ||
            belongsToCeiling(part) || Qmi_GetPartsBoundary(part, BoxFrame::Own, box) < 0)
            return;
        const Vec3 middle = transformed(toRoot, (box.min + box.max) / 2.0);
        const Vec3 back = transformed(toRoot, {(box.min.x + box.max.x) / 2, box.max.y, (box.min.z + box.max.z) / 2});
        const double half = glm::distance(back, middle);
        if (half < 1e-6 || 2 * half > DeepestOnWall)
            return;
        const SceneObject itself = SceneObject::Part(part);
        const auto behind = wholeHouseAlong({middle, (back - middle) / half}, {&itself, 1});
        if (behind.empty() || behind[0].distance > half + Near)
            return;
        const bool isBeforeFitting = fittingOf(behind[0]).has_value();
        if (!isBeforeFitting && !isWall(behind[0]))
            return;
        const bool isLow = itself.viewBox().min.z <= spaceAt(middle, {&itself, 1}).floor + RugHeight;
        if (isLow ? isBeforeFitting : !standsOnFurniture(itself)) // curtains reach down to the floor
            hung.push_back({part, behind[0]});
    });
    return hung;
}

const std::vector<HungThing> &thingsOnWalls()
{
    static PerDesign<std::vector<HungThing>> known;
    return known.get(findThingsOnWalls);
}
