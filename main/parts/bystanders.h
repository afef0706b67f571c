#pragma once
// Furniture that stands where the edge of a floor moves: it comes down when that floor has gone, and stands on one that
// has come below it. What the wall there runs through stays as it is, for it is in the room and outside.

#include "main/core/belonging.h"
#include "main/core/slabedges.h"

class Bystanders
{
public:
    /// After each step of the change; every step counts from before the first.
    void settle(const std::vector<MovedFloor> &floors);

private:
    std::vector<SceneObject> take(const SceneObject &thing);
    void letFall(const SceneObject &thing);
    void lift(const SceneObject &thing, double rise);

    std::vector<std::pair<SceneObject, Whereabouts>> m_moved; // and where they were
};
