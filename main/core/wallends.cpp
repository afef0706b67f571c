#include "main/core/wallends.h"

#include "engine/blocks.h"
#include "engine/data/scenedata.h"
#include "engine/materials.h"
#include "engine/shapes.h"
#include "main/core/dividedwall.h"
#include "main/core/house.h"

#include <algorithm>
#include <map>

bool isSingle(const WholeWall &wall) { return wall.shapes.front()->blocks.contains(SingleWallBlock); }

namespace
{
constexpr double Beside = 30;           // mm; a wall that goes on does so at least as far
constexpr double NearlyStraight = 0.25; // as the sine of the angle between two walls: they don't cross
constexpr double Shortest = 100;        // that is left of a wall
constexpr int Left = -1, Right = 1;

glm::dvec2 outwards(const WallBody &wall, int side) { return wall.along * double(side); }
glm::dvec2 endOf(const WallBody &wall, int side) { return wall.middle + outwards(wall, side) * (wall.length / 2); }

bool areParallel(const WallBody &a, const WallBody &b) { return std::abs(glm::dot(a.along, b.across)) < 0.02; }

bool isBeside(const WallBody &wall, const WallBody &other)
{
    constexpr double Play = 100;
    return other.bottom < wall.bottom + Play && other.top > wall.top - Play;
}

/// By a wall with this direction, where `beside` ends at it.
bool isCovered(const glm::dvec2 &point, const WallBody &by, const WallBody &beside, const std::vector<WallBody> &walls)
{
    return std::ranges::any_of(walls, [&](const WallBody &wall) {
        const glm::dvec2 place = glm::abs(wall.inWall(point));
        return areParallel(wall, by) && isBeside(beside, wall) && place.x < wall.length / 2 + 1 &&
               place.y < wall.thickness / 2 + 1;
    });
}

/// In another wall that was drawn in line with it.
bool goesOn(const WallBody &wall, int side, const std::vector<WallBody> &walls)
{
    return isCovered(endOf(wall, side) + outwards(wall, side) * Beside, wall, wall, walls);
}

/// How far the end of a wall is from the faces of another that lies across its way.
struct Crossing {
    double near, far;
    glm::dvec2 sides[2]; // in the other one, or its line, beside this wall
    bool isPassedBy;     // there are walls at both
};

std::optional<Crossing> crossingOf(const WallBody &wall, int side, const WallBody &other,
                                   const std::vector<WallBody> &walls)
{
    const glm::dvec2 out = outwards(wall, side), end = endOf(wall, side);
    const double across = glm::dot(out, other.across), aside = other.inWall(end).y;
    if (std::abs(across) < NearlyStraight || !isBeside(wall, other))
        return {};
    const double toMiddle = -aside / across, half = other.thickness / 2 / std::abs(across);
    const double width = wall.thickness / 2 / std::abs(across);        // along the other wall
    const double slant = std::abs(glm::dot(out, other.along)) * width; // by which one edge is ahead
    const glm::dvec2 middle = end + out * toMiddle;
    if (std::abs(other.inWall(middle).x) > other.length / 2 + width + 1)
        return {};
    const double far = toMiddle + half - std::min(slant, 2 * half);
    const glm::dvec2 beside = other.along * (width + Beside), sides[] = {middle + beside, middle - beside};
    const auto isThere = [&](const glm::dvec2 &side) { return isCovered(side, other, wall, walls); };
    return Crossing{
        std::min(toMiddle - half + slant, far), far, {sides[0], sides[1]}, isThere(sides[0]) && isThere(sides[1])};
}

bool touches(const WallBody &wall, const Crossing &crossing, double play = 0)
{
    const double reach = std::max(wall.thickness / 2, play);
    return crossing.near < reach && crossing.far > -reach;
}

/// All of the wall beyond the crossing lies outside the house, and that is no more than half of it.
bool sticksOut(const WallBody &wall, int side, const Crossing &crossing)
{
    if (-crossing.near > wall.length / 2)
        return false;
    const WallPlan plan(wall.bottom);
    const glm::dvec2 out = outwards(wall, side), end = endOf(wall, side);
    const auto isInRoom = [&](double way) {
        const glm::dvec2 aside = wall.across * (wall.thickness / 2 + Beside);
        return plan.roomAt(end + out * way + aside) >= 0 || plan.roomAt(end + out * way - aside) >= 0;
    };
    constexpr double Step = 200; // no room is narrower
    for (double way = -Beside; way > crossing.far; way -= Step)
        if (isInRoom(way))
            return false;
    return isInRoom(crossing.near - Beside);
}

/// By how much the end must go outwards, if it ends at one of those met. `joined` are the walls at which it ended,
/// wherever those are now; `play` is how far from them a hand may have ended it.
std::optional<double> wayOfEnd(const WallBody &wall, int side, const std::vector<WallBody> &met,
                               const std::vector<WallBody> &walls, const std::vector<const WallBody *> &joined,
                               double play = 0)
{
    const auto isJoined = [&](const WallBody &other) {
        return std::ranges::any_of(joined, [&](const WallBody *its) {
            return its->wall.part == other.wall.part && its->wall.pieces == other.wall.pieces;
        });
    };
    std::optional<double> inner, corner;
    for (const WallBody &other : met) {
        const auto crossing = crossingOf(wall, side, other, walls);
        if (!crossing || wall.length + crossing->near < Shortest)
            continue;
        const bool isNear = isJoined(other) || touches(wall, *crossing, play);
        if (crossing->isPassedBy && (isNear || (crossing->far < 0 && sticksOut(wall, side, *crossing))))
            inner = std::min(inner.value_or(HUGE_VAL), crossing->near);
        else if (isNear && other.wall.part == wall.wall.part)
            corner = std::max(corner.value_or(-HUGE_VAL), crossing->far);
    }
    if (!inner && (!corner || (joined.empty() && goesOn(wall, side, walls))))
        return {};
    double way = inner ? *inner : *corner;
    if (!joined.empty() && way > wall.thickness)
        for (const WallBody &other : walls) // where another one stands between, that is the end
            if (const auto crossing = crossingOf(wall, side, other, walls);
                !isJoined(other) && crossing && crossing->near > wall.thickness)
                way = std::min(way, crossing->near);
    return way;
}

/// Whatever its height is.
bool standsAt(const Placement &a, const Placement &b)
{
    return glm::distance(glm::dvec2(a.position), glm::dvec2(b.position)) + glm::distance(a.rotation, b.rotation) +
               glm::distance(glm::dvec2(a.scale), glm::dvec2(b.scale)) <
           1e-6;
}

int paperOf(int model, int piece, int face)
{
    const int own = Qmi_GetTexture(model, piece, face);
    return own >= 0 ? own : Qmi_GetShapeTexture(model, piece);
}

WholeWall asSingle(const WholeWall &wall)
{
    if (isSingle(wall))
        return wall;
    for (const int piece : wall.pieces)
        Qmi_SetShapeExtendBlockData(wall.model, piece, SingleWallBlock, "1");
    return currentWall(wall);
}

void moveEnds(const WallBody &wall, double left, double right)
{
    const double scale = wall.wall.placement.scale.x / wall.length;
    moveWallEnds(wall.wall, left * scale, right * scale);
}
} // namespace

int onlyMeetingEnd(const SceneObject &wall)
{
    const WallBody own(wholeWall(wall.frame(), wall.shape));
    const std::vector<WallBody> walls = wallBodies();
    const auto meets = [&](int side) {
        return goesOn(own, side, walls) || std::ranges::any_of(walls, [&](const WallBody &other) {
                   const auto crossing = crossingOf(own, side, other, walls);
                   return crossing && touches(own, *crossing);
               });
    };
    return int(meets(Right)) - int(meets(Left));
}

WallEnds::WallEnds(const std::vector<SceneObject> &changing) : m_before(Qmi_Snapshot())
{
    std::vector<std::pair<int, int>> shapes;
    for (const SceneObject &object : changing)
        if (object.isShape())
            shapes.emplace_back(object.model, object.shape);
    const auto isAmong = [&](const WholeWall &wall) {
        return std::ranges::any_of(shapes, [&](const auto &shape) {
            return shape.first == wall.model && std::ranges::count(wall.pieces, shape.second) > 0;
        });
    };
    if (std::ranges::none_of(shapes, [](const auto &shape) { return isWallShape(shape.first, shape.second); }))
        return;
    const std::vector<WallBody> walls = wallBodies();
    for (const WallBody &wall : walls)
        m_walls.push_back({wall, isAmong(wall.wall)});
    const auto meeting = [&](size_t wall, int side, size_t other) {
        const auto crossing = crossingOf(walls[wall], side, walls[other], walls);
        return crossing && touches(walls[wall], *crossing) ? crossing : std::nullopt;
    };
    const auto isHeld = [&](size_t wall, int side) {
        for (size_t other = 0; other < walls.size(); ++other)
            if (!m_walls[other].isChanging && walls[other].wall.part == walls[wall].wall.part &&
                meeting(wall, side, other))
                return true;
        return false;
    };
    std::vector<WallBody> staying;
    for (const Known &known : m_walls)
        if (!known.isChanging)
            staying.push_back(known.start);
    const auto isDoubled = [&](size_t wall, const Crossing &crossing, const WallBody &other) {
        return std::ranges::any_of(crossing.sides, [&](const glm::dvec2 &side) {
            return isCovered(side, other, walls[wall], {other}) && isCovered(side, other, walls[wall], staying);
        });
    };
    for (size_t wall = 0; wall < walls.size(); ++wall)
        for (size_t other = 0; !m_walls[wall].isChanging && other < walls.size(); ++other)
            for (const int side : {Left, Right}) {
                if (!m_walls[other].isChanging)
                    continue;
                if (const auto crossing = meeting(wall, side, other);
                    crossing && (crossing->isPassedBy || !goesOn(walls[wall], side, walls)) &&
                    !isDoubled(wall, *crossing, walls[other])) // else it ends at the wall that stays in the same place
                    m_joints.push_back({wall, side, other, isHeld(wall, side)});
                if (const auto crossing = meeting(other, side, wall); crossing && crossing->isPassedBy)
                    m_partitions.push_back({wall, other, side,
                                            walls[wall].inWall(walls[other].middle).y > 0 ? WallBack : WallFront,
                                            walls[wall].inWall(endOf(walls[other], side)).x});
            }
}

/// Where the partition stood at the joint of two walls, of the next one. Nothing while the place lies in this one.
std::optional<int> WallEnds::paperBeyond(const Partition &partition, double place) const
{
    const WallBody &wall = m_walls[partition.wall].start;
    const glm::dvec2 point = wall.middle + wall.along * place;
    if (std::abs(place) < wall.length / 2)
        return {};
    for (const auto &[other, isChanging, left, right, isPapered] : m_walls) {
        const glm::dvec2 there = other.inWall(point);
        if (isChanging || !areParallel(wall, other) || !isBeside(wall, other) || std::abs(there.x) > other.length / 2 ||
            std::abs(there.y) > other.thickness / 2)
            continue;
        const int face =
            glm::dot(wall.across, other.across) > 0 ? partition.face : WallFront + WallBack - partition.face;
        return paperOf(other.wall.model, pieceAt(other.wall, there.x / other.length + 0.5), face);
    }
    return {};
}

/// The room that has become longer gets its own paper there.
void WallEnds::movePapers(const Partition &partition, const WallBody &now)
{
    const WallBody &start = m_walls[partition.wall].start;
    const double before = partition.place, after = start.inWall(endOf(now, partition.side)).x;
    const double beside = std::copysign(now.thickness / 2 + Beside, before - after);
    const WallBody wall(currentWall(start.wall));
    const auto share = [&](double place) {
        return std::clamp(wall.inWall(start.middle + start.along * place).x / wall.length + 0.5, 0.0, 1.0);
    };
    const auto paperAt = [&](double place) {
        return paperOf(wall.wall.model, pieceAt(wall.wall, share(place)), partition.face);
    };
    const std::optional<int> beyond = paperBeyond(partition, before + beside);
    if (std::abs(after - before) < 1 || beyond.value_or(paperAt(before + beside)) == paperAt(before - beside))
        return;
    std::vector<int> pieces = piecesWithin(wall.wall, share(std::min(before, after)), share(std::max(before, after)));
    const WholeWall cut = currentWall(wall.wall);
    if (beyond) {
        for (const int piece : pieces) {
            Qmi_RemovePrimitiveTexture(cut.model, piece, partition.face);
            Qmi_SetPrimitiveTexture(cut.model, piece, partition.face, *beyond);
            Qmi_CalcPrimitiveTexture(cut.model, piece, partition.face);
        }
    } else {
        pieces.insert(pieces.begin(), pieceAt(cut, share(before + beside)));
        dressFace(cut, pieces, partition.face);
    }
    m_walls[partition.wall].isPapered = true;
}

/// Those that came as walls. What a room or a house brings along is as it should be.
std::vector<WallBody> WallEnds::newWalls() const
{
    std::vector<WallBody> found;
    const auto now = Qmi_Snapshot();
    for (int part = now->parts.next(0); part >= 0; part = now->parts.next(part + 1)) {
        const engine::PartData *old = m_before->parts.get(part);
        const int number = now->parts.get(part)->model;
        const engine::ModelData *model = now->models.get(number), *before = m_before->models.get(number);
        if (!old || !model || model == before)
            continue;
        const auto isKnown = [&](const auto &shape) {
            return before && std::ranges::any_of(before->shapes, [&](const auto &its) { return its->id == shape->id; });
        };
        for (int shape = 0; shape < int(model->shapes.size()); ++shape)
            if (model->shapes[shape]->body->kind == ShapeKind::Wall && !isKnown(model->shapes[shape]))
                if (const WholeWall wall = wholeWall(part, shape);
                    wall.pieces.front() == shape && std::ranges::none_of(wall.shapes, isKnown))
                    if (const WallBody body(asSingle(wall)); body.isUpright)
                        found.push_back(body);
    }
    return found;
}

void WallEnds::settle()
{
    std::vector<WallBody> changed = newWalls();
    const auto newOnes = std::ssize(changed);
    if (m_walls.empty() && changed.empty())
        return;
    if (m_walls.empty())
        for (const WallBody &wall : wallBodies())
            if (std::ranges::none_of(changed, [&](const WallBody &its) {
                    return its.wall.part == wall.wall.part && its.wall.pieces == wall.wall.pieces;
                }))
                m_walls.push_back({wall, false});

    std::vector<WallBody> before, others;
    std::map<size_t, size_t> places; // of the changing ones among `changed`
    for (size_t i = 0; i < m_walls.size(); ++i) {
        const Known &known = m_walls[i];
        before.push_back(known.start);
        const WholeWall now = known.isChanging ? currentWall(known.start.wall) : known.start.wall;
        if (now.pieces.empty())
            continue;
        const bool hasMoved = known.isChanging && !standsAt(now.placement, known.start.wall.placement);
        if (hasMoved)
            places[i] = changed.size();
        (hasMoved ? changed : others).push_back(WallBody(now));
    }
    std::vector<WallBody> all = others;
    all.insert(all.end(), changed.begin(), changed.end());

    for (size_t i = 0; i < m_walls.size(); ++i) {
        Known &known = m_walls[i];
        if (known.isChanging || SceneObject::Shape(known.start.wall.model, known.start.wall.pieces.front()).isLocked())
            continue;
        const auto way = [&](int side) {
            std::vector<WallBody> met, former; // what only passes by leaves the wall alone
            std::ranges::copy_if(changed.begin(), changed.begin() + newOnes, std::back_inserter(met),
                                 [&](const WallBody &other) {
                                     const auto crossing = crossingOf(known.start, side, other, all);
                                     return crossing && touches(known.start, *crossing);
                                 });
            std::vector<const WallBody *> joined;
            bool isHeld = false;
            for (const Joint &joint : m_joints)
                if (joint.wall == i && joint.side == side && places.contains(joint.changing)) {
                    joined.push_back(&changed[places[joint.changing]]);
                    met.push_back(*joined.back());
                    former.push_back(m_walls[joint.changing].start);
                    isHeld |= joint.isHeld;
                }
            const auto way = wayOfEnd(known.start, side, met, all, joined);
            if (!way || isHeld)
                return std::max(way.value_or(0), 0.0);
            // At the corners of a room one lining ends within the other, and goes on doing so.
            return *way - std::min(wayOfEnd(known.start, side, former, before, joined).value_or(0), 0.0);
        };
        const double left = way(Left), right = way(Right);
        if (std::exchange(known.isPapered, false) || left != known.left || right != known.right)
            moveEnds(known.start, known.left = left, known.right = right);
    }
    for (const Partition &partition : m_partitions)
        if (const auto place = places.find(partition.changing); place != places.end())
            movePapers(partition, changed[place->second]);
    others.clear();
    for (const Known &known : m_walls)
        if (const WholeWall now = currentWall(known.start.wall); !known.isChanging && !now.pieces.empty())
            others.push_back(WallBody(now));
    all = others;
    all.insert(all.end(), changed.begin(), changed.end());
    // The grid on which one draws need not be that of the house, nor the usual height of a wall that of its rooms.
    constexpr double Snapped = 120, Higher = 300;
    for (WallBody &wall : changed) {
        const bool isNew = &wall - changed.data() < newOnes;
        const double play = isNew ? Snapped : 0;
        wall.top -= isNew ? Higher : 0;
        const double left = wayOfEnd(wall, Left, others, all, {}, play).value_or(0),
                     right = wayOfEnd(wall, Right, others, all, {}, play).value_or(0);
        if (std::max(std::abs(left), std::abs(right)) > 1e-6)
            moveEnds(wall, left, right);
    }
}
