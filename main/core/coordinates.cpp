#include "main/core/coordinates.h"

#include "engine/placement.h"

namespace
{
Vec3 spatial(const Vec3 &point) { return point; }
Vec3 spatial(const Vec2 &point) { return {point.x, point.y, 0}; }

Vec3 middleOf(const auto &points)
{
    Vec3 low(0), high(0);
    for (const auto &point : points) {
        const Vec3 place = spatial(point.point);
        low = &point == &points.front() ? place : glm::min(low, place);
        high = &point == &points.front() ? place : glm::max(high, place);
    }
    return (low + high) / 2.0;
}
} // namespace

Vec3 anglesOf(const glm::dmat3 &m)
{
    const double level = std::hypot(m[0][0], m[0][1]);
    if (level < 1e-9)
        return {0, atan2Degrees(-m[0][2], 0), atan2Degrees(-m[1][0], m[1][1])};
    return {atan2Degrees(m[1][2], m[2][2]), atan2Degrees(-m[0][2], level), atan2Degrees(m[0][1], m[0][0])};
}

Placement placementIn(const Placement &placement, int from, int to)
{
    const glm::dmat3 turn = rotationMatrix(placement.rotation);
    const Vec3 &origin = placement.position;
    Vec3 points[] = {origin, origin + turn[0], origin + turn[1], origin + turn[2]};
    Qmi_TransferPoints(points, from, to);
    const Vec3 x = points[1] - points[0], y = points[2] - points[0], z = points[3] - points[0];
    if (glm::distance(x, turn[0]) + glm::distance(y, turn[1]) + glm::distance(z, turn[2]) < 1e-7)
        return {points[0], placement.rotation, placement.scale};
    const Vec3 along = glm::normalize(x), up = glm::normalize(glm::cross(x, y)), across = glm::cross(up, along);
    const Vec3 stretch(glm::dot(x, along), glm::dot(y, across), glm::dot(z, up));
    return {points[0], anglesOf({along, across, up}), placement.scale * stretch};
}

Placement inMotion(const Placement &rest, const MotionKey &key, int frame)
{
    Placement real = placementIn(rest, frame, asLevel(frame));
    real.rotation += key.rotation;
    real.scale *= key.scale;
    const Placement there = placementIn(real, asLevel(frame), frame);
    return {rest.position + rotationMatrix(rest.rotation) * key.position, there.rotation, there.scale};
}

Vec3 positionPoint(const ShapeParameters &parameters)
{
    if (const auto *sweep = std::get_if<SweepParameter>(&parameters))
        return middleOf(sweep->path);
    if (const auto *pull = std::get_if<PullParameter>(&parameters))
        return middleOf(pull->section) / 2.0;
    if (const auto *revolved = std::get_if<RevolveParameter>(&parameters))
        return {0, 0, middleOf(revolved->section).y / 2};
    return Vec3(0);
}
