#include "main/parts/wallopenings.h"

#include "engine/angles.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "main/core/fittings.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"
#include "main/parts/moving.h"
#include "main/uistate/uictl.h"

#include <algorithm>

using namespace Qt::StringLiterals;

bool g_OpenWindowMode = false;

namespace
{
bool overlap(const WallOpening &a, const WallOpening &b) { return a.right > b.left + 1e-9 && b.right > a.left + 1e-9; }

bool isNear(const WallOpening &a, const WallOpening &b)
{
    return glm::length(glm::dvec4(a.left - b.left, a.right - b.right, a.sill - b.sill, a.head - b.head)) < 1e-9;
}

bool isNear(const Placement &a, const Placement &b)
{
    return glm::distance(a.position, b.position) + glm::distance(a.rotation, b.rotation) +
               glm::distance(a.scale, b.scale) <
           1e-3;
}

/// Of the level that is being edited.
std::vector<WallFrame> wallsAround(const SceneObject &part, double reach = 0)
{
    return wallsHolding(part, framesOf(wallsWithin(EditSelection.CurrentParts)), reach);
}

/// Those that this part could have: no door or window stands in them.
std::vector<WallOpening> freeOpenings(const WallFrame &wall, const SceneObject &part)
{
    std::vector<WallOpening> openings = wall.wall().openings;
    const WallOpening own = openingFor(wall.boxOf(part.corners()));
    std::erase_if(openings, [&](const WallOpening &hole) { return !overlap(hole, own); });
    if (!openings.empty())
        for (const FittingInWall &other : fittingsIn({wall.wall()}))
            if (other.part != part)
                std::erase_if(openings, [&, its = openingFor(wall.boxOf(other.part.corners()))](
                                            const WallOpening &hole) { return overlap(hole, its); });
    return openings;
}

/// From the middle of an opening, in its width and height and in mm across the wall.
glm::dmat4 openingMatrix(const WholeWall &wall, const glm::dmat4 &fromWall, const WallOpening &hole)
{
    const Vec3 middle = wall.box.min + Vec3(hole.left + hole.right, 1, hole.sill + hole.head) / 2.0;
    return {fromWall[0] * (hole.right - hole.left), glm::normalize(fromWall[1]), fromWall[2] * (hole.head - hole.sill),
            fromWall * glm::dvec4(middle, 1)};
}

glm::dmat4 wallToScene(const WholeWall &wall) { return matrixBetween(wall.part, 0) * placementMatrix(wall.placement); }

/// What has become of an opening. One that was typed anew may have passed its neighbours.
std::optional<WallOpening> successor(const WholeWall &before, int opening, const WholeWall &now)
{
    const auto among = [](const WholeWall &wall) {
        return [&wall](const WallOpening &a) {
            return std::ranges::any_of(wall.openings, [&](const WallOpening &b) { return isNear(a, b); });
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
    std::vector<WholeWall> walls;
    for (const SceneObject &object : changing)
        for (const WholeWall &wall : wallsOf(object))
            if (std::ranges::none_of(walls, [&](const WholeWall &known) {
                    return known.part == wall.part && known.pieces == wall.pieces;
                }))
                walls.push_back(wall);
    for (const WholeWall &wall : walls)
        m_walls.push_back({wall, wallToScene(wall), {}});
    for (const auto &[part, wall, opening] : fittingsIn(walls))
        if (std::ranges::count(changing, part) == 0)
            m_walls[wall].fittings.push_back({part, part.placement(), matrixBetween(part.frame(), 0), opening,
                                              opening >= 0 ? walls[wall].openings[opening]
                                                           : openingFor(WallFrame(walls[wall]).boxOf(part.corners()))});
    std::erase_if(m_walls, [](const FittedWall &wall) { return wall.fittings.empty(); });
}

bool staysAtOneSide(const Box3 &box, const Placement &before, const Placement &now)
{
    if (before.scale == now.scale || glm::distance(before.rotation, now.rotation) > 1e-6)
        return false;
    const glm::dmat4 from = placementMatrix(before), to = placementMatrix(now);
    constexpr Vec3 Places[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {0, 0.5, 0}, {1, 0.5, 0}};
    constexpr double Play = 10; // mm; typed numbers are round, and a window beside a room's wall widens its box
    return std::ranges::any_of(Places, [&](const Vec3 &place) {
        const Vec3 point = glm::mix(box.min, box.max, place);
        return glm::distance(transformed(from, point), transformed(to, point)) < Play;
    });
}

WallOpening keptOpening(const Box3 &box, const glm::dmat4 &before, const glm::dmat4 &now, const WallOpening &hole)
{
    const auto isAsLong = [&](int axis) { return std::abs(glm::length(now[axis]) - glm::length(before[axis])) < 1e-6; };
    if (isAsLong(0) && isAsLong(2))
        return hole;
    const glm::dmat4 toNow = glm::inverse(now) * before;
    const Vec3 low = transformed(toNow, box.min + Vec3(hole.left, 0, hole.sill)) - box.min;
    const Vec3 high = transformed(toNow, box.min + Vec3(hole.right, 0, hole.head)) - box.min;
    WallOpening same{low.x, high.x, low.z, high.z};
    return bringInside(same.left, same.right) && bringInside(same.sill, same.head) ? same : hole;
}

void WallFittings::place(const FittedWall &wall, const Fitting &fitting, const WholeWall &now, const WallOpening &hole)
{
    const glm::dmat4 change = openingMatrix(now, wallToScene(now), hole) *
                              glm::inverse(openingMatrix(wall.start, wall.toScene, fitting.hole));
    const Placement to = carried(fitting.start, matrixBetween(0, fitting.part.frame()) * change * fitting.frameToScene);
    if (isFinite(to))
        fitting.part.setPlacement(to);
}

void WallFittings::follow() const
{
    for (const FittedWall &wall : m_walls) {
        const WholeWall now = wallNow(wall.start);
        const auto kept = [&, toScene = wallToScene(now)](const WallOpening &hole) {
            return keptOpening(now.box, wall.toScene, toScene, hole);
        };
        std::vector<WallOpening> openings = wall.start.openings;
        for (const Fitting &fitting : wall.fittings)
            if (fitting.opening >= 0)
                openings[fitting.opening] = kept(fitting.hole);
        const bool room = std::ranges::adjacent_find(openings, std::not_fn([](const auto &a, const auto &b) {
                                                         return a.right <= b.left + 1e-9;
                                                     })) == openings.end();
        if (!room)
            openings = wall.start.openings; // all are stretched with the wall
        if (!std::ranges::equal(openings, now.openings,
                                [](const WallOpening &a, const WallOpening &b) { return isNear(a, b); }))
            setWallOpenings(now, openings);
        for (const Fitting &fitting : wall.fittings)
            place(wall, fitting, now, fitting.opening >= 0 ? openings[fitting.opening] : kept(fitting.hole));
    }
}

void WallFittings::followOpenings() const
{
    for (const FittedWall &wall : m_walls) {
        const WholeWall now = wallNow(wall.start);
        for (const Fitting &fitting : wall.fittings)
            if (const auto hole = fitting.opening >= 0 ? successor(wall.start, fitting.opening, now) : std::nullopt)
                place(wall, fitting, now, *hole);
    }
}

void WallFittings::putBack() const
{
    for (const FittedWall &wall : m_walls) {
        setWallOpenings(wallNow(wall.start), wall.start.openings);
        for (const Fitting &fitting : wall.fittings)
            fitting.part.setPlacement(fitting.start);
    }
}

void fitInto(const std::vector<WholeWall> &walls)
{
    for (const FittingInWall &fitting : fittingsIn(walls))
        if (fitting.opening < 0 && !WallOpenings(fitting.part).isHeld())
            WallOpenings(fitting.part, true).AdjustWallShapesForPart();
}

double wallDirection(const WholeWall &wall, const SceneObject &part)
{
    Vec3 ends[] = {Vec3(0), rotationMatrix(wall.placement.rotation)[0] * 1000.0};
    Qmi_TransferPoints(ends, wall.part, part.frame());
    return atan2Degrees(ends[1].y - ends[0].y, ends[1].x - ends[0].x);
}

WallOpenings::WallOpenings(const SceneObject &moving)
    : m_part(moving), m_cuts(g_OpenWindowMode || (!moving.isShape() && isFitting(moving.part)))
{
    const Corners corners = moving.corners();
    for (const WallFrame &frame : wallsAround(moving))
        if (const WholeWall &wall = frame.wall(); frame.openingOf(corners) >= 0) {
            m_cutAt = corners;
            m_cutWalls.push_back({wall.part, wall.placement, {}});
            m_cuts = m_held = true;
            m_depth = (frame.boxOf(corners).min.y + frame.boxOf(corners).max.y) / 2;
        }
}

void WallOpenings::close()
{
    for (const CutWall &cut : std::exchange(m_cutWalls, {}))
        for (const WholeWall &wall : wallsWithin(cut.part)) { // joining pieces gives other walls new numbers
            if (wall.part != cut.part || !isNear(wall.placement, cut.placement))
                continue;
            std::vector<WallOpening> openings = wall.openings;
            if (const int own = WallFrame(wall).openingOf(*m_cutAt); own >= 0)
                openings.erase(openings.begin() + own);
            std::ranges::copy(cut.taken, std::back_inserter(openings));
            setWallOpenings(wall, openings);
            break;
        }
    m_cutAt.reset();
}

void WallOpenings::noteMove()
{
    if (const WallOpenings now(m_part); now.m_cutAt) {
        m_cutAt = now.m_cutAt;
        m_cutWalls = now.m_cutWalls;
    }
}

/// Coming from beside the wall, the part goes into the middle of its thickness and stays between its foot and its top,
/// a window that lay on the floor at its usual height.
void WallOpenings::settleIn(const WallFrame &wall, const std::vector<WallOpening> &free, Place place)
{
    constexpr double OnFloor = 100;
    const Box3 box = wall.boxOf(m_part.corners());
    const Vec3 size = box.max - box.min, middle = (box.min + box.max) / 2.0;
    const double height = std::abs(wall.wall().placement.scale.z);
    const bool isDoor = size.z * height >= HeadRoom;
    Vec3 way(0, place == Pulled ? m_depth - middle.y : 0, 0);
    if (!m_held) {
        const bool liesThere = !isDoor && isFitting(m_part.part) && box.min.z * height < OnFloor;
        const double foot = liesThere ? UsualLintel / height - size.z : box.min.z;
        way.y = m_depth - middle.y;
        way.z = std::clamp(foot, 0.0, std::max(0.0, 1 - size.z)) - box.min.z;
    }
    const auto hole = std::ranges::find_if(
        free, [&](const WallOpening &hole) { return hole.left < middle.x && middle.x < hole.right; });
    if (hole != free.end()) {
        way.x = (hole->left + hole->right) / 2 - middle.x;
        way.z = isDoor ? hole->sill - box.min.z : std::max(hole->head - box.max.z, -box.min.z);
    }
    const glm::dmat4 fromWall =
        matrixBetween(wall.wall().part, m_part.frame()) * placementMatrix(wall.wall().placement);
    Placement placement = m_part.placement();
    placement.position = glm::round((placement.position + glm::dmat3(fromWall) * way) * 1e6) / 1e6;
    if (way != Vec3(0) && isFinite(placement))
        m_part.setPlacement(placement);
}

void WallOpenings::AdjustWallShapesForPart(Place place)
{
    if (!m_cuts)
        return;
    close();
    const bool wasBlocked = std::exchange(m_blocked, false);
    constexpr double Pull = 300;
    bool isFirst = true;
    for (const WallFrame &frame : wallsAround(m_part, place == Pulled ? Pull : 0)) {
        const WholeWall &wall = frame.wall();
        Placement placement = m_part.placement();
        const double askew = std::remainder(placement.rotation.z - wallDirection(wall, m_part), 180);
        if (!isFirst && (std::abs(askew) > 1e-6 || !frame.holds(m_part.corners())))
            continue; // in a corner, the wall across the first one stays whole
        placement.rotation.z = cleanAngle(placement.rotation.z - askew);
        m_part.setPlacement(placement);

        if (std::exchange(isFirst, false) && place != Exact)
            settleIn(frame, freeOpenings(frame, m_part), place);
        const std::vector<WallOpening> free = freeOpenings(frame, m_part);
        std::vector<WallOpening> openings = wall.openings;
        std::erase_if(openings, [&](const WallOpening &hole) { return std::ranges::count(free, hole) > 0; });
        openings.push_back(openingFor(frame.boxOf(m_part.corners())));
        if (setWallOpenings(wall, openings)) {
            m_cutAt = m_part.corners();
            m_cutWalls.push_back({wall.part, wall.placement, free});
        } else {
            m_blocked = true;
        }
    }
    if (m_blocked != wasBlocked)
        RX_UICTL::ShowStatusMessage(m_blocked ? u"ほかのドアや窓の穴と重なるため、ここには穴を開けられません"_s
                                              : QString());
}

std::vector<WallOpenings> openingsOf(const std::vector<SceneObject> &moving)
{
    std::vector<WallOpenings> openings;
    if (std::ranges::any_of(moving, &SceneObject::isShape))
        return openings;
    for (const SceneObject &part : moving) {
        const auto wall = moving.size() > 1 ? wallOf(part.part) : std::nullopt;
        const auto bringsWall = [&](const SceneObject &other) { return isPartWithin(wall->part, other.part); };
        if (!wall || std::ranges::none_of(moving, bringsWall))
            openings.emplace_back(part);
    }
    return openings;
}

void adjustWalls(std::vector<WallOpenings> &openings, WallOpenings::Place place)
{
    for (WallOpenings &its : openings)
        its.close();
    for (WallOpenings &its : openings)
        its.AdjustWallShapesForPart(place);
}
