#pragma once
// The wall-opening mode: a door or window that is moved into a wall turns with it and cuts its opening, and the
// wall that it leaves closes again.

#include "engine/shapes.h"
#include "main/core/sceneobject.h"

#include <vector>

extern bool g_OpenWindowMode;

class WallOpenings
{
public:
    /// Notes the walls beside the object as they are before it moves; none for a shape or outside the mode.
    explicit WallOpenings(const SceneObject &moving);

    /// After each step of the move.
    void AdjustWallShapesForPart() const;

private:
    struct Wall {
        SceneObject shape;
        WallParameter withoutPart;
    };
    SceneObject m_part;
    std::vector<Wall> m_walls;
};
