#pragma once
// Where a dragged part stands for a place of the pointer.

#include "main/core/fittings.h"
#include "main/furnishing/cargo.h"
#include "main/furnishing/mount.h"

namespace Furnishing
{

/// Moves the part, and turns it with the wall that it touches.
void PlaceDraggedParts(const PaneSpot &spot, const SceneObject &part, Mount mount);
/// From a side of the part to the wall, door or window that it faces; infinite without one. `half` leads to that side
/// from the middle.
double roomBeyond(const SceneObject &part, const Vec3 &half);
/// On which a door stands at this place of the wall.
double floorAtWall(const WallFrame &wall, const Vec3 &place, std::span<const SceneObject> without);
/// Makes stairs reach from the floor where they stand to the one above. Nothing else changes.
void leadUpstairs(const SceneObject &part);

} // namespace Furnishing
