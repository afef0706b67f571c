#include "main/parts/picking.h"

#include "engine/scene.h"
#include "engine/views.h"
#include "main/core/camera.h"
#include "main/core/currentstep.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"
#include "main/uistate/layers.h"

#include <algorithm>

using namespace Qt::StringLiterals;

/// A drawn roof or ceiling covers what the plan shows below it. Who clicks a sofa or a wall there means just that.
static void takeFromUnderTheRoof(std::vector<PickHit> &hits, const Vec3 &place)
{
    const auto isMeant = [](const PickHit &hit) { return isWall(hit) || !RX_SELECT::IsOfBuilding(hit); };
    if (hits.empty() || !objectOf(hits[0]).isShape() || isMeant(hits[0]) || std::ranges::none_of(hits, isMeant))
        return;
    const Space space = workspaceAt(place);
    if (hits[0].point.z >= space.ceiling)
        std::ranges::stable_partition(hits, [&](const PickHit &hit) {
            return isMeant(hit) && hit.point.z > space.floor && objectOf(hit).viewBox().min.z < space.ceiling;
        });
}

std::vector<PickHit> RX_SELECT::HitsAt(int pane, QPointF position)
{
    const Ray ray = rayAt(pane, position);
    std::vector<PickHit> hits = Qmi_Select(EditSelection.CurrentParts, ray, pane);
    std::ranges::stable_partition(hits, [pane](const PickHit &hit) { return !isGhost(pane, hit); });
    if (pane == PaneTop)
        takeFromUnderTheRoof(hits, ray.origin);
    // In the plan a lamp covers the table below it, which is meant unless the user works on ceilings.
    if (pane == PaneTop && naviStepEffects().placeKind != NaviPlaceKind::Ceiling)
        std::stable_partition(hits.begin(), std::ranges::find_if(hits, RX_SELECT::IsOfBuilding),
                              std::not_fn(isOnCeilingLamp));
    return hits;
}

static std::vector<ObjectHit> objectsAt(int pane, QPointF position)
{
    const Ray ray = rayAt(pane, position);
    const std::vector<PickHit> hits = RX_SELECT::HitsAt(pane, position);
    std::vector<ObjectHit> objects;
    const auto add = [&](const SceneObject &object, const PickHit &hit) {
        if (std::ranges::count(objects, object, &ObjectHit::object) == 0)
            objects.push_back({object, ray.origin + ray.direction * hit.distance});
    };
    for (size_t i = 0; i < hits.size(); ++i) {
        // From above, the lintel covers the door or window that the user sees drawn there.
        if (pane == PaneTop && isWall(hits[i]) && i + 1 < hits.size() && isFitting(objectOf(hits[i + 1]).part))
            add(objectOf(hits[i + 1]), hits[i + 1]);
        add(objectOf(hits[i]), hits[i]);
    }
    return objects;
}

constexpr double Play = 4; // pixels by which a hand may miss

/// The position first, then those around it: in the plan of a whole site a wall is two pixels thick, a door one.
static std::vector<QPointF> placesNear(QPointF position)
{
    std::vector<QPointF> places{position};
    for (double distance = 0.5; distance <= Play; distance += 0.5)
        for (const QPointF way : {QPointF(1, 0), QPointF(-1, 0), QPointF(0, 1), QPointF(0, -1)})
            places.push_back(position + way * distance);
    return places;
}

/// In the plan a door, a television or a picture is a line, which nobody hits exactly.
static bool isLine(const SceneObject &object)
{
    constexpr double Thick = 260;
    if (object.isShape() || isFitting(object.part))
        return !object.isShape();
    const Box3 box = object.ownBox();
    const Vec3 size = (box.max - box.min) * glm::abs(object.placement().scale);
    return std::min(size.x, size.y) < Thick && std::max(size.x, size.y) > 2.5 * std::min(size.x, size.y);
}

static bool isFloorOrWall(const SceneObject &object) { return object.isShape() || !isThing(object); }

/// It is meant before the floor or wall under the pointer, and before the furniture on which it stands.
static bool isMeantBefore(const SceneObject &under, const SceneObject &line)
{
    constexpr double Touch = 5;
    return isLine(line) && (isFloorOrWall(under) || std::abs(line.viewBox().min.z - under.viewBox().max.z) < Touch);
}

/// Who reaches between the pales of a fence or the tubes of a bicycle means that, and not the ground behind it: the
/// furniture in whose box the pointer is, with a piece of it within a hand's reach.
static std::optional<ObjectHit> thingAround(int pane, QPointF position, double farthest)
{
    constexpr double Reach = 150, Widest = 500; // mm, and pixels
    const Ray ray = rayAt(pane, position);
    const auto isInReach = [&](double pixels, const Vec3 &from, const Vec3 &to) {
        return pixels <= Play || glm::distance(from, to) < Reach;
    };
    const auto originAt = [&](double pixels) { return rayAt(pane, position + QPointF(pixels, 0)).origin; };
    for (double pixels = 1; pixels < Widest && isInReach(pixels, originAt(pixels), ray.origin); pixels *= 1.1)
        for (int way = 0; way < 8; ++way) {
            const QPointF beside = position + QLineF::fromPolar(pixels, way * 45).p2();
            const std::vector<ObjectHit> hits = objectsAt(pane, beside);
            if (hits.empty() || Qmi_GetSelectBoundary(hits[0].object.part, ray) < 0)
                continue;
            const auto &[object, point] = hits[0];
            const double distance = glm::dot(point - ray.origin, ray.direction);
            const Vec3 here = ray.origin + ray.direction * distance;
            if (distance < farthest && isInReach(pixels, here, point) && !isFloorOrWall(object) &&
                !isFitting(object.part))
                return ObjectHit{object, here};
        }
    return {};
}

std::vector<ObjectHit> RX_SELECT::SelectAt(int pane, QPointF position)
{
    std::vector<ObjectHit> found;
    for (const QPointF place : placesNear(position)) {
        std::vector<ObjectHit> objects = objectsAt(pane, place);
        if (found.empty()) {
            found = std::move(objects);
        } else if (!objects.empty() && isMeantBefore(found[0].object, objects[0].object)) {
            std::erase_if(found, [&](const ObjectHit &hit) { return hit.object == objects[0].object; });
            found.insert(found.begin(), objects[0]);
            break;
        }
        if (!found.empty() && pane != PaneTop)
            break;
    }
    if (found.empty() || isFloorOrWall(found[0].object)) {
        const Ray ray = rayAt(pane, position);
        const double farthest = found.empty() ? HUGE_VAL : glm::dot(found[0].point - ray.origin, ray.direction);
        if (const auto thing = thingAround(pane, position, farthest)) {
            std::erase_if(found, [&](const ObjectHit &hit) { return hit.object == thing->object; });
            found.insert(found.begin(), *thing);
        }
    }
    return found;
}

std::optional<ObjectHit> RX_SELECT::FindNear(int pane, QPointF position, std::span<const SceneObject> objects)
{
    if (objects.empty())
        return {};
    for (const QPointF place : placesNear(position))
        for (const ObjectHit &hit : objectsAt(pane, place))
            if (std::ranges::count(objects, hit.object) > 0)
                return hit;
    const std::vector<ObjectHit> hits = SelectAt(pane, position);
    return !hits.empty() && std::ranges::count(objects, hits[0].object) > 0 ? std::optional(hits[0]) : std::nullopt;
}

QString RX_SELECT::TabToSelect(int pane, QPointF position)
{
    const auto touched = g_PlacementLayer > 0 ? touchedAt(pane, position) : std::nullopt;
    if (!touched || isPartWithin(touched->part, g_PlacementLayer))
        return {};
    const auto layer = RX_UICTL::layerAround(touched->part);
    return layer ? layer->caption.trimmed() : u"全体"_s;
}

bool RX_SELECT::IsOfBuilding(const PickHit &hit) { return objectOf(hit).isShape() || isBuildingElement(hit.part); }

std::optional<double> RX_SELECT::FreeWay(const Ray &ray, std::span<const SceneObject> without)
{
    for (const PickHit &hit : pickEverywhere(ray))
        if (std::ranges::none_of(without, [&](const SceneObject &object) { return isOf(object, hit); }))
            return hit.distance;
    return {};
}
