#pragma once
// A copy is in the room of what was copied, on the same floor, and beside those that are there already.

#include "main/core/sceneobject.h"

struct CopyWay {
    Vec3 way;
    bool isFree = true; // else there is no room for both, and the copy stands almost where the thing does
};
/// From a thing over the plan to its next copy: the usual step, or the next free place where a wall or another copy is
/// in the way. What hangs on a wall gets its copy there, and what lies on a roof on that.
/// A repeated step that has led here through a wall is kept: who furnishes one room like the other goes on so.
CopyWay wayToCopy(const SceneObject &thing, const Vec3 &step, bool isRepeated);
