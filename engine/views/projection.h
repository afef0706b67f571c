#pragma once
// How a picture shows the scene: from a camera and the proportions of a pane to matrices and rays.
// Drawing, pane coordinates and picks all come from here, so they always agree.

#include "engine/data/scenedata.h"

namespace engine
{

/// A unit direction with less than this across the vertical looks straight up or down.
constexpr double VerticalView = 1e-7;

/// The axes of a view: unit vectors to the right and up in the picture and along the line of sight.
struct ViewAxes {
    Vec3 right, up, forward;
};
ViewAxes viewAxes(const View &view);

/// Near and far distance from the eye along the line of sight, in mm.
struct DepthRange {
    double near = 10, far = 1e6;
};

struct Projection {
    glm::dmat4 view{1.0};       // scene to eye: x right, y up, looking along -z; turns and moves only
    glm::dmat4 projection{1.0}; // eye to picture, as OpenGL takes it: -1 to 1 on each axis
    Vec3 eye{0, 0, 0};
    bool parallel = false;

    /// Where a point appears, from -1 (left, bottom) to 1. False for a point behind the eye.
    bool toPicture(const Vec3 &point, Vec2 &place) const;
    /// The line of sight through a place of the picture, with a unit direction. It starts at the eye, in a
    /// parallel picture in the plane through the eye across the line of sight.
    Ray ray(Vec2 place) const;

    bool operator==(const Projection &) const = default;
};

/// The area in mm that a parallel view really shows in a picture of these proportions (width / height).
Vec2 shownExtent(const CameraData &camera, double proportions);

/// `upright` keeps upright lines of the scene upright in a perspective picture, as a shifted lens does.
/// The camera for a picture of the proportions `to` that shows, at one scale, all that it shows in one of `from`.
CameraData refitted(CameraData camera, double from, double to);

Projection cameraProjection(const CameraData &camera, double proportions, const DepthRange &range,
                            bool upright = false);

/// Orthographic pane 0 to 2, showing `extent` mm with the eye in the middle.
Projection orthographicProjection(int pane, bool otherSide, const Vec3 &eye, Vec2 extent, const DepthRange &range);

/// The pane as it is now: camera with its look aside, size, section and draw options.
Projection paneProjection(int pane);
/// All that the pane shows in a picture of any size, with more around it where that has room.
Projection pictureProjection(int pane, QSize picture);

/// The camera moved along its line of sight, which goes through the middle of the box, until the box takes the
/// share `fill` of the picture.
CameraData fitted(const CameraData &camera, const Box3 &box, double proportions, double fill, bool upright);

} // namespace engine
