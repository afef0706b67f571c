#pragma once
// Playing the current path, as on a video player. `g_WalkPlaying` is set from the start until the stop or the end,
// also during a pause.

#include "main/walk/methods.h"

namespace Walk
{

/// Puts the camera and the path's motions where they are at this time, and draws nothing: one moment of a playback,
/// a preview or a video. With `jumped` the time does not follow on that of the call before. False without such a path.
bool applyPathTime(int lead, double seconds, bool jumped);

/// Begins a walk if none is going on, and plays the current path from its beginning.
void RePlayWalkThrough();
/// The play button: starts at the present position, pauses, goes on, or ends winding.
void playOrPause();
/// The stop button: back to the beginning of the path.
void stopPlayback();
/// Ends a playback and leaves camera and position where they are. Harmless when none runs.
void Ply_ResetPlayState();
/// Started and not paused.
bool isRunning();

bool repeats();
void setRepeat(bool on);

/// Winds while the button is held; after a short click, until the next click.
enum Winding { Rewind = -1, NoWinding = 0, FastForward = 1 };
void pressWind(Winding direction);
void releaseWind(Winding direction);
Winding winding();

/// Seconds from the beginning of the current path.
double playPosition();
/// Shows that moment; a playback goes on from there.
void seekPath(double seconds);
/// The position is the beginning; the camera stays.
void rewindPath();
/// While the user holds the position's thumb, time stands still.
void holdPosition(bool held);

/// The value holds for the rest of this playback, in the place of the path's own.
void overridePath(Value which, double value);

/// For the frame timer; false while nothing moves.
bool Ply_PlayStep(double seconds);

} // namespace Walk
