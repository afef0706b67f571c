#pragma once
// How the things that move together stand and hang after a move over the plan. What the user has put at a height of its
// own keeps that. A ready room goes up or down by a step, onto the floor of another one and off it: else both would
// have their floors and ceilings in one place, and nobody could tell whose lamps these are.

#include "main/core/holding.h"

class Footing
{
public:
    Footing() = default;
    /// For objects that are going to move together.
    explicit Footing(std::span<const SceneObject> moving);

    /// Whether the object of that number stands on something or hangs from a ceiling.
    bool isHeld(size_t object) const
    {
        return m_starts[object].rest.on != Rest::Nothing && m_starts[object].rest.on != Rest::Wall;
    }
    const Rest &rest(size_t object) const { return m_starts[object].rest; }
    /// How far the object of that number has to go up or down after this way over the plan.
    double lift(size_t object, const Vec3 &way) const;
    /// How far each of them is above where it was at the start.
    std::vector<double> rises() const;
    /// It hung on a wall, like a picture, and has to be turned to the next one.
    bool hangsOnWall(size_t object) const { return m_starts[object].rest.on == Rest::Wall; }
    /// It lay on a roof, and has to take the slope there.
    bool liesOnSlope(size_t object) const { return m_starts[object].rest.on == Rest::Slope; }

private:
    struct Start {
        Box3 box;
        Rest rest;
        bool isRoom = false;
        int bearer = -1; // the one of them that it stands on
    };
    double stepOf(const Box3 &room, const Vec3 &way) const;

    std::vector<SceneObject> m_objects;
    std::vector<Start> m_starts;
};

/// On the side of the walls where this place is. What is too large for the room stands in another one, on the floor
/// there.
void standBeforeWalls(const SceneObject &thing, const glm::dvec2 &side);
