#pragma once
// Who walks, and how fast: the six methods with their eye height, pitch, field of view and climbable height.

#include <utility>

namespace Walk
{

/// The numbers are those of the entries `MethodCheck`.
enum class Method { Adult = 0, BarrierFree = 1, Fly = 2, BirdView = 3, Child = 4, Custom = 5 };

Method method();
bool walksOnFloors();
/// In mm.
double eyeHeightOf(Method method);
/// Takes the method with its values; during a walk the camera glides to them.
void SetWalkThroughHeight(Method method);

bool passesWalls();
void setPassesWalls(bool on);

struct WalkCtlClass {
    double WalkingSpeed = -500; // the amount of the engine's walk steps, negative ahead
    double WalkingSpeedRatio = 1;
};
const WalkCtlClass &walkControl();
void resetSpeed();

/// Heights are centimetres and angles degrees, as the palette shows them.
enum Value { EyeHeight, Pitch, FieldOfView, ClimbableHeight };
enum class Change { AtOnce, Gliding };

double value(Value which);
/// What lies outside the range is taken as its nearer end. During a playback the path's views are changed by it.
void setValue(Value which, double value, Change change);
/// The next round value up (1) or down (-1).
double steppedValue(Value which, int direction);
/// The part of the range that a slider covers.
std::pair<int, int> sliderRange(Value which);

} // namespace Walk
