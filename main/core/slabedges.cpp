/*
 * Moves the edges of floors and ceilings along with the walls they end at. The constructor
 * records, before any change, which slabs touch the walls in hand and what each wall means to
 * them. After a step, settle looks up where those walls are now and has moved work out every line
 * anew from the recorded state, so steps don't add up. movedFloors compares the same record with
 * the present scene. All plan geometry is in scene coordinates and millimetres.
 */
#include "main/core/slabedges.h"

#include "engine/data/scenedata.h"
#include "engine/placement.h"
#include "main/core/fittings.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"

#include <algorithm>

namespace
{
constexpr double Beside = 60;  // mm between a face of a wall and an edge that ends there
constexpr double Corner = 250; // by which an edge may be longer than its wall
// Slack in mm within which heights and faces still count as meeting.
constexpr double Touch = 20;

/// How a line of a slab lies to a wall beside which it runs.
struct Lie {
    double outwards; // from the middle of the wall's thickness
    double from, to; // the shares of the line between which the wall stands there
};
// Nothing when the line isn't parallel to the wall. The line must have a length, as it is divided
// by it.
std::optional<Lie> lieOf(const PlanLine &line, const WallBody &wall)
{
    constexpr double Straight = 0.02; // the sine of the angle between them
    const double length = glm::distance(line.from, line.to);
    // `out` is to the right of the line's direction: a line towards +X has (0, -1). For an edge
    // with the slab on its left that is away from the slab.
    const glm::dvec2 along = (line.to - line.from) / length, out(along.y, -along.x);
    if (std::abs(glm::dot(along, wall.across)) > Straight)
        return {};
    const double middle = glm::dot(wall.middle - line.from, along), half = wall.length / 2;
    // The shares may lie below 0 or above 1. For a line of 4000 and a wall of 2000 whose middle is
    // 3000 along it, they are (3000 - 1000) / 4000 = 0.5 and 1.
    return Lie{glm::dot((line.from + line.to) / 2.0 - wall.middle, out), (middle - half) / length,
               (middle + half) / length};
}

bool endsAt(const Lie &lie, const WallBody &wall) { return std::abs(lie.outwards) < wall.thickness / 2 + Beside; }

/// Where the line has come with the wall. One that only gets longer leaves it, and so does one that is turned away.
PlanLine carried(const PlanLine &line, const WallBody &before, const WallBody &now)
{
    const auto carry = [&](const glm::dvec2 &point) {
        const glm::dvec2 place = before.inWall(point);
        // Splits the distance across the wall into a part inside its thickness, which is scaled,
        // and the rest, which is kept. When a wall grows from 100 to 200, a point 80 from its
        // middle has 50 inside and 30 beyond, and comes to 100 + 30 = 130.
        const double within = std::clamp(place.y, -before.thickness / 2, before.thickness / 2);
        return now.middle + now.along * (place.x * now.length / before.length) +
               now.across * (within * now.thickness / before.thickness + place.y - within);
    };
    constexpr double Away = 0.7; // the cosine of the angle
    const glm::dvec2 way = glm::normalize(line.to - line.from), aside(-way.y, way.x);
    PlanLine to{carry(line.from), carry(line.to)};
    // A wall whose direction has flipped would reverse the line, and with it the side on which the
    // slab lies.
    if (glm::dot(to.to - to.from, way) < 0)
        std::swap(to.from, to.to);
    // The first test catches a turn of more than about 45 degrees, the second a line that has
    // shifted merely along itself.
    const bool stays =
        glm::dot(glm::normalize(to.to - to.from), way) < Away ||
        std::max(std::abs(glm::dot(to.from - line.from, aside)), std::abs(glm::dot(to.to - line.to, aside))) < 1e-6;
    return stays ? line : to;
}

bool isSame(const PlanLine &a, const PlanLine &b) { return a.from == b.from && a.to == b.to; }

// The signed way of the line's middle, positive to its right. For a line towards +X, going from y
// = 0 to y = -50 gives 50.
double wayOutwards(const PlanLine &line, const PlanLine &now)
{
    const glm::dvec2 way = glm::normalize(line.to - line.from);
    return glm::dot((now.from + now.to - line.from - line.to) / 2.0, glm::dvec2(way.y, -way.x));
}

bool isNear(const Box3 &slab, const WallBody &wall)
{
    return std::ranges::all_of(std::array{0, 1}, [&](int axis) {
        // Half the extent of the turned wall along this axis, plus the play. Heights don't matter
        // here; roleOf judges them.
        const double reach =
            std::abs(wall.along[axis]) * wall.length / 2 + std::abs(wall.across[axis]) * wall.thickness / 2 + Beside;
        return slab.min[axis] < wall.middle[axis] + reach && slab.max[axis] > wall.middle[axis] - reach;
    });
}
} // namespace

/// Where the slab ends at the wall.
struct SlabEdges::End {
    glm::dvec2 middle, out; // in the middle of the wall's thickness, and away from the slab
};

/// Of a room that the wall parts from others. One that is lower than a person parts none.
SlabEdges::Role SlabEdges::roleOf(const SlabPlan &slab, const WallBody &wall)
{
    constexpr double Sunk = 250, Lowered = 700; // the floor of an entrance, and the ceiling of a bathroom
    if (wall.top - wall.bottom < HeadRoom)
        return Role::None;
    // The slab may begin far below the wall, but its top has to lie near the wall's foot or leave
    // head room under the wall's top.
    if (slab.bottom < wall.bottom + Touch && slab.top > wall.bottom - Sunk && slab.top < wall.top - HeadRoom)
        return Role::Floor;
    // For a wall from 0 to 2400, a ceiling has its underside above head height and below 2420, and
    // its top above 1700.
    const bool isAbove = slab.bottom > wall.bottom + HeadRoom && slab.bottom < wall.top + Touch;
    return isAbove && slab.top > wall.top - Lowered ? Role::Ceiling : Role::None;
}

SlabEdges::SlabEdges(const WallEnds &walls, const std::vector<SceneObject> &placed)
{
    const std::vector<WallBody> inHand = walls.inHand();
    // Without walls in hand the list stays empty, and settle and movedFloors do nothing.
    if (inHand.empty())
        return;
    // The full list comes first, because isNearest compares a slab with all others, and coversRoom
    // must be known for it too.
    listSlabs(0, placed, inHand);
    for (Slab &slab : m_slabs)
        for (const std::vector<WallBody> &around : {inHand, walls.staying()})
            slab.coversRoom |= std::ranges::any_of(around, [&](const WallBody &wall) {
                return roleOf(slab.plan, wall) == Role::Ceiling && endOf(slab.plan, wall);
            });
    for (Slab &slab : m_slabs) {
        const auto add = [&](const WallBody &wall, bool isInHand) {
            if (const Role role = roleOf(slab.plan, wall); role != Role::None && isNearest(slab, wall, role))
                slab.walls.push_back({wall, role, isInHand && leads(wall, slab)});
        };
        if (slab.isFree)
            std::ranges::for_each(inHand, [&](const WallBody &wall) { add(wall, true); });
        // Walls that stay are of interest for slabs that a wall in hand already touches. They
        // never lead, but can keep an edge from being drawn in from under them.
        if (!slab.walls.empty())
            std::ranges::for_each(walls.staying(), [&](const WallBody &wall) { add(wall, false); });
    }
    // Slabs that may not move were needed for the comparison above and go only now; they have no
    // walls. One that no wall leads is kept if it is cut into several pieces, as the lines between
    // those can still follow.
    std::erase_if(m_slabs, [](const Slab &slab) {
        const bool mayBeCut = slab.start->body->kind == ShapeKind::Polyhedron && // into coverings
                              Qmi_GetPrimitiveListNum(slab.model, slab.shape) > 1;
        return slab.walls.empty() || (!mayBeCut && std::ranges::none_of(slab.walls, &Neighbour::leads));
    });
}

/// Those near the walls. What a room or a floor plan has brought along may be narrow.
void SlabEdges::listSlabs(int part, const std::vector<SceneObject> &placed, const std::vector<WallBody> &walls)
{
    const SceneObject whole = SceneObject::Part(part);
    // Inside a ready part the shapes aren't tested for being things, so narrow slabs pass too.
    const bool isReady = part > 0 && !isStorey(whole);
    const int model = Qmi_GetPartsModelIndex(part);
    const auto scene = Qmi_Snapshot();
    const engine::ModelData *data = scene->models.get(model);
    const glm::dmat4 toScene = matrixBetween(part, 0);
    for (int number = 0; data && number < int(data->shapes.size()); ++number) {
        const auto &shape = data->shapes[number];
        const ShapeKind kind = shape->body->kind;
        if (kind == ShapeKind::Roof || isWall({.part = part, .model = model, .shape = number}))
            continue;
        const Box3 box = transformed(toScene * placementMatrix(shape->placement), shape->body->surface().box);
        const Vec3 size = box.max - box.min;
        const SceneObject object = SceneObject::Shape(model, number);
        // A slab is no higher than its narrower side: 3000 by 4000 by 200 passes, while 200 by
        // 4000 by 2400 doesn't.
        if (size.z > std::min(size.x, size.y) || (!isReady && isThing(object)) ||
            std::ranges::none_of(walls, [&](const WallBody &wall) { return isNear(box, wall); }))
            continue;
        const bool isPlaced = std::ranges::any_of(placed, [&](const SceneObject &other) {
            return other.isShape() ? other == object : isPartWithin(part, other.part);
        });
        // Two parts can show one model, and its shape then turns up twice with the same data. The
        // later one isn't free, or the shape would be moved twice.
        const bool isKnown = std::ranges::any_of(m_slabs, [&](const Slab &slab) { return slab.start == shape; });
        if (auto plan = slabPlan(*shape, toScene))
            m_slabs.push_back({part, model, object.shape, shape, toScene, std::move(*plan),
                               !isPlaced && !isKnown && !object.isLocked()});
    }
    for (const int child : childrenOf(part))
        if (!isFitting(child) && !isThing(SceneObject::Part(child)))
            listSlabs(child, placed, walls);
}

std::optional<SlabEdges::End> SlabEdges::endOf(const SlabPlan &slab, const WallBody &wall)
{
    std::optional<End> end;
    double longest = 0;
    for (const PlanLine &edge : slab.edges)
        if (const auto lie = lieOf(edge, wall); lie && endsAt(*lie, wall)) {
            // Cuts the wall's stretch down to the edge itself. If they don't overlap, the length
            // comes out at or below zero and the edge is passed over.
            const double from = std::max(lie->from, 0.0), to = std::min(lie->to, 1.0);
            const glm::dvec2 way = edge.to - edge.from;
            if (const double length = (to - from) * glm::length(way); length > longest) {
                longest = length;
                const glm::dvec2 out = glm::dvec2(way.y, -way.x) / glm::length(way);
                // The middle of the shared stretch, taken from the edge to the middle of the
                // wall's thickness: an edge 40 outside that middle goes back by 40.
                end = {edge.from + way * ((from + to) / 2) - out * lie->outwards, out};
            }
        }
    return end;
}

constexpr double Ahead = 250; // of a wall, in the room

/// Of several floors below a room, and of several ceilings, the nearest is that of the room. A foundation bears the
/// house whatever lies on it.
bool SlabEdges::isNearest(const Slab &slab, const WallBody &wall, Role role) const
{
    const auto end = endOf(slab.plan, wall);
    if (role == Role::Floor && !slab.coversRoom && end)
        return true;
    // A point inside the room. Beside a wall 120 thick it is 60 + 250 = 310 in from the wall's
    // middle. If the slab runs on under the wall, the wall's own middle serves.
    const glm::dvec2 place = end ? end->middle - end->out * (wall.thickness / 2 + Ahead) : wall.middle;
    return std::ranges::none_of(m_slabs, [&](const Slab &other) {
        const auto &[plan, own] = std::tie(other.plan, slab.plan);
        // With 1 mm of play, a slab that lies directly on this one counts as nearer for a floor,
        // and one directly beneath as nearer for a ceiling.
        const bool isNearer = role == Role::Floor ? plan.bottom > own.top - 1 && plan.top > own.top + 1
                                                  : plan.top < own.bottom + 1 && plan.bottom < own.bottom - 1;
        return isNearer && roleOf(other.plan, wall) == role && other.plan.covers(place) && endOf(other.plan, wall);
    });
}

/// The slab ends at the wall, on the side of the room.
bool SlabEdges::leads(const WallBody &wall, const Slab &slab) const
{
    const auto end = endOf(slab.plan, wall);
    // Reads `end` without a test, so it may be called only after the check in the return below.
    const auto isInRoom = [&](double way) {
        const Vec3 eye(end->middle + end->out * way, wall.bottom + HeadRoom - Touch);
        return isBetweenWalls(transformed(matrixBetween(0, asLevel(EditSelection.CurrentParts)), eye));
    };
    // Says no only if the far side of the wall is in a room and the slab's side isn't. With rooms
    // on both sides, or on neither, the wall leads.
    return end && (isInRoom(-wall.thickness / 2 - Ahead) || !isInRoom(wall.thickness / 2 + Ahead));
}

/// An edge goes as far out as one of the walls that end there, but never in from under another one.
std::vector<MovedStretch> SlabEdges::moved(const std::vector<Neighbour> &before, const std::vector<WallBody> &now,
                                           SlabLine kind, const PlanLine &line)
{
    struct Reach {
        Lie lie;
        size_t wall;
        bool isLeader;
    };
    std::vector<Reach> reaches;
    // The play as a share of this line: 250 of 5000 is 0.05.
    const double length = glm::distance(line.from, line.to), corner = Corner / length;
    std::vector<double> marks{0, 1};
    for (size_t i = 0; i < before.size(); ++i) {
        const auto &[wall, role, leads] = before[i];
        const auto lie = lieOf(line, wall);
        if (!lie || lie->to < -corner || lie->from > 1 + corner)
            continue;
        const bool isBorder = kind != SlabLine::Edge;
        // A line between coverings follows a wall that stands right over or under it, and only one
        // whose role fits the face on which the line lies.
        if (isBorder && (role != (kind == SlabLine::OnTop ? Role::Floor : Role::Ceiling) ||
                         std::abs(lie->outwards) > wall.thickness / 2 + Touch))
            continue;
        // `wall` is an index that serves both `before` and `now`, so the two lists must have the
        // same order.
        reaches.push_back({*lie, i, isBorder || (leads && endsAt(*lie, wall))});
        for (const double mark : {lie->from - corner, lie->from, lie->to, lie->to + corner})
            marks.push_back(mark);
    }
    const auto lineNow = [&](const Reach &reach, const PlanLine &stretch) {
        return carried(stretch, before[reach.wall].wall, now[reach.wall]);
    };
    // Leaves the line in one piece if no leading wall would move it, so that no needless corners
    // arise.
    if (std::ranges::none_of(reaches,
                             [&](const Reach &reach) { return reach.isLeader && !isSame(lineNow(reach, line), line); }))
        return {{1, line}};
    std::ranges::sort(marks);
    std::vector<MovedStretch> stretches;
    for (double from = 0; const double to : marks) {
        // Skips marks that would leave a piece under 1 mm on either side. With a line of 1000 and
        // marks at 0, 0.0005, 0.3, 0.9995 and 1, the stretches end at 0.3 and 1.
        if ((to - from) * length < 1 || (to < 1 && (1 - to) * length < 1) || to > 1)
            continue;
        const PlanLine stretch{glm::mix(line.from, line.to, from), glm::mix(line.from, line.to, to)};
        const double middle = (from + to) / 2;
        from = to;
        const auto isBeside = [middle](const Reach &reach, double play) {
            return reach.lie.from - play < middle && middle < reach.lie.to + play;
        };
        // If a wall stands right at this stretch, walls that end short of it have no say. The
        // corner play is for stretches beside which none stands.
        const bool isHeld = std::ranges::any_of(reaches, [&](const Reach &reach) {
            return isBeside(reach, 0) && endsAt(reach.lie, before[reach.wall].wall);
        });
        const Reach *leader = nullptr;
        PlanLine there = stretch;
        for (const Reach &reach : reaches)
            if (reach.isLeader && isBeside(reach, isHeld ? 0 : corner))
                if (const PlanLine its = lineNow(reach, stretch);
                    !leader || wayOutwards(stretch, its) > wayOutwards(stretch, there)) {
                    leader = &reach;
                    there = its;
                }
        // A wall that leads has drawn the edge in. The others at this stretch now limit how far.
        if (leader && kind == SlabLine::Edge && wayOutwards(stretch, there) < 0)
            for (const Reach &reach : reaches) {
                const WallBody &wall = before[reach.wall].wall;
                if (reach.isLeader || !isBeside(reach, isHeld ? 0 : corner) ||
                    reach.lie.outwards < Touch - wall.thickness / 2)
                    continue;
                // Where the edge ends at this wall, it stays as it was.
                PlanLine its = stretch;
                if (!endsAt(reach.lie, wall)) { // farther in: the edge ends there as it did at the other one
                    // An edge 40 beyond the middle of the leading wall and 500 beyond this one is
                    // set in by 460, and so ends 40 beyond this one too.
                    const double way = reach.lie.outwards - leader->lie.outwards;
                    const glm::dvec2 along = (line.to - line.from) / length, in(-along.y, along.x);
                    its = lineNow(reach, {stretch.from + in * way, stretch.to + in * way});
                }
                if (wayOutwards(stretch, its) > wayOutwards(stretch, there))
                    there = its;
            }
        // The share refers to the line as it was, the place to where that stretch is now.
        stretches.push_back({to, there});
    }
    return stretches;
}

void SlabEdges::settle() const
{
    for (const Slab &slab : m_slabs) {
        std::vector<WallBody> now;
        for (const Neighbour &neighbour : slab.walls) {
            const WholeWall wall = currentWall(neighbour.wall.wall);
            // A wall that has gone keeps its recorded body. Before and now are then equal, and it
            // moves nothing; leaving it out would shift the indices that moved relies on.
            now.push_back(wall.pieces.empty() ? neighbour.wall : WallBody(wall));
        }
        moveSlabLines(slab.model, slab.shape, *slab.start, slab.toScene,
                      [&](SlabLine kind, const PlanLine &line) { return moved(slab.walls, now, kind, line); });
    }
}

std::vector<MovedFloor> SlabEdges::movedFloors() const
{
    std::vector<MovedFloor> floors;
    for (const Slab &slab : m_slabs) {
        const int number = slab.shape;
        // The held shape no longer exists.
        if (number < 0)
            continue;
        const auto now = Qmi_Snapshot()->models.get(slab.model)->shapes[number];
        // The body is compared by identity, not by content, so a rebuilt one counts as moved even
        // if it looks the same.
        const bool hasMoved = now->body != slab.start->body || now->placement != slab.start->placement;
        if (hasMoved && std::ranges::any_of(slab.walls, [](const Neighbour &wall) { return wall.role == Role::Floor; }))
            if (const auto plan = slabPlan(*now, slab.toScene))
                floors.push_back({slab.plan, *plan});
    }
    return floors;
}
