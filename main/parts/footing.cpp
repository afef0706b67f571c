#include "main/parts/footing.h"

#include "engine/views.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/foundation/grid.h"
#include "main/foundation/state.h"

#include <algorithm>

namespace
{
constexpr double Touch = 2; // what is nearer touches
constexpr Vec3 Up(0, 0, 1);

using Objects = std::span<const SceneObject>;

std::optional<PickHit> touching(const Vec3 &place, const Vec3 &direction, Objects without)
{
    const std::vector<PickHit> hits = wholeHouseAlong({place - direction * Touch, direction}, without);
    return !hits.empty() && hits[0].distance <= 2 * Touch ? std::optional(hits[0]) : std::nullopt;
}

/// On the chosen storey; without one the floor nearest in height.
Space spaceFor(const Vec3 &place, Objects without)
{
    return MDL_MAIN::GetAllocateParts() != EditSelection.CurrentParts ? workspaceAt(place, without)
                                                                      : spaceAt(place, without);
}

/// What stands on the floor may come to stand on a rug; what stands on furniture, on other furniture too.
double heightAt(const Vec3 &place, bool onFurniture, Objects without)
{
    if (onFurniture && touching(place, -Up, without))
        return place.z;
    const Space space = spaceFor(place, without);
    return standingHeight(space, place, without, onFurniture ? HUGE_VAL : space.floor + RugHeight);
}

/// The middle of the box's foot or top, and four points around it.
std::array<Vec3, 5> pointsOf(const Box3 &box, double height)
{
    const Vec3 middle((box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2, height);
    const double x = (box.max.x - box.min.x) * 0.3, y = (box.max.y - box.min.y) * 0.3;
    return {middle, middle + Vec3(x, y, 0), middle + Vec3(-x, y, 0), middle + Vec3(x, -y, 0), middle - Vec3(x, y, 0)};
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
    if (object.isShape() || Qmi_GetPartsLayerDispSW(object.part) || isOfFloorPlan(object.part))
        return {box};
    for (const Vec3 &foot : pointsOf(box, box.min.z)) {
        const auto below = touching(foot, -Up, {&object, 1});
        if (!below && std::abs(foot.z - g_BasePlane.z) > Touch)
            continue;
        const auto bearer =
            std::ranges::find_if(m_objects, [&](const SceneObject &other) { return below && isOf(other, *below); });
        if (bearer != m_objects.end() && bearer->viewBox().min.z < box.min.z)
            return {box, Hold::Companion, size_t(bearer - m_objects.begin())};
        return {box, foot.z <= spaceFor(foot, m_objects).floor + RugHeight ? Hold::Floor : Hold::Furniture};
    }
    const Vec3 top = pointsOf(box, box.max.z)[0];
    return {box,
            std::abs(spaceAt(top - Up * (5 * Touch), m_objects).ceiling - top.z) <= Touch ? Hold::Ceiling : Hold::None};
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
        const double ceiling = spaceFor(top - Up * (HeadRoom / 2), m_objects).ceiling;
        lift = std::isfinite(ceiling) ? ceiling - top.z : 0;
    } else {
        const auto riseTo = [&, onFurniture = hold == Hold::Furniture](const Vec3 &foot) {
            return heightAt(foot, onFurniture, m_objects) - box.min.z;
        };
        const auto feet = pointsOf(box, box.min.z);
        lift = riseTo(feet[0]);
        for (size_t i = 1; i < feet.size() && lift < -Touch; ++i) // it falls only when nothing holds it any more
            lift = std::max(lift, std::min(0.0, riseTo(feet[i])));
    }
    return std::abs(lift) <= Touch ? 0 : std::round(lift * 100) / 100;
}
