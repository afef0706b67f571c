#pragma once
// Whichever shape of a wall is selected, the user means the wall. That is a row of shapes (engine/walls.h), so a
// `SceneObject` has the whole wall's placement. And it is all that stands back to back with it over its length: who
// moves, sizes or deletes the wall of a room means the outer wall behind it, too.

#include "main/core/fittings.h"

#include <optional>

/// Nothing for a part, and for a shape that stands for itself.
std::optional<WholeWall> dividedWall(const SceneObject &object);
/// With the other pieces of their walls, each once, in an order in which they can be deleted.
std::vector<SceneObject> withAllPieces(const std::vector<SceneObject> &objects);

/// The numbers of the walls that go with this one, which comes first. One that is longer doesn't before it is cut.
std::vector<int> wholeThickness(int wall, const std::vector<WallFrame> &walls);
/// Before the objects are changed: what stands behind a wall among them and goes on is cut at its ends. False where
/// nothing does.
bool cutBehind(const std::vector<SceneObject> &objects);
/// The objects and all that goes with the walls among them.
std::vector<SceneObject> withWholeThickness(const std::vector<SceneObject> &objects);
