// One part takes the place of another, in its own size.

#include "engine/engineaside.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "main/commands/imports.h"
#include "main/core/fittings.h"
#include "main/core/holding.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/furnishing/cargo.h"
#include "main/furnishing/mount.h"
#include "main/furnishing/partfile.h"
#include "main/furnishing/roomcontent.h"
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
/// Like a door, which stands on the floor.
bool isTall(const SceneObject &part)
{
    const Box3 box = part.viewBox();
    return box.max.z - box.min.z >= HeadRoom;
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

/// What stands keeps its foot where it is; pictures, curtains, lamps and windows their top.
void takePlaceOf(const SceneObject &old, const SceneObject &part)
{
    const Hold hold = holdOf(old);
    const Rest rest = restOf(old, hold, {&old, 1});
    const auto wall = isFitting(part.part) ? wallOf(old.part) : std::nullopt;
    const bool stands = hold.kind == Hold::Standing && !wall && std::ranges::none_of(hold.by, isWall),
               inWall = isFitting(part.part) && !stands;
    const Placement former = old.realPlacement();
    Placement placement{.rotation = former.rotation, .scale = part.realPlacement().scale * glm::sign(former.scale)};
    const Anchor anchor{.back = rest.on != Rest::Ceiling && !inWall && hasBackToWall(old),
                        .foot = stands || (inWall && isTall(old) && isTall(part))};
    placement.position =
        transformed(placementMatrix(former), anchor.in(old)) - transformed(placementMatrix(placement), anchor.in(part));
    part.setPlacement(part.fromReal(placement));
    if (rest.on == Rest::Slope) // as its underside is, whatever size it has
        return;
    const SceneObject both[] = {old, part};
    const Box3 box = part.viewBox();
    double up = 0;
    if (stands)
        up = standingBox(old).min.z + rest.depth - standingBox(part).min.z;
    else if (rest.on == Rest::Ceiling)
        up = liftTo(rest, box, both);
    else if (wall && isTall(part) && !isTall(old))
        up = floorAtWall(WallFrame(*wall), (box.min + box.max) / 2.0, both) - box.min.z;
    else if (!inWall) // a curtain may be longer than the picture was high above the floor
        up = std::max(0.0, spaceAt(footPoints(old.viewBox())[0], both).floor - box.min.z);
    part.shift({0, 0, up});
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

/// No sofa takes the place of a window or of a solar panel, no lamp for the ceiling that of a chair.
bool canTakePlaceOf(const SceneObject &old, const QString &file)
{
    const bool isOnWall = holdOf(old).kind == Hold::OnWall;
    const EngineAside onTrial;
    const SceneObject part = SceneObject::Part(loadPart(old.frame(), file));
    if (part.part < 0)
        return true; // the command tells why it can't be read
    const QString folder = QFileInfo(file).path();
    const Mount former = mountOf(old, {}, old.ownBox().min.z), mount = mountOf(part, folder, footInFile(part));
    for (const Mount only : {Mount::InWall, Mount::Hanging})
        if (former == only || mount == only)
            return former == mount;
    if (isForRoofs(old) != isForRoofs(part))
        return false;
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
    const Box3 place = old.viewBox();
    const std::vector<SceneObject> upon = thingsOn({&old, 1});
    const auto content = isPiece(old) ? std::optional(RoomContent(old, upon)) : std::nullopt;
    UndoRecord record(QME_UNDO_EXCHANGE, u"パーツ入れ替え"_s);
    WallOpenings walls;
    const SceneObject part = SceneObject::Part(loadPart(old.frame(), file));
    if (part.part < 0)
        return tellImportFault(file, part.part);
    PRT_ALOC::EndAllocation();
    const QString folder = QFileInfo(file).path();
    const auto group = visibleGroupOf(mountOf(part, folder, footInFile(part)), folder);
    Qmi_SetPartsVisibleGroup(part.part, group.value_or(Qmi_GetPartsVisibleGroup(old.part)));
    takePlaceOf(old, part);
    int id = -1, flags = 0;
    Qmi_GetWorkPartsID(old.part, id, flags);
    const bool inWall = walls.holds(old);
    if (inWall)
        walls.count(part);
    Qmi_DeleteParts(old.part);
    if (!inWall)
        standBeforeWalls(part, glm::dvec2(place.min + place.max) / 2.0);
    leadUpstairs(part);
    walls.settle(WallOpenings::Exact);
    content &&isPiece(part) ? content->moveInto(part) : putOnto(part, upon);
    setCompanyFree(part.part);
    emit events().partAdded(part.part);
    if (id != -1)
        Qmi_SetWorkPartsID(part.part, id, flags);
    record.keep();
    showAsSelected(part.part, file);
}

} // namespace Furnishing
