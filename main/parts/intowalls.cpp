#include "main/parts/placer.h"

#include "engine/angles.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "main/core/camera.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"
#include "main/parts/wallopenings.h"

#include <algorithm>

static constexpr double Breast = 1000; // above the floor: where a storey's walls are

std::optional<PickHit> Placer::openingAt(QPointF pixel, const std::vector<WallFrame> &walls) const
{
    const Ray ray = rayAt(m_spot.pane, pixel);
    std::optional<PickHit> nearest;
    for (const WallFrame &frame : walls)
        if (const auto way = frame.wayToOpening(ray); way && (!nearest || *way < nearest->distance))
            nearest = {.part = frame.wall().part,
                       .model = frame.wall().model,
                       .shape = frame.wall().pieces.front(),
                       .distance = *way,
                       .point = ray.origin + glm::normalize(ray.direction) * *way};
    return nearest;
}

/// In the plan a wall is a few pixels thick, so one near the pointer counts, of the chosen storey first: it may stand
/// there without a floor.
std::optional<PickHit> Placer::wallUnderPointer() const
{
    constexpr int Reach = 16;
    if (m_spot.pane != PaneTop)
        return wallNear(0, {});
    const auto chosen = isStoreyChosen() ? wallNear(Reach, baseHeight() + Breast) : std::nullopt;
    return chosen ? chosen : wallNear(Reach, storeyBeside(m_ray.origin).floor + Breast);
}

/// Whether the pane draws the wall: its openings alone can't tell.
bool Placer::isShown(const WholeWall &wall) const
{
    const Corners corners = WallFrame(wall).corners();
    const Vec3 inWall = glm::mix(corners[4], corners[3], 0.02); // near its upper end, where it has no opening
    const Vec3 way = m_spot.pane == PanePerspective ? inWall - m_ray.origin : m_ray.direction;
    return std::ranges::any_of(shownThere({inWall - way, way}), [&](const PickHit &hit) {
        return hit.model == wall.model && std::ranges::count(wall.pieces, hit.shape) > 0;
    });
}

/// Within this many pixels. With a height all walls that stand there count, and no others. An opening is as good as the
/// wall around it.
std::optional<PickHit> Placer::wallNear(int reach, std::optional<double> height) const
{
    const auto isMeant = [&](const PickHit &hit) {
        if (!isWallShape(hit.model, hit.shape) || !height)
            return isWallShape(hit.model, hit.shape);
        const Box3 wall = SceneObject::Shape(hit.model, hit.shape).viewBox();
        return wall.min.z < *height && *height < wall.max.z;
    };
    // Furniture stands before the wall that is meant. In the plan floors and ceilings hide none.
    const auto endsSight = [&](const PickHit &hit) { return !height && (isWall(hit) || !isThing(objectOf(hit))); };
    std::vector<WholeWall> withOpenings = wallsWithin(EditSelection.CurrentParts);
    std::erase_if(withOpenings, [&](const WholeWall &wall) {
        return wall.openings.empty() || liesIn(wall.part, isHiddenLevel) || (!height && !isShown(wall)) ||
               !isMeant({.part = wall.part, .model = wall.model, .shape = wall.pieces.front()});
    });
    const std::vector<WallFrame> frames = framesOf(withOpenings);
    for (double distance = 0; distance <= reach; distance += 0.5)
        for (const QPointF way : {QPointF(1, 0), QPointF(-1, 0), QPointF(0, 1), QPointF(0, -1)}) {
            const QPointF pixel = m_spot.position + way * distance;
            const Ray ray = rayAt(m_spot.pane, pixel);
            const std::vector<PickHit> hits = height ? wholeHouseAlong(ray, itself()) : shownThere(ray);
            const auto hit = std::ranges::find_if(hits, [&](const PickHit &h) { return isMeant(h) || endsSight(h); });
            const auto opening = openingAt(pixel, frames);
            if (opening && (hit == hits.end() || opening->distance < hit->distance))
                return opening;
            if (hit != hits.end() && isMeant(*hit))
                return *hit;
        }
    return {};
}

std::optional<Vec3> Placer::fitIntoWall()
{
    const auto hit = wallUnderPointer();
    if (!hit)
        return {};
    const WholeWall wall = wholeWall(hit->part, hit->shape);
    turnTo(wallDirection(wall, m_part));

    const WallFrame frame(wall);
    const Corners &corners = frame.corners();
    const Vec3 start = (corners[0] + corners[2]) / 2.0, end = (corners[1] + corners[3]) / 2.0;
    const double length = glm::distance(start, end);
    const Vec3 along = (end - start) / length, pointed = snapped(hit->point, m_axis);
    const Box3 own = m_part.ownBox();
    const double margin = std::min((own.max.x - own.min.x) * std::abs(m_part.realPlacement().scale.x), length) / 2;
    Vec3 middle = start + along * std::clamp(glm::dot(pointed - start, along), margin, length - margin);

    const double floor = floorAtWall(frame, middle, itself());
    const double lowest = floor + m_half.z, highest = std::max(lowest, corners[4].z - m_half.z);
    const bool seenFromAbove = m_spot.pane == PaneTop || facesUp(*hit);
    const double height = seenFromAbove ? floor + UsualLintel - m_half.z : pointed.z;
    middle.z = 2 * m_half.z >= HeadRoom ? lowest : std::clamp(height, lowest, highest);
    moveTo(middle);
    return hit->point;
}

bool Placer::fitOntoWall()
{
    const PickHit hit = pointedAt();
    if (!isWall(hit) || facesUp(hit) || facesDown(hit))
        return false;
    const Vec3 along = m_part.fromView(glm::cross(Up, hit.normal) * 1000.0) - m_part.fromView(Vec3(0));
    turnTo(atan2Degrees(along.y, along.x));
    const double lowest = storeyAtWall(hit.point + hit.normal * InFront, hit.normal, itself()) + m_half.z;
    const bool isDoor = 2 * m_half.z >= HeadRoom && hit.point.z < lowest + HeadRoom; // else no floor is behind it
    moveTo(Vec3(glm::dvec2(hit.point), isDoor ? lowest : std::max(lowest, hit.point.z)));
    return true;
}

/// Or the other way round. What lies in a resized part is still as large afterwards.
void Placer::turnTo(double direction)
{
    const Vec3 size = m_part.realPlacement().scale;
    Placement placement = m_part.placement();
    placement.rotation.z = cleanAngle(std::remainder(direction, 180));
    m_part.setPlacement(placement);
    placement = m_part.realPlacement();
    placement.scale = size;
    m_part.setPlacement(m_part.fromReal(placement));
    measure();
}

double floorAtWall(const WallFrame &wall, const Vec3 &place, std::span<const SceneObject> without)
{
    constexpr double Beside = 20, Sill = 500; // a slab may have been drawn around the foot of the wall
    const Corners &corners = wall.corners();
    const Vec3 out = (corners[2] - corners[0]) * (0.5 + Beside / wall.size().y);
    double floor = corners[0].z;
    for (const Vec3 &side : {out, -out})
        if (const double slab = spaceAt({place.x + side.x, place.y + side.y, corners[0].z + Sill}, without).floor;
            slab < corners[0].z + Sill)
            floor = std::max(floor, slab);
    return floor;
}
