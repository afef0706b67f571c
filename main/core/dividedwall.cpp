#include "main/core/dividedwall.h"

#include "engine/data/scenedata.h"

#include <algorithm>

std::optional<WholeWall> dividedWall(const SceneObject &object)
{
    if (!object.isShape())
        return {};
    const WholeWall wall = wholeWall(object.frame(), object.shape);
    return wall.pieces.size() > 1 ? std::optional(wall) : std::nullopt;
}

bool isLocked(const WholeWall &wall) { return std::ranges::count(wall.shapes.front()->locks, 0) == 3; }

SceneObject wholeObject(const SceneObject &object)
{
    const auto wall = dividedWall(object);
    return wall ? SceneObject::Shape(wall->model, std::ranges::min(wall->pieces)) : object;
}

std::vector<SceneObject> withAllPieces(const std::vector<SceneObject> &objects)
{
    std::vector<SceneObject> all = objects;
    for (const SceneObject &object : objects)
        for (const int number : dividedWall(object).value_or(WholeWall()).pieces)
            if (const SceneObject piece = SceneObject::Shape(object.model, number); !std::ranges::count(all, piece))
                all.push_back(piece);
    return all;
}
