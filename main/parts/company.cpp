#include "main/parts/company.h"

#include "engine/placement.h"
#include "engine/shapes.h"
#include "engine/views.h"
#include "main/core/dividedwall.h"
#include "main/core/fittings.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"
#include "main/parts/footing.h"
#include "main/parts/moving.h"
#include "main/parts/wallopenings.h"

#include <algorithm>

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
    return box.max.z > floor + RugHeight || box.max.z < floor; // the ceiling of a closet, under a low attic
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

    /// In whatever part of the house furniture is. What was built into a room or storey lies beside it in the tree, and
    /// ready houses know where all of theirs belongs. Another storey stands by itself.
    void list(int part, bool isAroundBearers = true)
    {
        const int model = m_hasPieces && isAroundBearers ? Qmi_GetPartsModelIndex(part) : -1;
        for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
            add(SceneObject::Shape(model, shape));
        for (const int child : childrenOf(part)) {
            const SceneObject object = SceneObject::Part(child);
            if (std::ranges::any_of(m_moving, [&](const SceneObject &moving) { return isPieceOf(object, moving); }))
                continue;
            const bool holdsBearer = std::ranges::any_of(
                m_moving, [child](const SceneObject &moving) { return isPartWithin(moving.frame(), child); });
            const bool mayBeBuiltIn = m_hasPieces && isAroundBearers && !isBuildingElement(child) && !isStorey(object);
            if (!holdsBearer && (isThing(object) || mayBeBuiltIn))
                add(object);
            if (holdsBearer || !isThing(object))
                list(child, holdsBearer);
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
        if (!object.isShape() && isFitting(object.part) && wallAround(object))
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
        const Box3 box = standingBox(thing);
        double height = -HUGE_VAL;
        for (const Vec3 &foot : footPoints(box))
            height = std::max(height, standingHeight(spaceAt(foot, {&thing, 1}), foot, {&thing, 1}, foot.z + Touch));
        thing.shift({0, 0, std::min(0.0, height - box.min.z)});
        company.follow();
        std::erase_if(things, [&](const SceneObject &other) {
            return other == thing || std::ranges::count(company.objects(), other) > 0;
        });
    }
}

Company::Company(Objects bearers) : m_bearers(bearers.size())
{
    const auto add = [this](const SceneObject &object, size_t holder, const PickHit &at) {
        const Box3 box = object.viewBox(); // a curtain touches the wall, not the window behind it
        m_members.push_back({object, object.placement(), object.ownBox(), holder,
                             glm::clamp(at.point, box.min, box.max), at.normal, matrixBetween(object.frame(), 0)});
    };
    for (const SceneObject &bearer : bearers)
        add(bearer, 0, {});
    for (const auto &[object, holder, at] : Gathering(bearers).held) {
        add(object, holder, at);
        m_objects.push_back(object);
    }
}

/// Where it comes to while its holder moves or gets another size. Nothing where nothing of the holder is left.
std::optional<Placement> Company::placeOf(const Member &member) const
{
    const Member &holder = m_members[member.holder];
    const Placement now = holder.object.placement();
    if (now == holder.start && matrixBetween(holder.object.frame(), 0) == holder.toScene)
        return member.start;
    const bool isSized = now.scale != holder.start.scale;
    Placement moved = isSized && staysAtOneSide(holder.box, holder.start, now) ? holder.start : now;
    moved.scale = holder.start.scale;
    // A lamp whose storey goes along with its ceiling has already gone with that.
    const glm::dmat4 frame = matrixBetween(holder.object.frame(), member.object.frame());
    const glm::dmat4 before = glm::inverse(member.toScene) * holder.toScene * placementMatrix(holder.start),
                     meanwhile = frame * placementMatrix(moved), after = frame * placementMatrix(now);
    Placement to = moved == holder.start ? member.start : carried(member.start, meanwhile * glm::inverse(before));
    if (!isSized)
        return to;
    // On what becomes higher it rises, and on a wall that becomes thicker it comes out with its face.
    constexpr double Near = 5;
    const auto nearest = [&](const glm::dmat4 &matrix, const Vec3 &point) {
        return glm::clamp(transformed(glm::inverse(matrix), point), holder.box.min, holder.box.max);
    };
    const auto toView = [&](const Vec3 &point) { return member.object.toView(point); };
    const Vec3 own = nearest(before, member.object.fromView(member.contact));
    const Vec3 from = toView(transformed(meanwhile, own)), there = toView(transformed(after, own));
    const Vec3 way = member.way * glm::dot(there - from, member.way), at = member.object.fromView(from + way);
    to.position = member.object.fromView(toView(to.position) + way);
    const bool isHeld = glm::distance(toView(transformed(after, nearest(after, at))), from + way) < Near;
    return isHeld ? std::optional(to) : std::nullopt;
}

void Company::follow() const
{
    for (size_t i = m_bearers; i < m_members.size(); ++i) {
        const Member &member = m_members[i];
        const auto to = placeOf(member);
        member.object.setPlacement(to.value_or(member.start));
        if (!to)
            letDown({member.object});
    }
}
