#include "main/parts/wallthickness.h"

#include "engine/placement.h"
#include "engine/shapes.h"
#include "main/core/dividedwall.h"
#include "main/core/house.h"
#include "main/core/perdesign.h"
#include "main/parts/moving.h"

#include <algorithm>
#include <map>
#include <set>

namespace
{
constexpr double AroundCorner = 150; // by which a wall may be longer than the one before it
constexpr double Skirting = 200;     // a wall is higher

/// Which of the walls an object is; -1 none.
class WallNumbers
{
public:
    explicit WallNumbers(const std::vector<WallFrame> &walls)
    {
        for (size_t number = 0; number < walls.size(); ++number)
            for (const int piece : walls[number].wall().pieces)
                m_numbers.try_emplace({walls[number].wall().model, piece}, int(number));
    }
    int of(const SceneObject &object) const
    {
        const auto found = m_numbers.find({object.model, object.shape});
        return found != m_numbers.end() ? found->second : -1;
    }

private:
    std::map<std::pair<int, int>, int> m_numbers; // by model and shape
};

bool coversHeight(const WallFrame &wall, const WallFrame &other)
{
    const WallOpening covered = openingFor(other.boxOf(wall.corners()));
    return wall.size().z > Skirting && covered.head - covered.sill > 0.5;
}

/// As in an entrance whose floor lies deeper.
bool standsOn(const WallFrame &wall, const WallFrame &board)
{
    const double foot = board.boxOf(wall.corners()).min.z;
    return board.size().z < Skirting && std::abs(foot - 1) * board.size().z < 1;
}

/// Those before and behind the wall that it covers for the most part: not the wall behind a skirting board.
std::vector<int> behind(int wall, const std::vector<WallFrame> &walls)
{
    return backToBack(wall, walls, [&](const WallFrame &other) {
        const WallOpening covered = openingFor(other.boxOf(walls[wall].corners()));
        return belongTogether(walls[wall].wall(), other.wall()) && coversHeight(walls[wall], other) &&
               !isLocked(other.wall()) && (covered.right - covered.left) * other.size().x > AroundCorner;
    });
}

bool isLonger(const WallFrame &other, const WallFrame &own)
{
    const Box3 box = own.boxOf(other.corners());
    return std::max(-box.min.x, box.max.x - 1) * own.size().x > AroundCorner;
}

/// Also of a wall whose opening reaches to its end.
Box3 wholeBox(const SceneObject &wall) { return wholeWall(wall.frame(), wall.shape).box; }

/// In mm from the left end of a wall's foot, in the middle of its thickness.
struct Foot {
    Foot(const SceneObject &wall, const Placement &placement)
    {
        const Box3 box = wholeBox(wall);
        toScene = matrixBetween(wall.frame(), 0) * placementMatrix(placement);
        toScene[3] = toScene * glm::dvec4(box.min.x, (box.min.y + box.max.y) / 2, 0, 1);
        for (int axis = 0; axis < 3; ++axis) {
            size[axis] = glm::length(toScene[axis]);
            toScene[axis] /= size[axis];
        }
    }
    glm::dmat4 toScene;
    Vec3 size;
};
} // namespace

bool staysInLine(const SceneObject &object, const Placement &start)
{
    const Placement now = object.placement();
    if (now == start || !object.isShape() || !isWallShape(object.model, object.shape))
        return now == start;
    const Vec3 way = now.position - start.position, along = glm::dmat3(placementMatrix(start))[0];
    return now.rotation == start.rotation && now.scale.y == start.scale.y && now.scale.z == start.scale.z &&
           glm::length(glm::cross(way, glm::normalize(along))) < 1e-6;
}

bool cutBehind(const std::vector<SceneObject> &objects)
{
    bool isCut = false;
    for (const SceneObject &object : objects) {
        if (!object.isShape() || Qmi_GetShapeType(object.model, object.shape) != int(ShapeKind::Wall))
            continue;
        const std::vector<WallFrame> walls = framesOf(wallsWithin(0));
        const int own = WallNumbers(walls).of(object);
        for (const int other : behind(own, walls))
            if (isLonger(walls[other], walls[own])) {
                const WallOpening covered = openingFor(walls[other].boxOf(walls[own].corners()));
                cutFromWall(currentWall(walls[other].wall()), covered.left, covered.right);
                isCut = true;
            }
    }
    return isCut;
}

std::optional<SceneObject> wallOfBoard(const PickHit &hit)
{
    static PerDesign<std::vector<WallFrame>> known;
    if (!isRailing(hit) || !isWallShape(hit.model, hit.shape))
        return {};
    const std::vector<WallFrame> &walls = known.get([] { return framesOf(wallsWithin(0)); });
    const auto board = std::ranges::find_if(walls, [&](const WallFrame &wall) {
        return wall.wall().part == hit.part && std::ranges::count(wall.wall().pieces, hit.shape) > 0;
    });
    if (board == walls.end())
        return {};
    Corners place;
    place.fill(hit.point);
    const std::vector<int> around = backToBack(int(board - walls.begin()), walls, [&](const WallFrame &wall) {
        const double along = wall.boxOf(place).min.x;
        return belongTogether(wall.wall(), board->wall()) && (coversHeight(wall, *board) || standsOn(wall, *board)) &&
               !coversHeight(*board, wall) && along >= 0 && along <= 1;
    });
    const auto rankOf = [&](int wall) { // that of the same room, and the nearest
        const double across = walls[wall].boxOf(board->corners()).min.y + walls[wall].boxOf(board->corners()).max.y;
        return std::pair(walls[wall].wall().part != hit.part, std::abs(across - 1) * walls[wall].size().y);
    };
    if (around.size() < 2) // only itself
        return {};
    const WallFrame &wall = walls[std::ranges::min(std::span(around).subspan(1), {}, rankOf)];
    return SceneObject::Shape(wall.wall().model, pieceAt(wall.wall(), wall.boxOf(place).min.x));
}

WallThickness::WallThickness(const std::vector<SceneObject> &placed) : m_objects(placed)
{
    if (std::ranges::none_of(placed, &SceneObject::isShape))
        return;
    const std::vector<WallFrame> walls = framesOf(wallsWithin(0));
    const WallNumbers numbers(walls);
    std::set<int> taken;
    for (const SceneObject &object : placed)
        taken.insert(numbers.of(object));
    const auto known = [](const SceneObject &wall) { return Known{wall, wall.placement(), givenWay(wall)}; };
    for (const SceneObject &leader : placed)
        if (const int own = numbers.of(leader); own >= 0) {
            m_leaders.push_back(known(leader));
            for (const int number : behind(own, walls)) {
                const WholeWall &wall = walls[number].wall();
                if (isLonger(walls[number], walls[own]) || !taken.insert(number).second)
                    continue;
                m_objects.push_back(SceneObject::Shape(wall.model, std::ranges::min(wall.pieces)));
                m_followers.push_back({known(m_objects.back()), m_leaders.size() - 1});
            }
        }
}

size_t WallThickness::leaderOf(size_t object) const
{
    const size_t placed = m_objects.size() - m_followers.size();
    if (object < placed)
        return object;
    const SceneObject &leader = m_leaders[m_followers[object - placed].leader].wall;
    return size_t(std::ranges::find(m_objects, leader) - m_objects.begin());
}

void WallThickness::settle() const
{
    for (const auto &[wall, start, given] : m_leaders) // who sizes a wall says where its ends are
        if (const Placement now = wall.placement(); now != start && now.scale.x == start.scale.x)
            wall.setPlacement(given.asPut(now));
    for (const auto &[known, number] : m_followers) {
        const auto &[wall, start, given] = known;
        const Known &leader = m_leaders[number];
        if (leader.wall.placement() == leader.start) {
            wall.setPlacement(start);
            continue;
        }
        const Placement put = given.asPut(start);
        const Foot before(leader.wall, leader.given.asPut(leader.start)), now(leader.wall, leader.wall.placement());
        const glm::dmat4 frameToScene = matrixBetween(wall.frame(), 0);
        const Box3 box =
            transformed(glm::inverse(before.toScene) * frameToScene * placementMatrix(put), wholeBox(wall));
        const Vec3 size = box.max - box.min;
        Vec3 growth = now.size - before.size, aside(0, glm::sign(box.min.y + box.max.y) * growth.y / 2, 0);
        growth.y = 0;
        if (glm::dot(before.toScene[0], now.toScene[0]) > 0.9999) { // other ends than the leader's go only sideways
            const double stay = glm::dot(before.toScene[3] - now.toScene[3], before.toScene[0]);
            const double left = box.min.x < AroundCorner ? 0 : stay;
            const double right = box.max.x > before.size.x - AroundCorner ? growth.x : stay;
            const bool isLeft = size.x + right - left > AroundCorner;
            aside.x = isLeft ? left : stay;
            growth.x = isLeft ? right - left : 0;
        }
        growth.z = box.max.z < before.size.z / 2 ? 0 // a skirting board
                                                 : size.z * (now.size.z / before.size.z - 1);
        const glm::dmat4 grown =
            placementMatrix({box.min + aside, {}, (size + growth) / size}) * placementMatrix({-box.min});
        const glm::dmat4 way = now.toScene * grown * glm::inverse(before.toScene);
        const Placement to = carried(put, glm::inverse(frameToScene) * way * frameToScene);
        if (isFinite(to))
            wall.setPlacement(to);
    }
}
