#include "main/views/cameramoves.h"

#include "engine/angles.h"
#include "engine/motion.h"
#include "engine/scene.h"
#include "engine/viewmath.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"

namespace
{

constexpr double NarrowestAngle = 20, WidestAngle = 140;
constexpr double NearestZoom = 1000;                   // mm; nearer things don't slow the wheel down any further
constexpr double FarthestZoom = 1e7;                   // mm from the eye
constexpr double FinestScale = 1, CoarsestScale = 1e6; // mm for 100 pixels

/// Looking around is free; only a walk is stopped by walls and kept on the floor.
class FreeFlight
{
public:
    FreeFlight()
    {
        Qmi_GetWalkThroughMode(m_collision, m_kind);
        Qmi_SetWalkThroughMode(false, WalkFlying);
    }
    ~FreeFlight() { Qmi_SetWalkThroughMode(m_collision, m_kind); }

private:
    bool m_collision = true;
    int m_kind = WalkOnFloors;
};

/// The part of a way that an orthographic pane shows.
Vec3 inPane(int pane, Vec3 way)
{
    way[pane == PaneFront ? 1 : pane == PaneSide ? 0 : 2] = 0;
    return way;
}

Vec3 fromEye(int pane, QPointF pixel) { return inPane(pane, rayAt(pane, pixel).origin - currentView().eye); }

Vec3 middleOfScene()
{
    Box3 box;
    Qmi_GetCurrentBoundary(box);
    return (box.min + box.max) * 0.5;
}

/// The point of the line of sight that is nearest to the middle of the scene. Inside the house that may lie behind
/// the eye, and the scene would turn against the pointer: then the target serves.
Vec3 orbitPivot(const View &view)
{
    const double ahead = glm::dot(middleOfScene() - view.eye, view.direction);
    return view.eye + view.direction * (ahead > 0 ? ahead : view.distance);
}

/// Nobody looks around from below the ground, unless he was there, or looks at a cellar.
double lowestEye(const View &start, const Vec3 &place)
{
    constexpr double Cellar = 500; // so far below
    const double lowest = lowestEyeAt(place);
    const std::vector<PickHit> ahead = pickEverywhere({start.eye, start.direction});
    const bool looksBelow = !ahead.empty() && ahead.front().point.z < lowest - Cellar;
    return looksBelow ? -HUGE_VAL : std::min(lowest, start.eye.z);
}

void keepAboveGround(const Camera &start)
{
    View view = currentView();
    if (const double lowest = lowestEye(start.view, view.eye); !start.parallel && view.eye.z < lowest) {
        view.eye.z = lowest;
        Qmi_SetView(CurrentView, 0, view);
    }
}

/// Also from a balcony, or close before a wall.
bool goesThroughRooms(const Vec3 &eye, const Vec3 &pivot)
{
    constexpr int Places = 36;
    const double radius = std::hypot(eye.x - pivot.x, eye.y - pivot.y);
    for (int i = 0; i < Places; ++i)
        if (isBetweenWalls(Vec3(pivot.x, pivot.y, eye.z) + unitVector(0, i * 360.0 / Places) * radius))
            return true;
    return false;
}

/// Round the house, as low as the ground.
void orbit(const Camera &start, QPointF way)
{
    const Vec3 pivot = orbitPivot(start.view);
    Qmi_RotateViewAgainstSelection(start.view, pivot, way.x(), way.y());
    const View view = currentView();
    const double lowest = lowestEye(start.view, view.eye), radius = glm::distance(view.eye, pivot);
    if (view.eye.z >= lowest || radius < 1)
        return;
    const double elevation = glm::degrees(std::asin(std::clamp((lowest - pivot.z) / radius, -1.0, 1.0)));
    Qmi_SetView(CurrentView, 0, turnedAbout(start.view, pivot, elevation, toAngles(view).direction));
}

void scaleExtent(Camera &camera, double factor)
{
    const double width = std::clamp(camera.extent.x / factor, FinestScale * 10, FarthestZoom);
    camera.extent = {width, camera.extent.y * width / camera.extent.x};
}

void zoomPerspective(QPointF pixel, double factor)
{
    Camera camera = cameraOf();
    View &view = camera.view;
    if (camera.parallel) {
        const Vec3 before = rayAt(PanePerspective, pixel).origin;
        scaleExtent(camera, factor);
        setCamera(camera);
        view.eye += before - rayAt(PanePerspective, pixel).origin;
    } else {
        const double distance = glm::distance(pointUnder(PanePerspective, pixel), view.eye);
        if (factor < 1 && distance > FarthestZoom)
            return;
        Vec3 way = rayAt(PanePerspective, pixel).direction * (std::max(distance, NearestZoom) * (1 - 1 / factor));
        if (const double drop = lowestEye(view, view.eye + way) - view.eye.z; way.z < drop)
            way *= drop / way.z;
        view.eye += way;
        view.distance = std::max(view.distance - glm::dot(way, view.direction), std::min(view.distance, NearestZoom));
    }
    setCamera(camera);
}

/// Turns the camera within the pane's plane; its slope against that plane stays.
void aimCameraAt(int pane, QPointF pixel)
{
    const Vec3 way = fromEye(pane, pixel);
    if (way == Vec3(0))
        return;
    View view = currentView();
    const Vec3 shown = inPane(pane, view.direction);
    view.direction += glm::normalize(way) * glm::length(shown) - shown;
    if (pane == PaneTop)
        view.heading = glm::degrees(std::atan2(-way.y, -way.x));
    Qmi_SetView(CurrentView, 0, view);
}

/// The drags of the "視点" menu that aren't the usual two.
void moveBy(PersDrag mode, const Camera &anchor, QPointF way)
{
    switch (mode) {
    case DragLevel:
    case DragUpright:
        Qmi_WalkAlong(mode, anchor.view, way.x() / 2, way.y() / 2);
        return;
    case DragZoom:
        if (anchor.parallel) { // going nearer would change nothing in the picture
            Camera camera = anchor;
            scaleExtent(camera, std::exp(way.y() / 200));
            return setCamera(camera);
        }
        Qmi_WalkAlong(mode, anchor.view, way.x(), -way.y());
        return;
    case DragFieldOfView: {
        Qmi_WalkAlong(mode, anchor.view, way.x(), way.y());
        View view = currentView();
        view.fieldOfView = std::clamp(view.fieldOfView, NarrowestAngle, WidestAngle);
        Qmi_SetView(CurrentView, 0, view);
        return;
    }
    default:
        Qmi_WalkAlong(mode, anchor.view, way.x(), way.y());
    }
}

} // namespace

PersDrag VIW_MAIN::DragFrom(const Camera &start, PersDrag mode)
{
    const View &view = start.view;
    const bool onTheSpot = mode == DragOrbit && !start.parallel &&
                           (isBetweenWalls(view.eye) || goesThroughRooms(view.eye, middleOfScene()) ||
                            goesThroughRooms(view.eye, orbitPivot(view)));
    return onTheSpot ? DragLookAround : mode;
}

void VIW_MAIN::DragPerspective(PersDrag mode, const Camera &anchor, const Vec3 &grabbed, QPointF press, QPointF now)
{
    const FreeFlight free;
    const QPointF way = now - press;
    if (mode == DragPan)
        return PanPerspective(anchor, grabbed, press, now);
    if (mode == DragOrbit)
        return orbit(anchor, way);
    moveBy(mode, anchor, way);
    keepAboveGround(anchor);
}

void VIW_MAIN::PanPerspective(const Camera &anchor, const Vec3 &grabbed, QPointF press, QPointF now)
{
    View view = anchor.view;
    Qmi_SetView(CurrentView, 0, view);
    // With upright lines the picture stands upright, and so must the plane for the point to follow exactly.
    const Vec3 level(view.direction.x, view.direction.y, 0);
    const bool upright = Qmi_GetDrawOption(UprightLines) != 0 && !anchor.parallel && glm::length(level) > 0.1;
    const Vec3 normal = upright ? level : view.direction;
    const auto onPlane = [&](QPointF pixel) {
        const Ray ray = rayAt(PanePerspective, pixel);
        return ray.origin + ray.direction * (glm::dot(grabbed - ray.origin, normal) / glm::dot(ray.direction, normal));
    };
    view.eye += onPlane(press) - onPlane(now);
    Qmi_SetView(CurrentView, 0, view);
    keepAboveGround(anchor);
}

void VIW_MAIN::Scroll(int pane, QPointF from, QPointF to)
{
    Qmi_SetTheCenter(Qmi_GetTheCenter() + rayAt(pane, from).origin - rayAt(pane, to).origin);
}

void VIW_MAIN::ZoomAt(int pane, QPointF pixel, double factor)
{
    if (pane == PanePerspective)
        return zoomPerspective(pixel, factor);
    const Vec3 before = rayAt(pane, pixel).origin;
    Qmi_SetUnitFactor(std::clamp(Qmi_GetUnitFactor() / factor, FinestScale, CoarsestScale));
    Qmi_SetTheCenter(Qmi_GetTheCenter() + before - rayAt(pane, pixel).origin);
}

bool VIW_MAIN::IsOnCamera(int pane, QPointF pixel)
{
    const Vec3 reach = Qmi_GetUnitFactor() * Vec3(0.1, 0.1, pane == PaneSide ? 0.12 : 0.1);
    return glm::all(glm::lessThanEqual(glm::abs(fromEye(pane, pixel)), reach));
}

double VIW_MAIN::BeginCameraDrag(int pane, QPointF pixel)
{
    if (IsOnCamera(pane, pixel))
        return 0;
    aimCameraAt(pane, pixel);
    return glm::length(fromEye(pane, pixel));
}

void VIW_MAIN::DragCameraInPane(int pane, QPointF pixel, double aimDistance)
{
    if (aimDistance > 0)
        aimCameraAt(pane, pixel);
    View view = currentView();
    const Vec3 way = fromEye(pane, pixel);
    if (way != Vec3(0))
        view.eye += way - glm::normalize(way) * aimDistance;
    Qmi_SetView(CurrentView, 0, view);
}

void VIW_MAIN::PlaceCamera(int pane, QPointF pixel) { DragCameraInPane(pane, pixel, 0); }

static View WalkStartView;

void VIW_MAIN::SaveCurrentView() { WalkStartView = currentView(); }
const View &VIW_MAIN::GetSavedView() { return WalkStartView; }
