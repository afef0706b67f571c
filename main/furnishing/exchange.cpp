// One part takes the place of another, in its own size.

#include "engine/engineaside.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "main/commands/imports.h"
#include "main/core/house.h"
#include "main/core/hungthings.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/furnishing/cargo.h"
#include "main/furnishing/mount.h"
#include "main/furnishing/partfile.h"
#include "main/furnishing/placing.h"
#include "main/palette/libraryfolders.h"
#include "main/parts/company.h"
#include "main/parts/footing.h"
#include "main/parts/locking.h"
#include "main/parts/wallopenings.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace Furnishing
{
namespace
{
bool isTall(const SceneObject &part)
{
    const Box3 box = part.viewBox();
    return box.max.z - box.min.z >= HeadRoom;
}

/// The back is the side of higher Y.
bool hasBackToWall(const SceneObject &part)
{
    constexpr double Near = 150; // a curtain or a skirting board may be between them
    const std::array<Vec3, 8> corners = part.corners();
    return roomBeyond(part, (corners[2] - corners[0]) / 2.0) < Near;
}

/// What the old and the new part have in common: the back of what has it to a wall, else the middle, which of a tree is
/// its trunk, and the foot or the top.
struct Anchor {
    bool back, foot;

    Vec3 in(const SceneObject &part) const
    {
        const Box3 box = part.ownBox();
        const Vec3 middle = standsOnRoot(part) ? Vec3(0) : (box.min + box.max) / 2.0;
        return {middle.x, back ? box.max.y : middle.y, foot ? box.min.z : box.max.z};
    }
};

/// What is wider than the old part may reach into the wall beside it.
void leaveSideWalls(const SceneObject &part)
{
    const std::array<Vec3, 8> corners = part.corners();
    const Vec3 middle = (corners.front() + corners.back()) / 2.0, half = (corners[1] - corners[0]) / 2.0;
    const double width = glm::length(half);
    const auto roomTowards = [&](const Vec3 &way) {
        for (const PickHit &hit : wholeHouseAlong({middle, way / width}, {&part, 1}))
            if (isWall(hit))
                return hit.distance - width;
        return HUGE_VAL;
    };
    const double right = roomTowards(half), left = roomTowards(-half);
    if ((right < 0) == (left < 0))
        return;
    const double way = right < 0 ? std::max(right, -left) : std::min(-left, right);
    part.shift(half / width * way);
}

/// What stands keeps its foot where it is; pictures, curtains, lamps and windows their top.
void takePlaceOf(const SceneObject &old, const Footing &footing, const SceneObject &part)
{
    const Placement former = old.realPlacement();
    Placement placement{.rotation = former.rotation, .scale = part.realPlacement().scale * glm::sign(former.scale)};
    const bool hung = footing.hangs(0), inWall = isFitting(part.part);
    const Anchor anchor{.back = !hung && !inWall && hasBackToWall(old),
                        .foot = inWall ? isTall(old) && isTall(part) : footing.isHeld(0) && !hung};
    placement.position =
        transformed(placementMatrix(former), anchor.in(old)) - transformed(placementMatrix(placement), anchor.in(part));
    part.setPlacement(part.fromReal(placement));
    if (anchor.foot && !inWall)
        part.shift({0, 0, footing.ground(0) - standingBox(part).min.z});
}

/// Cushions lie on the new sofa, and books on its board: where the old one bore them, or further towards its middle if
/// it is more level there.
void putOnto(const SceneObject &bearer, const std::vector<SceneObject> &things)
{
    constexpr double Higher = 250, Farther = 0.1; // mm of slope that a mm is worth
    constexpr int Steps = 10;
    const Box3 below = bearer.viewBox();
    std::vector<SceneObject> bearers{bearer}, fallen;
    const auto heightAt = [&](const Vec3 &place, const SceneObject &thing) {
        for (const PickHit &hit : wholeHouseAlong({place, {0, 0, -1}}, {&thing, 1}))
            if (std::ranges::any_of(bearers, [&](const SceneObject &object) { return isOf(object, hit); }))
                return boxOf(hit).min.z < hit.point.z - 1 ? hit.point.z : -HUGE_VAL;
        return -HUGE_VAL;
    };
    for (const SceneObject &thing : things) {
        const Box3 box = standingBox(thing);
        const Vec3 foot = footPoints(box)[0], toMiddle(glm::dvec2(below.min + below.max) / 2.0 - glm::dvec2(foot), 0);
        double least = HUGE_VAL;
        Vec3 best;
        for (const double from : {foot.z + Higher, below.max.z + 1})
            for (int step = 0; step <= 2 * Steps; ++step) {
                Vec3 way = toMiddle * (double(step) / Steps);
                std::array<double, 5> heights;
                std::ranges::transform(footPoints(box), heights.begin(), [&](const Vec3 &point) {
                    return heightAt(Vec3(glm::dvec2(point + way), from), thing);
                });
                std::ranges::sort(heights);
                way.z = heights[2] - foot.z; // it may lean against the back
                if (const double effort = heights[4] - heights[0] + Farther * glm::length(way); effort < least) {
                    least = effort;
                    best = way;
                }
            }
        if (std::isfinite(least))
            thing.shift(best);
        (std::isfinite(least) ? bearers : fallen).push_back(thing);
    }
    letDown(fallen);
}

/// No sofa takes the place of a window, no lamp for the ceiling that of a chair.
bool canTakePlaceOf(const SceneObject &old, const QString &file)
{
    const Footing footing({&old, 1});
    const bool isOnWall =
        std::ranges::count(thingsOnWalls(), old.part, &HungThing::part) > 0 && (!footing.isHeld(0) || footing.hangs(0));
    const EngineAside onTrial;
    const SceneObject part = SceneObject::Part(loadPart(old.frame(), file));
    if (part.part < 0)
        return true; // the command tells why it can't be read
    const QString folder = QFileInfo(file).path();
    const Mount former = mountOf(old, {}), mount = mountOf(part, folder);
    for (const Mount only : {Mount::InWall, Mount::Hanging})
        if (former == only || mount == only)
            return former == mount;
    if (isOnWall)
        return mount != Mount::Standing || Pal_GetPartsCategory(folder) == PartsCategory::None;
    const Box3 box = old.ownBox();
    const double depth = (box.max.y - box.min.y) * std::abs(old.realPlacement().scale.y);
    return mount != Mount::OnWall || depth <= DeepestOnWall;
}
} // namespace

bool canChangeParts(const QString &file)
{
    const SceneObject part = SceneObject::Part(EditSelection.SelectedParts);
    return part.part > 0 && mayFurnish() && (!part.isLocked() || isFitting(part.part)) && canTakePlaceOf(part, file);
}

void Mai_ChangeParts(const QString &file)
{
    const SceneObject old = SceneObject::Part(EditSelection.SelectedParts);
    if (!canChangeParts(file) || !mayRemove({old}, u"入れ替えます"_s))
        return;
    const Footing footing({&old, 1});
    const std::vector<SceneObject> upon = thingsOn({&old, 1});
    UndoRecord record(QME_UNDO_EXCHANGE, u"パーツ入れ替え"_s);
    WallOpenings walls;
    const SceneObject part = SceneObject::Part(loadPart(old.frame(), file));
    if (part.part < 0)
        return tellImportFault(file, part.part);
    PRT_ALOC::EndAllocation();
    takePlaceOf(old, footing, part);
    int id = -1, flags = 0;
    Qmi_GetWorkPartsID(old.part, id, flags);
    Qmi_SetPartsVisibleGroup(part.part, Qmi_GetPartsVisibleGroup(old.part));
    const bool inWall = walls.holds(old);
    if (inWall)
        walls.count(part);
    Qmi_DeleteParts(old.part);
    if (!inWall && !isFitting(part.part))
        leaveSideWalls(part);
    leadUpstairs(part);
    walls.settle(WallOpenings::Exact);
    putOnto(part, upon);
    emit events().partAdded(part.part);
    if (id != -1)
        Qmi_SetWorkPartsID(part.part, id, flags);
    record.keep();
    showAsSelected(part.part);
}

} // namespace Furnishing
