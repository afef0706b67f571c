#pragma once
// The hint, after the first part that is placed, at where its size and place can be typed.

namespace Prt_PropGuide
{
bool GetShowGuideFromRegistry();
/// False when the user has switched it off.
bool Execute();
/// At most once in a run of the program.
void showOnce();
} // namespace Prt_PropGuide
