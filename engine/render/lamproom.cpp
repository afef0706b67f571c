/*
 * Works out which walls enclose a lamp, and from them whether a point can get its light, without
 * sending a ray for each point. The constructor sends one ray into each cell of a map of all
 * directions, gathers the opaque built surfaces as at most 32 planes, and keeps sets of them as
 * bits for each cell. reachOf() then looks up the cell towards a point and compares the point with
 * those planes. directionAt() and cellAt() must stay each other's inverse, or the sets would be
 * read for the wrong direction.
 */
#include "engine/render/lamproom.h"

namespace engine
{

namespace
{
constexpr float Opaque = 0.5f; // keeps back so much of the light
constexpr float Widest = 2000; // mm from the lamp to a place
constexpr float Sky = 1e6f;    // mm to where light ends that meets nothing
constexpr float Recess = 250;  // mm behind the face of a wall, where doors and niches are still lit
} // namespace

bool isBuilt(const RayScene &rays, const RayHit &hit)
{
    const RayPart &part = rays.parts[hit.part];
    const RayShape &shape = part.shapes->shapes[hit.shape];
    return isBuilt(*shape.data, shape.spreads, part.building);
}

// Compares only parts with something built in them, in their order. A wall, a chair and a wall
// equal the same two walls without the chair, but not the walls swapped.
bool isSameHouse(const RayScene &one, const RayScene &other)
{
    const auto isWall = [](const RayPart &part) {
        return std::ranges::any_of(part.shapes->shapes, [&](const RayShape &shape) {
            return isBuilt(*shape.data, shape.spreads, part.building);
        });
    };
    const auto next = [&](const RayScene &rays, size_t place) {
        return std::find_if(rays.parts.begin() + place, rays.parts.end(), isWall) - rays.parts.begin();
    };
    if (one.parts == other.parts)
        return true;
    for (size_t i = 0, j = 0;; ++i, ++j) {
        i = next(one, i);
        j = next(other, j);
        // Equal only if both run out together; otherwise one has a built part more.
        if (i == one.parts.size() || j == other.parts.size())
            return i == one.parts.size() && j == other.parts.size();
        if (!(one.parts[i] == other.parts[j]))
            return false;
    }
}

// An octahedron around the lamp, unfolded into a square: as even as a map of all directions gets without a root.
glm::vec3 LampRoom::directionAt(int cell)
{
    const glm::vec2 place = (glm::vec2(cell % Side, cell / Side) + 0.5f) * (2.0f / Side) - 1.0f;
    // The lower half is folded out into the corners: (0.75, 0.5) has z = -0.25 and becomes (0.5,
    // 0.25, -0.25), whose absolute values again add up to 1.
    glm::vec3 way(place, 1 - std::abs(place.x) - std::abs(place.y));
    if (way.z < 0)
        way = {std::copysign(1 - std::abs(place.y), place.x), std::copysign(1 - std::abs(place.x), place.y), way.z};
    return glm::normalize(way);
}

int LampRoom::cellAt(const glm::vec3 &way)
{
    // `way` may have any length. The small addend keeps a point at the lamp itself from dividing
    // by zero.
    glm::vec2 place = glm::vec2(way) / (std::abs(way.x) + std::abs(way.y) + std::abs(way.z) + 1e-6f);
    if (way.z < 0)
        place = {std::copysign(1 - std::abs(place.y), place.x), std::copysign(1 - std::abs(place.x), place.y)};
    // A place of exactly 1 would fall just past the last cell, hence the clamp.
    const glm::ivec2 cell = glm::clamp(glm::ivec2((place + 1.0f) * (Side / 2.0f)), 0, Side - 1);
    return cell.y * Side + cell.x;
}

const std::vector<std::vector<int>> &LampRoom::neighbours()
{
    // Compares every pair of cells, so it is done once for all lamps. A cell is among its own
    // neighbours.
    static const std::vector<std::vector<int>> all = [] {
        std::vector<std::vector<int>> near(Side * Side);
        for (int cell = 0; cell < Side * Side; ++cell)
            for (int other = 0; other < Side * Side; ++other)
                if (glm::dot(directionAt(cell), directionAt(other)) > 0.974f) // 13 degrees
                    near[cell].push_back(other);
        return near;
    }();
    return all;
}

LampRoom::LampRoom(const RayScene &rays, const SurfaceLooks &looks, const glm::vec3 &lamp,
                   const RayScene::Branch &fixture)
    : m_lamp(lamp)
{
    // 0 where a ray met no opaque built surface, or where bitOf() had no bit left.
    std::array<quint32, Side * Side> seen{};
    std::array<float, Side * Side> free; // up to the glass of windows, through which the light goes on
    free.fill(Widest);
    std::array<glm::vec3, Side * Side> ends, within; // the latter end at glass, too
    for (int cell = 0; cell < Side * Side; ++cell)
        ends[cell] = within[cell] = lamp + directionAt(cell) * Sky;
    int open = 0, level = 0, openLevel = 0;
    // The number of cells must be a multiple of the bundle's size, or the last bundle would write
    // past the arrays.
    for (int first = 0; first < Side * Side; first += RayBundle::Size) {
        RayBundle bundle(rays, LampShading);
        for (int i = 0; i < RayBundle::Size; ++i)
            bundle.add(i, lamp, directionAt(first + i));
        unsigned met = 0;
        for (bundle.advance(); !bundle.isEmpty(); bundle.advance())
            bundle.forEach([&](int i) {
                const RayHit hit = bundle.hit(i);
                const glm::vec3 way = bundle.direction(i);
                // A lamp may sit slightly inside the ceiling; the face it leaves from behind is no
                // wall of its room.
                const bool leavesCeiling = hit.distance < LampClearance && isFromBehind(rays, hit, way);
                // Returning without drop() sends the ray on, through furniture and the lamp's own
                // fixture.
                if (leavesCeiling || !isBuilt(rays, hit) || fixture.holds(hit.part))
                    return;
                // Keeps well short of the surface: one 2000 mm away allows 1400, one 4000 mm away
                // is held to `Widest`.
                free[first + i] = std::min(free[first + i], hit.distance * 0.7f);
                if (!(met >> i & 1))
                    within[first + i] = lamp + way * hit.distance;
                met |= 1u << i;
                // Glass is now counted as met, but the ray goes on to find what lies behind it.
                if (looks.shade(hit) < Opaque)
                    return;
                const glm::vec3 normal = glm::normalize(rays.parts[hit.part].normalsToScene * hit.normal);
                // Turned towards the lamp, so that points on its side of the plane exceed the
                // offset.
                const glm::vec3 facing = glm::dot(normal, way) > 0 ? -normal : normal;
                ends[first + i] = lamp + way * hit.distance;
                seen[first + i] = bitOf({facing, glm::dot(facing, ends[first + i])});
                bundle.drop(i);
            });
        for (int i = 0; i < RayBundle::Size; ++i) {
            const bool isOpen = !(met >> i & 1);
            const float up = directionAt(first + i).z;
            const bool isLevel = up > 0 && up < 0.3f; // ready rooms have no ceiling
            open += isOpen;
            level += isLevel;
            openLevel += isLevel && isOpen;
        }
    }
    // Glass counts as closed here, as it is built too.
    m_closed = open < Side * Side / 4; // a wall may be missing
    m_indoors = openLevel < level / 3; // a lamp on the outside of a wall sees half
    for (int cell = 0; cell < Side * Side; ++cell) {
        const std::vector<int> &nearby = neighbours()[cell];
        // One open neighbour is enough to empty `m_behind`, so a gap near this direction can't be
        // taken for solid wall.
        const bool open = std::ranges::any_of(nearby, [&](int near) { return seen[near] == 0; });
        quint32 walls = 0;
        for (const int near : nearby)
            walls |= seen[near];
        m_behind[cell] = open ? 0 : walls;
        m_barriers[cell] = 0;
        // Takes the lowest bit off in each round; its place is the wall's number.
        for (quint32 left = walls; left; left &= left - 1) {
            const Plane &wall = m_walls[std::countr_zero(left)];
            // A barrier is a plane that no nearby ray passes by more than `Recess`. Where one goes
            // on through a door to end 3000 mm behind the wall, that wall is none, though it stays
            // in `m_behind`.
            const auto stays = [&](int near) { return glm::dot(wall.normal, ends[near]) > wall.offset - Recess; };
            if (std::ranges::all_of(nearby, stays))
                m_barriers[cell] |= left & -left;
        }
    }
    for (int i = 0; i < Places; ++i) {
        // Spreads the places over the rows and shifts them sideways, so they don't line up. Stays
        // within the map as long as `Places` is no larger than `Side`.
        const int cell = i * Side * Side / Places + i * 7 % Side;
        m_places[i] = lamp + directionAt(cell) * free[cell];
    }
    // Walls that no ray passes before its first built surface, glass included, in any direction.
    // They bound the room as a whole.
    for (size_t i = 0; i < m_walls.size(); ++i) {
        const auto &[normal, offset] = m_walls[i];
        const auto stays = [&](const glm::vec3 &end) { return glm::dot(normal, end) > offset - Recess; };
        m_outer |= quint32(std::ranges::all_of(within, stays)) << i;
    }
}

/// 0 when there are too many.
quint32 LampRoom::bitOf(const Plane &wall)
{
    // The same plane if it is tilted by less than about 0.8 degrees and shifted by less than 10
    // mm, so the pieces of one wall share a bit.
    const auto known = std::ranges::find_if(m_walls, [&](const Plane &other) {
        return glm::dot(wall.normal, other.normal) > 0.9999f && std::abs(wall.offset - other.offset) < 10;
    });
    const auto number = known - m_walls.begin();
    // Reached only by a new plane when all bits are taken; shifting by 32 would be undefined.
    if (number == 32)
        return 0;
    if (known == m_walls.end())
        m_walls.push_back(wall);
    return 1u << number;
}

// The first answer is whether the light gets there, the second whether the point is in the lamp's
// room.
LampRoom::Reach LampRoom::reachOf(const glm::vec3 &point, const glm::vec3 &normal) const
{
    const auto isBehind = [&](int number) {
        const Plane &wall = m_walls[number];
        // For a wall at x = -2000 facing a lamp at 0, a point at -2100 that faces the lamp counts
        // as a niche and not as behind. If it faces away, 20 mm are enough, and it is behind.
        const float recess = glm::dot(wall.normal, normal) < -0.5f ? 20 : Recess; // else it is the wall's far side
        return glm::dot(wall.normal, point) <= wall.offset - recess;
    };
    const auto isHidden = [&] {
        const int cell = cellAt(point - m_lamp);
        // Being behind a single barrier hides the point. Failing that, it must be behind all walls
        // seen around this direction, and an empty set hides nothing.
        for (quint32 left = m_barriers[cell]; left; left &= left - 1)
            if (isBehind(std::countr_zero(left)))
                return true;
        const quint32 walls = m_behind[cell];
        for (quint32 left = walls; left; left &= left - 1)
            if (!isBehind(std::countr_zero(left)))
                return false;
        return walls != 0;
    };
    if (!isHidden())
        return {true, true};
    // It may still be in the room: in an alcove, or behind a partition that ends within.
    bool isInRoom = m_indoors;
    // Behind any outer wall means outside. Without outer walls, `m_indoors` alone decides.
    for (quint32 left = m_outer; left && isInRoom; left &= left - 1)
        isInRoom = !isBehind(std::countr_zero(left));
    return {false, isInRoom};
}

} // namespace engine
