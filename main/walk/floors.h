#pragma once
// Where the walker stands: landing on a floor, and the floor tabs of a house from the floor plan, which follow him.

#include "engine/views.h"

#include <optional>

namespace Walk
{

/// How far the first surface is; nothing when the ray meets none.
std::optional<double> distanceAlong(const Vec3 &from, const Vec3 &direction);
/// Whether a surface of the part at this height can be the floor of a storey, stairs or the garden; always without
/// storeys.
bool mayBeFloor(double z, int part);

/// Takes the storey of the chosen tab, or the one that the eye is in, for a walk that begins.
void chooseFirstStorey();
/// The height of the storey that is being walked on; 0 in a house without storeys.
double walkBaseHeight();

/// The view after landing: at eye height above the floor below, on the storey that is being walked on, and beside
/// whatever stands in the way there.
View SetTouchDownPosition(View from);
/// Level; but an eye above or below everything looks at the middle of the scene.
View aimedAfterLanding(View view);

/// Chooses the storey on whose floor an eye of this height stands; on the stairs the tab stays.
void Mai_ChangeFloorTabByHeight(double eyeZ);
/// After a jump: chooses the storey in which this height lies.
void Ply_SelectFloorByHeight(double z);

} // namespace Walk
