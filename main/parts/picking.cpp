#include "main/parts/picking.h"

#include "engine/scene.h"
#include "engine/views.h"
#include "main/core/camera.h"
#include "main/core/currentstep.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/core/perdesign.h"
#include "main/core/placement.h"
#include "main/foundation/state.h"
#include "main/parts/wallthickness.h"
#include "main/uistate/layers.h"

#include <algorithm>
#include <bit>
#include <map>
#include <memory>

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

static bool isThingButNoWall(const PickHit &hit) { return !isWall(hit) && isThing(objectOf(hit)); }

/// In the plan a roof or ceiling covers the sofa and the wall that are meant, and a lamp the table, unless the user
/// works on ceilings.
static void takeThingsFirst(std::vector<PickHit> &hits, double lowest)
{
    const bool onCeilings = naviStepEffects().placeKind == NaviPlaceKind::Ceiling;
    for (auto first = hits.begin(); first != hits.end() && !onCeilings;) {
        const auto last = std::find_if_not(first, hits.end(), isThingButNoWall);
        std::stable_partition(first, last, std::not_fn(isOnCeilingLamp));
        first = std::find_if(last, hits.end(), isThingButNoWall);
    }
    std::ranges::stable_partition(
        hits, [lowest](const PickHit &hit) { return hit.point.z > lowest && isThing(objectOf(hit)); });
}

static int homeOf(const SceneObject &object) { return object.isShape() ? object.frame() : object.part; }

/// Between its walls with all corners; the lawn around a house isn't.
static bool isInHouse(const SceneObject &object, double floor)
{
    constexpr double Inset = 0.05;
    if (!object.isShape() && isPiece(object))
        return true;
    const Box3 box = object.viewBox();
    if (isWallShape(object.model, object.shape))
        return box.max.z - box.min.z > HeadRoom;
    const Vec3 inset = (box.max - box.min) * Inset;
    return std::ranges::all_of(std::array{0, 1, 2, 3}, [&](int corner) {
        const Vec3 place = glm::mix(box.min + inset, box.max - inset, glm::bvec3(corner & 1, corner & 2, false));
        return isBetweenWalls({place.x, place.y, floor + HeadRoom});
    });
}

/// Its part, -1 for none.
static int storeyAround(const SceneObject &object, const std::vector<Storey> &storeys)
{
    constexpr double Sunk = 300; // below the height of its storey: the floor itself
    const Box3 box = object.viewBox();
    const double middle = (box.min.z + box.max.z) / 2;
    const auto above = std::ranges::find_if(storeys, [middle](const Storey &storey) { return storey.base > middle; });
    const auto own = above == storeys.begin() ? above : above - 1;
    return own != storeys.end() && own->base < middle + Sunk && isInHouse(object, own->base) ? own->part : -1;
}

/// What was built or put there before the storey had a tab is of it all the same.
static bool isOfChosenTab(const SceneObject &object)
{
    const int chosen = MDL_MAIN::GetAllocateParts(), level = EditSelection.CurrentParts;
    int part = homeOf(object);
    if (!isStoreyChosen() || isPartWithin(part, chosen))
        return true;
    if (liesIn(part, Qmi_GetPartsLayerDispSW))
        return false;
    while (part > 0 && part != level && Qmi_GetParentPartsIndex(part) != level)
        part = Qmi_GetParentPartsIndex(part);
    const SceneObject whole = part == level ? object : SceneObject::Part(part);

    struct Known {
        std::vector<Storey> storeys;
        std::map<std::array<int, 3>, int> around; // those that were asked for
    };
    static PerDesign<std::shared_ptr<Known>> known;
    auto &[all, around] =
        *known.get([] { return std::make_shared<Known>(storeys(), std::map<std::array<int, 3>, int>()); });
    const auto [found, isNew] = around.try_emplace({whole.part, whole.model, whole.shape}, -1);
    if (isNew && (whole.isShape() || !holdsStoreys(whole.part)))
        found->second = storeyAround(whole, all);
    return found->second == chosen;
}

/// Line drawings show what is covered, so there the chosen tab is reached through the others.
static std::vector<PickHit> hitsAt(int pane, QPointF position, double lowest)
{
    const Ray ray = rayAt(pane, position);
    std::vector<PickHit> hits = pickEverywhere(ray, pane);
    const auto isOfOther = [](const PickHit &hit) { return !isOfChosenTab(objectOf(hit)); };
    if (pane != PanePerspective)
        std::erase_if(hits, isOfOther);
    if (pane == PaneTop)
        takeThingsFirst(hits, lowest);
    const auto ghosts = std::ranges::stable_partition(hits, [pane](const PickHit &hit) { return !isGhost(pane, hit); });
    const auto ofOthers = std::ranges::remove_if(ghosts, isOfOther);
    hits.erase(ofOthers.begin(), hits.end());
    return hits;
}

std::vector<PickHit> RX_SELECT::HitsAt(int pane, QPointF position)
{
    return hitsAt(pane, position, lowestMeant(pane, position));
}

/// Nobody means the 6 cm at the foot of a wall, unless he has chosen them in the parts tree.
static SceneObject takenAt(const PickHit &hit)
{
    const SceneObject object = objectOf(hit);
    const bool isChosen = std::ranges::count(PRT_ALOC::Selected(), object) > 0;
    return isChosen ? object : wallOfBoard(hit).value_or(object);
}

static std::vector<ObjectHit> objectsAt(int pane, QPointF position, double lowest)
{
    constexpr double Hairline = 2;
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
        add(takenAt(*hit), *hit);
        const bool isHidden = hit != hits.begin() && std::prev(hit)->part == hit->part &&
                              std::abs(std::prev(hit)->point.z - hit->point.z) < Hairline; // the base below a floor
        if (const auto slab = isHidden ? std::nullopt : slabOfRoom(*hit))
            add(*slab, *hit);
    }
    return objects;
}

constexpr double Play = 4; // pixels by which a hand may miss

/// The position first, then those around it: in the plan of a whole site a wall is two pixels thick, a door one.
static std::vector<QPointF> placesNear(QPointF position)
{
    std::vector<QPointF> places{position};
    for (double distance = 0.5; distance <= Play; distance += 0.5)
        for (int way = 0; way < 360; way += 45)
            places.push_back(position + QLineF::fromPolar(distance, way).p2());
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

static double wayAlong(const Ray &ray, const Vec3 &point) { return glm::dot(point - ray.origin, ray.direction); }

/// To what hides everything else; in the plan floors and ceilings don't.
static double wayToCover(int pane, const Ray &ray, const std::vector<ObjectHit> &found, double lowest)
{
    if (found.empty())
        return HUGE_VAL;
    return pane == PaneTop && !isThing(found[0].object) ? ray.origin.z - lowest : wayAlong(ray, found[0].point);
}

/// Furniture has gaps: between the pales of a fence, the tubes of a bicycle, the leaves of a plant. Who points there
/// means the thing and not what shows through, as long as pieces of it are near the pointer:
///
///     what shows through            pieces of the thing
///     the ground, a floor, a wall   one within 150 mm
///     a hedge or another fence      all around the pointer, within 300 mm
///     other furniture               none will do: that is meant
static std::optional<ObjectHit> thingWithGap(int pane, QPointF position, const std::vector<ObjectHit> &found,
                                             double lowest)
{
    constexpr double Beside = 150, HalfAWheel = 300, BeforeIt = 1500, Widest = 500; // mm, and pixels
    constexpr int Ways = 8, AllAround = 2;                                          // of the lines through the pointer
    const SceneObject behind = found.empty() ? SceneObject() : found[0].object;
    const bool isBuilding = found.empty() || isFloorOrWall(behind);
    const Ray ray = rayAt(pane, position);
    const double farthest = wayToCover(pane, ray, found, lowest);
    std::vector<int> things;
    addThingsAround(ray, farthest, EditSelection.CurrentParts, things);
    std::erase_if(things, [&](int part) {
        return part == behind.part || (!isBuilding && !isBackdrop(behind, SceneObject::Part(part)));
    });
    std::vector<unsigned> ways(things.size()); // in which pieces of it are
    for (double pixels = 1; pixels < Widest && !things.empty(); pixels *= 1.1) {
        const auto isNear = [&](const Vec3 &here, const Vec3 &there) {
            return pixels <= Play || glm::distance(here, there) < (isBuilding ? Beside : HalfAWheel);
        };
        if (!isNear(ray.origin, rayAt(pane, position + QPointF(pixels, 0)).origin))
            break;
        for (int way = 0; way < Ways; ++way) {
            const QPointF beside = position + QLineF::fromPolar(pixels, way * 360.0 / Ways).p2();
            const std::vector<ObjectHit> pieces = objectsAt(pane, beside, lowest);
            const auto thing = pieces.empty() ? things.end() : std::ranges::find(things, pieces[0].object.part);
            if (thing == things.end())
                continue;
            const double distance = wayAlong(ray, pieces[0].point);
            const ObjectHit here{pieces[0].object, ray.origin + ray.direction * distance};
            if (distance >= farthest || (!isBuilding && distance < farthest - BeforeIt) ||
                !isNear(here.point, pieces[0].point))
                continue;
            unsigned &seen = ways[thing - things.begin()];
            seen |= 1u << way;
            if (isBuilding || std::popcount(seen & seen >> Ways / 2) >= AllAround)
                return here;
        }
    }
    return {};
}

/// The ground, and a wall unless it is as thin as what stands before it.
static bool isBackground(int pane, const SceneObject &object)
{
    return !isThing(object) || (pane != PaneTop && isWallShape(object.model, object.shape));
}

/// What the hand has just missed is meant before the background, and in the plan a thin thing also before a wall and
/// before the furniture on which it stands.
static bool isMissed(int pane, const Ray &ray, const ObjectHit &near, const std::vector<ObjectHit> &found,
                     double lowest)
{
    constexpr double Touch = 5;
    const SceneObject &under = found[0].object;
    if (pane == PaneTop && isLine(near.object))
        return isFloorOrWall(under) || std::abs(near.object.viewBox().min.z - under.viewBox().max.z) < Touch;
    return isBackground(pane, under) && !isFloorOrWall(near.object) && !isFitting(near.object.part) &&
           wayAlong(ray, near.point) < wayToCover(pane, ray, found, lowest);
}

/// First what is meant, of whatever tab.
static std::vector<ObjectHit> meantAt(int pane, QPointF position)
{
    const double lowest = lowestMeant(pane, position);
    std::vector<ObjectHit> found = objectsAt(pane, position, lowest);
    const auto takeFirst = [&found](const ObjectHit &meant) {
        std::erase_if(found, [&](const ObjectHit &hit) { return hit.object == meant.object; });
        found.insert(found.begin(), meant);
    };
    if (const auto thing = thingWithGap(pane, position, found, lowest)) {
        takeFirst(*thing);
        if (const auto nearer = thingWithGap(pane, position, found, lowest)) // the bicycle before the fence
            takeFirst(*nearer);
        return found;
    }
    const Ray ray = rayAt(pane, position);
    for (const QPointF place : placesNear(position)) {
        if (pane != PaneTop && !found.empty() && !isBackground(pane, found[0].object))
            break;
        std::vector<ObjectHit> objects = objectsAt(pane, place, lowest);
        if (found.empty()) {
            found = std::move(objects);
        } else if (!objects.empty() && isMissed(pane, ray, objects[0], found, lowest)) {
            takeFirst(objects[0]);
            break;
        }
    }
    return found;
}

std::vector<ObjectHit> RX_SELECT::SelectAt(int pane, QPointF position)
{
    std::vector<ObjectHit> found = meantAt(pane, position);
    // A chosen tab limits what can be taken, not what is meant: nothing comes from behind what belongs to another.
    const Ray ray = rayAt(pane, position);
    double reach = HUGE_VAL;
    for (const ObjectHit &hit : found)
        if (!isOfChosenTab(hit.object))
            reach = std::min(reach, wayAlong(ray, hit.point));
    std::erase_if(found, [&](const ObjectHit &hit) { return wayAlong(ray, hit.point) >= reach; });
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
    const std::vector<ObjectHit> meant = meantAt(pane, position);
    const auto touched = meant.empty() ? touchedAt(pane, position) : std::nullopt;
    if (meant.empty() && !touched)
        return {};
    const SceneObject object = meant.empty() ? objectOf(*touched) : meant[0].object;
    if (isOfChosenTab(object))
        return {};
    const auto layer = RX_UICTL::layerAround(homeOf(object));
    return layer ? layer->title() : u"全体"_s;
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
