#pragma once
// A wall with several openings is a row of shapes (engine/walls.h). Whichever of them is selected, the user means the
// wall: a `SceneObject` has the whole wall's placement.

#include "engine/walls.h"
#include "main/core/sceneobject.h"

#include <optional>

/// Nothing for a part, and for a shape that stands for itself.
std::optional<WholeWall> dividedWall(const SceneObject &object);
/// As it was when it was asked for.
bool isLocked(const WholeWall &wall);
/// The same object for all pieces of a wall: by the one that stays whatever becomes of the others.
SceneObject wholeObject(const SceneObject &object);
/// With the other pieces of their walls, each once.
std::vector<SceneObject> withAllPieces(const std::vector<SceneObject> &objects);
