#pragma once
// What motions and sensors have done to the parts at the moment. It comes on top of the scene's own values
// for everyone who draws, picks or collides.

#include "engine/basics.h"

#include <map>

namespace engine
{

struct Poses {
    std::map<int, glm::dmat4> matrices; // by part: its matrix in its parent, in the place of its placement's
    std::map<int, bool> shown;          // by part: in the place of its display switch
    bool operator==(const Poses &) const = default;
};

/// Running and ended motions, and the mid-motion display of parts at rest. Cheap when nothing moves.
Poses currentPoses();
/// How many still run at the times that were set last.
int runningMotions();

} // namespace engine
