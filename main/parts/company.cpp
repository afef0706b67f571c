#include "main/parts/company.h"

#include "engine/engineaside.h"
#include "engine/placement.h"
#include "engine/shapes.h"
#include "engine/views.h"
#include "main/core/dividedwall.h"
#include "main/core/fittings.h"
#include "main/core/holding.h"
#include "main/core/house.h"
#include "main/core/insides.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"
#include "main/parts/moving.h"
#include "main/parts/wallopenings.h"

#include <algorithm>
#include <map>
#include <set>

namespace
{
constexpr double Touch = 2; // what is nearer touches

using Objects = std::span<const SceneObject>;

/// Where somebody puts things down, unlike a rug.
bool isBearer(const SceneObject &object)
{
    const Box3 box = object.viewBox();
    const Vec3 middle = (box.min + box.max) / 2.0;
    if (!isThing(object))
        return true;
    const double floor = spaceAt({middle.x, middle.y, box.min.z}, {&object, 1}).floor;
    return box.max.z > std::min(floor, box.min.z) + RugHeight ||
           box.max.z < floor + Touch; // the ceiling of a closet, under a low attic
}

/// From the palette, doors and windows too; all else is building.
bool isPlaced(const SceneObject &object) { return !object.isShape() && isThing(object); }

bool isPieceOf(const SceneObject &object, const SceneObject &whole)
{
    return object == whole ||
           (!whole.isShape() && isPartWithin(object.isShape() ? object.frame() : object.part, whole.part));
}

/// Nobody has built anything into a whole house that was read in.
bool mayHoldBuilding(const SceneObject &object)
{
    return isStorey(object) || (hasInside(object) && !holdsStoreys(object.part));
}

/// What was built into a room or storey begins and ends at its walls. When some of them stand on it or run through it,
/// it belongs to another house in the same place.
bool isOfOtherHouse(const Box3 &built, const SceneObject &body)
{
    constexpr double Edge = 200;
    const glm::dvec2 middle(built.min + built.max),
        half = glm::max(glm::dvec2(built.max - built.min) / 2.0 - Edge, 1.0);
    return std::ranges::any_of(wallsWithin(body.part), [&](const WholeWall &wall) {
        const Box3 box = SceneObject::Shape(wall.model, wall.pieces.front()).viewBox();
        return glm::all(glm::lessThan(glm::dvec2(box.min), middle / 2.0 + half)) &&
               glm::all(glm::lessThan(middle / 2.0 - half, glm::dvec2(box.max))) && box.min.z > built.min.z - Edge &&
               box.min.z < built.max.z + Touch;
    });
}

struct Held {
    SceneObject object;
    size_t holder; // among the bearers and those that come before it
    Hold hold;
};

/// Finds what goes along with the bearers, and on with that.
class Gathering
{
public:
    explicit Gathering(Objects bearers, bool onRugs = false) : m_moving(bearers.begin(), bearers.end())
    {
        addBodies(0, onRugs);
        for (const SceneObject &bearer : bearers) {
            if (!bearer.isShape())
                m_parts.insert(bearer.part);
            liesIn(bearer.frame(), [this](int part) { return !m_aroundBearers.insert(part).second; });
        }
        m_mayHoldBuilding = std::ranges::any_of(bearers, mayHoldBuilding);
        m_arePieces = std::ranges::any_of(bearers, hasInside);
        list(EditSelection.CurrentParts);
        for (bool found = true; found;) {
            const size_t before = held.size();
            std::erase_if(m_waiting, [this](Waiting &one) { return takes(one); });
            found = held.size() > before;
        }
    }
    std::vector<Held> held;

    /// What hangs from the bearers, but in the rooms below.
    std::vector<SceneObject> hungBelow() const
    {
        std::vector<SceneObject> hung;
        for (const Waiting &one : m_waiting)
            if (one.hold && one.hold->kind == Hold::Hanging &&
                std::ranges::all_of(one.hold->by, [this](const PickHit &hit) { return bodyAt(hit); }))
                hung.push_back(one.object);
        return hung;
    }

private:
    struct Waiting {
        SceneObject object;
        Box3 box;
        bool isPlaced;
        std::optional<Hold> hold{};
        std::optional<int> piece{}; // around it
    };
    struct Body {
        SceneObject object;
        Box3 box;
        size_t member;
        bool isPiece;
    };

    /// What stands back to back with a wall is the same wall.
    void addBodies(size_t first, bool ofRugs)
    {
        std::vector<SceneObject> bearers;
        std::vector<size_t> members;
        for (size_t i = first; i < m_moving.size(); ++i)
            if (ofRugs || isBearer(m_moving[i])) {
                bearers.push_back(m_moving[i]);
                members.push_back(i);
            }
        const WallThickness walls(bearers);
        for (size_t i = 0; i < walls.objects().size(); ++i)
            for (const SceneObject &body : withAllPieces({walls.objects()[i]})) {
                m_numbers.try_emplace({body.part, body.model, body.shape}, m_bodies.size());
                m_bodies.push_back({body, body.viewBox(), members[walls.leaderOf(i)], hasInside(body)});
            }
    }

    /// In whatever part of the house furniture is. What was built into a room or storey lies beside it in the tree, and
    /// ready houses know where all of theirs belongs.
    void list(int part, bool isAroundBearers = true)
    {
        const int model = m_mayHoldBuilding && isAroundBearers ? Qmi_GetPartsModelIndex(part) : -1;
        for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
            add(SceneObject::Shape(model, shape));
        for (const int child : childrenOf(part)) {
            const SceneObject object = SceneObject::Part(child);
            if (m_parts.contains(child))
                continue;
            const bool holdsBearer = m_aroundBearers.contains(child);
            const bool mayBeBuiltIn =
                m_mayHoldBuilding && isAroundBearers && !isBuildingElement(child) && !holdsStoreys(child);
            if (!holdsBearer && (isThing(object) || mayBeBuiltIn))
                add(object);
            if (holdsBearer || !isThing(object))
                list(child, holdsBearer);
        }
    }
    void add(const SceneObject &object)
    {
        if (!object.isLocked())
            m_waiting.push_back({object, object.viewBox(), isPlaced(object)});
    }

    bool isNear(const Waiting &one) const
    {
        constexpr double Near = 200;
        return std::ranges::any_of(m_bodies, [&](const Body &body) {
            return glm::all(glm::lessThan(one.box.min, body.box.max + Near)) &&
                   glm::all(glm::lessThan(body.box.min, one.box.max + Near));
        });
    }

    /// Of the building only what was built into a room or storey that moves.
    bool mayGo(const Waiting &one) const
    {
        if (one.isPlaced)
            return true;
        return std::ranges::any_of(m_bodies, [&](const Body &body) {
            return mayHoldBuilding(body.object) && glm::all(glm::greaterThan(one.box.min, body.box.min - Touch)) &&
                   glm::all(glm::lessThan(glm::dvec2(one.box.max), glm::dvec2(body.box.max + Touch))) &&
                   one.box.min.z + one.box.max.z < 2 * body.box.max.z && !isOfOtherHouse(one.box, body.object);
        });
    }

    const Body *bodyAt(const PickHit &hit) const
    {
        auto found = m_numbers.find({-1, hit.model, hit.shape});
        for (int part = hit.part; part > 0 && found == m_numbers.end(); part = Qmi_GetParentPartsIndex(part))
            found = m_numbers.find({part, -1, -1});
        return found != m_numbers.end() ? &m_bodies[found->second] : nullptr;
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

    Hold holdOf(const SceneObject &object)
    {
        Hold hold = ::holdOf(object);
        for (PickHit &hit : hold.by)
            if (const auto fitting = fittingOf(hit); fitting && (hold.kind == Hold::OnWall || !bodyAt(hit)))
                if (const auto wall = wallAround(*fitting)) {
                    hit.part = wall->part;
                    hit.model = wall->model;
                    hit.shape = wall->shape;
                }
        return hold;
    }

    /// A piece takes what is in it: not the lamps of the room below, and of what touches two rooms only its own. All
    /// else takes what would fall without it.
    const Body *bearerOf(Waiting &one) const
    {
        const std::vector<PickHit> &by = one.hold->by;
        std::vector<const Body *> bodies;
        std::ranges::transform(by, std::back_inserter(bodies), [this](const PickHit &hit) { return bodyAt(hit); });
        const bool isHeld = !by.empty() && std::ranges::count(bodies, nullptr) == 0;
        if (!one.isPlaced || (isHeld && std::ranges::none_of(bodies, &Body::isPiece))) {
            const bool isBeside =
                one.hold->kind == Hold::None && isHeld && std::ranges::count(bodies, bodies[0]) == std::ssize(bodies);
            return isHeld && !isBeside ? bodies[0] : nullptr; // a single wall isn't what is around it
        }
        if (!m_arePieces ||
            (one.hold->kind == Hold::Standing && !by.empty() && !bodies[0] && isPlaced(objectOf(by[0]))))
            return nullptr; // it goes with the table that goes
        if (!one.piece)
            one.piece = pieceAround(one.object, *one.hold);
        const auto around = std::ranges::find_if(m_bodies, [&](const Body &body) {
            return body.isPiece && *one.piece > 0 && isPartWithin(*one.piece, body.object.part);
        });
        return around != m_bodies.end() ? &*around : nullptr;
    }

    bool takes(Waiting &one)
    {
        if (liesIn(one.object.isShape() ? one.object.frame() : one.object.part,
                   [this](int part) { return m_parts.contains(part); }))
            return true;
        if (!isNear(one) || !mayGo(one))
            return false;
        if (!one.object.isShape() && isFitting(one.object.part) && wallAround(one.object))
            return true; // `WallOpenings` takes it along
        if (!one.hold)
            one.hold = holdOf(one.object);
        const Body *bearer = bearerOf(one);
        if (!bearer)
            return false;
        if (one.hold->by.empty()) // on the bare ground between walls
            one.hold->by = {{.part = bearer->object.part, .point = footPoints(one.box)[0], .normal = {0, 0, 1}}};
        held.push_back({one.object, bearer->member, *one.hold});
        m_moving.push_back(one.object);
        if (!one.object.isShape())
            m_parts.insert(one.object.part);
        addBodies(m_moving.size() - 1, true);
        return true;
    }

    bool m_mayHoldBuilding = false, m_arePieces = false;
    std::vector<SceneObject> m_moving; // the bearers and all that has been found
    std::set<int> m_parts;             // among these
    std::set<int> m_aroundBearers;     // in which they lie
    std::vector<Body> m_bodies;
    std::map<std::tuple<int, int, int>, size_t> m_numbers; // of bodies, by their part, model and shape
    std::vector<Waiting> m_waiting;
    std::vector<WallFrame> m_walls;
};
} // namespace

std::vector<SceneObject> thingsOn(Objects bearers, bool onRugs)
{
    std::vector<SceneObject> things;
    for (const Held &held : Gathering(bearers, onRugs).held)
        things.push_back(held.object);
    return things;
}

std::vector<SceneObject> hungBelow(Objects storeys) { return Gathering(storeys).hungBelow(); }

void letDown(std::vector<SceneObject> things)
{
    // A lamp stays at its height, as in a room without a ceiling.
    std::erase_if(things, [](const SceneObject &thing) { return thing.isShape() || belongsToCeiling(thing.part); });
    std::ranges::sort(things, {}, [](const SceneObject &thing) { return thing.viewBox().min.z; });
    while (!things.empty()) {
        const SceneObject thing = things.front();
        if (isForRoofs(thing)) // no longer as steep as its roof
            lieOn(thing, footPoints(thing.viewBox())[0], {0, 0, 1});
        const Company company({&thing, 1});
        const Box3 box = footprintOf(thing);
        double height = -HUGE_VAL;
        for (const Vec3 &foot : footPoints(box)) {
            const double below = standingHeight(spaceBelow(foot, {&thing, 1}), foot, {&thing, 1}, foot.z + Touch);
            height = std::max(height, below > foot.z + Touch ? gardenHeight() : below); // the chosen base is above it
        }
        thing.shift({0, 0, std::min(0.0, height - box.min.z)});
        company.follow();
        std::erase_if(things, [&](const SceneObject &other) {
            return other == thing || std::ranges::count(company.objects(), other) > 0;
        });
    }
}

void Company::add(const SceneObject &object, size_t holder, const Hold &hold) const
{
    const Whereabouts start = whereaboutsOf(object);
    const Vec3 toHome = object.toView(start.home.position) - object.toView(start.now.position);
    const Box3 box = object.viewBox(); // a curtain touches the wall, not the window behind it
    m_members.push_back({object, start, object.ownBox(), matrixBetween(object.frame(), 0), holder,
                         hold.kind == Hold::OnWall, glm::clamp(hold.by[0].point, box.min, box.max) + toHome,
                         hold.by[0].normal});
}

Company::Company(Objects bearers) : m_bearers(bearers.size())
{
    for (const SceneObject &bearer : bearers) {
        m_members.push_back({bearer, whereaboutsOf(bearer), bearer.ownBox(), matrixBetween(bearer.frame(), 0)});
        if (hasInside(bearer))
            m_members.back().room = std::make_shared<RoomSize>(bearer);
    }
    for (const SceneObject &bearer : bearers) // selected with its wall, it still belongs to another place there
        if (whereaboutsOf(bearer).hasGivenWay())
            if (const Hold hold = holdOf(bearer); hold.kind == Hold::OnWall)
                for (size_t i = 0; i < m_bearers; ++i)
                    if (isOf(bearers[i], hold.by[0]))
                        add(bearer, i, hold);
    for (const auto &[object, holder, hold] : Gathering(bearers).held) {
        add(object, holder, hold);
        m_objects.push_back(object);
    }
    for (const SceneObject &bearer : bearers)
        for (const SceneObject &thing : isStorey(bearer) ? strangersIn(bearer.part) : std::vector<SceneObject>())
            m_strangers.push_back({thing, whereaboutsOf(thing), matrixBetween(thing.frame(), 0)});
    std::vector<SceneObject> rugs(bearers.begin(), bearers.end());
    std::erase_if(rugs, isBearer);
    if (rugs.empty())
        return;
    for (const auto &[object, holder, hold] : Gathering(rugs, true).held)
        if (holder < rugs.size() && hold.kind == Hold::Standing && !isMember(object)) {
            addStanding(object);
            m_members.back().isLeft = true;
            addUpon(m_members.size() - 1);
        }
}

std::vector<SceneObject> Company::left() const
{
    std::vector<SceneObject> things;
    for (const Member &member : std::span(m_members).subspan(m_bearers))
        if (std::ranges::count(m_objects, member.object) == 0)
            things.push_back(member.object);
    return things;
}

bool Company::isMember(const SceneObject &thing) const
{
    return std::ranges::any_of(m_members, [&](const Member &member) { return isPieceOf(thing, member.object); });
}

void Company::addStanding(const SceneObject &thing) const
{
    const Hold hold = holdOf(thing);
    m_members.push_back({thing, whereaboutsOf(thing), thing.ownBox(), matrixBetween(thing.frame(), 0)});
    m_members.back().beside = restOf(thing, hold, {});
}

void Company::addUpon(size_t standing) const
{
    const SceneObject thing = m_members[standing].object;
    for (const auto &[object, holder, hold] : Gathering({&thing, 1}).held)
        add(object, standing + holder, hold);
}

/// From its home, which goes along with the wall, to where it is before that as much as it was at the start.
Vec3 Company::wayFromHome(const Member &member, const Placement &home) const
{
    const Member &holder = m_members[member.holder];
    const glm::dmat4 before = glm::inverse(member.toScene) * holder.toScene * placementMatrix(holder.start.now),
                     now = matrixBetween(holder.object.frame(), member.object.frame()) *
                           placementMatrix(holder.object.placement());
    const auto boxIn = [&](const glm::dmat4 &fromWall, const Placement &at) {
        return transformed(glm::inverse(fromWall) * placementMatrix(at), member.box);
    };
    const Box3 first = boxIn(before, member.start.now), box = boxIn(now, home);
    Vec3 way(0);
    for (int axis = 0; axis < 3; ++axis) {
        const double share = member.start.hasGivenWay() ? 0 : glm::length(before[axis]) / glm::length(now[axis]);
        way[axis] = wayWithinWall(holder.box, first, box, axis, share);
    }
    const Vec3 there =
                   member.object.toView(home.position + glm::dmat3(now) * way) - member.object.toView(home.position),
               along = there - member.way * glm::dot(there, member.way);
    return glm::length(along) < 1e-3 ? Vec3(0) : along;
}

/// Where it comes to while its holder moves or gets another size. Nothing where nothing of the holder is left.
std::optional<Whereabouts> Company::placeOf(const Member &member) const
{
    const Member &holder = m_members[member.holder];
    const Placement &start = holder.start.now, now = holder.object.placement();
    if (now == start && matrixBetween(holder.object.frame(), 0) == holder.toScene)
        return member.start;
    // A lamp whose storey goes along with its ceiling has already gone with that.
    const glm::dmat4 frame = matrixBetween(holder.object.frame(), member.object.frame());
    const glm::dmat4 before = glm::inverse(member.toScene) * holder.toScene * placementMatrix(start),
                     meanwhile = frame * placementMatrix(withoutNewSize(holder.box, start, now)),
                     after = frame * placementMatrix(now), change = meanwhile * glm::inverse(before);
    Placement home = carried(member.start.home, change);
    if (now.scale == start.scale)
        return Whereabouts{carried(member.start.now, change), home};
    // On what becomes higher it rises, and on a wall that becomes thicker it comes out with its face.
    constexpr double Near = 5;
    const auto nearest = [&](const glm::dmat4 &matrix, const Vec3 &point) {
        return glm::clamp(transformed(glm::inverse(matrix), point), holder.box.min, holder.box.max);
    };
    const auto toView = [&](const Vec3 &point) { return member.object.toView(point); };
    const Vec3 own = nearest(before, member.object.fromView(member.contact));
    const Vec3 from = toView(transformed(meanwhile, own)),
               there = toView(transformed(after, holder.room ? holder.room->now(own) : own));
    const Vec3 way = member.way * glm::dot(there - from, member.way), at = member.object.fromView(from + way);
    home.position = member.object.fromView(toView(home.position) + way);
    if (member.isOnWall) {
        Placement before = home;
        if (const Vec3 aside = wayFromHome(member, home); aside != Vec3(0))
            before.position = member.object.fromView(toView(home.position) + aside);
        return Whereabouts{before, home};
    }
    const bool isHeld = glm::distance(toView(transformed(after, nearest(after, at))), from + way) < Near;
    return isHeld ? std::optional(Whereabouts{home, home}) : std::nullopt;
}

/// A low wall may begin below the floor.
static void liftToFloor(const SceneObject &thing, const SceneObject &wall)
{
    const Box3 box = thing.viewBox();
    const Vec3 foot = footPoints(box)[0];
    const double floor = spaceAt(foot, {&thing, 1}).floor;
    Whereabouts up = whereaboutsOf(thing);
    up.now.position = thing.fromView(thing.toView(up.now.position) + Vec3(0, 0, floor - foot.z));
    if (up.hasGivenWay() && floor > foot.z &&
        floor < wall.viewBox().max.z - Touch) // else it is that of the next storey
        setWhereabouts(thing, up);
}

std::vector<SceneObject> Company::sizedBearers() const
{
    std::vector<SceneObject> sized;
    for (const Member &bearer : std::span(m_members).first(m_bearers))
        if (bearer.object.placement().scale != bearer.start.now.scale && !isThing(bearer.object)) // not for furniture
            sized.push_back(bearer.object);
    return sized;
}

std::vector<SceneObject> standingIn(int part)
{
    std::vector<SceneObject> things;
    for (const int child : childrenOf(part))
        if (const SceneObject object = SceneObject::Part(child); !isThing(object))
            std::ranges::copy(standingIn(child), std::back_inserter(things));
        else if (!isFitting(child) && !isStairs(child) && !belongsToCeiling(child) && !object.isLocked())
            things.push_back(object);
    return things;
}

namespace
{
/// By how much the highest of these surfaces lies above the feet of the thing; 0 when none does.
double riseOver(const SceneObject &thing, double depth, Objects bodies)
{
    const double foot = standingBox(thing).min.z + depth;
    double rise = 0;
    std::optional<Box3> footprint;
    for (const SceneObject &body : bodies) {
        const Box3 box = thing.viewBox(), other = body.viewBox();
        if (other.min.x > box.max.x || other.max.x < box.min.x || other.min.y > box.max.y || other.max.y < box.min.y ||
            other.max.z < foot + Touch || other.min.z > foot + TerraceHeight)
            continue;
        if (!footprint)
            footprint = footprintOf(thing);
        for (const Vec3 &point : footPoints(*footprint))
            for (const PickHit &hit : wholeHouseAlong({point + Vec3(0, 0, depth + TerraceHeight), {0, 0, -1}}))
                if (isOf(body, hit) && hit.distance < TerraceHeight - Touch)
                    rise = std::max(rise, TerraceHeight - hit.distance);
    }
    return rise;
}
} // namespace

/// They join the members when a bearer first comes below them.
void Company::findBeside() const
{
    const std::vector<SceneObject> sized = sizedBearers();
    std::vector<SceneObject> things =
        sized.empty() ? std::vector<SceneObject>() : standingIn(EditSelection.CurrentParts);
    std::erase_if(things, [&](const SceneObject &thing) { return isMember(thing) || riseOver(thing, 0, sized) == 0; });
    if (things.empty())
        return;
    const EngineAside before;
    for (const Member &member : m_members)
        member.object.setPlacement(member.start.now);
    for (const SceneObject &thing : things) {
        addStanding(thing);
        addUpon(m_members.size() - 1);
    }
}

/// As high as it would stand if it were put onto the floor that has come there.
double Company::riseOf(const Member &member) const
{
    constexpr double Deepest = 60; // from one piece of furniture onto another
    if (member.isLeft)
        return std::min(0.0, liftTo(*member.beside, standingBox(member.object), {&member.object, 1}));
    const Rest &rest = *member.beside;
    const bool stands = rest.on == Rest::Floor || rest.on == Rest::Furniture;
    const double rise = stands ? riseOver(member.object, rest.depth, sizedBearers()) : 0;
    if (rise == 0 || (rest.on == Rest::Furniture && rise > Deepest))
        return 0;
    Box3 box = footprintOf(member.object);
    box.min.z += rise;
    box.max.z += rise;
    return std::max(0.0, rise + liftTo(rest, box, {&member.object, 1}));
}

void Company::follow() const
{
    for (const auto &[object, start, toScene] : m_strangers) {
        const glm::dmat4 back = glm::inverse(matrixBetween(object.frame(), 0)) * toScene;
        setWhereabouts(object, {carried(start.now, back), carried(start.home, back)});
    }
    findBeside();
    for (size_t i = m_bearers; i < m_members.size(); ++i) {
        const Member &member = m_members[i];
        if (member.beside) {
            setWhereabouts(member.object, member.start);
            member.object.shift({0, 0, riseOf(member)});
            continue;
        }
        const auto to = placeOf(member);
        setWhereabouts(member.object, to.value_or(member.start));
        if (!to)
            letDown({member.object});
        else if (to->hasGivenWay())
            liftToFloor(member.object, m_members[member.holder].object);
    }
}
