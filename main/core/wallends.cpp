#include "main/core/wallends.h"

#include "engine/blocks.h"
#include "engine/data/scenedata.h"
#include "engine/materials.h"
#include "engine/packed.h"
#include "engine/shapes.h"
#include "main/core/dividedwall.h"
#include "main/core/house.h"

#include <QUuid>
#include <algorithm>

static const QByteArray DrawnByItself = "1";

/// None for what a house has brought along.
static QByteArray markOf(const WholeWall &wall)
{
    const auto known = wall.shapes.front()->blocks.find(SingleWallBlock);
    return known != wall.shapes.front()->blocks.end() ? known->second : QByteArray();
}

bool isSingle(const WholeWall &wall) { return !markOf(wall).isEmpty(); }

bool belongTogether(const WholeWall &wall, const WholeWall &other)
{
    return markOf(wall) == markOf(other) && markOf(wall) != DrawnByItself;
}

void putTogether(std::span<const SceneObject> walls)
{
    const QByteArray mark = "with " + QUuid::createUuid().toByteArray(QUuid::WithoutBraces); // it is saved
    for (const SceneObject &piece : withAllPieces({walls.begin(), walls.end()}))
        Qmi_SetShapeExtendBlockData(piece.model, piece.shape, SingleWallBlock, mark);
}

namespace
{
constexpr double Beside = 30;           // mm; a wall that goes on does so at least as far
constexpr double NearlyStraight = 0.25; // as the sine of the angle between two walls: they don't cross
constexpr double Shortest = 100;        // that is left of a wall
constexpr double Slit = 5;              // mm; what is no farther away touches
constexpr double Trace = 1e-4;          // mm that nobody sees
constexpr int Left = -1, Right = 1;

GivenWay givenWayOf(const WholeWall &wall)
{
    const auto known = wall.shapes.front()->blocks.find(GivenWayBlock);
    if (known == wall.shapes.front()->blocks.end())
        return {};
    PackedReader block(known->second);
    const double length = block.number<double>(), left = block.number<double>(), right = block.number<double>();
    const bool isAsLong = std::abs(length - wall.placement.scale.x) < 1e-3; // else somebody has made it another wall
    return block.ok() && isAsLong ? GivenWay{left / length, right / length} : GivenWay();
}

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

/// In another wall that was drawn in line with it, and begins so many mm ahead.
bool goesOn(const WallBody &wall, int side, const std::vector<WallBody> &walls, double ahead = 0)
{
    return isCovered(endOf(wall, side) + outwards(wall, side) * (ahead + Beside), wall, wall, walls);
}

/// How far the end of a wall is from the faces and the middle of another that lies across its way.
struct Crossing {
    double near, middle, far;
    glm::dvec2 sides[2]; // in the other one, or its line, beside the back and the front of this wall
    bool isPassedBy;     // there are walls at both
    bool isBeyondEnd;    // the other one ends within this wall or beside it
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
    const double beyondEnd = std::abs(other.inWall(middle).x) - other.length / 2;
    if (beyondEnd > width + 1)
        return {};
    const double far = toMiddle + half - std::min(slant, 2 * half), near = std::min(toMiddle - half + slant, far);
    const double towardsBack = glm::dot(other.along, wall.across) > 0 ? 1 : -1;
    const glm::dvec2 beside = other.along * (towardsBack * (width + Beside)),
                     sides[] = {middle + beside, middle - beside};
    const auto isThere = [&](const glm::dvec2 &side) { return isCovered(side, other, wall, walls); };
    return Crossing{
        near, toMiddle, far, {sides[0], sides[1]}, isThere(sides[0]) && isThere(sides[1]), beyondEnd > Slit - width};
}

bool touches(const WallBody &wall, const Crossing &crossing, double play = 0)
{
    const double reach = std::max(wall.thickness / 2, play);
    return crossing.near < reach && crossing.far > -reach;
}

/// Where another wall begins and ends, in mm ahead of this one's end: across its way, or in its line. Nothing where too
/// little would be left of this one before that.
struct Obstacle {
    double from, to;
    bool isBeside; // it ends within this wall or beside it
};
std::optional<Obstacle> obstacleFor(const WallBody &wall, int side, const WallBody &other)
{
    std::optional<Obstacle> found;
    if (const auto crossing = crossingOf(wall, side, other, {})) {
        found = {crossing->near, crossing->far, crossing->isBeyondEnd};
    } else if (const glm::dvec2 end = endOf(wall, side); areParallel(wall, other) && isBeside(wall, other) &&
                                                         std::abs(other.inWall(end).y) < other.thickness / 2 + 1) {
        const double way = glm::dot(other.middle - end, outwards(wall, side));
        found = {way - other.length / 2, way + other.length / 2, false};
    }
    return found && wall.length + found->from > Shortest ? found : std::nullopt;
}

/// All of the wall beyond the crossing lies outside the house, and that is no more than half of it.
bool sticksOut(const WallBody &wall, int side, const Crossing &crossing)
{
    if (crossing.far > -Slit || -crossing.near > wall.length / 2)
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

/// Both the wall and the one that it meets go on behind each other.
bool runsThrough(const WallBody &wall, int side, const Crossing &crossing, const std::vector<WallBody> &walls)
{
    return crossing.isPassedBy && goesOn(wall, side, walls, std::max(crossing.far, 0.0));
}

/// By how much the end must go outwards to end at one of those met: at the inner face, or at a corner at the outer one.
/// Where two lines cross, the halves of each meet in the middle of the other, so no gap is left when one of them goes.
/// `play` is how far from them a hand may have ended it.
double wayToWalls(const WallBody &wall, int side, const std::vector<WallBody> &met, const std::vector<WallBody> &walls,
                  double play = 0)
{
    std::optional<double> inner[2], corner; // on either side of the wall, where the other line may be thicker
    double outerFace = HUGE_VAL;
    for (const WallBody &other : met) {
        const auto crossing = crossingOf(wall, side, other, walls);
        if (!crossing || wall.length + crossing->near < Shortest)
            continue;
        const bool isNear = touches(wall, *crossing, play);
        if (crossing->isPassedBy && (isNear || sticksOut(wall, side, *crossing))) {
            const double end = runsThrough(wall, side, *crossing, walls) ? crossing->middle : crossing->near;
            for (int beside : {0, 1})
                if (isCovered(crossing->sides[beside], other, wall, {other}))
                    inner[beside] = std::min(inner[beside].value_or(HUGE_VAL), end);
            outerFace = std::min(outerFace, crossing->far);
        } else if (isNear && other.wall.part == wall.wall.part) {
            corner = std::max(corner.value_or(-HUGE_VAL), crossing->far);
        }
    }
    if (const auto end = std::max(inner[0], inner[1]))
        return std::min(*end, outerFace);
    return corner && !goesOn(wall, side, walls) ? *corner : 0;
}

/// Whatever its height is.
bool standsAt(const Placement &a, const Placement &b)
{
    return glm::distance(glm::dvec2(a.position), glm::dvec2(b.position)) + glm::distance(a.rotation, b.rotation) +
               glm::distance(glm::dvec2(a.scale), glm::dvec2(b.scale)) <
           1e-6;
}

/// The end of the other wall that stands back to back with this one; 0 none.
int sameEnd(const WallBody &wall, int side, const WallBody &other)
{
    constexpr double OuterWall = 85, Gap = 100; // by the thickness of the former one lies farther out at a corner
    const int its = glm::dot(wall.along, other.along) * side > 0 ? Right : Left;
    const glm::dvec2 way = endOf(other, its) - endOf(wall, side);
    const bool isNear = std::abs(glm::dot(way, wall.along)) < OuterWall &&
                        std::abs(glm::dot(way, wall.across)) < (wall.thickness + other.thickness) / 2 + Gap;
    return areParallel(wall, other) && isNear ? its : 0;
}

void setBlock(const WholeWall &wall, int block, const QByteArray &data)
{
    for (size_t i = 0; i < wall.pieces.size(); ++i) {
        const auto known = wall.shapes[i]->blocks.find(block);
        if ((known == wall.shapes[i]->blocks.end() ? QByteArray() : known->second) != data)
            Qmi_SetShapeExtendBlockData(wall.model, wall.pieces[i], block, data);
    }
}

void setGivenWay(const WallBody &wall, double left, double right)
{
    PackedWriter block;
    if (std::max(left, right) > Trace / 2)
        for (const double length : {wall.length, left, right})
            block.float64(length * wall.wall.placement.scale.x / wall.length);
    setBlock(wall.wall, GivenWayBlock, block.bytes);
}

void moveEnds(const WallBody &wall, double left, double right)
{
    const double scale = wall.wall.placement.scale.x / wall.length;
    moveWallEnds(wall.wall, left * scale, right * scale);
}
} // namespace

GivenWay givenWay(const SceneObject &wall)
{
    const bool isWall = wall.isShape() && isWallShape(wall.model, wall.shape);
    return isWall ? givenWayOf(wholeWall(wall.frame(), wall.shape)) : GivenWay();
}

Placement putPlacement(const SceneObject &object) { return givenWay(object).asPut(object.placement()); }

int onlyMeetingEnd(const SceneObject &wall)
{
    const WholeWall whole = wholeWall(wall.frame(), wall.shape);
    const WallBody own(whole);
    const std::vector<WallBody> walls = wallBodies();
    const auto meets = [&](int side) {
        return goesOn(own, side, walls) || std::ranges::any_of(walls, [&](const WallBody &other) {
                   const auto crossing = crossingOf(own, side, other, walls);
                   return crossing && touches(own, *crossing);
               });
    };
    const auto [left, right] = givenWayOf(whole);
    const int end = int(meets(Right)) - int(meets(Left));
    return end != 0 ? end : int(left > 0) - int(right > 0);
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
    for (const WallBody &wall : wallBodies()) {
        m_walls.push_back({wall, wall, isAmong(wall.wall)});
        if (!m_walls.back().isChanging)
            m_staying.push_back(wall);
    }
    for (size_t wall = 0; wall < m_walls.size(); ++wall)
        for (const int side : {Left, Right})
            m_walls[wall].isChanging ? findStops(wall, side) : findLeaders(wall, side);
}

std::vector<WallBody> WallEnds::inHand() const
{
    std::vector<WallBody> walls;
    for (const Known &wall : m_walls)
        if (wall.isChanging)
            walls.push_back(wall.start);
    return walls;
}

/// The walls at which this one ends, in hand or not.
std::vector<size_t> WallEnds::metBy(size_t number, int side) const
{
    std::vector<size_t> met;
    const WallBody &wall = m_walls[number].start;
    for (size_t other = 0; other < m_walls.size(); ++other)
        if (const auto crossing = crossingOf(wall, side, m_walls[other].start, {});
            crossing && touches(wall, *crossing))
            met.push_back(other);
    return met;
}

/// An end goes with the walls in hand at which it ends. Others of its own part hold it where they are.
void WallEnds::findLeaders(size_t number, int side)
{
    const WallBody &wall = m_walls[number].start;
    std::vector<size_t> met = metBy(number, side);
    const auto isStaying = [this](size_t other) { return !m_walls[other].isChanging; };
    if (std::ranges::all_of(met, isStaying))
        return;
    std::vector<WallBody> walls;
    std::ranges::transform(m_walls, std::back_inserter(walls), &Known::start);
    const bool isHeld = std::ranges::any_of(met, isStaying);
    const auto isLeader = [&](size_t number) {
        const WallBody &other = m_walls[number].start;
        const Crossing crossing = *crossingOf(wall, side, other, walls);
        const auto isDoubled = [&](const glm::dvec2 &place) { // by one that stays in the same place
            return isCovered(place, other, wall, {other}) && isCovered(place, other, wall, m_staying);
        };
        const bool endsThere = !crossing.isBeyondEnd || (!isHeld && !goesOn(wall, side, walls));
        return endsThere && std::ranges::none_of(crossing.sides, isDoubled);
    };
    std::erase_if(met, [&](size_t other) {
        return isStaying(other) ? m_walls[other].start.wall.part != wall.wall.part : !isLeader(other);
    });
    if (!std::ranges::all_of(met, isStaying))
        for (const size_t other : met)
            m_ends.push_back({number, side, other});
}

/// What lies right before the end of a wall in hand: the wall at which it ends, or the next one in its line.
void WallEnds::findStops(size_t number, int side)
{
    const WallBody &wall = m_walls[number].start;
    for (size_t other = 0; other < m_walls.size(); ++other) {
        if (m_walls[other].isChanging)
            continue;
        const auto crossing = crossingOf(wall, side, m_walls[other].start, m_staying);
        const bool isPartition = crossing && crossing->isPassedBy && touches(wall, *crossing);
        const auto endsAt = [](double way) { return std::abs(way) < Slit; };
        if (const auto obstacle = obstacleFor(wall, side, m_walls[other].start);
            obstacle && (isPartition ? endsAt(crossing->near) || endsAt(crossing->middle) || endsAt(crossing->far)
                                     : endsAt(obstacle->from) && !obstacle->isBeside))
            m_ends.push_back({number, side, other});
        if (isPartition)
            m_partitions.push_back({other, number, side,
                                    m_walls[other].start.inWall(wall.middle).y > 0 ? WallBack : WallFront,
                                    m_walls[other].start.inWall(endOf(wall, side)).x});
    }
}

/// How far the wall comes out of the house there.
double WallEnds::wayOutside(const WallBody &wall, int side) const
{
    double way = 0;
    for (const WallBody &other : m_staying)
        if (const auto crossing = crossingOf(wall, side, other, m_staying);
            crossing && crossing->isPassedBy && !isCovered(endOf(wall, side), other, wall, m_staying) &&
            sticksOut(wall, side, *crossing))
            way = std::max(way, -crossing->near);
    return way;
}

/// How far the end of a wall in hand is deeper in what lay before it. At another place it is how far it comes out of
/// the house, unless it did so before, or closes a corner.
double WallEnds::excessOf(size_t number, int side) const
{
    const WallBody &start = m_walls[number].start, &now = m_walls[number].now;
    std::optional<double> deeper;
    for (const End &end : m_ends)
        if (end.wall == number && end.side == side)
            if (const auto obstacle = obstacleFor(now, side, m_walls[end.other].start)) {
                const double before = obstacleFor(start, side, m_walls[end.other].start)->from;
                deeper = std::max(deeper.value_or(0), std::min(before, 0.0) - obstacle->from);
            }
    if (deeper)
        return *deeper;
    const auto closesCorner = [&](const WallBody &other) {
        const auto crossing = crossingOf(start, side, other, m_staying);
        return crossing && touches(start, *crossing) && !crossing->isPassedBy;
    };
    return std::ranges::any_of(m_staying, closesCorner) || wayOutside(start, side) > 0 ? 0 : wayOutside(now, side);
}

/// They stand where the caller has put them, as long as they were put, but their ends give way.
void WallEnds::placeInHand()
{
    struct InHand {
        Known &known;
        WallBody put;
        bool isSized;
        double excess[2]; // of the left and the right end
    };
    std::vector<InHand> walls;
    bool haveMoved = false;
    for (size_t i = 0; i < m_walls.size(); ++i) {
        Known &known = m_walls[i];
        if (!known.isChanging || known.now.wall.pieces.empty())
            continue;
        const WholeWall &start = known.start.wall;
        const Placement to = currentWall(start).placement;
        const auto [left, right] = givenWayOf(start);
        const double length = start.placement.scale.x;
        const bool isSized = std::abs(to.scale.x - length * (1 + left + right)) > 1e-3;
        if (known.left != 0 || known.right != 0 || left != 0 || right != 0) { // joints and openings stay where they are
            isSized ? moveWallEnds(start, 0, 0) : moveWallEnds(start, left * length, right * length);
            placeWholeWall(currentWall(start), to);
        }
        known.left = known.right = 0;
        known.now = WallBody(currentWall(start));
        haveMoved |= to != start.placement;
        if (standsAt(to, GivenWay{left, right}.asPut(start.placement))) // another height changes no ends
            walls.push_back({known, known.now, isSized, {left * known.start.length, right * known.start.length}});
        else
            walls.push_back({known, known.now, isSized, {excessOf(i, Left), excessOf(i, Right)}});
    }
    if (!haveMoved)
        return;
    for (const auto &[known, put, _, own] : walls) {
        double excess[2] = {0, 0}, given[2];
        for (const int side : {Left, Right}) {
            const int end = side == Right;
            bool isSized = true;
            for (const InHand &other : walls) // what stands back to back gives way as one wall
                if (const int its = sameEnd(put, side, other.put); its != 0) {
                    excess[end] = std::max(excess[end], other.excess[its == Right]);
                    isSized &= other.isSized;
                }
            // Who makes a wall longer than there is room wants it to end there: only that it gave way is kept.
            given[end] = isSized ? std::min(excess[end], Trace) : excess[end];
        }
        if (std::max(excess[0], excess[1]) > 1e-6)
            moveEnds(put, known.left = -excess[0], known.right = -excess[1]);
        known.now = WallBody(currentWall(put.wall));
        setGivenWay(known.now, given[0], given[1]);
    }
}

/// As far as the outermost of the walls at which the end was. It doesn't leave one that stays.
double WallEnds::wayWithLeaders(size_t number, int side) const
{
    const WallBody &wall = m_walls[number].start;
    std::vector<Crossing> before, after;
    for (const End &end : m_ends)
        if (end.wall == number && end.side == side && !m_walls[end.other].now.wall.pieces.empty())
            if (const auto now = crossingOf(wall, side, m_walls[end.other].now, {})) {
                before.push_back(*crossingOf(wall, side, m_walls[end.other].start, {}));
                after.push_back(*now);
            }
    if (before.empty())
        return 0;
    const Crossing &outermost = std::ranges::max(before, {}, &Crossing::near);
    const auto face = std::abs(outermost.middle) < Slit ? &Crossing::middle
                      : outermost.middle < 0            ? &Crossing::far // at a corner
                                                        : &Crossing::near;
    double least = -HUGE_VAL; // by which any of them has gone back
    for (size_t i = 0; i < before.size(); ++i)
        least = std::max(least, after[i].*face - before[i].*face);
    const double way = std::max(std::ranges::max(after, {}, face).*face - std::ranges::max(before, {}, face).*face,
                                std::min(least, 0.0));
    return wall.length + way > Shortest ? way : 0;
}

/// What has come to the end of a wall that stays, and what is there if a new wall completes a line. What only passes by
/// leaves the wall alone.
std::vector<WallBody> WallEnds::newAt(const WallBody &wall, int side, const std::vector<WallBody> &added) const
{
    if (added.empty())
        return {};
    std::vector<WallBody> all = m_staying, found;
    all.insert(all.end(), added.begin(), added.end());
    const auto linesAt = [&](const WallBody &other, const std::vector<WallBody> &walls) {
        const Crossing crossing = *crossingOf(wall, side, other, walls);
        return std::pair(crossing.isPassedBy, runsThrough(wall, side, crossing, walls));
    };
    for (size_t i = 0; i < all.size(); ++i)
        if (const auto crossing = crossingOf(wall, side, all[i], {});
            crossing && touches(wall, *crossing) &&
            (i >= m_staying.size() || linesAt(all[i], all) != linesAt(all[i], m_staying)))
            found.push_back(all[i]);
    return found;
}

/// Where the partition stood at the joint of two walls, of the next one. Nothing while the place lies in this one.
std::optional<SurfaceLook> WallEnds::paperBeyond(const Partition &partition, double place) const
{
    const WallBody &wall = m_walls[partition.wall].start;
    const glm::dvec2 point = wall.middle + wall.along * place;
    if (std::abs(place) < wall.length / 2)
        return {};
    for (const WallBody &other : m_staying) {
        const glm::dvec2 there = other.inWall(point);
        if (!areParallel(wall, other) || !isBeside(wall, other) || std::abs(there.x) > other.length / 2 ||
            std::abs(there.y) > other.thickness / 2)
            continue;
        const int face =
            glm::dot(wall.across, other.across) > 0 ? partition.face : WallFront + WallBack - partition.face;
        return Qmi_GetFaceLook(other.wall.model, pieceAt(other.wall, there.x / other.length + 0.5), face);
    }
    return {};
}

/// The room that has become longer gets its own paper there.
void WallEnds::movePapers(const Partition &partition)
{
    const WallBody &start = m_walls[partition.wall].start, &now = m_walls[partition.changing].now;
    const double before = partition.place, after = start.inWall(endOf(now, partition.side)).x;
    const double beside = std::copysign(now.thickness / 2 + Beside, before - after);
    const WallBody wall(currentWall(start.wall));
    const auto share = [&](double place) {
        return std::clamp(wall.inWall(start.middle + start.along * place).x / wall.length + 0.5, 0.0, 1.0);
    };
    const auto paperAt = [&](double place) {
        return Qmi_GetFaceLook(wall.wall.model, pieceAt(wall.wall, share(place)), partition.face);
    };
    const std::optional<SurfaceLook> beyond = paperBeyond(partition, before + beside);
    if (std::abs(after - before) < 1 || beyond.value_or(paperAt(before + beside)) == paperAt(before - beside))
        return;
    std::vector<int> pieces = piecesWithin(wall.wall, share(std::min(before, after)), share(std::max(before, after)));
    const WholeWall cut = currentWall(wall.wall);
    if (beyond) {
        for (const int piece : pieces) {
            Qmi_SetFaceLook(cut.model, piece, partition.face, *beyond);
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
                    wall.pieces.front() == shape && std::ranges::none_of(wall.shapes, isKnown)) {
                    setBlock(wall, SingleWallBlock, DrawnByItself);
                    setBlock(wall, GivenWayBlock, {});
                    if (const WallBody body(currentWall(wall)); body.isUpright)
                        found.push_back(body);
                }
    }
    return found;
}

/// In this order, since each needs the walls as the one before has left them:
///
///     the walls in hand   give way to those that stay
///     those that stay     go with the ones in hand, or end at new ones that they touch
///     papers              meet behind the partitions where these are now
///     new walls           end at what is there
void WallEnds::settle()
{
    std::vector<WallBody> added = newWalls();
    if (m_walls.empty() && added.empty())
        return;
    const auto isAdded = [&](const WallBody &wall) {
        return std::ranges::any_of(added, [&](const WallBody &its) {
            return its.wall.part == wall.wall.part && currentWall(its.wall).pieces == wall.wall.pieces;
        });
    };
    if (m_walls.empty())
        for (const WallBody &wall : wallBodies())
            if (!isAdded(wall)) {
                m_walls.push_back({wall, wall, false});
                m_staying.push_back(wall);
            }
    for (Known &known : m_walls)
        if (const WholeWall now = currentWall(known.start.wall); now.pieces.empty())
            known.now.wall = now;
    placeInHand();

    const std::vector<WallBody> walls = wallBodies();
    for (size_t i = 0; i < m_walls.size(); ++i) {
        Known &known = m_walls[i];
        if (known.isChanging || known.now.wall.pieces.empty() || isLocked(known.start.wall))
            continue;
        const auto way = [&](int side) {
            const std::vector<WallBody> met = newAt(known.start, side, added);
            return met.empty() ? wayWithLeaders(i, side) : wayToWalls(known.start, side, met, walls);
        };
        const double left = way(Left), right = way(Right);
        if (std::exchange(known.isPapered, false) || left != known.left || right != known.right)
            moveEnds(known.start, known.left = left, known.right = right);
    }
    for (const Partition &partition : m_partitions)
        if (!m_walls[partition.changing].now.wall.pieces.empty())
            movePapers(partition);

    // The grid on which one draws need not be that of the house, nor the usual height of a wall that of its rooms.
    constexpr double Snapped = 120, Higher = 300;
    const std::vector<WallBody> all = wallBodies();
    std::vector<WallBody> others;
    std::ranges::remove_copy_if(all, std::back_inserter(others), isAdded);
    for (WallBody &wall : added) {
        wall.top -= Higher;
        const auto way = [&](int side) { return wayToWalls(wall, side, others, all, Snapped); };
        if (const double left = way(Left), right = way(Right); std::max(std::abs(left), std::abs(right)) > 1e-6)
            moveEnds(wall, left, right);
    }
}
