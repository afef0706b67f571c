#pragma once
// A copy is in the room of what was copied, on the same floor, and beside those that are there already.

#include "main/core/sceneobject.h"

#include <optional>

/// The way over the plan from a thing to its next copy: the usual step, or the next free place where a wall or another
/// copy is in the way. What hangs on a wall gets its copy there. Nothing where the room is too small for both.
/// A repeated step that has led here through a wall is kept: who furnishes one room like the other goes on so.
std::optional<Vec3> wayToCopy(const SceneObject &thing, const Vec3 &step, bool isRepeated);
