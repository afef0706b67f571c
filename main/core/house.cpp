#include "main/core/house.h"

#include "engine/angles.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/foundation/grid.h"
#include "main/foundation/state.h"
#include "main/uistate/layers.h"

#include <QScopeGuard>
#include <algorithm>

namespace
{
constexpr Vec3 Up(0, 0, 1);
constexpr double Reach = 100'000; // beyond every house, above and below
constexpr double Wide = 1700;     // a floor, both ways; what is narrower may be the one of a closet
constexpr double Narrow = 700;
constexpr double Step = 300; // that one climbs without a thought

/// What the ray meets, hidden levels and other storeys too. Unlike the others, elevations leave nothing out.
std::vector<PickHit> wholeHouseAlong(const Ray &ray, std::span<const SceneObject> without)
{
    const int shown = Qmi_GetPartsDispMode();
    Qmi_SetPartsDispMode(HiddenLevelsTranslucent);
    const auto restore = qScopeGuard([shown] { Qmi_SetPartsDispMode(shown); });
    std::vector<PickHit> hits = pickEverywhere(ray, PaneFront);
    std::erase_if(hits, [&](const PickHit &hit) {
        return std::ranges::any_of(without, [&](const SceneObject &object) { return isOf(object, hit); });
    });
    return hits;
}

/// The lesser of its measures over the plan.
double widthOf(const PickHit &hit)
{
    Box3 box;
    Qmi_GetShapeBoundary(hit.model, hit.shape, BoxFrame::Parent, box);
    std::array<Vec3, 8> corners;
    for (int i = 0; i < 8; ++i)
        corners[i] = glm::mix(box.min, box.max, glm::bvec3(i & 1, i & 2, i & 4));
    Qmi_TransferPoints(corners, hit.part, EditSelection.CurrentParts);
    const auto [left, right] = std::ranges::minmax(corners, {}, &Vec3::x);
    const auto [front, back] = std::ranges::minmax(corners, {}, &Vec3::y);
    return std::min(right.x - left.x, back.y - front.y);
}

/// Between its lower and its upper side at the place.
struct Slab {
    double bottom, top;
    bool certain; // else it is one only where it can't be a table
    int part;
};

std::vector<Slab> slabsAt(const Vec3 &place, std::span<const SceneObject> without)
{
    const auto sameShape = [](const PickHit &hit) {
        return [&hit](const PickHit &other) { return other.part == hit.part && other.shape == hit.shape; };
    };
    const auto isLevel = [](const PickHit &hit) { return std::abs(hit.normal.z) > 0.25; };
    const std::vector<PickHit> above = wholeHouseAlong({{place.x, place.y, Reach}, -Up}, without);
    const std::vector<PickHit> below = wholeHouseAlong({{place.x, place.y, -Reach}, Up}, without);
    std::vector<Slab> slabs;
    const auto add = [&](const PickHit &hit, double bottom, double top) {
        if (!isLevel(hit) || isWall(hit) || isOnCeilingLamp(hit) || liesIn(hit.part, isFitting))
            return;
        const bool ofPlan = isBuildingElement(hit.part) || isStairs(hit.part);
        const double width = ofPlan ? Wide : widthOf(hit);
        const bool drawn = objectOf(hit).isShape() || Qmi_GetShapeType(hit.model, hit.shape) == int(ShapeKind::Roof);
        if (width >= Narrow)
            slabs.push_back({bottom, top, ofPlan || (drawn && width >= Wide), hit.part});
    };
    for (const PickHit &hit : above) {
        const auto underside = std::ranges::find_if(below, sameShape(hit));
        add(hit, underside == below.end() ? hit.point.z : std::min(underside->point.z, hit.point.z), hit.point.z);
    }
    for (const PickHit &hit : below) // seen from below only
        if (std::ranges::none_of(above, sameShape(hit)))
            add(hit, hit.point.z, hit.point.z);
    std::ranges::sort(slabs, {}, &Slab::bottom);
    return slabs;
}

double heightOf(Vec3 point, int part)
{
    Qmi_TransferPoints({&point, 1}, part, EditSelection.CurrentParts);
    return point.z;
}

Space nearest(const std::vector<Space> &spaces, double height)
{
    return std::ranges::min(spaces, {}, [height](const Space &space) { return std::abs(space.floor - height); });
}
} // namespace

std::vector<Space> spacesAt(const Vec3 &place, std::span<const SceneObject> without)
{
    const std::vector<Slab> slabs = slabsAt(place, without);
    const double ground = heightOf({}, 0);
    std::vector<Space> spaces;
    Space space{.floor = slabs.empty() || slabs.front().bottom >= ground + HeadRoom ? ground : -HUGE_VAL};
    for (const Slab &slab : slabs) {
        const double air = slab.bottom - space.floor;
        if (!slab.certain && air < HeadRoom && slab.top > space.floor + Step)
            continue;
        if (air >= HeadRoom && std::isfinite(air))
            spaces.push_back({space.floor, slab.bottom, space.bearer});
        if (slab.top >= space.floor)
            space = {.floor = slab.top, .bearer = slab.part};
    }
    spaces.push_back(space);
    return spaces;
}

Space spaceAt(const Vec3 &place, std::span<const SceneObject> without)
{
    const std::vector<Space> spaces = spacesAt(place, without);
    const auto around = std::ranges::find_if(
        spaces, [&](const Space &space) { return space.floor <= place.z && place.z < space.ceiling; });
    return around != spaces.end() ? *around : nearest(spaces, place.z);
}

Space workspaceAt(const Vec3 &place, std::span<const SceneObject> without)
{
    const int chosen = MDL_MAIN::GetAllocateParts(), interior = interiorOfLayer(chosen);
    return nearest(spacesAt(place, without), heightOf(g_BasePlane, interior >= 0 ? interior : chosen));
}

bool isIndoors(const Vec3 &place)
{
    constexpr int Ways = 8, Enough = 6; // a door stands open, or a wide window is missing
    const Space space = spaceAt(place);
    if (std::isinf(space.ceiling))
        return false;
    int walls = 0;
    for (int way = 0; way < Ways; ++way)
        walls += std::ranges::any_of(
            wholeHouseAlong({{place.x, place.y, space.floor + HeadRoom}, unitVector(0, way * 360.0 / Ways)}, {}),
            isWall);
    return walls >= Enough;
}

bool isWall(const PickHit &hit)
{
    return Qmi_GetShapeType(hit.model, hit.shape) == int(ShapeKind::Wall) ||
           Qmi_GetShapeName(hit.model, hit.shape).endsWith(u'壁');
}

bool isStairs(int part) { return Qmi_GetPartsName(part).contains(u"階段"); }

bool isOnCeilingLamp(const PickHit &hit)
{
    return liesIn(hit.part, [](int part) { return Qmi_GetPartsVisibleGroup(part) == GroupOnCeilings; });
}

SceneObject objectOf(const PickHit &hit)
{
    const int level = EditSelection.CurrentParts;
    if (hit.part == level || Qmi_GetPartsLayerDispSW(hit.part))
        return SceneObject::Shape(hit.model, hit.shape);
    int part = hit.part;
    while (Qmi_GetParentPartsIndex(part) != level && Qmi_IsTopParts(part) != 0)
        part = Qmi_GetParentPartsIndex(part);
    return SceneObject::Part(part);
}

bool isOf(const SceneObject &object, const PickHit &hit)
{
    return object.isShape() ? object == SceneObject::Shape(hit.model, hit.shape) : isPartWithin(hit.part, object.part);
}
