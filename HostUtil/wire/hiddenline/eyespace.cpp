/*
 * Turns a view into a matrix from the scene to the space of the eye, a set of limiting planes
 * there and, for perspectives, a matrix from places to the drawing. Parallel views build their
 * axes directly, while perspectives take theirs from the engine's projection. The limits from
 * distances and clip planes are added for both.
 */
#include "HostUtil/wire/hiddenline/eyespace.h"

#include "engine/views/projection.h"

#include <glm/gtc/matrix_access.hpp>
#include <glm/gtc/matrix_transform.hpp>

namespace hle
{
namespace
{
constexpr double NearestToEye = 0.01; // mm
constexpr double TallestPicture = 4;  // height by width

/// The projection of the perspective pane, so that lines and picture cover each other.
engine::Projection paneLike(const HleView &view, bool upright)
{
    engine::CameraData camera;
    camera.view.eye = view.eye;
    camera.view.direction = view.direction;
    camera.view.fieldOfView = view.angle;
    const engine::ViewAxes level = engine::viewAxes(camera.view);
    // The bank is the angle from the level up vector to the wanted one: an up equal to
    // `level.right` gives 90 degrees.
    camera.view.bank = glm::degrees(std::atan2(glm::dot(view.up, level.right), glm::dot(view.up, level.up)));
    return engine::cameraProjection(camera, 1, {}, upright);
}
} // namespace

EyeSpace::EyeSpace(const HleView &view, bool upright) : m_parallel(view.angle == 0)
{
    const Vec3 forward = glm::normalize(view.direction);
    if (m_parallel) {
        const Vec3 right = glm::normalize(glm::cross(forward, view.up));
        const glm::dmat3 axes(right, glm::cross(right, forward), forward);
        m_fromScene = glm::translate(glm::dmat4(glm::transpose(axes)), -view.eye);
    } else {
        const engine::Projection pane = paneLike(view, upright);
        // The pane looks along negative z, but depth here is positive. The lens gets the same
        // flip, so that both cancel out.
        const glm::dmat4 turnZ = glm::scale(glm::dmat4(1), {1, 1, -1}), lens = pane.projection * turnZ;
        m_fromScene = turnZ * pane.view;
        m_toDrawing = glm::dmat3x2(lens) * view.halfWidth;
        const glm::dvec4 x = glm::row(lens, 0), y = glm::row(lens, 1) / TallestPicture, w = glm::row(lens, 3);
        // A point is within the width while x lies between -w and w. Dividing y by TallestPicture
        // lets the height reach four times as far.
        m_limits = {{0, 0, 1, -NearestToEye}, w + x, w - x, w + y, w - y};
    }

    // Planes need the inverse transpose, so that a point keeps its height above a plane when both
    // are moved.
    const glm::dmat4 planesFromScene = glm::transpose(glm::inverse(m_fromScene));
    const double eyeDepth = glm::dot(forward, view.eye);
    if (view.nearDistance != 0 || view.farDistance != 0)
        m_limits.push_back(planesFromScene * glm::dvec4(forward, -eyeDepth - view.nearDistance));
    if (view.farDistance > view.nearDistance)
        m_limits.push_back(planesFromScene * glm::dvec4(-forward, eyeDepth + view.farDistance));
    for (const HlePlane &plane : view.planes)
        m_limits.push_back(planesFromScene * glm::dvec4(plane.a, plane.b, plane.c, plane.d));
}

bool EyeSpace::isSound() const
{
    const auto isFinite = [](const glm::dvec4 &v) { return std::isfinite(v.x + v.y + v.z + v.w); };
    // One point is enough, since a single entry that is no number spoils the sum.
    return isFinite(m_fromScene * glm::dvec4(1)) && std::ranges::all_of(m_limits, isFinite);
}

HleLine EyeSpace::drawn(const Segment &segment) const
{
    const glm::dvec2 from = m_toDrawing * Vec3(place(segment.from), 1), to = m_toDrawing * Vec3(place(segment.to), 1);
    return {from.x, from.y, to.x, to.y};
}

} // namespace hle
