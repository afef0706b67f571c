#pragma once
// What a part of the library is made for.

#include "main/parts/placing.h"

namespace Furnishing
{

/// `folder` is that of its file. Favourites and files from outside have no telling one.
Mount mountOf(const SceneObject &part, const QString &folder);
/// Its foot above the floor, of what hangs on a wall like a cabinet or a shower; else 0. The file of such a part has
/// its origin on the floor.
double heightOnWall(const SceneObject &part);
/// Where such a part has been put on a wall in the plan, as high as its file tells.
void hangAtItsHeight(const SceneObject &part);

} // namespace Furnishing
