#pragma once
// Furniture stands before walls, never in one, and no move leads it through one. All is in the coordinates of the
// panes.

#include "main/core/sceneobject.h"

#include <optional>
#include <span>

/// How far something has to go over the plan until it stands in no wall any more, but against it or in the corner.
/// Nothing for what may stand in walls.
/// It stays on the side of a wall where this place is, else its middle, unless that room is too small.
Vec3 wayOutOfWalls(const SceneObject &thing, const std::optional<glm::dvec2> &side = {});

/// The same for things that have just been moved together by this way, and have come up so far by it: up to the wall,
/// or back to where they were. Only the mouse brings them into the next room, when it is there itself; `grabbed` tells
/// where it was at the start.
Vec3 wayBackFromWalls(std::span<const SceneObject> things, const glm::dvec2 &way, std::span<const double> rises,
                      const std::optional<Vec3> &grabbed);
