#include "main/furnishing/droptargets.h"

#include "engine/materials.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/camera.h"
#include "main/core/currentstep.h"
#include "main/core/floorplanprogram.h"
#include "main/core/house.h"
#include "main/core/networkids.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/foundation/state.h"
#include "main/furnishing/sides.h"
#include "main/palette/dropsettings.h"
#include "main/parts/picking.h"
#include "main/uistate/layers.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace Furnishing
{
namespace
{
/// In the plan the same as by a click: the table under a roof or a lamp. The steps for walls and roofs are about those.
std::optional<PickHit> pointedAt(const PaneSpot &spot)
{
    std::vector<PickHit> hits;
    if (spot.pane == PaneTop && !naviStepEffects().range)
        hits = RX_SELECT::HitsAt(spot.pane, spot.position);
    return hits.empty() ? touchedAt(spot.pane, spot.position) : hits.front();
}

/// Who drops wallpaper or siding on a door or a window means the wall around it.
std::optional<PickHit> wallAround(const PickHit &fitting, const PaneSpot &spot)
{
    constexpr int Step = 12, Farthest = 300; // pixels
    constexpr double Thickness = 400;        // of a wall, mm
    for (int distance = Step; distance <= Farthest; distance += Step)
        for (int angle = 0; angle < 360; angle += 45)
            if (const auto hit = touchedAt(spot.pane, spot.position + QLineF::fromPolar(distance, angle).p2());
                hit && isWall(*hit) && !liesIn(hit->part, isFitting) &&
                std::abs(glm::dot(hit->point - fitting.point, hit->normal)) < Thickness)
                return hit;
    return {};
}

/// Whoever looks from above looks through the ceilings of the rooms, and points at them all the same. A room without
/// one has the slope of its roof.
std::optional<PickHit> ceilingFromAbove(const Ray &ray)
{
    std::optional<PickHit> ceiling;
    for (const PickHit &hit : pickEverywhere(ray)) {
        if (!isGhost(PanePerspective, hit))
            break;
        const bool isSlope = isRoof(hit);
        if (liesIn(hit.part, CommandForm::CheckRoof) || (ceiling && isSlope))
            continue;
        ceiling = hit;
        if (!isSlope)
            break;
    }
    return ceiling;
}

/// Nothing else is papered in the step for ceilings: in the plan that of the room, in the perspective the one that is
/// seen.
std::optional<PickHit> ceilingAt(const PaneSpot &spot)
{
    const Vec3 up(0, 0, 1);
    const Ray ray = rayAt(spot.pane, spot.position);
    Vec3 below = ray.origin;
    if (spot.pane == PaneTop) {
        below.z = workspaceAt(below).floor + HeadRoom / 2;
    } else if (const auto above = spot.pane == PanePerspective ? ceilingFromAbove(ray) : std::nullopt) {
        below = above->point - up * (HeadRoom / 2);
    } else {
        const auto hits = pickEverywhere(ray, spot.pane);
        const auto seen = std::ranges::find_if_not(hits, isOnCeilingLamp);
        return seen != hits.end() && isCeiling(*seen) ? std::optional(*seen) : std::nullopt;
    }
    const auto hits = isIndoors(below) ? wholeHouseAlong({below, up}) : std::vector<PickHit>();
    const auto ceiling = std::ranges::find_if(hits, isCeiling);
    return ceiling != hits.end() ? std::optional(*ceiling) : std::nullopt;
}

/// One of the floor plan, which keeps the walls of a room or a storey in its model.
bool holdsWalls(const PickHit &hit)
{
    const QString name = Qmi_GetPartsName(hit.part);
    return (name.contains(u'階') || name.contains(u"地下")) &&
           (Qmi_GetModelName(hit.model).startsWith(u"インスタンスグループ") || isBuildingElement(hit.part));
}

/// The shapes of the model that are of a kind with the one that was hit; none when that has none of the names.
/// A name that begins with a star stands for all that end so.
std::vector<DropInfo> shapesOfAKind(const PickHit &hit, std::initializer_list<QStringView> names, int face)
{
    const auto isNamed = [&](int shape, QStringView name) {
        const QString own = Qmi_GetShapeName(hit.model, shape);
        return name.startsWith(u'*') ? own.endsWith(name.mid(1)) : own == name;
    };
    const auto name = std::ranges::find_if(names, [&](QStringView n) { return isNamed(hit.shape, n); });
    std::vector<DropInfo> shapes;
    if (name != names.end() && (holdsWalls(hit) || liesIn(hit.part, CommandForm::CheckRoof)))
        for (int shape = 0; shape < Qmi_GetShapeNum(hit.model); ++shape)
            if (isNamed(shape, *name) && face < Qmi_GetPrimitiveListNum(hit.model, shape))
                shapes.push_back({hit.part, shape, face});
    return shapes;
}

/// In the steps for inner and outer walls one drop does for the whole room, or all around the house.
DropTargets wallSides(const PickHit &hit, int level)
{
    const DropSettings::Range range = dropSettings().CheckPalTexCheckBox();
    if (range == DropSettings::Range::InnerWalls)
        return {wallSidesAt(hit, Reach::Room), QME_UNDO_ROOM_TEXTURE};
    if (range == DropSettings::Range::OuterWalls)
        return {wallSidesAt(hit, Reach::House), QME_UNDO_EXTERIOR_TEXTURE};
    return {wallSidesAt(hit, level == DropSettings::Face ? Reach::Face : Reach::Side)};
}

/// What one drop covers in the present step of work, where names tell it. None: the thing lies outside its rule.
DropTargets namedAlike(const PickHit &hit, const NaviStepEffects &step)
{
    const DropSettings::Range range = dropSettings().CheckPalTexCheckBox();
    if (step.preview)
        return {shapesOfAKind(hit, {u"床", u"天井"}, -1), QME_UNDO_ROOM_TEXTURE};
    if (range == DropSettings::Range::InnerWalls)
        return {shapesOfAKind(hit, {u"*壁", u"幅木", u"廻り縁", u"腰板", u"腰板見切"}, hit.face),
                QME_UNDO_ROOM_TEXTURE};
    if (range == DropSettings::Range::OuterWalls)
        return {shapesOfAKind(hit, {u"外壁", u"外壁上部", u"幕板", u"外壁バルコニー"}, -1), QME_UNDO_EXTERIOR_TEXTURE};
    if (range == DropSettings::Range::Roofs && liesIn(hit.part, CommandForm::CheckRoof))
        return {shapesOfAKind(hit, {u"屋根", u"屋根面", u"陸屋根", u"軒天", u"破風"}, -1)};
    return {};
}

/// What belongs to the room, the storey or the house itself, and no furniture.
void addPiece(int part, std::vector<DropInfo> &shapes)
{
    for (int shape = 0, count = Qmi_GetShapeNum(Qmi_GetPartsModelIndex(part)); shape < count; ++shape)
        shapes.push_back({part, shape});
    for (int i = 0; i < Qmi_GetChildPartsNum(part); ++i)
        if (const int child = Qmi_GetChildPartsIndex(part, i); isPiece(SceneObject::Part(child)))
            addPiece(child, shapes);
}

std::vector<DropInfo> targetsOf(const PickHit &hit, int level)
{
    const int root = EditSelection.CurrentParts;
    if (level >= DropSettings::Shape || hit.part == root || Qmi_GetPartsLayerDispSW(hit.part))
        return {{hit.part, hit.shape, level == DropSettings::Face ? hit.face : -1}};
    int whole = hit.part, element = -1;
    while (Qmi_GetParentPartsIndex(whole) != root && Qmi_IsTopParts(whole) != 0)
        element = std::exchange(whole, Qmi_GetParentPartsIndex(whole));
    if (level != DropSettings::WholePart)
        return {element >= 0 ? DropInfo{element} : DropInfo{hit.part, hit.shape}};
    if (!hasInside(SceneObject::Part(whole)))
        return {{whole}};
    std::vector<DropInfo> shapes;
    addPiece(whole, shapes);
    return shapes;
}
} // namespace

MaterialTarget DropInfo::material() const
{
    return shape < 0 ? MaterialTarget::Part(part) : MaterialTarget::Face(Qmi_GetPartsModelIndex(part), shape, face);
}

std::optional<PickHit> SelectObjectAt(const PaneSpot &spot)
{
    if (Mai_IsCurrentNavi({u"INMT_CEIL"_s}))
        return ceilingAt(spot);
    const auto seen = pointedAt(spot);
    const NaviStepEffects step = naviStepEffects();
    if (!seen || !(step.range || step.preview))
        return seen;
    if (liesIn(seen->part, isFitting))
        return wallAround(*seen, spot);
    const SceneObject object = objectOf(*seen); // doors, windows and lamps of the library are of the building, too
    const auto wall = step.range && !object.isShape() && !isWall(*seen) && !isBuildingElement(object.part) &&
                              Qmi_GetPartsVisibleGroup(object.part) == GroupBuilding
                          ? wallAround(*seen, spot)
                          : std::nullopt;
    return wall ? wall : seen;
}

DropTargets Mai_PickDropTarget(const PaneSpot &spot, int level, bool texture)
{
    std::optional<PickHit> hit = SelectObjectAt(spot);
    if (hit && dropSettings().CheckPalTexCheckBox() == DropSettings::Range::OuterWalls)
        if (const auto wall = wallBelow(*hit))
            hit = wall;
    if (!hit || isWithinRoof(*hit))
        return {};
    const NaviStepEffects step = naviStepEffects();
    const bool chosenByStep = step.range || step.preview;
    if (isWallShape(hit->model, hit->shape) && (level >= DropSettings::Shape || chosenByStep))
        return wallSides(*hit, level);
    if (step.preview)
        if (auto slabs = slabsOfRoomAt(*hit); !slabs.empty())
            return {std::move(slabs), QME_UNDO_ROOM_TEXTURE};
    if (level == DropSettings::Shape || (texture && chosenByStep))
        if (auto surface = surfaceAt(*hit, texture); surface.front().face >= 0)
            return {std::move(surface)};
    if (DropTargets alike = namedAlike(*hit, step); !alike.targets.empty())
        return alike;
    if (texture && step.preview && isBuildingElement(hit->part))
        level = DropSettings::Face;
    else if (step.preview || (texture && step.range)) // its part may hold a whole storey
        level = DropSettings::Shape;
    return {targetsOf(*hit, level)};
}

void addFittings(DropTargets &found, const PaneSpot &spot)
{
    FloorPlanProgram *plan = FloorPlanProgram::running;
    const std::optional<PickHit> hit =
        plan && found.range == QME_UNDO_ROOM_TEXTURE ? SelectObjectAt(spot) : std::nullopt;
    if (!hit)
        return;
    const QString name = Qmi_GetShapeName(hit->model, hit->shape);
    for (const int fitting : plan->fittingsAt(hit->part, hit->point, rayAt(spot.pane, spot.position).origin))
        for (int model = Qmi_GetPartsModelIndex(fitting), shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
            if (Qmi_GetShapeName(model, shape) == name)
                found.targets.push_back({fitting, shape, found.targets.front().face});
}

std::vector<DropInfo> surfaceAt(const PickHit &hit, bool texture)
{
    constexpr double Before = 300;
    if (isWallShape(hit.model, hit.shape))
        return wallSidesAt(hit, Reach::Side);
    if (const auto ofRoom = roomOfSlabAt(hit))
        return {*ofRoom};
    std::vector<DropInfo> surface;
    if (!holdsWalls(hit) && (texture || isOfRoom(hit)))
        for (const int face : facesOfSide(hit, isIndoors(hit.point + hit.normal * Before)))
            surface.push_back({hit.part, hit.shape, face});
    return surface.empty() ? std::vector{DropInfo{hit.part, hit.shape}} : surface;
}

DropTargets selectedTargets()
{
    DropTargets selected;
    for (const SceneObject &object : PRT_ALOC::Selected())
        selected.targets.push_back({object.isShape() ? object.frame() : object.part, object.shape});
    return selected;
}

} // namespace Furnishing
