// Sizes of the panes, centre and scale of the orthographic ones, and the way between pixels and points.

#include "engine/views/panes.h"

#include "engine/angles.h"
#include "engine/core/state.h"
#include "engine/panelook.h"
#include "engine/scene/handles.h"
#include "engine/scene/tree.h"
#include "engine/viewmath.h"
#include "engine/views/cameras.h"
#include "engine/views/projection.h"

using namespace engine;

namespace
{
bool isPane(int pane) { return pane >= 0 && pane < 4; }
bool isOrthographic(int pane) { return pane >= 0 && pane < 3; }

// A side of 1 pixel counts as no size: panes begin at 1 x 1 and Qmi_SetScreenSize raises zero and
// negative sides to 1.
bool hasSize(int pane)
{
    const QSize size = state().view.panes[pane].size;
    return size.width() > 1 && size.height() > 1;
}

/// The proportions that the camera spans, 0 for those of any pane.
double frameOf(const CameraData &camera)
{
    const double frame = state().view.frame;
    // Without a set frame this returns 0 or less whatever area the camera has, and callers test
    // for > 0.
    if (camera.height <= 0 || frame <= 0)
        return frame;
    // A parallel camera with its own height needs no frame, as shownExtent already fits its area
    // into any picture. A perspective takes the wider of both: frame 1.5 and a camera of 1600 x
    // 900 give 1.78.
    return camera.projection == ParallelView ? 0 : std::max(frame, camera.width / camera.height);
}

// The unit factor is in hundredths of a mm per pane pixel: at 100, an 800 x 600 pane shows 800 x
// 600 mm. A picture of 1600 x 1200 for that pane has the scale 2, so 0.5 mm per pixel and the same
// area.
Vec2 shownArea(int pane, QSize picture)
{
    const double perPixel = scene().document->unitFactor / 100 / pictureScale(pane, picture);
    return {picture.width() * perPixel, picture.height() * perPixel};
}

Projection orthographic(int pane, QSize picture)
{
    const Box3 box = shownBox().value_or(Box3());
    const bool otherSide = state().view.panes[pane].otherSide;
    const int axis = depthAxis(pane);
    // The eye stands `room` outside the box and the range reaches as far beyond it. A box from 0
    // to 5000 gives room 15000, the eye at 20000 or -15000 and a range of 35000.
    const double size = box.max[axis] - box.min[axis];
    const double room = 10000 + size; // for symbols and guides around the scene
    // This must match the forward axes in orthographicProjection, or the scene would lie behind
    // the eye. Pane 0 looks along +Y and so starts at the low end, pane 1 along -X from the high
    // end, and pane 2 looks down from above.
    const bool fromBelow = pane == 0 ? !otherSide : pane == 1 && otherSide;
    Vec3 eye = scene().document->center;
    eye[axis] = fromBelow ? box.min[axis] - room : box.max[axis] + room;
    return orthographicProjection(pane, otherSide, eye, shownArea(pane, picture), {0, 2 * room + size});
}

/// The current camera with the look aside of a walk.
CameraData lookingAside(CameraData camera)
{
    const ViewState &view = state().view;
    if (view.tilt == 0 && view.pan == 0)
        return camera;
    const ViewAngles angles = toAngles(camera.view);
    // Staying short of 90 degrees keeps a horizontal part in the direction, so that `pan` still
    // counts: elevation 80 with tilt 20 stops at 89.9. The eye stays where it is.
    const double elevation = std::clamp(angles.elevation + view.tilt, -89.9, 89.9);
    camera.view.direction = -unitVector(elevation, angles.direction + view.pan);
    return camera;
}

/// Near and far distance that lose nothing of the scene and leave the depth buffer as fine as can be.
DepthRange automaticRange(const CameraData &camera)
{
    const Vec3 forward = glm::normalize(camera.view.direction);
    double nearest = std::numeric_limits<double>::max(), farthest = 1000;
    // The corners of a box bound the depth of everything inside it, so eight dot products are
    // enough.
    for (const Vec3 &corner : corners(shownBox().value_or(Box3()))) {
        const double depth = glm::dot(corner - camera.view.eye, forward);
        nearest = std::min(nearest, depth);
        farthest = std::max(farthest, depth);
    }
    const double far = 2 * farthest + 1e6;
    if (camera.projection == ParallelView)
        return {0, far};
    // A quarter of the nearest depth, but not below a 5000th of the farthest, itself held between
    // 1 and 50. Depths from 8000 to 20000 give near 2000; with the eye inside the box `nearest` is
    // negative and near becomes 4.
    return {std::max(nearest / 4, std::clamp(farthest / 5000, 1.0, 50.0)), far};
}

DepthRange cameraRange(const CameraData &camera)
{
    const ViewState &view = state().view;
    DepthRange range = automaticRange(camera);
    if (view.fixedClip) {
        // A perspective needs a near distance above 0, since its depth values collapse at 0. A
        // parallel view may even cut behind the eye.
        range.near = camera.projection == ParallelView ? view.nearClip : std::max(view.nearClip, 0.1);
        // A far clip not above near means no limit. Twice the near distance then keeps the range
        // from becoming empty when the section starts beyond the automatic far distance.
        range.far = view.farClip > range.near ? view.farClip : std::max(range.far, 2 * range.near);
    }
    return range;
}
} // namespace

std::optional<Box3> engine::shownBox()
{
    const int level = state().selection.currentPart;
    return state().history.cache().box(level, stretchMatrix(scene(), level));
}

double engine::landHeight(const Vec3 &eye)
{
    constexpr double Deepest = 600; // what reaches farther down is a cellar, unless one stands down there oneself
    const double lowest = state().history.cache().box(0, glm::dmat4(1.0)).value_or(Box3()).min.z;
    const auto seen = [](double height) { return transformed(viewMatrix(0), Vec3(0, 0, height)).z; };
    // A lowest point of -200 puts the land at -200, one of -4000 only at -600. An eye below that
    // level gets the land at -4000.
    const double land = seen(std::max(lowest, -Deepest));
    return eye.z < land ? seen(lowest) : land;
}

double engine::paneProportions(int pane)
{
    const QSize size = state().view.panes[pane].size;
    return double(size.width()) / size.height();
}

double engine::pictureScale(int pane, QSizeF picture)
{
    const QSizeF size = state().view.panes[pane].size;
    // The smaller ratio lets the whole pane fit: 800 x 600 in a picture of 1600 x 600 gives 1, and
    // the spare width shows more of the scene.
    return hasSize(pane) ? std::min(picture.width() / size.width(), picture.height() / size.height()) : 1;
}

CameraData engine::framed(const CameraData &camera)
{
    const double frame = frameOf(camera);
    return frame > 0 && hasSize(3) ? refitted(camera, frame, paneProportions(3)) : camera;
}

CameraData engine::framed(const CameraData &camera, double proportions)
{
    // Two steps: first from the frame to the pane, then from the pane to the picture. With frame
    // 1.5, pane 2 and picture 3, the tangent of half the field of view grows by 2 / 1.5 and then
    // by 3 / 2, so it doubles.
    return hasSize(3) ? refitted(framed(camera), paneProportions(3), proportions) : camera;
}

void Qmi_ResizePerspective(int width, int height)
{
    double &frame = state().view.frame;
    // Both values describe the pane before the change, so they must be read before
    // Qmi_SetScreenSize. `seen` tells how much wider than its frame the pane has shown the scene.
    const double before = paneProportions(3), spanned = frameOf(scene().document->camera);
    const double seen = spanned > 0 ? std::max(before / spanned, 1.0) : 1;
    const bool wasShown = hasSize(3);
    Qmi_SetScreenSize(3, width, height);
    // This keeps the scale across a resize. With frame 1.5, going from 2 to 2.5 leaves 2 / 1.33 =
    // 1.5, and going from 2 to 1 gives 0.75, so the same width stays in view. A first real size
    // leaves the frame alone, as 1 x 1 has no meaningful proportions.
    if (wasShown)
        frame = std::min(paneProportions(3), before) / seen;
}

int Qmi_SpanPicture(int list, int index, double proportions)
{
    const CameraData *view = camera(list, index);
    if (!view || !hasSize(3))
        return -1;
    const double picture = proportions > 0 ? proportions : paneProportions(3);
    CameraData spanning = framed(*view, picture);
    // A perspective uses only the ratio of the two, which frameOf reads back as the proportions
    // that the widened field of view already covers.
    const Vec2 extent = spanning.projection == ParallelView ? shownExtent(spanning, picture) : Vec2(picture, 1);
    spanning.width = extent.x;
    spanning.height = extent.y;
    setCamera(list, index, spanning);
    return 0;
}

bool engine::keepsUpright() { return Qmi_GetDrawOption(UprightLines) != 0 && !state().view.fixedClip; }

int engine::depthAxis(int pane) { return pane == 0 ? 1 : pane == 1 ? 0 : 2; }

Projection engine::pictureProjection(int pane, QSize picture)
{
    if (isOrthographic(pane))
        return orthographic(pane, picture);
    const double proportions = double(picture.width()) / picture.height();
    const CameraData camera = framed(lookingAside(scene().document->camera), proportions);
    return cameraProjection(camera, proportions, cameraRange(camera), keepsUpright());
}

Projection engine::paneProjection(int pane) { return pictureProjection(pane, state().view.panes[pane].size); }

QSize Qmi_GetScreenSize(int pane) { return isPane(pane) ? state().view.panes[pane].size : QSize(); }

int Qmi_SetScreenSize(int pane, int width, int height)
{
    if (!isPane(pane))
        return -1;
    // At least 1 x 1, so that divisions by the size stay finite.
    state().view.panes[pane].size = QSize(width, height).expandedTo({1, 1});
    return 0;
}

double Qmi_GetUnitFactor() { return scene().document->unitFactor; }

void Qmi_SetUnitFactor(double mm)
{
    if (mm > 0 && std::isfinite(mm))
        editDocument([&](DocumentData &document) { document.unitFactor = mm; });
}

Vec3 Qmi_GetTheCenter() { return scene().document->center; }

void Qmi_SetTheCenter(const Vec3 &center)
{
    // The sum is finite only if each part is, so one test covers all three.
    if (std::isfinite(center.x + center.y + center.z))
        editDocument([&](DocumentData &document) { document.center = center; });
}

void Qmi_SetOtherSideViewFlag(int pane, bool otherSide)
{
    if (pane == 0 || pane == 1)
        state().view.panes[pane].otherSide = otherSide;
}

int Qmi_GetVirtualCoordinates(int pane, double x, double y, PanePoint &result)
{
    if (!isPane(pane) || !std::isfinite(x) || !std::isfinite(y))
        return -1;
    const QSize size = state().view.panes[pane].size;
    const Projection projection = paneProjection(pane);
    // Pixels count down from the top left, the picture goes up from -1 to 1: in an 800 x 600 pane,
    // (200, 150) becomes (-0.5, 0.5).
    Ray ray = projection.ray({2 * x / size.width() - 1, 1 - 2 * y / size.height()});
    const ViewState &view = state().view;
    // In a section the ray starts on the near plane, not at the eye. A slanted ray needs more
    // length to get there: near 1000 at 60 degrees off the middle takes 2000. The middle ray is
    // the line of sight here because keepsUpright is off in a section.
    if (pane == 3 && view.fixedClip) {
        const Vec3 forward = projection.ray({0, 0}).direction;
        ray.origin += ray.direction * (std::max(view.nearClip, 0.0) / glm::dot(ray.direction, forward));
    }
    result.ray = ray;
    result.point = projection.parallel ? ray.origin : ray.origin + ray.direction * 100.0;
    return 0;
}

bool Qmi_GetPosInWindow(int pane, const Vec3 &point, double &x, double &y)
{
    if (!isPane(pane))
        return false;
    const Projection projection = paneProjection(pane);
    Vec2 place;
    // In a parallel picture toPicture accepts points behind the eye, so pane 3 also tests the
    // depth: the eye looks along -z. Points beside the pane still succeed, with x and y outside
    // its size.
    if (!projection.toPicture(point, place) || (pane == 3 && (projection.view * glm::dvec4(point, 1)).z > 0))
        return false;
    const QSize size = state().view.panes[pane].size;
    x = (place.x + 1) / 2 * size.width();
    y = (1 - place.y) / 2 * size.height();
    return true;
}

int Qmi_GetVirtualWindowSize(int pane, double &width, double &height)
{
    if (!isOrthographic(pane))
        return -1;
    const Vec2 area = shownArea(pane, state().view.panes[pane].size);
    width = area.x;
    height = area.y;
    return 0;
}

int Qmi_GetClippingMode() { return state().view.fixedClip ? 1 : 0; }

void Qmi_SetClippingMode(int mode)
{
    ViewState &view = state().view;
    // Distances are reset unless a section stays on, so near and far can be set one after the
    // other without losing the first.
    if (mode != 1 || !view.fixedClip) {
        view.nearClip = 1;
        view.farClip = 0;
    }
    view.fixedClip = mode == 1;
}

void Qmi_SetFixedNearClip(double distance)
{
    // The mode comes first, as switching it on resets both distances. A distance that is not
    // finite still turns the section on.
    Qmi_SetClippingMode(1);
    if (std::isfinite(distance))
        state().view.nearClip = distance;
}

void Qmi_SetFixedFarClip(double distance)
{
    Qmi_SetClippingMode(1);
    if (std::isfinite(distance))
        state().view.farClip = distance;
}

double Qmi_GetNearClip(int mode)
{
    return mode == 1 ? state().view.nearClip : automaticRange(scene().document->camera).near;
}
double Qmi_GetFarClip(int mode) { return mode == 1 ? state().view.farClip : 0; }
