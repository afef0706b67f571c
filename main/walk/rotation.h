#pragma once
// The camera goes once round the house, or round the selected part, in ten seconds. A press in a pane pauses it;
// whatever else moves the camera ends it.

namespace Walk
{

/// Begins a lap, or goes on with a paused one.
void startRotation();
void pauseRotation();
void stopRotation();

bool isRotating();
/// From 0 to 1.
double rotationDone();

/// For the frame timer; false while it doesn't turn.
bool rotationStep(double seconds);

} // namespace Walk
