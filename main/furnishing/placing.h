#pragma once
// Where a dragged part stands for a place of the pointer.

#include "main/core/sceneobject.h"
#include "main/furnishing/cargo.h"

namespace Furnishing
{

enum class Mount {
    Standing, // on what is under the pointer, or on the base plane
    Hanging,  // from the ceiling there
    Flat,     // like Standing, but on a wall where one is
    OnWall,   // the same, and in the plan on the nearest wall
    InWall,   // there: a door on the floor, a window at the pointer's height
};

/// Moves the part, and turns it with the wall that it touches.
void PlaceDraggedParts(const PaneSpot &spot, const SceneObject &part, Mount mount);

} // namespace Furnishing
