#pragma once
// Walking with a game controller. It is looked for when a walk begins, so it may be plugged in at any time before.

namespace Walk
{

/// Finds the controller, and reads calibration and buttons from the key "Joystick" of the settings.
void Mai_InitJoystick();
/// True for the rest of a walk that began with one: one that was pulled out may come back.
bool watchesController();
/// For the frame timer; true when it has moved the camera.
bool Mai_DealWithJoystick(double seconds);

/// A value of the key "Joystick", and what it is for a controller that nobody has calibrated.
struct JoystickSetting {
    const char *name;
    int standard;
};
inline constexpr JoystickSetting JoystickAxes[4][3] = {
    {{"MinX", -32768}, {"MinY", -32768}, {"MinZ", -32768}},
    {{"MaxX", 32767}, {"MaxY", 32767}, {"MaxZ", 32767}},
    {{"OrgineX", 0}, {"OrgineY", 0}, {"OrgineZ", 0}},
    {{"ThresholdX", 0}, {"ThresholdY", 0}, {"ThresholdZ", 0}},
};
/// The number of its axis.
inline constexpr JoystickSetting JoystickThrottle{"Throttle", 0};
/// In the order of `LookDirection`.
inline constexpr JoystickSetting JoystickButtons[] = {
    {"ButtonLeft", 3}, {"ButtonRight", 11}, {"ButtonDown", 7}, {"ButtonUp", 15}};

enum LookDirection { LookLeft = 0, LookRight = 1, LookDown = 2, LookUp = 3 };
/// Turns the view by 90 degrees to a side, or by 30 down or up.
void Mai_LookSelectDirection(LookDirection direction);

} // namespace Walk
