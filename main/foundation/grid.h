#pragma once
// Where new and moved things land: the grid, the base plane, the plane of movement in the perspective pane.

#include "engine/basics.h"

/// Where a part is put.
enum AllocateType { OnBasePlane = 0, OnObjects = 1 }; // the latter: on what is under the pointer, if anything
extern AllocateType g_AllocateType;
extern int g_GridDivision;   // things snap to the grid's interval divided by this
extern Vec3 g_BasePlane;     // new things stand on the planes through this point
extern glm::ivec3 g_BaseDir; // and lie on this side of each: 1 right, back, up; -1 left, front, down
extern int PersAxis;         // drags in the perspective pane move in the plane 0 X-Y, 1 X-Z, 2 Y-Z
extern bool g_DragSizeTilt;  // handles also size and tilt parts

/// The step to which things snap; 0 while snapping is off.
double snapStep();

namespace RX_MAIN
{
enum class Snap { All, OnlyAxis, ButAxis };
/// The point with the named coordinates on the grid; unchanged while snapping is off.
Vec3 SnapToGrid(const Vec3 &point, Snap which = Snap::All, int axis = 0);
} // namespace RX_MAIN
