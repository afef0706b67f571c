#include "main/shapes/wallcorners.h"

#include "engine/placement.h"

#include <cmath>

namespace
{

/// `outwards` is the direction in which the wall would grow at this end.
double reachOver(const Placement &wall, const Vec3 &end, const Vec3 &outwards, const WholeWall &other)
{
    constexpr double NearlyStraight = 0.25; // as the sine of the angle between the walls
    const Placement &met = other.placement;
    const glm::dmat3 axes = rotationMatrix(met.rotation);
    const Vec3 way = end - met.position;
    const double along = glm::dot(way, axes[0]), aside = glm::dot(way, axes[1]), rise = glm::dot(way, axes[2]);
    const double across = glm::dot(outwards, axes[1]), slant = glm::dot(outwards, axes[0]);
    const double thickness = wall.scale.y;

    const bool standAlike =
        glm::dot(rotationMatrix(wall.rotation)[2], axes[2]) > 0.9999 && rise < met.scale.z && rise + wall.scale.z > 0;
    const bool endsMeet = std::abs(std::abs(along) - met.scale.x / 2) < thickness / 2 && //
                          std::abs(aside) < met.scale.y / 2;
    const bool onCentreLine = other.box.min.y == -0.5;
    if (!standAlike || !endsMeet || !onCentreLine || std::abs(across) < NearlyStraight)
        return 0;
    const double toFarSide = met.scale.y / 2 - (across > 0 ? aside : -aside);
    return std::max(0.0, (toFarSide - std::abs(slant) * thickness / 2) / std::abs(across));
}

} // namespace

Placement closingCorners(Placement wall, const std::vector<WholeWall> &others)
{
    const Vec3 along = rotationMatrix(wall.rotation)[0], half = along * (wall.scale.x / 2);
    double before = 0, behind = 0;
    for (const WholeWall &other : others) {
        before = std::max(before, reachOver(wall, wall.position - half, -along, other));
        behind = std::max(behind, reachOver(wall, wall.position + half, along, other));
    }
    wall.position += along * ((behind - before) / 2);
    wall.scale.x += before + behind;
    return wall;
}
