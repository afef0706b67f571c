#include "main/core/fittings.h"

#include "engine/placement.h"
#include "engine/scene.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"

#include <algorithm>

WallFrame::WallFrame(const WholeWall &wall)
    : m_wall(wall), m_fromView(glm::inverse(placementMatrix(wall.placement)) *
                               matrixBetween(asLevel(EditSelection.CurrentParts), wall.part))
{
}

Box3 WallFrame::boxOf(const Corners &corners) const
{
    Box3 box{Vec3(INFINITY), Vec3(-INFINITY)};
    for (const Vec3 &corner : corners) {
        const Vec3 point = transformed(m_fromView, corner) - m_wall.box.min;
        box = {glm::min(box.min, point), glm::max(box.max, point)};
    }
    return box;
}

bool WallFrame::holds(const Corners &corners, double reach) const
{
    const Vec3 middle = transformed(m_fromView, (corners[0] + corners[7]) / 2.0) - m_wall.box.min;
    const double beside = std::max(0.5, reach / std::abs(m_wall.placement.scale.y));
    return middle.x > 0 && middle.x < 1 && middle.y >= -beside && middle.y <= 1 + beside && middle.z > 0 &&
           middle.z < 1;
}

int WallFrame::openingOf(const Corners &corners) const
{
    if (m_wall.openings.empty() || !holds(corners))
        return -1;
    const WallOpening own = openingFor(boxOf(corners));
    const Vec3 size = glm::abs(m_wall.placement.scale);
    const auto found = std::ranges::find_if(m_wall.openings, [&](const WallOpening &hole) {
        constexpr double Play = 20; // mm, for openings that were typed
        return std::max(std::abs(hole.left - own.left), std::abs(hole.right - own.right)) * size.x < Play &&
               std::max(std::abs(hole.sill - own.sill), std::abs(hole.head - own.head)) * size.z < Play;
    });
    return found != m_wall.openings.end() ? int(found - m_wall.openings.begin()) : -1;
}

bool WallFrame::coversMiddleOf(const WallFrame &other, const Corners &place) const
{
    Vec3 point = transformed(other.m_fromView, (place[0] + place[7]) / 2.0);
    point.y = (other.m_wall.box.min.y + other.m_wall.box.max.y) / 2;
    const double across = transformed(m_fromView * glm::inverse(other.m_fromView), point).y - m_wall.box.min.y;
    return across > 0 && across < 1;
}

std::optional<double> WallFrame::wayToOpening(const Ray &ray) const
{
    const Vec3 from = transformed(m_fromView, ray.origin) - m_wall.box.min;
    const Vec3 way = glm::dmat3(m_fromView) * glm::normalize(ray.direction);
    std::optional<double> nearest;
    for (const WallOpening &hole : m_wall.openings) {
        const Vec3 a = (Vec3(hole.left, 0, hole.sill) - from) / way, b = (Vec3(hole.right, 1, hole.head) - from) / way;
        const Vec3 enters = glm::min(a, b), leaves = glm::max(a, b);
        const double in = std::max({enters.x, enters.y, enters.z, 0.0}), out = std::min({leaves.x, leaves.y, leaves.z});
        if (in < out && (!nearest || in < *nearest))
            nearest = in;
    }
    return nearest;
}

WallOpening openingFor(const Box3 &boxInWall)
{
    const Vec3 low = glm::clamp(boxInWall.min, 0.0, 1.0), high = glm::clamp(boxInWall.max, 0.0, 1.0);
    return {low.x, high.x, low.z, high.z};
}

bool bringInside(double &from, double &to)
{
    const double length = to - from;
    if (!(length > 0 && length <= 1 + 1e-9))
        return false;
    from = std::clamp(from, 0.0, std::max(0.0, 1 - length));
    to = std::min(from + length, 1.0);
    return true;
}

std::vector<WholeWall> wallsOf(const SceneObject &object)
{
    if (!object.isShape())
        return wallsWithin(object.part);
    const WholeWall wall = wholeWall(object.frame(), object.shape);
    return wall.pieces.empty() ? std::vector<WholeWall>() : std::vector{wall};
}

std::vector<WallFrame> framesOf(const std::vector<WholeWall> &walls) { return {walls.begin(), walls.end()}; }

std::vector<WallFrame> wallsHolding(const SceneObject &part, const std::vector<WallFrame> &walls, double reach)
{
    const Corners corners = part.corners();
    struct Holding {
        bool isEmpty; // the part fills no opening there
        int distance; // in the tree
        double beside;
        const WallFrame *frame;
    };
    std::vector<Holding> holding;
    for (const WallFrame &frame : walls)
        if (const int owner = frame.wall().part; frame.holds(corners, reach) && !isPartWithin(owner, part.part)) {
            int distance = isPartWithin(part.part, owner) ? 0 : INT_MAX;
            for (int above = part.part; distance != INT_MAX && above != owner; above = Qmi_GetParentPartsIndex(above))
                ++distance;
            const Box3 box = frame.boxOf(corners);
            holding.push_back({frame.openingOf(corners) < 0, distance,
                               std::round(std::abs(box.min.y + box.max.y - 1) * frame.wall().placement.scale.y),
                               &frame});
        }
    std::ranges::stable_sort(holding, {},
                             [](const Holding &wall) { return std::tuple(wall.isEmpty, wall.distance, wall.beside); });
    std::vector<WallFrame> found;
    for (const Holding &next : holding)
        if (std::ranges::none_of(found,
                                 [&](const WallFrame &other) { return other.coversMiddleOf(*next.frame, corners); }))
            found.push_back(*next.frame);
    return found;
}

std::vector<FittingInWall> fittingsIn(const std::vector<WholeWall> &walls)
{
    std::vector<FittingInWall> fittings;
    const std::vector<WallFrame> frames = framesOf(walls), all = framesOf(wallsWithin(0));
    const auto placeOf = [&](const WallFrame &frame) {
        return std::ranges::find_if(walls,
                                    [&](const WholeWall &wall) {
                                        return wall.part == frame.wall().part && wall.pieces == frame.wall().pieces;
                                    }) -
               walls.begin();
    };
    for (std::vector<int> waiting = childrenOf(walls.empty() ? -1 : 0); !waiting.empty();) {
        const SceneObject part = SceneObject::Part(waiting.back());
        waiting.pop_back();
        const Corners corners = part.corners();
        std::optional<FittingInWall> found;
        if (std::ranges::any_of(frames, [&](const WallFrame &frame) { return frame.holds(corners); }))
            for (const WallFrame &frame : wallsHolding(part, all))
                if (const int opening = frame.openingOf(corners), place = int(placeOf(frame));
                    !found && place < std::ssize(walls) && (opening >= 0 || isFitting(part.part)))
                    found = {part, place, opening};
        if (found)
            fittings.push_back(*found);
        else
            std::ranges::copy(childrenOf(part.part), std::back_inserter(waiting));
    }
    return fittings;
}

glm::dmat4 matrixBetween(int from, int to)
{
    constexpr double Far = 10'000; // the directions lose no digits that matter
    Vec3 points[] = {{Far, 0, 0}, {0, Far, 0}, {0, 0, Far}, {0, 0, 0}};
    if (from != to)
        Qmi_TransferPoints(points, from, to);
    glm::dmat4 matrix(1);
    for (int axis = 0; axis < 3; ++axis)
        matrix[axis] = glm::dvec4((points[axis] - points[3]) / Far, 0);
    matrix[3] = glm::dvec4(points[3], 1);
    return matrix;
}

std::optional<WholeWall> wallOf(int fitting)
{
    const SceneObject part = SceneObject::Part(fitting);
    for (const WallFrame &wall : wallsHolding(part, framesOf(wallsWithin(0))))
        if (isFitting(fitting) || wall.openingOf(part.corners()) >= 0)
            return wall.wall();
    return {};
}

std::vector<int> fittingsIn(const SceneObject &object)
{
    std::vector<int> parts;
    for (const FittingInWall &fitting : fittingsIn(wallsOf(object)))
        parts.push_back(fitting.part.part);
    return parts;
}
