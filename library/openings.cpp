/*
 * Cuts a door or window into the walls it passes through. Its box is brought into fractions of
 * each wall, tested against the middle of the wall and its edges, and added to the openings
 * already there.
 */
#include "library/openings.h"

#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/walls.h"
#include "library/table.h"

using namespace Qt::StringLiterals;

namespace workshop
{
namespace
{
/// The room that the fitting takes, in fractions of the wall.
Box3 boxIn(const WholeWall &wall, int fitting)
{
    Box3 box;
    Qmi_GetPartsBoundary(fitting, BoxFrame::Parent, box);
    Vec3 corners[] = {box.min, box.max};
    Qmi_TransferPoints(corners, Qmi_GetParentPartsIndex(fitting), wall.part);
    const glm::dmat4 toWall = glm::inverse(placementMatrix(wall.placement));
    const Vec3 a = transformed(toWall, corners[0]) - wall.box.min, b = transformed(toWall, corners[1]) - wall.box.min;
    // A fitting turned against the wall swaps its corners, so they are sorted again.
    return {glm::min(a, b), glm::max(a, b)};
}

bool passesThrough(const Box3 &fitting, const WholeWall &wall)
{
    constexpr double Least = 100; // mm along the wall; less has the frame of a door in the next wall
    const Vec3 low = glm::max(fitting.min, 0.0), high = glm::min(fitting.max, 1.0);
    // It must cross the middle of the thickness. From 0.25 to 0.5 of a wall 3600 mm long it covers
    // 900 mm, which is enough.
    return low.y < 0.5 && high.y > 0.5 && high.z > low.z && (high.x - low.x) * wall.placement.scale.x > Least;
}
} // namespace

void cutOpenings(int part, int fitting)
{
    for (const WholeWall &wall : wallsWithin(part)) {
        const Box3 box = boxIn(wall, fitting);
        if (!passesThrough(box, wall))
            continue;
        const Vec3 low = glm::max(box.min, 0.0), high = glm::min(box.max, 1.0);
        std::vector<WallOpening> openings = wall.openings;
        // Clamped to the wall, so a fitting that sticks out gives an opening up to the edge.
        openings.push_back({low.x, high.x, low.z, high.z});
        if (!setWallOpenings(wall, openings))
            throw LibraryFault(u"no room in the wall for "_s + Qmi_GetPartsName(fitting));
    }
}
} // namespace workshop
