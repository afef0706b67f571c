#pragma once
// Changes that are taken back although others have come since, like those of a commit long after it.

#include "engine/session.h"

#include <span>

/// From one state of the design to the next.
struct SceneChange {
    std::shared_ptr<const SceneData> before, after;
};

/// Takes back, in the open record, all that has been done since `start` and these changes before it, which are in the
/// order in which they were made. What was changed between them stays. False, and no change, where that has touched the
/// same things: parts or shapes that came, went or moved.
bool Qmi_TakeBack(std::span<const SceneChange> changes, const SceneData &start);
