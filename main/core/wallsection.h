#pragma once
// The walls as in a plan that is cut at the height of a thing: a low wall or a lintel is in nobody's way. Doors and
// windows belong to them. All is in the coordinates of the panes.

#include "main/core/sceneobject.h"

#include <optional>
#include <span>
#include <vector>

constexpr double AtWall = 700; // what is nearer to a wall turns its back there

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
    /// The nearest that is seen from the place. Who points into an outer wall means the room, and who comes into a wall
    /// `from` somewhere the side where that is.
    std::optional<Face> faceNear(const glm::dvec2 &place, double reach,
                                 const std::optional<glm::dvec2> &from = {}) const;

    /// The same with doors and windows that are no thicker than their walls: where room is short, a frame is no wall.
    WallSection withoutFrames() const;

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

/// Whether there are walls around it, also before the room has a ceiling.
bool isInRoom(const Vec3 &place);
/// On the line between the two ends.
glm::dvec2 nearestOn(const glm::dvec2 &from, const glm::dvec2 &to, const glm::dvec2 &place);
