/*
 * Turns a camera or an orthographic pane into a view matrix, a lens matrix and an eye, and leads
 * back from places in the picture to rays. The axes of the view come first; lookFrom makes the
 * view matrix from them and lens the projection. For upright lines shiftLens changes both the axes
 * and the lens, so it has to run before lookFrom. How much a camera shows is settled separately by
 * shownExtent and refitted. Nothing here keeps state between calls.
 */
#include "engine/views/projection.h"

#include <glm/gtc/constants.hpp>

namespace engine
{

namespace
{
double radians(double degrees) { return glm::radians(degrees); }
// The field of view spans the width; 90 degrees give 1. The limits keep the tangent positive and
// finite.
double halfWidth(const View &view) { return std::tan(radians(std::clamp(view.fieldOfView, 0.1, 179.0)) / 2); }

Vec3 levelRight(const View &view, const Vec3 &forward)
{
    const double across = std::hypot(forward.x, forward.y);
    if (across >= VerticalView)
        return {forward.y / across, -forward.x / across, 0};
    // Straight up or down there is no horizontal part to turn by a quarter, so the heading takes
    // its place. It points from the target back to the eye: heading 0 gives right = (0, 1, 0), as
    // a slightly tilted view would.
    const double heading = radians(view.heading);
    return {-std::sin(heading), std::cos(heading), 0};
}

glm::dmat4 lookFrom(const Vec3 &eye, const ViewAxes &axes)
{
    // The transpose is the inverse only because the axes are perpendicular unit vectors. The eye
    // is moved to the origin before the turn.
    const glm::dmat4 turn = glm::transpose(
        glm::dmat4(glm::dvec4(axes.right, 0), glm::dvec4(axes.up, 0), glm::dvec4(-axes.forward, 0), {0, 0, 0, 1}));
    return turn * glm::dmat4({1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, glm::dvec4(-eye, 1));
}

/// Eye to picture: at the distance 1 (perspective) or anywhere (parallel) `half` units reach its edges.
glm::dmat4 lens(Vec2 half, const DepthRange &range, bool parallel)
{
    // Near goes to -1 and far to 1, so the two must differ. A parallel range of 0 to 100 maps z =
    // -100 to 2 - 1 = 1.
    const double depth = range.far - range.near;
    glm::dmat4 m(0.0);
    m[0][0] = 1 / half.x;
    m[1][1] = 1 / half.y;
    if (parallel) {
        m[2][2] = -2 / depth;
        m[3][2] = -(range.far + range.near) / depth;
        m[3][3] = 1;
    } else {
        m[2][2] = -(range.far + range.near) / depth;
        m[3][2] = -2 * range.far * range.near / depth;
        // Puts the depth in front of the eye into w, which toPicture divides by and tests.
        m[2][3] = -1;
    }
    return m;
}

/// A picture plane that stands upright although the view is pitched: the picture is shifted up or down instead.
/// Towards the vertical, where no upright plane shows the target, the plane leans over again.
glm::dmat4 shiftLens(const View &view, ViewAxes &axes)
{
    View unbanked = view;
    unbanked.bank = 0;
    axes = viewAxes(unbanked);
    const double pitch = std::asin(std::clamp(axes.forward.z, -1.0, 1.0));
    // The shift follows the pitch up to 45 degrees and falls back to 0 at 90. Pitch -30 shifts by
    // -30 and leaves the plane upright; pitch -60 also shifts by -30, and the plane leans by the
    // other 30.
    const double shift = std::copysign(std::min(std::abs(pitch), glm::half_pi<double>() - std::abs(pitch)), pitch);
    const Vec3 up = axes.up, forward = axes.forward;
    axes.forward = forward * std::cos(shift) - up * std::sin(shift);
    axes.up = up * std::cos(shift) + forward * std::sin(shift);

    glm::dmat4 move(1.0);
    // A target at distance d has only the depth d * cos(shift) along the new forward axis. Scaling
    // by the same cosine keeps its size, and the shift below brings it back to the middle.
    move[0][0] = move[1][1] = std::cos(shift);
    move[2][1] = std::sin(shift); // up by tan(shift) for each unit of depth, which is -z
    const double bank = radians(view.bank);
    glm::dmat4 turn(1.0);
    turn[0][0] = turn[1][1] = std::cos(bank);
    turn[0][1] = std::sin(bank);
    turn[1][0] = -std::sin(bank);
    // The bank turns the picture last, so that the shift runs along the unbanked up axis.
    return turn * move;
}
} // namespace

ViewAxes viewAxes(const View &view)
{
    const Vec3 forward = glm::normalize(view.direction);
    const Vec3 right = levelRight(view, forward);
    const Vec3 up = glm::cross(right, forward);
    const double bank = radians(view.bank);
    return {right * std::cos(bank) - up * std::sin(bank), up * std::cos(bank) + right * std::sin(bank), forward};
}

bool Projection::toPicture(const Vec3 &point, Vec2 &place) const
{
    const glm::dvec4 at = projection * (view * glm::dvec4(point, 1));
    if (at.w <= 0)
        return false;
    place = {at.x / at.w, at.y / at.w};
    return true;
}

Ray Projection::ray(Vec2 place) const
{
    // Any depth would do, as all points behind one place lie on the same line. The inverse also
    // undoes a shifted lens.
    const glm::dvec4 at = glm::inverse(projection) * glm::dvec4(place.x, place.y, 0, 1);
    const glm::dmat3 toScene = glm::transpose(glm::dmat3(view));
    if (parallel)
        return {eye + toScene * Vec3(at.x, at.y, 0), toScene * Vec3(0, 0, -1)};
    return {eye, toScene * glm::normalize(Vec3(at) / at.w)};
}

Vec2 shownExtent(const CameraData &camera, double proportions)
{
    const bool parallel = camera.projection == ParallelView;
    // A parallel camera without a width of its own shows what a perspective covers at the target:
    // distance 5000 at 90 degrees gives 10000.
    double width = parallel && camera.width > 0 ? camera.width : 2 * camera.view.distance * halfWidth(camera.view);
    if (parallel && camera.height > 0)
        width = std::max(width, camera.height * proportions);
    // Written this way the test also catches NaN.
    if (!(width > 0))
        width = 1;
    return {width, width / proportions};
}

CameraData refitted(CameraData camera, double from, double to)
{
    if (camera.projection == ParallelView) {
        const Vec2 extent = shownExtent(camera, from);
        camera.width = extent.x;
        camera.height = extent.y;
    } else if (to > from) {
        // Only a wider picture needs a wider angle: 90 degrees from 1.5 to 3 become 126.9. In a
        // narrower one the width stays and lens adds height.
        camera.view.fieldOfView = 2 * glm::degrees(std::atan(halfWidth(camera.view) * to / from));
    }
    return camera;
}

Projection cameraProjection(const CameraData &camera, double proportions, const DepthRange &range, bool upright)
{
    Projection result;
    result.eye = camera.view.eye;
    result.parallel = camera.projection == ParallelView;
    ViewAxes axes = viewAxes(camera.view);
    if (result.parallel) {
        const Vec2 extent = shownExtent(camera, proportions);
        result.projection = lens({extent.x / 2, extent.y / 2}, range, true);
    } else {
        const double half = halfWidth(camera.view);
        result.projection = lens({half, half / proportions}, range, false);
        if (upright)
            result.projection = result.projection * shiftLens(camera.view, axes);
    }
    result.view = lookFrom(result.eye, axes);
    return result;
}

Projection orthographicProjection(int pane, bool otherSide, const Vec3 &eye, Vec2 extent, const DepthRange &range)
{
    static const ViewAxes sides[] = {
        {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}}, {{0, 1, 0}, {0, 0, 1}, {-1, 0, 0}}, {{1, 0, 0}, {0, 1, 0}, {0, 0, -1}}};
    ViewAxes axes = sides[std::clamp(pane, 0, 2)];
    // Turning both axes is half a turn about the vertical; turning one alone would mirror the
    // picture.
    if (otherSide && pane != 2) {
        axes.right = -axes.right;
        axes.forward = -axes.forward;
    }
    return {lookFrom(eye, axes), lens({extent.x / 2, extent.y / 2}, range, true), eye, true};
}

} // namespace engine
