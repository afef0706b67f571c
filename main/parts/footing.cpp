#include "main/parts/footing.h"
#include "main/core/house.h"

#include "engine/views.h"
#include "main/core/partqueries.h"
#include "main/foundation/grid.h"
#include "main/foundation/state.h"
#include "main/parts/picking.h"

#include <QScopeGuard>
#include <algorithm>

namespace
{
constexpr double Touch = 2;      // what is nearer touches
constexpr double Reach = 20000;  // far above everything
constexpr double Stair = 800;    // from the garden up to the floor of a house
constexpr double Rug = 150;      // a thing so thin is stood upon like the floor,
constexpr double Terrace = 1700; // and a wider one too, unless it is higher than a stair
constexpr Vec3 Up(0, 0, 1);

using Objects = std::span<const SceneObject>;

/// What the ray meets besides the objects, the nearest first. Unlike the others, elevations leave out no storeys.
std::vector<PickHit> hitsWithout(Objects objects, const Vec3 &from, const Vec3 &direction)
{
    std::vector<PickHit> hits = pickEverywhere({from, direction}, PaneFront);
    std::erase_if(hits, [&](const PickHit &hit) {
        return std::ranges::any_of(objects, [&](const SceneObject &object) { return isOf(object, hit); });
    });
    return hits;
}

bool isOfChosenStorey(const PickHit &hit)
{
    return RX_SELECT::IsOfBuilding(hit) && liesIn(hit.part, [](int part) { return part == g_PlacementLayer; });
}

struct Surface {
    double height;
    bool wide;   // part of the building, or as good as that
    double top;  // of the whole thing
    bool chosen; // of the storey that the user works on
};

/// On which something could stand at this place of the plan, the highest first.
std::vector<Surface> surfacesAt(const Vec3 &place, Objects without)
{
    std::vector<Surface> surfaces;
    for (const PickHit &hit : hitsWithout(without, place + Up * Reach, -Up)) {
        if (isTopOfWall(hit) && hit.point.z > place.z + Touch)
            surfaces.push_back({place.z, true, place.z, isOfChosenStorey(hit)}); // in a wall every height is as good
        if (hit.normal.z < 0.5 || isTopOfWall(hit) || isOnDrawnRoof(hit) || isOnCeilingLamp(hit) ||
            liesIn(hit.part, isHiddenLevel))
            continue;
        const Box3 box = objectOf(hit).viewBox();
        const Vec3 size = box.max - box.min;
        const bool wide = RX_SELECT::IsOfBuilding(hit) || std::min(size.x, size.y) > Terrace;
        surfaces.push_back({hit.point.z, wide, box.max.z, isOfChosenStorey(hit)});
    }
    if (std::ranges::any_of(surfaces, &Surface::chosen))
        for (Surface &surface : surfaces)
            surface.wide = surface.chosen;
    return surfaces;
}

/// The floor or ground there that is nearest in height.
double floorAmong(const std::vector<Surface> &surfaces, double height)
{
    std::optional<double> floor;
    for (const Surface &surface : surfaces)
        if (surface.wide && (!floor || std::abs(surface.height - height) < std::abs(*floor - height)))
            floor = surface.height;
    // The ground goes on below a house.
    for (auto surface = surfaces.rbegin(); floor && surface != surfaces.rend(); ++surface)
        if (surface->wide && surface->height > *floor && surface->height <= *floor + Stair)
            floor = surface->height;
    return floor.value_or(g_BasePlane.z);
}

std::optional<PickHit> touching(const Vec3 &place, const Vec3 &direction, Objects without)
{
    const std::vector<PickHit> hits = hitsWithout(without, place - direction * Touch, direction);
    return !hits.empty() && hits[0].distance <= 2 * Touch ? std::optional(hits[0]) : std::nullopt;
}

/// What stands on the floor may come to stand on a rug; what stands on furniture, on other furniture too.
double standingHeight(const Vec3 &place, bool onFurniture, Objects without)
{
    if (onFurniture && touching(place, -Up, without))
        return place.z;
    const std::vector<Surface> surfaces = surfacesAt(place, without);
    const double floor = floorAmong(surfaces, place.z);
    double height = floor;
    for (const Surface &surface : surfaces)
        if (onFurniture ? surface.height <= floor + HeadRoom : surface.top <= floor + Rug)
            height = std::max(height, surface.height);
    return height;
}

/// The middle of the box's foot or top, and four points around it.
std::array<Vec3, 5> pointsOf(const Box3 &box, double height)
{
    const Vec3 middle((box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2, height);
    const double x = (box.max.x - box.min.x) * 0.3, y = (box.max.y - box.min.y) * 0.3;
    return {middle, middle + Vec3(x, y, 0), middle + Vec3(-x, y, 0), middle + Vec3(x, -y, 0), middle - Vec3(x, y, 0)};
}

/// Ceilings hold lamps also while they are hidden.
auto withCeilings()
{
    const int shown = Qmi_GetPartsDispMode();
    Qmi_SetPartsDispMode(shown == HiddenLevelsLeftOut ? HiddenLevelsTranslucent : shown);
    return qScopeGuard([shown] { Qmi_SetPartsDispMode(shown); });
}

std::optional<double> ceilingHeight(const Vec3 &place, Objects without)
{
    const auto restore = withCeilings();
    for (const PickHit &hit : hitsWithout(without, place - Up * (HeadRoom / 2), Up))
        if (RX_SELECT::IsOfBuilding(hit) && !isOnCeilingLamp(hit))
            return hit.point.z;
    return {};
}
} // namespace

Footing::Footing(Objects moving) : m_objects(moving.begin(), moving.end())
{
    for (const SceneObject &object : moving)
        m_rests.push_back(restOf(object));
}

Footing::Rest Footing::restOf(const SceneObject &object) const
{
    const Box3 box = object.viewBox();
    if (object.isShape() || Qmi_GetPartsLayerDispSW(object.part) || isBuildingElement(object.part) ||
        isFitting(object.part))
        return {box};
    for (const Vec3 &foot : pointsOf(box, box.min.z)) {
        const auto below = touching(foot, -Up, {&object, 1});
        if (!below && std::abs(foot.z - g_BasePlane.z) > Touch)
            continue;
        const auto bearer =
            std::ranges::find_if(m_objects, [&](const SceneObject &other) { return below && isOf(other, *below); });
        if (bearer != m_objects.end() && bearer->viewBox().min.z < box.min.z)
            return {box, Hold::Companion, size_t(bearer - m_objects.begin())};
        const bool onFloor = foot.z <= floorAmong(surfacesAt(foot, m_objects), foot.z) + Rug;
        return {box, onFloor ? Hold::Floor : Hold::Furniture};
    }
    const auto restore = withCeilings();
    const auto above = touching(pointsOf(box, box.max.z)[0], Up, m_objects);
    return {box, above && RX_SELECT::IsOfBuilding(*above) ? Hold::Ceiling : Hold::None};
}

double Footing::lift(size_t object, const Vec3 &way) const
{
    const auto &[start, hold, companion] = m_rests[object];
    if (hold == Hold::None)
        return 0;
    if (hold == Hold::Companion)
        return lift(companion, way);
    const Box3 box{start.min + way, start.max + way};
    double lift = 0;
    if (hold == Hold::Ceiling) {
        const Vec3 top = pointsOf(box, box.max.z)[0];
        lift = ceilingHeight(top, m_objects).value_or(top.z) - top.z;
    } else {
        const auto riseTo = [&, onFurniture = hold == Hold::Furniture](const Vec3 &foot) {
            return standingHeight(foot, onFurniture, m_objects) - box.min.z;
        };
        const auto feet = pointsOf(box, box.min.z);
        lift = riseTo(feet[0]);
        for (size_t i = 1; i < feet.size() && lift < -Touch; ++i) // it falls only when nothing holds it any more
            lift = std::max(lift, std::min(0.0, riseTo(feet[i])));
    }
    return std::abs(lift) <= Touch ? 0 : std::round(lift * 100) / 100;
}
