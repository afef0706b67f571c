#include "main/parts/wallopenings.h"

#include "engine/angles.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"
#include "main/parts/moving.h"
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

/// From the middle of an opening, in its width and height and in mm across the wall, to the coordinates of a part.
glm::dmat4 openingMatrix(const WholeWall &wall, const WallOpening &hole, int frame)
{
    const glm::dmat4 matrix = placementMatrix(wall.placement);
    const Vec3 middle = wall.box.min + Vec3(hole.left + hole.right, 1, hole.sill + hole.head) / 2.0;
    const Vec3 origin = transformed(matrix, middle);
    Vec3 points[] = {origin + Vec3(matrix[0]) * (hole.right - hole.left), origin + glm::normalize(Vec3(matrix[1])),
                     origin + Vec3(matrix[2]) * (hole.head - hole.sill), origin};
    Qmi_TransferPoints(points, wall.part, frame);
    return {glm::dvec4(points[0] - points[3], 0), glm::dvec4(points[1] - points[3], 0),
            glm::dvec4(points[2] - points[3], 0), glm::dvec4(points[3], 1)};
}

/// Values that the change leaves alone stay to the last digit.
Placement carried(const Placement &start, const glm::dmat4 &change)
{
    const auto cleaned = [](const Vec3 &to, const Vec3 &from, double digits) {
        return glm::mix(glm::round(to * digits) / digits, from, glm::lessThan(glm::abs(to - from), Vec3(1 / digits)));
    };
    const glm::dmat3 before = rotationMatrix(start.rotation);
    glm::dmat3 axes = glm::dmat3(change) * before;
    Vec3 stretch(glm::length(axes[0]), glm::length(axes[1]), glm::length(axes[2]));
    if (glm::determinant(axes) < 0)
        stretch.x = -stretch.x;
    double turned = 0;
    for (int axis = 0; axis < 3; ++axis)
        turned += glm::distance(axes[axis] /= stretch[axis], before[axis]);
    return {cleaned(transformed(change, start.position), start.position, 1e6),
            turned < 1e-9 ? start.rotation : anglesOf(axes), cleaned(start.scale * stretch, start.scale, 1e9)};
}

/// What has become of an opening. One that was typed anew may have passed its neighbours.
std::optional<WallOpening> successor(const WholeWall &before, int opening, const WholeWall &now)
{
    const auto among = [](const WholeWall &wall) {
        return [&wall](const WallOpening &a) {
            return std::ranges::any_of(wall.openings, [&](const WallOpening &b) {
                return glm::length(glm::dvec4(a.left - b.left, a.right - b.right, a.sill - b.sill, a.head - b.head)) <
                       1e-9;
            });
        };
    };
    if (among(now)(before.openings[opening]))
        return before.openings[opening];
    if (now.openings.size() != before.openings.size())
        return {};
    if (std::ranges::count_if(now.openings, among(before)) == std::ssize(now.openings) - 1)
        return *std::ranges::find_if_not(now.openings, among(before));
    return now.openings[opening];
}

/// The piece of the lowest number is there as long as the wall is.
WholeWall wallNow(const WholeWall &before) { return wholeWall(before.part, std::ranges::min(before.pieces)); }
} // namespace

WallFittings::WallFittings(const std::vector<SceneObject> &changing)
{
    for (const SceneObject &object : changing) {
        const WholeWall wall = object.isShape() ? wholeWall(object.frame(), object.shape) : WholeWall();
        const auto isKnown = [&](const FittedWall &known) {
            return known.start.model == wall.model && known.start.pieces == wall.pieces;
        };
        if (!wall.openings.empty() && std::ranges::none_of(m_walls, isKnown))
            m_walls.push_back({wall, {}});
    }
    if (m_walls.empty())
        return;
    for (std::vector<int> waiting = childrenOf(EditSelection.CurrentParts); !waiting.empty();) {
        const SceneObject part = SceneObject::Part(waiting.back());
        waiting.pop_back();
        if (std::ranges::count(changing, part))
            continue;
        const Corners corners = part.corners();
        const auto fits = [&](const FittedWall &wall) {
            return !isPartWithin(wall.start.part, part.part) && ownOpening(corners, wall.start) >= 0;
        };
        if (const auto wall = std::ranges::find_if(m_walls, fits); wall != m_walls.end())
            wall->fittings.push_back({part, part.placement(), ownOpening(corners, wall->start)});
        else
            std::ranges::copy(childrenOf(part.part), std::back_inserter(waiting));
    }
    std::erase_if(m_walls, [](const FittedWall &wall) { return wall.fittings.empty(); });
}

void WallFittings::keepOpenings() const
{
    for (const auto &[start, fittings] : m_walls) {
        const WholeWall now = wallNow(start);
        const glm::dmat4 toNow = glm::inverse(placementMatrix(now.placement)) * placementMatrix(start.placement);
        std::vector<WallOpening> openings = start.openings;
        bool room = true;
        for (const Fitting &fitting : fittings) {
            const WallOpening &was = start.openings[fitting.opening];
            const Vec3 low = transformed(toNow, start.box.min + Vec3(was.left, 0, was.sill)) - now.box.min;
            const Vec3 high = transformed(toNow, start.box.min + Vec3(was.right, 0, was.head)) - now.box.min;
            room = room && std::min(low.x, low.z) > -1e-9 && std::max(high.x, high.z) < 1 + 1e-9 && low.x < high.x;
            openings[fitting.opening] = openingFor({low, high});
        }
        if (!room || !std::ranges::is_sorted(openings, {}, &WallOpening::left) || !setWallOpenings(now, openings))
            setWallOpenings(now, start.openings);
    }
}

void WallFittings::follow() const
{
    for (const auto &[start, fittings] : m_walls) {
        const WholeWall now = wallNow(start);
        for (const auto &[part, placement, opening] : fittings)
            if (const auto hole = successor(start, opening, now)) {
                const glm::dmat4 from = openingMatrix(start, start.openings[opening], part.frame());
                const Placement to = carried(placement, openingMatrix(now, *hole, part.frame()) * glm::inverse(from));
                if (isFinite(to))
                    part.setPlacement(to);
            }
    }
}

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

void WallOpenings::noteMove()
{
    if (const WallOpenings now(m_part); now.m_cutAt)
        m_cutAt = now.m_cutAt;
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
