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
#include <bit>

using namespace Qt::StringLiterals;

/// In the plan nobody means what lies below this: it belongs to the storey under the one into which he looks. Roofs,
/// ceilings and lofts hide nothing, because the plan shows all that is below them.
static double lowestMeant(int pane, QPointF position)
{
    if (pane != PaneTop)
        return -HUGE_VAL;
    const Vec3 place = rayAt(pane, position).origin;
    const std::vector<Space> spaces = isStoreyChosen() ? std::vector{workspaceAt(place)} : spacesAt(place);
    const auto storey = std::find_if(spaces.rbegin(), spaces.rend(), [&](const Space &space) {
        return isBetweenWalls({place.x, place.y, space.floor + HeadRoom});
    });
    const auto seen = touchedAt(pane, position);
    const bool isOpen =
        !seen || isThing(objectOf(*seen)) || (storey != spaces.rend() && seen->point.z < storey->ceiling);
    return storey != spaces.rend() && isOpen ? storey->floor : -HUGE_VAL;
}

static bool isFurniture(const PickHit &hit) { return !isWall(hit) && isThing(objectOf(hit)); }

/// In the plan a roof or ceiling covers the sofa and the wall that are meant, and a lamp the table, unless the user
/// works on ceilings.
static void takeThingsFirst(std::vector<PickHit> &hits, double lowest)
{
    const bool onCeilings = naviStepEffects().placeKind == NaviPlaceKind::Ceiling;
    for (auto first = hits.begin(); first != hits.end() && !onCeilings;) {
        const auto last = std::find_if_not(first, hits.end(), isFurniture);
        std::stable_partition(first, last, std::not_fn(isOnCeilingLamp));
        first = std::find_if(last, hits.end(), isFurniture);
    }
    std::ranges::stable_partition(
        hits, [lowest](const PickHit &hit) { return hit.point.z > lowest && isThing(objectOf(hit)); });
}

static std::vector<PickHit> hitsAt(int pane, QPointF position, double lowest)
{
    std::vector<PickHit> hits = Qmi_Select(EditSelection.CurrentParts, rayAt(pane, position), pane);
    if (pane == PaneTop)
        takeThingsFirst(hits, lowest);
    std::ranges::stable_partition(hits, [pane](const PickHit &hit) { return !isGhost(pane, hit); });
    return hits;
}

std::vector<PickHit> RX_SELECT::HitsAt(int pane, QPointF position)
{
    return hitsAt(pane, position, lowestMeant(pane, position));
}

static std::vector<ObjectHit> objectsAt(int pane, QPointF position, double lowest)
{
    const Ray ray = rayAt(pane, position);
    const std::vector<PickHit> hits = hitsAt(pane, position, lowest);
    std::vector<ObjectHit> objects;
    const auto add = [&](const SceneObject &object, const PickHit &hit) {
        if (std::ranges::count(objects, object, &ObjectHit::object) == 0)
            objects.push_back({object, ray.origin + ray.direction * hit.distance});
    };
    for (auto hit = hits.begin(); hit != hits.end(); ++hit) {
        // From above, the lintels of all walls there cover the door or window that the user sees drawn.
        const auto below = pane == PaneTop ? std::find_if_not(hit, hits.end(), isWall) : hit;
        if (below != hits.end() && isFitting(objectOf(*below).part))
            add(objectOf(*below), *below);
        add(objectOf(*hit), *hit);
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

static Vec3 ownSize(const SceneObject &part)
{
    const Box3 box = part.ownBox();
    return (box.max - box.min) * glm::abs(part.placement().scale);
}

static bool isLong(const Vec3 &size) { return std::max(size.x, size.y) > 2.5 * std::min(size.x, size.y); }

/// In the plan a door, a television or a picture is a line, which nobody hits exactly.
static bool isLine(const SceneObject &object)
{
    constexpr double Thick = 260;
    if (object.isShape() || isFitting(object.part))
        return !object.isShape();
    const Vec3 size = ownSize(object);
    return std::min(size.x, size.y) < Thick && isLong(size);
}

static bool isFloorOrWall(const SceneObject &object) { return object.isShape() || !isThing(object); }

/// It is meant before the floor or wall under the pointer, and before the furniture on which it stands.
static bool isMeantBefore(const SceneObject &under, const SceneObject &line)
{
    constexpr double Touch = 5;
    return isLine(line) && (isFloorOrWall(under) || std::abs(line.viewBox().min.z - under.viewBox().max.z) < Touch);
}

/// The furniture in whose box the pointer is, unless all of it lies farther away.
static void addThingsAround(const Ray &ray, double farthest, int within, std::vector<int> &things)
{
    const auto isNear = [&](const Vec3 &corner) { return glm::dot(corner - ray.origin, ray.direction) < farthest; };
    for (const int part : childrenOf(within))
        if (!isFitting(part) && Qmi_GetSelectBoundary(part, ray) >= 0 &&
            std::ranges::any_of(SceneObject::Part(part).corners(), isNear))
            isThing(SceneObject::Part(part)) ? things.push_back(part) : addThingsAround(ray, farthest, part, things);
}

/// One sees a hedge or another fence behind the thing, and not a vase or a bicycle between its bars.
static bool isBackdrop(const SceneObject &under, const SceneObject &thing)
{
    constexpr double Hedge = 500;
    const Vec3 size = ownSize(under);
    return isLong(size) && std::min(size.x, size.y) < Hedge && size.z > RugHeight &&
           glm::length(size) > 0.8 * glm::length(ownSize(thing));
}

/// Who reaches between the pales of a fence or the tubes of a bicycle means that, and not the ground behind it: the
/// furniture in whose box the pointer is, with a piece of it within a hand's reach, else what he has just missed.
/// Before a backdrop it is meant where its pieces are all around the pointer.
static std::optional<ObjectHit> thingAround(int pane, QPointF position, const std::vector<ObjectHit> &found,
                                            double lowest)
{
    constexpr double Reach = 150, HalfAWheel = 300, BeforeIt = 1500, Widest = 500; // mm, and pixels
    constexpr int Ways = 8, AllAround = 2; // of the four lines through the pointer
    const SceneObject under = found.empty() ? SceneObject() : found[0].object;
    const bool onGround = found.empty() || !isThing(under), onBuilding = onGround || under.isShape();
    // In the plan a wall is as thin as what stands before it.
    const bool mayMiss = onGround || (pane != PaneTop && isWallShape(under.model, under.shape));
    const Ray ray = rayAt(pane, position);
    const double farthest = found.empty()                 ? HUGE_VAL
                            : onGround && pane == PaneTop ? ray.origin.z - lowest
                                                          : glm::dot(found[0].point - ray.origin, ray.direction);
    std::vector<int> around;
    addThingsAround(ray, farthest, EditSelection.CurrentParts, around);
    std::erase_if(around, [&](int part) {
        return part == under.part || (!onBuilding && !isBackdrop(under, SceneObject::Part(part)));
    });
    const auto isInReach = [&](double pixels, const Vec3 &from, const Vec3 &to) {
        return pixels <= Play ? mayMiss || !around.empty()
                              : !around.empty() && glm::distance(from, to) < (onBuilding ? Reach : HalfAWheel);
    };
    const auto originAt = [&](double pixels) { return rayAt(pane, position + QPointF(pixels, 0)).origin; };
    std::optional<ObjectHit> missed;
    std::vector<unsigned> ways(around.size()); // in which pieces of it are
    for (double pixels = 1; pixels < Widest && isInReach(pixels, originAt(pixels), ray.origin); pixels *= 1.1)
        for (int way = 0; way < Ways; ++way) {
            const QPointF beside = position + QLineF::fromPolar(pixels, way * 360.0 / Ways).p2();
            const std::vector<ObjectHit> hits = objectsAt(pane, beside, lowest);
            if (hits.empty() || isFloorOrWall(hits[0].object) || isFitting(hits[0].object.part))
                continue;
            const auto &[object, point] = hits[0];
            const double distance = glm::dot(point - ray.origin, ray.direction);
            const ObjectHit here{object, ray.origin + ray.direction * distance};
            if (distance >= farthest || (!onBuilding && distance < farthest - BeforeIt) ||
                !isInReach(pixels, here.point, point))
                continue;
            const auto thing = std::ranges::find(around, object.part);
            if (thing == around.end()) {
                if (pixels <= Play && mayMiss && !missed)
                    missed = here;
                continue;
            }
            unsigned &seen = ways[thing - around.begin()];
            seen |= 1u << way;
            if (onBuilding || std::popcount(seen & seen >> Ways / 2) >= AllAround)
                return here;
        }
    return missed;
}

std::vector<ObjectHit> RX_SELECT::SelectAt(int pane, QPointF position)
{
    const double lowest = lowestMeant(pane, position);
    std::vector<ObjectHit> found;
    const auto takeFirst = [&found](const ObjectHit &meant) {
        std::erase_if(found, [&](const ObjectHit &hit) { return hit.object == meant.object; });
        found.insert(found.begin(), meant);
    };
    for (const QPointF place : placesNear(position)) {
        std::vector<ObjectHit> objects = objectsAt(pane, place, lowest);
        if (found.empty()) {
            found = std::move(objects);
        } else if (!objects.empty() && isMeantBefore(found[0].object, objects[0].object)) {
            takeFirst(objects[0]);
            break;
        }
        if (!found.empty() && pane != PaneTop)
            break;
    }
    // The fence before the ground, then the bicycle before the fence.
    if (const auto thing = thingAround(pane, position, found, lowest)) {
        takeFirst(*thing);
        if (const auto nearer = thingAround(pane, position, found, lowest))
            takeFirst(*nearer);
    }
    return found;
}

std::optional<ObjectHit> RX_SELECT::FindNear(int pane, QPointF position, std::span<const SceneObject> objects)
{
    if (objects.empty())
        return {};
    const double lowest = lowestMeant(pane, position);
    for (const QPointF place : placesNear(position))
        for (const ObjectHit &hit : objectsAt(pane, place, lowest))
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
    const bool leavesOut = Qmi_GetPartsDispMode() == HiddenLevelsLeftOut;
    for (const PickHit &hit : wholeHouseAlong(ray, without))
        if (!leavesOut || !liesIn(hit.part, isHiddenLevel))
            return hit.distance;
    return {};
}
