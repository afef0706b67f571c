/*
 * Stretches or flattens a staircase in height so that its upper end meets the nearest floor above,
 * or the top of the walls around it where there is none yet.
 */
#include "main/parts/placer.h"

#include "engine/placement.h"
#include "main/core/house.h"

#include <algorithm>

void leadUpstairs(const SceneObject &part)
{
    constexpr double Steepest = 1.4, ThickestFloor = 400;
    const auto head = headOfStairs(part.part);
    if (!head)
        return;
    const std::span<const SceneObject> itself(&part, 1);
    const Vec3 arrival = part.toView(transformed(placementMatrix(part.placement()), *head));
    const auto feet = footPoints(part.viewBox());
    const double foot = feet[0].z;
    double above = HUGE_VAL;
    std::vector<Vec3> places(feet.begin(), feet.end());
    places.push_back(arrival); // there may be an opening over the stairs
    for (const Vec3 &place : places)
        for (const Space &space : spacesAt(place, itself))
            if (space.floor >= foot + HeadRoom && std::abs(space.floor - arrival.z) < std::abs(above - arrival.z))
                above = space.floor;
    if (std::isinf(above) && isBetweenWalls(feet[0] + Up * HeadRoom)) {
        // The next storey will stand on the walls, with a floor like this one.
        const auto floor = wholeHouseAlong({feet[0] + Up * InFront, -Up}, itself);
        const double thickness = floor.empty() ? 0 : foot - boxOf(floor[0]).min.z;
        if (const auto walls = topOfWallsAround(feet[0] + Up * 100.0, foot + HeadRoom, itself))
            above = *walls + (thickness < ThickestFloor ? thickness : 0);
    }
    // An above that is still infinite makes this ratio infinite, and the next line gives up. With
    // the foot at 0, the arrival at 2500 and a floor at 2700, the stairs get 1.08 times as high.
    const double steeper = (above - foot) / (arrival.z - foot);
    if (steeper > Steepest || above < foot + HeadRoom)
        return;
    Placement to = part.placement();
    to.scale.z *= steeper;
    part.setPlacement(to);
    // Scaling works from the part's origin, so this puts the foot back.
    part.shift({0, 0, foot - part.viewBox().min.z});
}
