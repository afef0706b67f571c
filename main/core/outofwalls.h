#pragma once
// Furniture stands before walls, never in one, and no move leads it through one. All is in the coordinates of the
// panes.

#include "main/core/wallsection.h"

/// The room around a thing on one side of the walls, however it is turned there: they are cut only once.
class StandingRoom
{
public:
    /// At the height of the thing, and so far around it.
    StandingRoom(const SceneObject &thing, const glm::dvec2 &side, double reach);
    /// How far the thing has to go over the plan until it stands free, with so much air before it; nothing where it
    /// doesn't fit in. The frame of a door may reach into what has no other place.
    std::optional<glm::dvec2> wayTo(const SceneObject &thing, double before = 0) const;
    /// The same for other rooms, the nearest first.
    std::vector<glm::dvec2> waysAnywhere(const SceneObject &thing) const;
    /// From the nearest wall into the room.
    std::optional<glm::dvec2> outOfWall() const;

private:
    double m_reach;
    WallSection m_walls;
    glm::dvec2 m_side;
};

/// How far something has to go over the plan until it stands in no wall any more, but against it or in the corner.
/// Nothing for what may stand in walls.
/// It stays on the side of a wall where this place is, else its middle, unless that room is too small.
Vec3 wayOutOfWalls(const SceneObject &thing, const std::optional<glm::dvec2> &side = {});

/// The same for things that have just been moved together by this way, and have come up so far by it: up to the wall,
/// or back to where they were. Only the mouse brings them into the next room, when it is there itself; `grabbed` tells
/// where it was at the start.
Vec3 wayBackFromWalls(std::span<const SceneObject> things, const glm::dvec2 &way, std::span<const double> rises,
                      const std::optional<Vec3> &grabbed);
