#pragma once
// The one timer behind everything that moves by itself: walking, warps, playing, recording, the rotation. Mouse and
// keys only say what they want and wake it. It stops when nothing moves, and every step goes by the engine's clock.

#include "engine/views.h"

namespace Walk
{

void wake();
/// One step to the clock's time now. Tests that set the clock call it themselves.
void tick();
bool isTicking();

/// Draws what walking has done to the camera, and tells those who show its numbers.
void showMove();
/// Puts the camera there and shows it.
void moveCamera(View view);
/// Whether the `viewChanged` that is being told comes from one of the two above.
bool isOwnMove();

/// The eye was put somewhere else: sensors on the straight way there don't act.
void eyeJumped();

} // namespace Walk
