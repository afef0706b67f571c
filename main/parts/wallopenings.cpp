#include "main/parts/wallopenings.h"

#include "engine/angles.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "main/foundation/state.h"
#include "main/uistate/uictl.h"

#include <algorithm>

using namespace Qt::StringLiterals;

bool g_OpenWindowMode = false;

namespace
{
using Corners = std::array<Vec3, 8>;

/// The box around them in fractions of the wall's length, thickness and height.
Box3 boxInWall(Corners corners, const WholeWall &wall)
{
    Qmi_TransferPoints(corners, EditSelection.CurrentParts, wall.part);
    const glm::dmat4 toWall = glm::inverse(placementMatrix(wall.placement));
    Box3 box{Vec3(INFINITY), Vec3(-INFINITY)};
    for (const Vec3 &corner : corners) {
        const Vec3 point = transformed(toWall, corner) - wall.box.min;
        box = {glm::min(box.min, point), glm::max(box.max, point)};
    }
    return box;
}

/// A thin door need not hit a thin wall exactly: half a thickness beside it is near enough.
bool standsIn(const Box3 &box)
{
    const Vec3 middle = (box.min + box.max) / 2.0;
    return middle.x > 0 && middle.x < 1 && middle.y >= -0.5 && middle.y <= 1.5 && middle.z > 0 && middle.z < 1;
}

WallOpening openingFor(const Box3 &box)
{
    const Vec3 low = glm::clamp(box.min, 0.0, 1.0), high = glm::clamp(box.max, 0.0, 1.0);
    return {low.x, high.x, low.z, high.z};
}

/// Which opening of the wall was cut for what stands at these corners; -1 none.
int ownOpening(const Corners &corners, const WholeWall &wall)
{
    if (wall.openings.empty())
        return -1;
    const Box3 box = boxInWall(corners, wall);
    const WallOpening own = openingFor(box);
    const Vec3 size = glm::abs(wall.placement.scale);
    const auto found = std::ranges::find_if(wall.openings, [&](const WallOpening &hole) {
        constexpr double Play = 20; // mm, for openings that were typed
        return std::max(std::abs(hole.left - own.left), std::abs(hole.right - own.right)) * size.x < Play &&
               std::max(std::abs(hole.sill - own.sill), std::abs(hole.head - own.head)) * size.z < Play;
    });
    return standsIn(box) && found != wall.openings.end() ? int(found - wall.openings.begin()) : -1;
}

std::vector<WholeWall> wallsAround(const SceneObject &part)
{
    std::vector<WholeWall> walls = wallsWithin(EditSelection.CurrentParts);
    std::erase_if(walls, [&](const WholeWall &wall) { return isPartWithin(wall.part, part.part); });
    return walls;
}
} // namespace

double wallDirection(const WholeWall &wall, const SceneObject &part)
{
    Vec3 ends[] = {Vec3(0), rotationMatrix(wall.placement.rotation)[0] * 1000.0};
    Qmi_TransferPoints(ends, wall.part, part.frame());
    return atan2Degrees(ends[1].y - ends[0].y, ends[1].x - ends[0].x);
}

WallOpenings::WallOpenings(const SceneObject &moving) : m_part(moving), m_cuts(g_OpenWindowMode)
{
    const Corners corners = moving.corners();
    for (const WholeWall &wall : wallsAround(moving))
        if (ownOpening(corners, wall) >= 0) {
            m_cutAt = corners;
            m_cuts = true;
        }
}

void WallOpenings::close()
{
    // Joining pieces gives other walls new numbers, so they are asked for anew after each.
    for (bool closed = m_cutAt.has_value(); std::exchange(closed, false);)
        for (const WholeWall &wall : wallsAround(m_part))
            if (const int own = ownOpening(*m_cutAt, wall); own >= 0) {
                std::vector<WallOpening> others = wall.openings;
                others.erase(others.begin() + own);
                closed = setWallOpenings(wall, others);
                break;
            }
    m_cutAt.reset();
}

void WallOpenings::AdjustWallShapesForPart()
{
    if (!m_cuts)
        return;
    close();
    const bool wasBlocked = std::exchange(m_blocked, false);
    for (const WholeWall &wall : wallsAround(m_part)) {
        if (!standsIn(boxInWall(m_part.corners(), wall)))
            continue;
        Placement placement = m_part.placement();
        const double askew = std::remainder(placement.rotation.z - wallDirection(wall, m_part), 180);
        if (m_cutAt && std::abs(askew) > 1e-6)
            continue; // in a corner, the wall across the first one stays whole
        placement.rotation.z = cleanAngle(placement.rotation.z - askew);
        m_part.setPlacement(placement);

        std::vector<WallOpening> openings = wall.openings;
        openings.push_back(openingFor(boxInWall(m_part.corners(), wall)));
        if (setWallOpenings(wall, openings))
            m_cutAt = m_part.corners();
        else
            m_blocked = true;
    }
    if (m_blocked != wasBlocked)
        RX_UICTL::ShowStatusMessage(m_blocked ? u"ほかのドアや窓の穴と重なるため、ここには穴を開けられません"_s
                                              : QString());
}
