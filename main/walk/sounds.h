#pragma once
// The short sounds of a walk. A file of that name in the folder "sound" of the installed data is played; without one
// the sound is made when it is first needed.

namespace Walk
{

enum class Sound { Landing, StepUp, StepDown, Bump };

/// Silent when the user has switched these sounds off, and while the last one is still heard.
void playSound(Sound sound);

} // namespace Walk
