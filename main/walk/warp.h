#pragma once
// The camera glides to another view: after a click, a landing, a typed value. Walls don't stop it.

#include "engine/views.h"

#include <functional>

namespace Walk
{

/// Takes a second, divided by the ratio of the walking speed. `then` runs on arrival, unless the warp is ended early.
void Ply_StartWarp(const View &goal, std::function<void()> then = {});
/// Always takes a second, and no sensor acts on the way.
void startLanding(const View &goal);

bool isWarping();
bool isLanding();
/// Where the camera is going; without a warp, where it is.
View warpGoal();

/// The camera stays where it is now, or is at the goal at once.
void cancelWarp();
void finishWarp();

/// For the frame timer; false when there is no warp.
bool warpStep();

} // namespace Walk
