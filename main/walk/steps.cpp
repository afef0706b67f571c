#include "main/walk/steps.h"

#include "engine/motion.h"
#include "main/core/camera.h"
#include "main/core/house.h"
#include "main/core/viewgesture.h"
#include "main/foundation/state.h"
#include "main/mainwindow/actions.h"
#include "main/walk/clicks.h"
#include "main/walk/doors.h"
#include "main/walk/floors.h"
#include "main/walk/frametimer.h"
#include "main/walk/headturns.h"
#include "main/walk/methods.h"
#include "main/walk/playback.h"
#include "main/walk/sounds.h"
#include "main/walk/walking.h"
#include "main/walk/warp.h"

namespace Walk
{
namespace
{

enum EngineMode { Sliding = -1, Walking = 0 };
constexpr double KeyShare = 0.7;           // of the walking speed
constexpr double DragPixels = 200;         // for the whole walking speed
constexpr double MillimetresPerAmount = 5; // in a second, as the engine walks

struct Amounts {
    WalkActionCode action;
    EngineMode mode;
    double turn, forward;
};
constexpr Amounts ActionTable[] = {
    {Ahead, Walking, 0, 1},      {Back, Walking, 0, -1},      {AheadLeft, Walking, -1, 1}, {AheadRight, Walking, 1, 1},
    {SlideLeft, Sliding, 0, -1}, {SlideRight, Sliding, 0, 1}, {TurnLeft, Walking, -1, 0},  {TurnRight, Walking, 1, 0},
    {BackLeft, Walking, -1, -1}, {BackRight, Walking, 1, -1},
};

struct {
    std::optional<WalkActionCode> key, pad;
    std::optional<QPointF> drag;
    bool blocked = false;
    std::optional<Way> doorway; // through which he is on his way
    bool waits = false;         // for a panel
} held;

void afterStep(double formerHeight, bool blocked)
{
    const double height = currentView().eye.z;
    if (std::exchange(held.blocked, blocked) != blocked && blocked)
        playSound(Sound::Bump);
    else if (walksOnFloors() && std::abs(height - formerHeight) > 0.1)
        playSound(height > formerHeight ? Sound::StepUp : Sound::StepDown);
    Mai_ChangeFloorTabByHeight(height);
    showMove();
}

/// What is open or opens is never in his way, and neither are curtains.
void openDoors(const std::vector<int> &starts)
{
    std::ranges::for_each(starts, startMotion);
    Qmi_SetPartsWalkedThrough(givingWay());
}

/// Who has met the frame or a panel of a door goes through the middle of its opening, as long as he looks there.
std::optional<Vec3> wayThroughDoor(const Vec3 &eye, const Vec3 &ahead)
{
    constexpr double Straight = 0.4, Steps = 100;
    if (!held.doorway)
        return {};
    const auto [from, to] = *held.doorway;
    const Vec3 through = glm::normalize(to - from), way = ((from + to) / 2.0 - eye) * Vec3(1, 1, 0);
    const double left = glm::dot(way, through);
    if (left > 0 && glm::dot(through, ahead) > Straight)
        return glm::normalize(way - through * (left - Steps));
    held.doorway = {};
    return {};
}

void step(EngineMode mode, double turn, double forward, double seconds)
{
    // The engine counts a tenth of a second at most, and takes more than half a second for a pause.
    const double catchUp = seconds > 0.1 && seconds <= 0.5 ? seconds / 0.1 : 1;
    const View from = currentView();
    const Vec3 ahead = levelAhead(from), right(ahead.y, -ahead.x, 0);
    const Vec3 way = (mode == Walking ? ahead : right) * (forward < 0 ? 1.0 : -1.0);
    const double speed = std::abs(forward) * MillimetresPerAmount;
    std::optional<Vec3> through;
    if (forward != 0) {
        through = wayThroughDoor(from.eye, way);
        openDoors(through ? startsOn(*held.doorway) : startsAhead(from.eye, way, speed));
        held.waits = hasToWait(from.eye, through.value_or(way), held.waits);
        if (held.waits)
            forward = 0;
    }
    bool blocked = Qmi_WalkAlong(mode, from, turn * catchUp, through ? 0 : forward * catchUp) == 1;
    if (through && forward != 0)
        blocked = Qmi_WalkOrthogonal(PaneTop, from.eye, from.eye + *through * (speed * std::min(seconds, 0.5))) == 1;
    else if (blocked && mode == Walking && forward != 0)
        held.doorway = doorwayBefore(from.eye, way);
    afterStep(from.eye.z, blocked);
}

bool isHeld() { return held.key.value_or(held.pad.value_or(Stand)) != Stand || held.drag; }

template <class T> void hold(std::optional<T> &input, std::optional<T> value)
{
    const bool stood = !isHeld();
    input = value;
    if (!stood || !isHeld())
        return;
    held.doorway = {};
    viewGesture().finish();
    keepStepBackView();
    wake();
    if (!isWarping() && !g_WalkPlaying)
        userStep(0); // a tap between two ticks moves too
}

const AreaCommands commands([](Actions &, MainWindow &) { letGo(); });

} // namespace

void holdKeyAction(std::optional<WalkActionCode> action) { hold(held.key, action); }

void holdPadAction(std::optional<WalkActionCode> action)
{
    if (action)
        Ply_ResetPlayState();
    hold(held.pad, action);
}

void holdDrag(std::optional<QPointF> way) { hold(held.drag, way); }

void letGo() { held = {}; }

void walkStep(double turn, double forward, double seconds) { step(Walking, turn, forward, seconds); }

void stand() { Qmi_WalkAlong(Walking, currentView(), 0, 0); }

void stride(double length)
{
    finishWarp();
    const View from = currentView();
    const Vec3 ahead = method() == Method::Fly ? from.direction : levelAhead(from);
    openDoors(startsAhead(from.eye, length < 0 ? -ahead : ahead));
    afterStep(from.eye.z, Qmi_WalkOrthogonal(PaneTop, from.eye, from.eye + ahead * length) == 1);
    wake(); // for the sensors
}

bool userStep(double seconds)
{
    const double speed = walkControl().WalkingSpeed;
    const auto found = std::ranges::find(ActionTable, held.key.value_or(held.pad.value_or(Stand)), &Amounts::action);
    if (found != std::end(ActionTable))
        step(found->mode, found->turn * KeyShare * speed, found->forward * KeyShare * speed, seconds);
    else if (held.drag)
        step(Walking, held.drag->x() * speed / DragPixels, -held.drag->y() * speed / DragPixels, seconds);
    return isHeld();
}

} // namespace Walk
