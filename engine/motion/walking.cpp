// The moves of the current camera by keys and pointer: walking, flying, turning, looking around.

#include "engine/angles.h"
#include "engine/core/state.h"
#include "engine/footway.h"
#include "engine/motion/walker.h"
#include "engine/viewmath.h"
#include "engine/views/panes.h"
#include "engine/views/projection.h"

#include <QScopedValueRollback>

using namespace engine;

namespace
{
// The order counts: `stepSeconds` times the modes up to `Walk` and takes -mode as the place in
// `lastSteps`, 0 for walking, 1 for sliding, 2 for lifting. The others go by `dx` and `dy` alone.
enum Mode { Lift = -2, Slide, Walk, MoveLevel, MoveUpright, Orbit, Approach, LookAround, Zoom, Lean };
constexpr double MillimetresPerAmount = 5, DegreesPerAmount = 0.3; // in a second
constexpr double OrbitPerPixel = 0.3, AnglePerPixel = 0.2, Steepest = 89;
const Vec3 Up(0, 0, 1);

/// The time that a walk step stands for. Each mode counts for itself: one tick may walk, slide and lift.
double stepSeconds(Mode mode)
{
    constexpr double Longest = 0.1, Pause = 0.5, First = 1.0 / 60;
    const double now = Qmi_GetCurrentTime();
    // A gap of 0.02 s counts as it is, one of 0.3 s as 0.1 s. After 0.7 s, on a first step or when
    // the clock was set back, the step stands for 1/60 s.
    const std::optional<double> last = std::exchange(state().motion.lastSteps[-mode], now);
    return last && now >= *last && now - *last <= Pause ? std::min(now - *last, Longest) : First;
}

Vec3 levelAhead(const View &view) { return -unitVector(0, toAngles(view).direction); }
Vec3 levelRight(const View &view) { return glm::cross(levelAhead(view), Up); }

/// What a pixel of the perspective pane covers at the target, in mm.
double pixelAtTarget(const View &view)
{
    CameraData camera = scene().document->camera;
    camera.view = view;
    camera = framed(camera);
    const double width = camera.projection == ParallelView
                             ? shownExtent(camera, paneProportions(3)).x
                             : 2 * view.distance * std::tan(glm::radians(camera.view.fieldOfView) / 2);
    // A pane without width counts as one pixel, against division by zero. At an angle of 90
    // degrees and a distance of 1000, 1000 pixels cover 2 mm each.
    return width / std::max(state().view.panes[3].size.width(), 1);
}

/// The view after the eye has gone round the pivot by these angles; about the eye itself it only looks elsewhere.
View turned(const View &view, const Vec3 &pivot, double up, double left)
{
    if (up == 0 && left == 0)
        return view;
    const ViewAngles angles = toAngles(view);
    // A view steeper than 89 degrees keeps its own elevation as the limit instead of jumping back:
    // from -90, 5 up gives -85; from 80, 20 up ends at 89.
    const double steepest = std::max(Steepest, std::abs(angles.elevation));
    return turnedAbout(view, pivot, std::clamp(angles.elevation + up, -steepest, steepest), angles.direction + left);
}

bool moveEye(View &view, const Vec3 &way, WalkManner manner = {})
{
    const WalkResult result = walk(view.eye, way, manner);
    view.eye = result.eye;
    return result.stopped;
}

/// Goes round the target in small steps, up to the last one that nothing stops.
bool orbit(View &view, double up, double left)
{
    const View start = view;
    const Vec3 target = start.eye + start.distance * start.direction;
    // Steps of 3 degrees or less, up to 720 degrees in all: a turn by 30 takes 10.
    const int steps = state().motion.collision ? int(std::clamp(std::ceil(std::hypot(up, left) / 3), 1.0, 240.0)) : 1;
    for (int step = 1; step <= steps; ++step) {
        // Reckoned from the start each time, so rounding doesn't add up. `walk` only tests the way
        // between two steps; on a stop `view` keeps the last free one.
        const View next = turned(start, target, up * step / steps, left * step / steps);
        if (walk(view.eye, next.eye - view.eye, {}).stopped)
            return true;
        view = next;
    }
    return false;
}

/// True when a wall has stopped the move.
bool move(View &view, Mode mode, double dx, double dy)
{
    const int kind = state().motion.walkKind;
    const WalkManner stepping{kind == WalkOnFloors, true};
    // With `dy` -200 and 0.1 s, `length` is -100 and the walk goes 100 mm ahead.
    const double seconds = mode <= Walk ? stepSeconds(mode) : 0, length = dy * MillimetresPerAmount * seconds;
    const double pixel = pixelAtTarget(view);
    switch (mode) {
    case Walk:
        // The turn comes first, so that the step goes in the new direction.
        view = turned(view, view.eye, 0, dx * DegreesPerAmount * seconds);
        return moveEye(view, (kind == WalkFlying ? view.direction : levelAhead(view)) * -length, stepping);
    case Slide:
        return moveEye(view, levelRight(view) * -length, stepping);
    case Lift:
        // Without floors, whatever the walk kind: they would set the eye back at its height.
        return moveEye(view, Up * -length);
    case MoveLevel:
        return moveEye(view, (levelAhead(view) * dy - levelRight(view) * dx) * 2.0 * pixel, {kind == WalkOnFloors});
    case MoveUpright: {
        // Looking straight down, going up would not move the picture at all.
        const Vec3 up = std::abs(view.direction.z) > 0.99 ? glm::cross(levelRight(view), view.direction) : Up;
        return moveEye(view, (up * dy - levelRight(view) * dx) * 2.0 * pixel);
    }
    case Orbit:
        return orbit(view, OrbitPerPixel * dy, -OrbitPerPixel * dx);
    case Approach:
        // `dy` -20 goes a tenth of the distance ahead. Only the eye moves, so the target goes
        // along.
        return moveEye(view, view.direction * (view.distance * dy / -200));
    case LookAround:
        // 500 pixels of 2 mm at a distance of 1000 make 45 degrees.
        view =
            turned(view, view.eye, -atan2Degrees(dy * pixel, view.distance), atan2Degrees(dx * pixel, view.distance));
        break;
    case Zoom:
        view.fieldOfView = std::clamp(view.fieldOfView + AnglePerPixel * dy, 1.0, 179.0);
        break;
    case Lean:
        view.bank += AnglePerPixel * dx;
        break;
    }
    return false;
}
} // namespace

void Qmi_SetWalkThroughMode(bool collision, int kind)
{
    state().motion.collision = collision;
    state().motion.walkKind = kind;
}

void Qmi_GetWalkThroughMode(bool &collision, int &kind)
{
    collision = state().motion.collision;
    kind = state().motion.walkKind;
}

void Qmi_SetTall(double height) { state().motion.tall = height; }
double Qmi_GetTall() { return state().motion.tall; }
void Qmi_SetThreshold(double height) { state().motion.threshold = std::clamp(height, 0.1, 1000.0); }
void Qmi_SetFloorTest(std::function<bool(const PickHit &)> isFloor) { state().motion.isFloor = std::move(isFloor); }
void Qmi_SetWalkHeight(double z) { state().motion.ground = z; }

int Qmi_WalkAlong(int mode, const View &from, double dx, double dy, View *result)
{
    // The sum is finite only if each number is, and the negated comparison also refuses a
    // direction of NaN.
    if (mode < Lift || mode > Lean || !std::isfinite(dx + dy + from.eye.x + from.eye.y + from.eye.z) ||
        !(glm::length(from.direction) > 0))
        return -1;
    View view = from;
    // `move` needs a direction of length 1. One that is close enough stays untouched, so a view
    // handed in again and again doesn't drift.
    if (const double length = glm::length(view.direction); std::abs(length - 1) > 1e-12)
        view.direction /= length;
    const bool stopped = move(view, Mode(mode), dx, dy);
    // Set even after a stop, as the eye may have gone part of the way.
    if (Qmi_SetView(0, 0, view) < 0)
        return -1;
    if (result)
        Qmi_GetView(0, 0, *result);
    return stopped;
}

int Qmi_WalkOrthogonal(int pane, const Vec3 &from, const Vec3 &to)
{
    if (pane < 0 || pane > 2 || !std::isfinite(glm::distance(from, to)))
        return -1;
    View view = scene().document->camera.view;
    view.eye = from;
    const bool stopped = moveEye(view, to - from, {state().motion.walkKind == WalkOnFloors, true});
    return Qmi_SetView(0, 0, view) < 0 ? -1 : stopped;
}

Vec3 Qmi_WayOnFoot(const Vec3 &from, const Vec3 &to)
{
    // A trial: the three values are put back at the end, and the camera isn't set.
    MotionState &motion = state().motion;
    const QScopedValueRollback floor(motion.floor);
    const QScopedValueRollback wayIn(motion.wayIn);
    const QScopedValueRollback slide(motion.slide);
    return walk(from, to - from, {.onFloors = true}).eye;
}

void Qmi_TurnAround(double angle)
{
    const View view = scene().document->camera.view;
    Qmi_SetView(0, 0, turned(view, view.eye, 0, angle));
}

void Qmi_SetPanning(double tilt, double pan)
{
    state().view.tilt = tilt;
    state().view.pan = pan;
}

void Qmi_CheckProfile()
{
    MotionState &motion = state().motion;
    motion.floor.reset();
    // The next step of each timed mode counts as a first one again.
    std::fill_n(motion.lastSteps, 3, std::nullopt);
    motion.sensorEye.reset();
    motion.inSensors.clear();
}
