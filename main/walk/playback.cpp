#include "main/walk/playback.h"

#include "engine/motion.h"
#include "engine/motionclock.h"
#include "main/core/viewgesture.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/uictl.h"
#include "main/walk/doors.h"
#include "main/walk/floors.h"
#include "main/walk/frametimer.h"
#include "main/walk/headturns.h"
#include "main/walk/linepath.h"
#include "main/walk/paths.h"
#include "main/walk/recording.h"
#include "main/walk/rotation.h"
#include "main/walk/walkevents.h"
#include "main/walk/walking.h"
#include "main/walk/warp.h"

using namespace Qt::StringLiterals;

namespace Walk
{
namespace
{

constexpr double ForwardSpeed = 6, RewindSpeed = -5;
constexpr double ForwardClick = 0.3, RewindClick = 0.5; // seconds; a longer press is no click

/// From a start to its stop.
struct Run {
    bool paused = false;
    bool onlyWinding = false; // it was started by a winding button, and ends with the winding
    Winding winding = NoWinding;
    bool latched = false;
    double pressTime = 0;
    bool jumped = true;
    double firstTall = 0;
    std::optional<double> pitch, fieldOfView;
} run;
double position = 0;
bool repeat = false, positionHeld = false;

/// What happens on the way along a path, in even steps from its beginning. So every piece of it, and a film of any
/// rate, finds the doors as the whole path does.
class Course
{
public:
    void begin(int lead)
    {
        Qmi_StopAction(0);
        Qmi_CheckProfile();
        Qmi_SetupPathAction(lead);
        m_lead = lead;
        m_detours = detoursOn(lead);
        m_openings = openingsOn(lead, m_detours);
        m_first = m_steps = m_openings.empty() ? 0 : std::min(0, int(std::floor(m_openings.front().time / Stride)));
    }
    void goOn(double seconds)
    {
        constexpr double JustNow = 0.5;
        for (; m_steps * Stride <= seconds; ++m_steps)
            step(m_steps * Stride, seconds - m_steps * Stride > JustNow);
    }

    View viewAt(double seconds) const
    {
        View view;
        viewOnPath(m_lead, m_detours, seconds, view);
        return view;
    }

private:
    void step(double time, bool longAgo)
    {
        const SilentMotions silent(longAgo);
        Qmi_SetDisplayTime(time);
        Qmi_CheckSensor(EditSelection.CurrentParts, viewAt(time).eye, m_steps == m_first);
        Qmi_DealWithPathAction(m_lead, time);
        for (; !m_openings.empty() && m_openings.front().time <= time; m_openings.erase(m_openings.begin()))
            std::ranges::for_each(startsOn(m_openings.front().way), Qmi_QueAction);
    }

    static constexpr double Stride = 0.1;
    int m_lead = -1, m_first = 0, m_steps = 0;
    std::vector<Detour> m_detours;
    std::vector<Opening> m_openings;
} course;

void show()
{
    if (!applyPathTime(currentPath(), position, std::exchange(run.jumped, false)))
        return;
    View view = currentView();
    view.eye.z += Qmi_GetTall() - run.firstTall;
    view.fieldOfView = run.fieldOfView.value_or(view.fieldOfView);
    moveCamera(run.pitch ? withPitch(view, *run.pitch) : view);
    Ply_SelectFloorByHeight(view.eye.z);
}

bool Ply_StartPlayback()
{
    if (g_WalkRecording || g_MainMode != ModeWalkThrough || currentPath() < 0)
        return false;
    Viw_LinePath::EndLinePath();
    viewGesture().finish();
    cancelWarp();
    Qmi_SetPanning(0, 0);
    run = {};
    run.firstTall = Qmi_GetTall();
    g_WalkPlaying = true;
    RX_UICTL::ChangeMode(g_MainMode);
    RX_UICTL::ShowStatusMessage(u"ウォークスルーの再生を開始しました"_s);
    show();
    return true;
}

void endPlayback()
{
    position = 0;
    Ply_ResetPlayState();
    RX_UICTL::ShowStatusMessage(u"ウォークスルーの再生を終了しました"_s);
}

void endWinding()
{
    run.jumped = run.jumped || run.winding == Rewind; // what the path starts from here on is to start again
    run.winding = NoWinding;
    run.latched = false;
}

void changed()
{
    wake();
    emit walkEvents().changed();
}

void forget()
{
    run = {};
    position = 0;
    g_WalkPlaying = positionHeld = false;
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    forget();
    repeat = false;
    actions.on("PlayWalkThrough", RePlayWalkThrough);
    actions.on("ExitPlay", stopPlayback);
    QObject::connect(&events(), &ProgramEvents::sceneInitialized, &window, forget);
});

} // namespace

bool applyPathTime(int lead, double seconds, bool jumped)
{
    View view;
    if (Qmi_GetViewByTime(lead, seconds, view) < 0)
        return false;
    if (jumped)
        course.begin(lead);
    course.goOn(seconds);
    Qmi_SetDisplayTime(seconds);
    Qmi_DealWithPathAction(lead, seconds);
    Qmi_SetView(CurrentView, 0, course.viewAt(seconds));
    return true;
}

void RePlayWalkThrough()
{
    stopRotation();
    Viw_LinePath::EndLinePath();
    if (!isWalking() && !startWalking(false))
        return;
    Ply_ResetPlayState();
    resetSpeed();
    position = 0;
    playOrPause();
}

void playOrPause()
{
    if (!g_WalkPlaying) {
        Ply_StartPlayback();
    } else {
        run.paused = !run.paused && run.winding == NoWinding;
        run.onlyWinding = false;
        endWinding();
    }
    changed();
}

void stopPlayback()
{
    if (!g_WalkPlaying)
        return stopRecording();
    position = 0;
    show();
    endPlayback();
}

void Ply_ResetPlayState()
{
    if (!std::exchange(g_WalkPlaying, false))
        return;
    run = {};
    Qmi_StopAction(0);
    eyeJumped();
    RX_UICTL::ChangeMode(g_MainMode);
    showMove();
    changed();
}

bool isRunning() { return g_WalkPlaying && !run.paused && run.winding == NoWinding; }

bool repeats() { return repeat; }

void setRepeat(bool on)
{
    repeat = on;
    emit walkEvents().changed();
}

void pressWind(Winding direction)
{
    if (run.winding == direction || (direction == FastForward && position >= pathTime(currentPath())))
        return;
    if (!g_WalkPlaying) {
        if (!Ply_StartPlayback())
            return;
        run.onlyWinding = true;
    }
    endWinding();
    run.winding = direction;
    run.pressTime = Qmi_GetCurrentTime();
    changed();
}

void releaseWind(Winding direction)
{
    if (run.winding != direction)
        return;
    if (!run.latched && Qmi_GetCurrentTime() - run.pressTime < (direction == Rewind ? RewindClick : ForwardClick))
        run.latched = true;
    else if (run.onlyWinding)
        Ply_ResetPlayState();
    else
        endWinding();
    changed();
}

Winding winding() { return run.winding; }

double playPosition() { return position; }

void seekPath(double seconds)
{
    position = std::clamp(seconds, 0.0, pathTime(currentPath()));
    cancelWarp();
    if (g_WalkPlaying) {
        run.jumped = true;
        show();
    } else if (View view; Qmi_GetViewByTime(currentPath(), position, view) >= 0) {
        eyeJumped();
        moveCamera(view);
        Ply_SelectFloorByHeight(view.eye.z);
    }
}

void rewindPath()
{
    position = 0;
    run.jumped = true;
}

void holdPosition(bool held)
{
    positionHeld = held;
    wake();
}

void overridePath(Value which, double value)
{
    if (which == Pitch)
        run.pitch = value;
    else if (which == FieldOfView)
        run.fieldOfView = value;
    show(); // the eye height is the engine's
}

bool Ply_PlayStep(double seconds)
{
    if (positionHeld || (run.paused && run.winding == NoWinding))
        return false;
    const double total = pathTime(currentPath());
    position += seconds * (run.winding == FastForward ? ForwardSpeed : run.winding == Rewind ? RewindSpeed : 1);
    const bool beyond = position > total || position < 0 || total == 0;
    if (beyond && repeat && total > 0) {
        position = position < 0 ? total : 0;
        run.jumped = true;
    }
    position = std::clamp(position, 0.0, total);
    show();
    if (beyond && (!repeat || total == 0))
        endPlayback();
    return true;
}

} // namespace Walk
