#pragma once
// The walls as in a plan that is cut at the height of a thing: a low wall or a lintel is in nobody's way. Doors and
// windows belong to them. All is in the coordinates of the panes.

#include "main/core/sceneobject.h"

#include <optional>
#include <span>
#include <vector>

class WallSection
{
public:
    /// What stands in this box.
    explicit WallSection(const Box3 &space, std::span<const SceneObject> without = {});

    /// A side of a wall, and what it is like there.
    struct Face {
        glm::dvec2 point, out; // into the air before it
        double distance = 0;
        int fitting = -1; // the door or window there
    };
    /// The nearest that is seen from the place. Who points into an outer wall means the room.
    std::optional<Face> faceNear(const glm::dvec2 &place, double reach) const;

    bool isInWall(const glm::dvec2 &place) const;
    bool isFree(const glm::dvec2 &from, const glm::dvec2 &to) const;

    struct Side { // with the air to its right
        glm::dvec2 from, to;
        int fitting = -1;
    };
    const std::vector<Side> &sides() const { return m_sides; }

private:
    void addWallsOf(int part, std::span<const SceneObject> without);
    void addShape(int part, int model, int shape);
    void addFitting(int part);

    Box3 m_space;
    std::vector<Side> m_sides;
};

/// How far furniture that moves together has to go over the plan until none of it stands in a wall any more, but
/// against it or in the corner. Nothing for all that may stand in walls.
/// They stay on the side of a wall where this place is, else the middle of the first one, unless that room is too
/// small.
Vec3 wayOutOfWalls(std::span<const SceneObject> things, const std::optional<glm::dvec2> &side = {});

/// Turns the part's front there, which is its side of lower Y.
void turnFront(const SceneObject &part, const glm::dvec2 &out);
/// Puts what hung on a wall onto the one that is near it now. Nothing happens where none is.
void hangOnNearWall(const SceneObject &part);
