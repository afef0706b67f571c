#pragma once
// What a part is made for: to stand, to hang, or to be built into a wall.

#include "main/core/sceneobject.h"

namespace Furnishing
{

enum class Mount {
    Standing, // on what is under the pointer, or on the base plane
    Hanging,  // from the ceiling there
    Flat,     // like Standing, but on a wall where one is
    OnWall,   // the same, and in the plan on the nearest wall
    InWall,   // there: a door on the floor, a window at the pointer's height
};

/// `folder` is that of its file. Favourites and files from outside have no telling one.
Mount mountOf(const SceneObject &part, const QString &folder);
/// Its foot above the floor, of what hangs on a wall like a cabinet or a shower; else 0. The file of such a part has
/// its origin on the floor.
double heightOnWall(const SceneObject &part);
/// Where such a part has been put on a wall in the plan, as high as its file tells.
void hangAtItsHeight(const SceneObject &part);

} // namespace Furnishing
