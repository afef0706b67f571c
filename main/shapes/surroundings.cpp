#include "main/shapes/surroundings.h"

#include "engine/scene.h"
#include "main/core/house.h"
#include "main/core/placement.h"
#include "main/core/storeys.h"
#include "main/core/wallends.h"
#include "main/foundation/grid.h"
#include "main/foundation/state.h"

#include <algorithm>
#include <map>

namespace
{
/// In the scene, seen from above.
struct WallLine {
    glm::dvec2 middle, end[2];
    double bottom;
};

/// Skirting boards, parapets and what belongs to another storey tell nothing, nor does the house to a wall that begins
/// at it in the garden.
bool isBeside(const WallBody &wall, double bottom)
{
    constexpr double Plinth = 200;
    return wall.bottom < bottom + Plinth && wall.top > bottom + HeadRoom && wall.top > wall.bottom + HeadRoom;
}

/// What a floor plan or the palette has brought. What was drawn is as high as the user wanted it then.
bool isOfReadyRoom(const WholeWall &wall)
{
    return !isSingle(wall) && (hasReadyHouse() || (wall.part > 0 && !isStorey(SceneObject::Part(wall.part))));
}

/// The share of the way at which it comes to the wall; nothing where it passes by.
std::optional<double> wayTo(const WallBody &wall, const glm::dvec2 &from, const glm::dvec2 &to)
{
    constexpr double Beside = 130; // as `Play`
    const glm::dvec2 start = wall.inWall(from), way = wall.inWall(to) - start,
                     half = glm::dvec2(wall.length, wall.thickness) / 2.0 + Beside;
    double first = 0, last = 1;
    for (int axis = 0; axis < 2; ++axis) {
        if (std::abs(way[axis]) < 1e-6 && std::abs(start[axis]) > half[axis])
            return {};
        if (std::abs(way[axis]) < 1e-6)
            continue;
        const double one = (-half[axis] - start[axis]) / way[axis], other = (half[axis] - start[axis]) / way[axis];
        first = std::max(first, std::min(one, other));
        last = std::min(last, std::max(one, other));
    }
    return first <= last ? std::optional(first) : std::nullopt;
}

/// At one of its ends, also through drawn walls that are as high as those.
std::optional<double> topOfReadyWalls(const WallLine &line, std::vector<WallBody> walls)
{
    constexpr double Play = 250; // the grid on which one draws need not be that of the house
    for (const glm::dvec2 &end : line.end) {
        const glm::dvec2 beyond = end + glm::normalize(end - line.middle) * Play;
        const auto share = [&](const WallBody &wall) {
            return isBeside(wall, line.bottom) ? wayTo(wall, line.middle, beyond).value_or(HUGE_VAL) : HUGE_VAL;
        };
        const auto met = std::ranges::min_element(walls, {}, share);
        if (met == walls.end() || share(*met) == HUGE_VAL)
            continue;
        const WallBody wall = *met;
        if (isOfReadyRoom(wall.wall))
            return wall.top;
        walls.erase(met);
        const glm::dvec2 half = wall.along * (wall.length / 2);
        const auto top = topOfReadyWalls({wall.middle, {wall.middle - half, wall.middle + half}, wall.bottom}, walls);
        if (top && std::abs(*top - wall.top) < 1)
            return top;
    }
    return {};
}

/// Of the ready room in which the place lies.
std::optional<double> topOfRoomAt(const glm::dvec2 &place, double foot, const std::vector<WallBody> &walls)
{
    struct Room {
        glm::dvec2 min{HUGE_VAL}, max{-HUGE_VAL};
        double top = 0;
    };
    std::map<int, Room> rooms; // by their parts
    for (const WallBody &wall : walls)
        if (isBeside(wall, foot) && isOfReadyRoom(wall.wall) && !isStorey(SceneObject::Part(wall.wall.part))) {
            Room &room = rooms[wall.wall.part];
            for (const glm::dvec2 &corner : wall.corners()) {
                room.min = glm::min(room.min, corner);
                room.max = glm::max(room.max, corner);
            }
            room.top = std::max(room.top, wall.top);
        }
    for (const auto &[part, room] : rooms)
        if (glm::all(glm::lessThan(room.min, place)) && glm::all(glm::lessThan(place, room.max)))
            return room.top;
    return {};
}

/// The lowest that stands on more than the corner of a wall. What lies far above the ground bears on a building. One in
/// which nothing is drawn yet will stand on the storey below.
std::optional<double> baseOfStoreyOn(const Vec3 &from, const Vec3 &to)
{
    constexpr double Corner = 250, Edge = 50, Highest = 4500;
    const bool isOfStorey = isStorey(SceneObject::Part(MDL_MAIN::GetAllocateParts()));
    for (const Storey &storey : storeys()) {
        const Box3 box = SceneObject::Part(storey.part).viewBox();
        const Vec3 common = glm::min(glm::max(from, to), box.max + Edge) - glm::max(glm::min(from, to), box.min - Edge);
        const Vec3 least = glm::min(glm::abs(to - from) / 3.0, Vec3(Corner));
        const bool isAbove = box.min == box.max ? isOfStorey : common.x >= least.x && common.y >= least.y;
        if (isAbove && storey.base >= from.z + HeadRoom && storey.base <= from.z + Highest)
            return storey.base;
    }
    return {};
}
} // namespace

/// What is drawn along this line lies against a floor at its height, with no wall of the house between them.
static bool touchesFloor(const Vec3 &from, const Vec3 &to)
{
    constexpr double Beside = 250, Step = 200, Eye = 1000;
    const Vec3 way = to - from;
    if (std::hypot(way.x, way.y) < Beside)
        return false;
    const Vec3 aside = glm::normalize(Vec3(-way.y, way.x, 0));
    const auto isAtFloor = [&](const Vec3 &place, const Vec3 &direction) {
        const Space space = spaceAt(place + direction * Beside);
        const bool isOfRoom = space.bearer >= 0 && hasInside(SceneObject::Part(space.bearer));
        const auto isBetween = [](const PickHit &hit) {
            return hit.distance < 2 * Beside && (isWall(hit) || fittingOf(hit));
        };
        return isOfRoom && std::abs(space.floor - from.z) < Step &&
               std::ranges::none_of(wholeHouseAlong({place - direction * Beside + Vec3(0, 0, Eye), direction}),
                                    isBetween);
    };
    return std::ranges::count_if(std::array{0.25, 0.5, 0.75}, [&](double share) {
               const Vec3 place = glm::mix(from, to, share);
               return isAtFloor(place, aside) || isAtFloor(place, -aside);
           }) > 1;
}

double footBetween(const Vec3 &from, const Vec3 &to, bool isWall)
{
    const int level = EditSelection.CurrentParts;
    double foot = from.z;
    if (g_BasePlane.z != 0 || foot >= HeadRoom || (level > 0 && isThing(SceneObject::Part(level))))
        return foot;
    constexpr double Beside = 150;
    const auto floorAt = [&from](const Vec3 &place) {
        const Space space = spaceAt(place);
        return space.ceiling > from.z ? space.floor : from.z;
    };
    for (const double share : {0.25, 0.5, 0.75}) { // it may begin at the house
        const Vec3 place = glm::mix(from, to, share);
        double floor = floorAt(place);
        for (const Vec3 &way : {Vec3(Beside, Beside, 0), Vec3(Beside, -Beside, 0)}) // no floor is below a wall
            floor = std::max(floor, std::min(floorAt(place - way), floorAt(place + way)));
        foot = std::min(foot, floor);
    }
    if (foot == from.z)
        return foot;
    const Vec3 corners[] = {from, {to.x, from.y, from.z}, to, {from.x, to.y, from.z}};
    const bool isBesideFloor =
        isWall ? touchesFloor(from, to) : std::ranges::any_of(std::array{0, 1, 2, 3}, [&](int i) {
            return touchesFloor(corners[i], corners[(i + 1) % 4]);
        });
    return isBesideFloor ? from.z : foot;
}

std::optional<double> wallHeightBetween(const Vec3 &from, const Vec3 &to)
{
    Vec3 ends[] = {from, to}; // in the scene, where walls are found
    Qmi_TransferPoints(ends, asLevel(EditSelection.CurrentParts), 0);
    const WallLine line{(ends[0] + ends[1]) / 2.0, {ends[0], ends[1]}, ends[0].z};
    const std::vector<WallBody> walls = wallBodies();
    if (const auto top = topOfRoomAt(line.middle, line.bottom, walls))
        return *top - line.bottom;
    if (const auto base = baseOfStoreyOn(from, to))
        return *base - from.z;
    const auto top = topOfReadyWalls(line, walls);
    return top ? std::optional(*top - line.bottom) : std::nullopt;
}
