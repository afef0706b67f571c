#include "main/furnishing/droptargets.h"

#include "engine/materials.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/currentstep.h"
#include "main/core/floorplanprogram.h"
#include "main/core/networkids.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/foundation/state.h"
#include "main/palette/dropsettings.h"
#include "main/parts/picking.h"
#include "main/uistate/layers.h"
#include "main/views/twopoint.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace Furnishing
{
namespace
{
bool isTransparent(const PickHit &hit)
{
    const WornMaterial worn = wornMaterial(MaterialTarget::Face(hit.model, hit.shape, hit.face));
    if (TextureSurface surface; Qmi_GetTextureTransRefInfo(worn.texture, surface) >= 0)
        return surface.opacity < 0.5;
    ColorRecord color;
    QString name;
    Qmi_GetColor(worn.color, color, name);
    return color.opacity < 0.5;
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

/// A drawn wall is one shape for the room and for the street. Its siding goes round the ends, which show at corners.
std::vector<DropInfo> sideOfWall(const PickHit &hit, bool outside)
{
    constexpr int Front = 0, Back = 1;
    if (!outside || (hit.face != Front && hit.face != Back))
        return {{hit.part, hit.shape, hit.face}};
    std::vector<DropInfo> faces;
    for (int face = 0; face < Qmi_GetPrimitiveListNum(hit.model, hit.shape); ++face)
        if (face != (hit.face == Front ? Back : Front))
            faces.push_back({hit.part, hit.shape, face});
    return faces;
}

/// What lies outside the rule of the step gets the texture alone: its part may hold a whole storey.
DropTargets rangeOf(const PickHit &hit, DropSettings::Range range)
{
    DropTargets found;
    if (range == DropSettings::Range::InnerWalls)
        found = {shapesOfAKind(hit, {u"*壁", u"幅木", u"廻り縁", u"腰板", u"腰板見切"}, hit.face),
                 QME_UNDO_ROOM_TEXTURE};
    else if (range == DropSettings::Range::OuterWalls)
        found = {shapesOfAKind(hit, {u"外壁", u"外壁上部", u"幕板", u"外壁バルコニー"}, -1), QME_UNDO_EXTERIOR_TEXTURE};
    else if (range == DropSettings::Range::Roofs && liesIn(hit.part, CommandForm::CheckRoof))
        found = {shapesOfAKind(hit, {u"屋根", u"屋根面", u"陸屋根", u"軒天", u"破風"}, -1)};
    return found.targets.empty() ? DropTargets{{{hit.part, hit.shape}}} : found;
}

DropInfo targetOf(const PickHit &hit, int level)
{
    const int root = EditSelection.CurrentParts;
    if (level >= DropSettings::Shape || hit.part == root || Qmi_GetPartsLayerDispSW(hit.part))
        return {hit.part, hit.shape, level == DropSettings::Face ? hit.face : -1};
    int whole = hit.part, element = -1;
    while (Qmi_GetParentPartsIndex(whole) != root && Qmi_IsTopParts(whole) != 0)
        element = std::exchange(whole, Qmi_GetParentPartsIndex(whole));
    return level == DropSettings::WholePart ? DropInfo{whole}
           : element >= 0                   ? DropInfo{element}
                                            : DropInfo{hit.part, hit.shape};
}
} // namespace

MaterialTarget DropInfo::material() const
{
    return shape < 0 ? MaterialTarget::Part(part) : MaterialTarget::Face(Qmi_GetPartsModelIndex(part), shape, face);
}

std::optional<PickHit> SelectObjectAt(const PaneSpot &spot)
{
    const bool ceilings = Mai_IsCurrentNavi({u"INMT_CEIL"_s});
    const bool onBuilding = naviStepEffects().range || naviStepEffects().preview;
    const bool interiorOnly = spot.pane != PanePerspective && IsPartsNaviCurrent() && hasFloorPlan();
    const auto isMeant = [&](const PickHit &hit) {
        const bool translucent = Qmi_GetPartsDispMode() == HiddenLevelsTranslucent && liesIn(hit.part, isHiddenLevel);
        return !isTransparent(hit) && !(translucent && (!ceilings || liesIn(hit.part, CommandForm::CheckRoof))) &&
               !(onBuilding && liesIn(hit.part, isFitting)) &&
               (!interiorOnly || Viw_TwoPnt::IsInteriorWorkParts(hit.part));
    };
    const std::vector<PickHit> hits =
        Qmi_Select(EditSelection.CurrentParts, paneRay(spot.pane, spot.position), spot.pane);
    const auto meant = std::ranges::find_if(hits, isMeant);
    return hits.empty() ? std::nullopt : std::optional(meant != hits.end() ? *meant : hits.front());
}

DropTargets Mai_PickDropTarget(const PaneSpot &spot, int level, bool texture)
{
    const std::optional<PickHit> hit = SelectObjectAt(spot);
    if (!hit)
        return {};
    if (const int step = Mai_IsCurrentNavi({u"EXMT_EXTR"_s, u"INMT_WALL"_s});
        step > 0 && texture && Qmi_GetShapeType(hit->model, hit->shape) == int(ShapeKind::Wall) && !holdsWalls(*hit) &&
        (level == DropSettings::Shape || naviStepEffects().range))
        return {sideOfWall(*hit, step == 1)};
    const DropSettings &settings = dropSettings();
    if (const DropSettings::Range range = settings.CheckPalTexCheckBox();
        range != DropSettings::Range::NotApplicable && texture)
        return rangeOf(*hit, range);
    if (naviStepEffects().preview) {
        // A room that is not a rectangle has several floors.
        if (auto all = shapesOfAKind(*hit, {u"床", u"天井"}, -1); texture && !all.empty())
            return {std::move(all), QME_UNDO_ROOM_TEXTURE};
        level = texture && isBuildingElement(hit->part) ? DropSettings::Face : DropSettings::Shape;
    }
    return {{targetOf(*hit, level)}};
}

void addFittings(DropTargets &found, const PaneSpot &spot)
{
    FloorPlanProgram *plan = FloorPlanProgram::running;
    const std::optional<PickHit> hit =
        plan && found.range == QME_UNDO_ROOM_TEXTURE ? SelectObjectAt(spot) : std::nullopt;
    if (!hit)
        return;
    const QString name = Qmi_GetShapeName(hit->model, hit->shape);
    for (const int fitting : plan->fittingsAt(hit->part, hit->point, paneRay(spot.pane, spot.position).origin))
        for (int model = Qmi_GetPartsModelIndex(fitting), shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
            if (Qmi_GetShapeName(model, shape) == name)
                found.targets.push_back({fitting, shape, found.targets.front().face});
}

DropTargets selectedTargets()
{
    DropTargets selected;
    for (const SceneObject &object : PRT_ALOC::Selected())
        selected.targets.push_back({object.isShape() ? object.frame() : object.part, object.shape});
    return selected;
}

} // namespace Furnishing
