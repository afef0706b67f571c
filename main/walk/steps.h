#pragma once
// The steps of the walker, and what keys, the pad on the screen and a drag ask of him while they are held.

#include <QPointF>
#include <optional>

namespace Walk
{

enum WalkActionCode {
    Stand = 0,
    Ahead = 2,
    Back = 3,
    AheadLeft = 4,
    AheadRight = 5,
    SlideLeft = 8,
    SlideRight = 9,
    TurnLeft = 12,
    TurnRight = 13,
    BackLeft = 14,
    BackRight = 15,
};

/// Each holds until it is set again; nothing lets go. Keys come before the pad, and the pad before a drag.
void holdKeyAction(std::optional<WalkActionCode> action);
void holdPadAction(std::optional<WalkActionCode> action);
/// The way of the pointer since the press, in pixels.
void holdDrag(std::optional<QPointF> way);
void letGo();

/// Walks for `seconds` with the engine's amounts: `turn` is positive to the left, `forward` negative ahead.
void walkStep(double turn, double forward, double seconds);
/// While parts move: he rides on what moves under him.
void stand();
/// One stride of so many mm, ahead or back.
void stride(double length);

/// For the frame timer; false when nothing is held.
bool userStep(double seconds);

} // namespace Walk
