#pragma once
// The room of a lamp: how far its light goes on every side, found by rays. It ends at what is built, so nobody has to
// list what a lamp is for.

#include "engine/render/surfacelooks.h"

#include <array>

namespace engine
{

/// For rays to lamps: walls and ceilings keep their light in while they are hidden, too.
constexpr quint32 LampShading = ShownParts | HiddenLevels | AnyGroup;

constexpr float LampClearance = 70; // mm around a lamp in which nothing shades it: it may sit in a wall or ceiling

class LampRoom
{
public:
    static constexpr int Places = 16;

    /// `fixture` is the part that holds the lamp.
    LampRoom(const RayScene &rays, const SurfaceLooks &looks, const glm::vec3 &lamp, const RayScene::Branch &fixture);

    struct Reach {
        bool straight, givenBack; // by the room, also around a corner
    };
    /// Quickly tells most of what no light reaches behind the walls, floors and ceilings that the lamp sees.
    Reach reachOf(const glm::vec3 &point, const glm::vec3 &normal = {0, 0, 0}) const;
    /// Somewhere in the air between the lamp and the walls. What the room gives back of the light comes from all of
    /// them, also around a corner.
    const glm::vec3 &place(int number) const { return m_places[number % Places]; }
    /// Walls and ceiling give light back to the far side of things, too.
    bool isClosed() const { return m_closed; }
    /// Lamps in the open air light nothing behind windows.
    bool isIndoors() const { return m_indoors; }

private:
    static constexpr int Side = 24; // of the map of all directions
    struct Plane {
        glm::vec3 normal;
        float offset;
    };
    static glm::vec3 directionAt(int cell);
    static int cellAt(const glm::vec3 &direction);
    static const std::vector<std::vector<int>> &neighbours();
    quint32 bitOf(const Plane &wall);

    const glm::vec3 m_lamp;
    std::vector<Plane> m_walls;                  // 32 at most
    std::array<quint32, Side * Side> m_behind;   // bits of those in a direction and nearby; 0 where the way is open
    std::array<quint32, Side * Side> m_barriers; // of these the bits of those behind which no ray came
    quint32 m_outer = 0;                         // bits of those that have the whole room before them
    std::array<glm::vec3, Places> m_places;
    bool m_closed = false;
    bool m_indoors = false; // has walls around it; the open air gives nothing back to what is behind a house
};

/// Whether the surface is of the house itself.
bool isBuilt(const RayScene &rays, const RayHit &hit);
/// Whether the house itself stands in both scenes alike, wherever furniture is.
bool isSameHouse(const RayScene &one, const RayScene &other);

} // namespace engine
