#include "main/core/dividedwall.h"

#include <algorithm>

std::optional<WholeWall> dividedWall(const SceneObject &object)
{
    if (!object.isShape())
        return {};
    const WholeWall wall = wholeWall(object.frame(), object.shape);
    return wall.pieces.size() > 1 ? std::optional(wall) : std::nullopt;
}

std::vector<SceneObject> withAllPieces(const std::vector<SceneObject> &objects)
{
    std::vector<SceneObject> all = objects;
    for (const SceneObject &object : objects)
        for (const int number : dividedWall(object).value_or(WholeWall()).pieces)
            if (const SceneObject piece = SceneObject::Shape(object.model, number); !std::ranges::count(all, piece))
                all.push_back(piece);
    std::ranges::sort(all, std::greater(), &SceneObject::shape); // later shapes move down when one goes
    return all;
}

namespace
{
constexpr double AroundCorner = 150; // by which a wall may be longer than the one before it

/// Those before and behind the wall that it covers for the most part: not the wall behind a skirting board.
std::vector<int> behind(int wall, const std::vector<WallFrame> &walls)
{
    const WallFrame &own = walls[wall];
    return backToBack(wall, walls, [&](const WallFrame &other) {
        const WallOpening covered = openingFor(other.boxOf(own.corners()));
        return covered.head - covered.sill > 0.5 && (covered.right - covered.left) * other.size().x > AroundCorner;
    });
}

bool isLonger(const WallFrame &other, const WallFrame &own)
{
    const Box3 box = own.boxOf(other.corners());
    return std::max(-box.min.x, box.max.x - 1) * own.size().x > AroundCorner;
}

int numberOf(const SceneObject &object, const std::vector<WallFrame> &walls)
{
    const auto found = std::ranges::find_if(walls, [&](const WallFrame &frame) {
        return object.isShape() && frame.wall().model == object.model &&
               std::ranges::count(frame.wall().pieces, object.shape) > 0;
    });
    return found != walls.end() ? int(found - walls.begin()) : -1;
}
} // namespace

std::vector<int> wholeThickness(int wall, const std::vector<WallFrame> &walls)
{
    std::vector<int> found = behind(wall, walls);
    std::erase_if(found, [&](int other) { return isLonger(walls[other], walls[wall]); });
    return found;
}

bool cutBehind(const std::vector<SceneObject> &objects)
{
    bool isCut = false;
    for (const SceneObject &object : objects) {
        const std::vector<WallFrame> walls = framesOf(wallsWithin(0));
        const int own = numberOf(object, walls);
        for (const int other : own >= 0 ? behind(own, walls) : std::vector<int>())
            if (isLonger(walls[other], walls[own])) {
                const WallOpening covered = openingFor(walls[other].boxOf(walls[own].corners()));
                cutFromWall(currentWall(walls[other].wall()), covered.left, covered.right);
                isCut = true;
            }
    }
    return isCut;
}

std::vector<SceneObject> withWholeThickness(const std::vector<SceneObject> &objects)
{
    const std::vector<WallFrame> walls = framesOf(wallsWithin(0));
    std::vector<SceneObject> all = objects;
    for (const SceneObject &object : objects)
        if (const int own = numberOf(object, walls); own >= 0)
            for (const int other : wholeThickness(own, walls))
                if (std::ranges::none_of(all,
                                         [&](const SceneObject &known) { return numberOf(known, walls) == other; }))
                    all.push_back(
                        SceneObject::Shape(walls[other].wall().model, std::ranges::min(walls[other].wall().pieces)));
    return all;
}
