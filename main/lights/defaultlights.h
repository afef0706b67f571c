#pragma once
// The three lights with which every design begins. None of the functions that set one switches it.

namespace LIT_MAIN
{
/// Light 0, the sun.
void SetDefaultLight();
/// With -1 a new light is made. Both give the light.
int SetFillLightDefaults(int light = -1);
int SetFillLight2Defaults(int light = -1);

/// These three, all on, in the place of the scene's lights. Those of parts stay.
void ResetLights();
} // namespace LIT_MAIN
