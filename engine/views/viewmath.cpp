/*
 * Converts views between an eye with a direction and a target with angles and a distance, turns
 * them, and places a camera so that a box fills a given share of the picture. The turns measure
 * against the axes of the view without its bank. The fitting is a search: it tries distances and
 * projects the corners of the box with cameraProjection, so it also holds for a shifted lens. All
 * functions return new values and leave their input alone.
 */
#include "engine/viewmath.h"

#include "engine/angles.h"
#include "engine/views/projection.h"

#include <glm/gtc/matrix_transform.hpp>

using namespace engine;

namespace
{
ViewAxes unbankedAxes(View view)
{
    view.bank = 0;
    return viewAxes(view);
}

/// How much of the picture the points take, 1 when they just fit; infinite when one lies behind the eye.
double shareOfPicture(const CameraData &camera, std::span<const Vec3> points, double proportions, bool upright)
{
    // The default depth range will do, since near and far affect only the depth, not the place or
    // w.
    const Projection projection = cameraProjection(camera, proportions, {}, upright);
    double share = 0;
    for (const Vec3 &point : points) {
        Vec2 place;
        if (!projection.toPicture(point, place))
            return std::numeric_limits<double>::infinity();
        share = std::max({share, std::abs(place.x), std::abs(place.y)});
    }
    return share;
}
} // namespace

View toView(const ViewAngles &angles)
{
    View view;
    view.direction = -unitVector(angles.elevation, angles.direction);
    view.eye = angles.target - angles.distance * view.direction;
    view.fieldOfView = angles.fieldOfView;
    view.bank = angles.bank;
    view.distance = angles.distance;
    view.name = angles.name;
    // Kept because a vertical direction alone no longer tells which way the picture is turned;
    // toAngles reads it back in that case.
    view.heading = angles.direction;
    return view;
}

ViewAngles toAngles(const View &view)
{
    const Vec3 back = -glm::normalize(view.direction);
    const double across = std::hypot(back.x, back.y);
    const bool vertical = across < VerticalView;
    ViewAngles angles;
    angles.elevation = atan2Degrees(back.z, across);
    angles.direction = vertical ? view.heading : atan2Degrees(back.y, back.x);
    angles.target = view.eye - view.distance * back;
    angles.fieldOfView = view.fieldOfView;
    angles.bank = view.bank;
    angles.distance = view.distance;
    angles.name = view.name;
    return angles;
}

View turnedAbout(const View &start, const Vec3 &pivot, double elevation, double direction)
{
    View result = start;
    result.direction = -unitVector(elevation, direction);
    result.heading = direction;
    // The offset of the eye is measured in the old axes and rebuilt in the new ones, so the pivot
    // keeps its distance and its place in the picture. The bank is equal on both sides and cancels
    // out.
    const ViewAxes before = unbankedAxes(start), after = unbankedAxes(result);
    const Vec3 toEye = start.eye - pivot;
    result.eye = pivot + after.right * glm::dot(before.right, toEye) + after.up * glm::dot(before.up, toEye) +
                 after.forward * glm::dot(before.forward, toEye);
    return result;
}

View turnedInPlace(const View &start, const Vec3 &axis, double degrees)
{
    const glm::dmat3 turn(glm::rotate(glm::dmat4(1.0), glm::radians(degrees), axis));
    const Vec3 up = turn * viewAxes(start).up;
    View result = start;
    result.direction = turn * glm::normalize(start.direction);
    const ViewAxes level = unbankedAxes(result);
    // Direction and heading cannot hold a roll, so the bank is measured anew as the angle of the
    // turned up axis from the level one. A turn about the line of sight changes nothing else.
    result.bank = atan2Degrees(glm::dot(up, level.right), glm::dot(up, level.up));
    return result;
}

CameraData engine::fitted(const CameraData &camera, const Box3 &box, double proportions, double fill, bool upright)
{
    const Vec3 middle = (box.min + box.max) * 0.5;
    const std::array<Vec3, 8> points = corners(box);
    const Vec3 forward = glm::normalize(camera.view.direction);
    const auto from = [&](double distance) {
        CameraData result = camera;
        result.view.distance = distance;
        result.view.eye = middle - forward * distance;
        // The search needs a perspective, where the share falls with the distance; in a parallel
        // picture it would not change.
        result.projection = PerspectiveView;
        return result;
    };
    double near = 0, far = std::max(1.0, glm::distance(box.min, box.max));
    // Doubles until the box fits, so that `far` fits and `near` does not. A corner behind the eye
    // counts as infinite and thus as too close. The limit ends the loop when no distance reaches
    // `fill`.
    while (shareOfPicture(from(far), points, proportions, upright) > fill && far < 1e12)
        far *= 2;
    // Sixty halvings come down to about the precision of a double. `far` stays on the side that
    // fits and is the one used.
    for (int step = 0; step < 60; ++step) {
        const double half = (near + far) / 2;
        (shareOfPicture(from(half), points, proportions, upright) > fill ? near : far) = half;
    }
    CameraData result = from(far);
    result.projection = camera.projection;
    if (result.projection == ParallelView) {
        const ViewAxes axes = viewAxes(result.view);
        // The area comes from the corner farthest from the middle: an offset of 900 with fill 0.9
        // gives a width of 2000, whose half of 1000 it fills to 0.9. `fill` must be above 0.
        result.width = result.height = 0;
        for (const Vec3 &point : points) {
            result.width = std::max(result.width, 2 * std::abs(glm::dot(point - middle, axes.right)) / fill);
            result.height = std::max(result.height, 2 * std::abs(glm::dot(point - middle, axes.up)) / fill);
        }
    }
    return result;
}

std::array<Vec3, 8> corners(const Box3 &box)
{
    std::array<Vec3, 8> points;
    // Each bit of i picks the high end of one axis: 5 is high x, low y, high z.
    for (int i = 0; i < 8; ++i)
        points[i] = {i & 1 ? box.max.x : box.min.x, i & 2 ? box.max.y : box.min.y, i & 4 ? box.max.z : box.min.z};
    return points;
}
