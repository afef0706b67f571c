#include "main/parts/footing.h"

#include "engine/angles.h"
#include "engine/placement.h"
#include "engine/shapes.h"
#include "engine/views.h"
#include "main/core/dividedwall.h"
#include "main/core/fittings.h"
#include "main/core/house.h"
#include "main/core/hungthings.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/foundation/grid.h"
#include "main/foundation/state.h"
#include "main/parts/moving.h"
#include "main/parts/wallopenings.h"

#include <algorithm>

namespace
{
constexpr double Touch = 2; // what is nearer touches
constexpr Vec3 Up(0, 0, 1);

using Objects = std::span<const SceneObject>;

/// On the chosen storey; without one the floor nearest in height.
Space spaceFor(const Vec3 &place, Objects without)
{
    return MDL_MAIN::GetAllocateParts() != EditSelection.CurrentParts ? workspaceAt(place, without)
                                                                      : spaceAt(place, without);
}

/// Where an upright ray comes out of the body again, which may surround its start.
bool leavesThere(const PickHit &hit, const Vec3 &direction)
{
    const Box3 box = boxOf(hit);
    return direction.z < 0 ? hit.point.z < box.min.z + Touch && hit.point.z < box.max.z - Touch
                           : direction.z > 0 && hit.point.z > box.max.z - Touch && hit.point.z > box.min.z + Touch;
}

/// The surfaces nearest to the place among those that the ray enters up to so far before and behind it.
std::vector<PickHit> touching(const Vec3 &place, const Vec3 &direction, Objects without, double before = Touch)
{
    std::vector<PickHit> hits = wholeHouseAlong({place - direction * before, direction}, without);
    std::erase_if(hits,
                  [&](const PickHit &hit) { return hit.distance > before + Touch || leavesThere(hit, direction); });
    const auto gap = [before](const PickHit &hit) { return std::abs(hit.distance - before); };
    const double least = hits.empty() ? 0 : gap(std::ranges::min(hits, {}, gap));
    std::erase_if(hits, [&](const PickHit &hit) { return gap(hit) > least + Touch; });
    return hits;
}

/// The middle of the box's foot or top, and four points around it.
std::array<Vec3, 5> pointsOf(const Box3 &box, double height, double share = 0.3)
{
    const Vec3 middle((box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2, height);
    const double x = (box.max.x - box.min.x) * share, y = (box.max.y - box.min.y) * share;
    return {middle, middle + Vec3(x, y, 0), middle + Vec3(-x, y, 0), middle + Vec3(x, -y, 0), middle - Vec3(x, y, 0)};
}

/// What stands on the floor may come to stand on a rug; what stands on furniture, on other furniture too.
double heightAt(const Vec3 &place, bool onFurniture, Objects without)
{
    if (onFurniture && !touching(place, -Up, without).empty())
        return place.z;
    const Space space = spaceFor(place, without);
    return standingHeight(space, place, without, onFurniture ? HUGE_VAL : space.floor + RugHeight);
}

/// The nearest walls around what touches nothing, such as a lamp in a room without a ceiling.
std::vector<PickHit> wallsAround(const SceneObject &thing)
{
    constexpr int Ways = 8, MostOpen = 2, Nearest = 3;
    const Box3 box = thing.viewBox();
    std::vector<std::vector<PickHit>> walls;
    int open = 0;
    for (int way = 0; way < Ways; ++way) {
        std::vector<PickHit> hits =
            wholeHouseAlong({(box.min + box.max) / 2.0, unitVector(0, way * 360.0 / Ways)}, {&thing, 1});
        std::erase_if(hits, [](const PickHit &hit) { return !isWall(hit) && !fittingOf(hit); });
        open += hits.empty();
        std::erase_if(hits, [&](const PickHit &hit) { return hit.distance > hits[0].distance + Touch; });
        if (!hits.empty() && !fittingOf(hits[0]))
            walls.push_back(hits);
    }
    if (open > MostOpen || walls.size() < Nearest)
        return {};
    std::ranges::sort(walls, {}, [](const std::vector<PickHit> &hits) { return hits[0].distance; });
    walls.resize(Nearest);
    std::vector<PickHit> nearest;
    for (const std::vector<PickHit> &hits : walls)
        nearest.insert(nearest.end(), hits.begin(), hits.end());
    return nearest;
}

/// The building below something that was built into a room or storey, down to its foot. A wall stands on the floor's
/// edge.
std::vector<PickHit> floorUnder(const SceneObject &built)
{
    const Box3 box = built.viewBox();
    std::vector<PickHit> floors;
    for (const Vec3 &from : pointsOf(box, (box.min.z + box.max.z) / 2)) {
        std::vector<PickHit> hits = wholeHouseAlong({from, -Up}, {&built, 1});
        std::erase_if(hits, [&](const PickHit &hit) {
            return hit.point.z < box.min.z - Touch || leavesThere(hit, -Up) || isWall(hit) || fittingOf(hit) ||
                   isThing(objectOf(hit));
        });
        std::erase_if(hits, [&](const PickHit &hit) { return hit.distance > hits[0].distance + Touch; });
        floors.insert(floors.end(), hits.begin(), hits.end());
    }
    return floors;
}

/// Where somebody puts things down, unlike a rug.
bool isBearer(const SceneObject &object)
{
    const Box3 box = object.viewBox();
    const Vec3 middle = (box.min + box.max) / 2.0;
    return !isThing(object) || box.max.z > spaceAt({middle.x, middle.y, box.min.z}, {&object, 1}).floor + RugHeight;
}

bool isPieceOf(const SceneObject &object, const SceneObject &whole)
{
    return object == whole ||
           (!whole.isShape() && isPartWithin(object.isShape() ? object.frame() : object.part, whole.part));
}

struct Held {
    SceneObject object;
    size_t holder; // among the bearers and those that come before it
    PickHit at;
};

/// Finds what goes along with the bearers, and on with that.
class Gathering
{
public:
    explicit Gathering(Objects bearers) : m_moving(bearers.begin(), bearers.end())
    {
        for (size_t i = 0; i < bearers.size(); ++i)
            if (isBearer(bearers[i]))
                addBodiesOf(i);
        m_hasPieces = std::ranges::any_of(bearers, isPiece);
        list(EditSelection.CurrentParts);
        for (bool found = true; found;) {
            const size_t before = held.size();
            std::erase_if(m_waiting, [this](Waiting &one) { return takes(one); });
            found = held.size() > before;
        }
    }
    std::vector<Held> held;

private:
    struct Waiting {
        SceneObject object;
        Box3 box;
        std::optional<std::vector<PickHit>> by{};
    };
    struct Body {
        SceneObject object;
        Box3 box;
        size_t member;
    };

    /// What stands back to back with a wall is the same wall.
    void addBodiesOf(size_t member)
    {
        for (const SceneObject &body : withAllPieces(WallThickness({m_moving[member]}).objects()))
            m_bodies.push_back({body, body.viewBox(), member});
    }

    void list(int part)
    {
        const int model = m_hasPieces ? Qmi_GetPartsModelIndex(part) : -1;
        for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
            add(SceneObject::Shape(model, shape));
        for (const int child : childrenOf(part)) {
            const SceneObject object = SceneObject::Part(child);
            if (std::ranges::any_of(m_moving, [&](const SceneObject &moving) { return isPieceOf(object, moving); }))
                continue;
            const bool holdsBearer = std::ranges::any_of(
                m_moving, [child](const SceneObject &moving) { return isPartWithin(moving.frame(), child); });
            if (!holdsBearer && (m_hasPieces || isThing(object)))
                add(object);
            if (holdsBearer || !isThing(object))
                list(child);
        }
    }
    void add(const SceneObject &object)
    {
        if (!object.isLocked())
            m_waiting.push_back({object, object.viewBox()});
    }

    bool isNear(const Waiting &one) const
    {
        constexpr double Near = 200;
        return std::ranges::any_of(m_bodies, [&](const Body &body) {
            return glm::all(glm::lessThan(one.box.min, body.box.max + Near)) &&
                   glm::all(glm::lessThan(body.box.min, one.box.max + Near));
        });
    }

    /// Of the building only what lies within a room or storey that moves.
    bool mayGo(const Waiting &one) const
    {
        if (!one.object.isShape() && isThing(one.object))
            return true;
        return std::ranges::any_of(m_bodies, [&](const Body &body) {
            return isPiece(body.object) && glm::all(glm::greaterThan(one.box.min, body.box.min - Touch)) &&
                   glm::all(glm::lessThan(glm::dvec2(one.box.max), glm::dvec2(body.box.max + Touch))) &&
                   one.box.min.z + one.box.max.z < 2 * body.box.max.z;
        });
    }

    const Body *bodyAt(const PickHit &hit) const
    {
        const auto found = std::ranges::find_if(m_bodies, [&](const Body &body) { return isOf(body.object, hit); });
        return found != m_bodies.end() ? &*found : nullptr;
    }

    /// Doors and windows belong to their wall, and so does what hangs there.
    std::optional<PickHit> wallAround(const SceneObject &fitting)
    {
        if (m_walls.empty())
            m_walls = framesOf(wallsWithin(0));
        const std::vector<int> through = wallsThrough(fitting, m_walls);
        if (through.empty())
            return {};
        const WholeWall &wall = m_walls[through[0]].wall();
        return PickHit{.part = wall.part, .model = wall.model, .shape = wall.pieces[0]};
    }

    std::vector<PickHit> holdersOf(const SceneObject &object)
    {
        if (object.isShape() || !isThing(object))
            return floorUnder(object);
        if (isFitting(object.part) && wallAround(object))
            return {}; // `WallOpenings` takes it along
        Hold hold = holdOf(object);
        for (PickHit &hit : hold.by)
            if (const auto fitting = fittingOf(hit); fitting && (hold.kind == Hold::OnWall || !bodyAt(hit)))
                if (const auto wall = wallAround(*fitting)) {
                    hit.part = wall->part;
                    hit.model = wall->model;
                    hit.shape = wall->shape;
                }
        return hold.by;
    }

    bool takes(Waiting &one)
    {
        if (std::ranges::any_of(held, [&](const Held &other) { return isPieceOf(one.object, other.object); }))
            return true;
        if (!isNear(one) || !mayGo(one))
            return false;
        if (!one.by)
            one.by = holdersOf(one.object);
        const std::vector<PickHit> &by = *one.by;
        if (by.empty() || !std::ranges::all_of(by, [this](const PickHit &hit) { return bodyAt(hit); }))
            return false;
        held.push_back({one.object, bodyAt(by[0])->member, by[0]});
        m_moving.push_back(one.object);
        addBodiesOf(m_moving.size() - 1);
        return true;
    }

    bool m_hasPieces = false;
    std::vector<SceneObject> m_moving; // the bearers and all that has been found
    std::vector<Body> m_bodies;
    std::vector<Waiting> m_waiting;
    std::vector<WallFrame> m_walls;
};
} // namespace

std::array<Vec3, 5> footPoints(const Box3 &box) { return pointsOf(box, box.min.z); }

Hold holdOf(const SceneObject &thing)
{
    constexpr double Deepest = 60; // what reaches further into something doesn't stand on it
    const Box3 box = thing.viewBox();
    const auto &hung = thingsOnWalls();
    if (const auto found = std::ranges::find(hung, thing.part, &HungThing::part);
        !thing.isShape() && found != hung.end())
        return {Hold::OnWall, {found->on}};
    for (const Vec3 &foot : pointsOf(box, box.min.z))
        if (const auto below = touching(foot, -Up, {&thing, 1}, Deepest); !below.empty())
            return {Hold::Standing, below, std::max(0.0, below[0].point.z - foot.z)};
    if (std::abs(box.min.z) <= Touch || std::abs(box.min.z - g_BasePlane.z) <= Touch)
        return {Hold::Standing};                            // on the bare ground
    for (const Vec3 &top : pointsOf(box, box.max.z, 0.499)) // the highest corner touches a slope
        if (const auto above = touching(top, Up, {&thing, 1}); !above.empty())
            return {Hold::Hanging, above};
    return {Hold::None, wallsAround(thing)};
}

std::vector<SceneObject> thingsOn(Objects bearers)
{
    std::vector<SceneObject> things;
    for (const Held &held : Gathering(bearers).held)
        things.push_back(held.object);
    return things;
}

void letDown(std::vector<SceneObject> things)
{
    // A lamp stays at its height, as in a room without a ceiling.
    std::erase_if(things, [](const SceneObject &thing) {
        return thing.isShape() || Qmi_GetPartsVisibleGroup(thing.part) == GroupOnCeilings;
    });
    std::ranges::sort(things, {}, [](const SceneObject &thing) { return thing.viewBox().min.z; });
    while (!things.empty()) {
        const SceneObject thing = things.front();
        const Company company({&thing, 1});
        const Box3 box = thing.viewBox();
        double height = -HUGE_VAL;
        for (const Vec3 &foot : footPoints(box))
            height = std::max(height, standingHeight(spaceAt(foot, {&thing, 1}), foot, {&thing, 1}, foot.z + Touch));
        Placement to = thing.placement();
        to.position = thing.fromView(thing.toView(to.position) + Vec3(0, 0, height - box.min.z));
        thing.setPlacement(to);
        company.follow();
        std::erase_if(things, [&](const SceneObject &other) {
            return other == thing || std::ranges::count(company.objects(), other) > 0;
        });
    }
}

Footing::Footing(Objects moving) : m_objects(moving.begin(), moving.end())
{
    for (const SceneObject &object : moving)
        m_rests.push_back(restOf(object));
}

Footing::Rest Footing::restOf(const SceneObject &object) const
{
    const Box3 box = object.viewBox();
    if (object.isShape() || !isThing(object) || (isFitting(object.part) && wallOf(object.part)))
        return {box};
    const Hold hold = holdOf(object);
    if (hold.kind == Hold::Standing) {
        const auto bearer = std::ranges::find_if(m_objects, [&](const SceneObject &other) {
            return std::ranges::any_of(hold.by, [&](const PickHit &hit) { return isOf(other, hit); });
        });
        if (bearer != m_objects.end() && bearer->viewBox().min.z < box.min.z)
            return {box, On::Companion, 0, size_t(bearer - m_objects.begin())};
        const Vec3 foot = hold.by.empty() ? pointsOf(box, box.min.z)[0] : hold.by[0].point;
        return {box, foot.z <= spaceFor(foot, m_objects).floor + RugHeight ? On::Floor : On::Furniture, hold.depth};
    }
    if (hold.kind == Hold::Hanging)
        return {box, On::Ceiling};
    if (hold.kind == Hold::OnWall)
        return {box, On::Wall};
    const auto corners = object.corners();
    const Vec3 back = (corners[2] + corners[7]) / 2.0, backwards = corners[2] - corners[0];
    const auto behind =
        backwards == Vec3(0) ? std::vector<PickHit>() : touching(back, glm::normalize(backwards), {&object, 1});
    return {box, !behind.empty() && (isWall(behind[0]) || fittingOf(behind[0])) ? On::Wall : On::Nothing};
}

double Footing::lift(size_t object, const Vec3 &way) const
{
    const auto &[start, on, depth, companion] = m_rests[object];
    if (on == On::Nothing || on == On::Wall)
        return 0;
    if (on == On::Companion)
        return lift(companion, way);
    const Box3 box{start.min + way, start.max + way};
    double lift = 0;
    if (on == On::Ceiling) {
        const Vec3 top = pointsOf(box, box.max.z)[0];
        const double ceiling = spaceFor(top - Up * (HeadRoom / 2), m_objects).ceiling;
        lift = std::isfinite(ceiling) ? ceiling - top.z : 0;
    } else {
        const auto riseTo = [&, onFurniture = on == On::Furniture](const Vec3 &foot) {
            return heightAt(foot, onFurniture, m_objects) - foot.z;
        };
        const auto feet = pointsOf(box, box.min.z + depth);
        lift = riseTo(feet[0]);
        for (size_t i = 1; i < feet.size() && lift < -Touch; ++i) // it falls only when nothing holds it any more
            lift = std::max(lift, std::min(0.0, riseTo(feet[i])));
    }
    return std::abs(lift) <= Touch ? 0 : std::round(lift * 100) / 100;
}

Company::Company(Objects bearers) : m_bearers(bearers.size())
{
    const auto add = [this](const SceneObject &object, size_t holder, const PickHit &at) {
        m_members.push_back({object, object.placement(), object.ownBox(), holder, at.point, at.normal});
    };
    for (const SceneObject &bearer : bearers)
        add(bearer, 0, {});
    for (const auto &[object, holder, at] : Gathering(bearers).held) {
        add(object, holder, at);
        m_objects.push_back(object);
    }
}

void Company::follow() const
{
    for (size_t i = m_bearers; i < m_members.size(); ++i) {
        const Member &member = m_members[i], &holder = m_members[member.holder];
        const SceneObject &object = member.object;
        const Placement now = holder.object.placement();
        Placement to = member.start;
        if (now != holder.start) {
            const bool isSized = now.scale != holder.start.scale;
            Placement moved = isSized && staysAtOneSide(holder.box, holder.start, now) ? holder.start : now;
            moved.scale = holder.start.scale;
            const glm::dmat4 frame = matrixBetween(holder.object.frame(), object.frame()), back = glm::inverse(frame);
            const auto matrixOf = [](const Placement &placement) { return placementMatrix(placement); };
            const glm::dmat4 fromStart = glm::inverse(matrixOf(holder.start));
            if (moved != holder.start)
                to = carried(to, frame * matrixOf(moved) * fromStart * back);
            if (isSized) { // only up and down, or out of the wall
                const Vec3 contact = transformed(back, object.fromView(member.contact));
                const Vec3 own = glm::clamp(transformed(fromStart, contact), holder.box.min, holder.box.max);
                const Vec3 from = object.toView(transformed(frame * matrixOf(moved), own)),
                           there = object.toView(transformed(frame * matrixOf(now), own));
                to.position =
                    object.fromView(object.toView(to.position) + member.way * glm::dot(there - from, member.way));
            }
        }
        object.setPlacement(to);
    }
}
