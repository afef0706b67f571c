#pragma once
// Where the walker stands: landing on a floor, and the floor tabs of a house from the floor plan, which follow him.

#include "engine/views.h"

#include <optional>

namespace Walk
{

/// How far the first surface is, but for the curtains of doors and windows; nothing when the ray meets none.
std::optional<double> distanceAlong(const Vec3 &from, const Vec3 &direction);
/// Nothing touches one whose eye is there, and nothing hangs just above his head. `toWall` is how near a wall may be.
bool hasRoom(const Vec3 &eye, double toWall = 250);

/// Takes the storey of the chosen tab, or the one that the eye is in, for a walk that begins.
void chooseFirstStorey();
/// The height of the storey that is being walked on; 0 in a house without storeys.
double walkBaseHeight();

/// Of his feet above or below it, if the view is his.
double heightOverFloor(const View &view);
/// The view after landing: at eye height above the floor below, on the storey that is being walked on, and beside
/// whatever stands in the way there.
View SetTouchDownPosition(View from);
/// The view of one who stands on a floor, but at the nearest free place of that if he is in furniture or a plant.
View besideThings(View from);
/// The view of one who stands in a room at this place of the plan or near it, on the floor that lies nearest to its
/// height; nothing when no room is there.
std::optional<View> insideStart(View view, const Vec3 &lookedAt);
/// Level; but an eye above or below everything looks at the middle of the scene.
View aimedAfterLanding(View view);

/// Chooses the storey on whose floor an eye of this height stands; on the stairs the tab stays.
void Mai_ChangeFloorTabByHeight(double eyeZ);
/// After a jump: chooses the storey in which this height lies.
void Ply_SelectFloorByHeight(double z);

} // namespace Walk
