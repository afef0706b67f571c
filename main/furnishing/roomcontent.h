#pragma once
// What is in a ready room when another one takes its place: pictures and curtains hang on the wall on the same side,
// lamps at the ceiling, and furniture keeps its place as long as that is within the room.

#include "main/core/holding.h"

namespace Furnishing
{
/// Upright rectangles that may be turned: a room seen from above, or a thing in it.
struct PlanBox {
    glm::dvec2 middle, x, y; // from there to the sides

    /// How far it goes from the origin of the plan in this direction.
    double reach(const glm::dvec2 &way) const
    {
        return glm::dot(middle, way) + std::abs(glm::dot(x, way)) + std::abs(glm::dot(y, way));
    }
};

class RoomContent
{
public:
    /// Before the room goes. The things are all that goes along with it.
    RoomContent(const SceneObject &room, const std::vector<SceneObject> &things);
    void moveInto(const SceneObject &room) const;

private:
    struct Thing { // that the room itself holds
        SceneObject object;
        Rest rest;
        glm::dvec2 toWall; // on which it hangs
        bool isBeforeOpening;
    };
    PlanBox m_room;
    std::vector<Thing> m_things;
};
} // namespace Furnishing
