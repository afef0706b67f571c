#include "main/core/hungthings.h"

#include "HostUtil/walldisplay.h"
#include "engine/data/scenedata.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"

static std::vector<HungThing> findThingsOnWalls()
{
    constexpr double Near = 120;
    std::vector<HungThing> hung;
    forEachPart(EditSelection.CurrentParts, [&](int part, const glm::dmat4 &toRoot) {
        Box3 box;
        if (Qmi_IsTopParts(part) != 0 || Qmi_GetPartsLayerDispSW(part) || isOfFloorPlan(part) || isFitting(part) ||
            Qmi_GetPartsBoundary(part, BoxFrame::Own, box) < 0)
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
        if (fittingOf(behind[0]) ||
            (isWall(behind[0]) && itself.viewBox().min.z > spaceAt(middle, {&itself, 1}).floor + RugHeight))
            hung.push_back({part, behind[0]});
    });
    return hung;
}

const std::vector<HungThing> &thingsOnWalls()
{
    static struct {
        std::shared_ptr<const SceneData> in;
        int level;
        std::vector<HungThing> things;
    } known;
    const auto now = Qmi_Snapshot();
    const int level = EditSelection.CurrentParts;
    if (!known.in || known.level != level || !known.in->parts.isSame(now->parts) ||
        !known.in->models.isSame(now->models))
        known = {now, level, findThingsOnWalls()};
    return known.things;
}
