#pragma once
// Standing in the house: two clicks in the top view tell where the eye is and where it looks, and the camera glides
// there at eye height above the floor. Landing does the same straight below the camera.

#include "engine/views.h"

namespace Viw_TwoPnt
{
/// The level view from the first point to the second; only their places in the plan count. Points that fall together
/// look at the middle of the scene.
View ComputeEyeAndDirection(const Vec3 &from, const Vec3 &to);
/// Whether the part belongs to what the floor plan has built inside the house.
bool IsInteriorWorkParts(int part);
} // namespace Viw_TwoPnt
