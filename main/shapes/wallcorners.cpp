/*
 * Lengthens walls that end at one another so that their corner is filled. closeCorners() measures
 * the new wall against the others of its part and writes it, then measures each of those against
 * the new wall and lengthens it too where the corner is oblique. All measuring uses the placements
 * read at the start, so one wall's growth does not affect another's.
 */
#include "main/shapes/wallcorners.h"

#include "engine/placement.h"
#include "engine/shapes.h"
#include "engine/walls.h"
#include "main/core/sceneobject.h"
#include "main/parts/wallopenings.h"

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
    // At a right angle, walls 120 thick give 60 / 1 = 60. At 45 degrees the wall's own corner runs
    // ahead by 60 * 0.707, so (60 - 42.4) / 0.707 gives about 25.
    const double toFarSide = met.scale.y / 2 - (across > 0 ? aside : -aside);
    return std::max(0.0, (toFarSide - std::abs(slant) * thickness / 2) / std::abs(across));
}

/// The placement of the wall when it has reached over at both ends.
Placement reachingOver(const WholeWall &wall, const std::vector<WholeWall> &others)
{
    Placement placement = wall.placement;
    const Vec3 along = rotationMatrix(placement.rotation)[0], half = along * (placement.scale.x / 2);
    double before = 0, behind = 0;
    for (const WholeWall &other : others) {
        before = std::max(before, reachOver(placement, wall.placement.position - half, -along, other));
        behind = std::max(behind, reachOver(placement, wall.placement.position + half, along, other));
    }
    // Grown by 60 at the start alone, the wall moves 30 that way, so its other end stays put.
    placement.position += along * ((behind - before) / 2);
    placement.scale.x += before + behind;
    return placement;
}

bool isOblique(const WholeWall &one, const WholeWall &other)
{
    const Vec3 along = rotationMatrix(one.placement.rotation)[0];
    // Off the right angle by more than about 0.6 degrees. Parallel walls pass too, but reachOver()
    // gives 0 for them.
    return std::abs(glm::dot(along, rotationMatrix(other.placement.rotation)[0])) > 0.01;
}

} // namespace

void closeCorners(int part, int newWall)
{
    const WholeWall drawn = wholeWall(part, newWall);
    std::vector<WholeWall> others = wallsWithin(part);
    std::erase_if(others, [&](const WholeWall &wall) { return wall.part != part || wall.pieces == drawn.pieces; });
    Qmi_SetShapeOffset(drawn.model, newWall, reachingOver(drawn, others));
    for (const WholeWall &other : others) {
        const Placement longer = reachingOver(other, {drawn});
        if (!isOblique(drawn, other) || longer == other.placement)
            continue;
        const SceneObject wall = SceneObject::Shape(other.model, other.pieces.front());
        // The fittings are gathered before the wall changes and follow after it.
        const WallFittings fittings({wall});
        wall.setPlacement(longer);
        fittings.follow();
    }
}
