#pragma once
// A room that gets another size keeps the thickness of its walls, as its doors keep theirs: only what is between the
// walls becomes longer or shorter. Its box stays what it was in the coordinates of the part, and so its size is the one
// that was typed.

#include "main/core/sceneobject.h"

#include <vector>

class RoomSize
{
public:
    /// Before the change. What is no room, storey or house has no walls, and is sized as a whole.
    explicit RoomSize(const SceneObject &object);
    /// Where a point of the room has come since, both in the part's own coordinates.
    Vec3 now(Vec3 own) const;
    /// After each step of the change, for walls, floors and ceilings; every step counts from before the first.
    void settle() const;

private:
    struct Shape {
        SceneObject object;
        bool isWall;
        Placement start;
        Box3 box;
        glm::dmat4 toRoom; // from the coordinates of its placement
    };
    struct Band { // along an axis, in which walls stand
        double from, to;
    };
    void list(int part);
    void addBand(int axis, Band band);

    SceneObject m_room;
    Vec3 m_scale{1, 1, 1}; // at the start
    std::vector<Shape> m_shapes;
    std::vector<Band> m_bands[2]; // along X and Y, in order
    mutable bool m_isSized = false;
};
