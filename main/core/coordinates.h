#pragma once
// Placements in the coordinates of other parts and of levels (`asLevel`).
//
// A part that was resized stretches all that lies in it. Its own coordinates are those in which the scene keeps
// placements; those of its level are real millimetres, in which the panes show it and the user reads, types and drags.

#include "engine/motion.h"
#include "engine/scene.h"
#include "engine/shapes.h"

/// The angles of a placement that turns like this matrix.
Vec3 anglesOf(const glm::dmat3 &rotation);
/// The same place in the scene, from the coordinates of one part in those of another, which may be turned or scaled.
Placement placementIn(const Placement &placement, int from, int to);
/// Where a part stands with these values of its motion that rests there in `frame`. In one that was resized it keeps
/// its own lengths, whichever way it turns.
Placement inMotion(const Placement &rest, const MotionKey &key, int frame);
/// The point of a shape, in its own coordinates, whose place the user reads and types as the shape's position. Where a
/// path or section was drawn elsewhere than at the beginning, it went along.
Vec3 positionPoint(const ShapeParameters &parameters);
