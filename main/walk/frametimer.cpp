/*
 * Moves the rotation and the walk on by the time measured since the last step, all from one Qt
 * timer. wake() starts it at the frame rate; tick() takes a step and decides from its result
 * whether to go on, to look for input more slowly or to stop. The state is shared through the
 * static variables here, and wake() does nothing until the main window has made the timer.
 */
#include "main/walk/frametimer.h"

#include "engine/motion.h"
#include "engine/motionclock.h"
#include "main/core/camera.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/walk/controller.h"
#include "main/walk/playback.h"
#include "main/walk/recording.h"
#include "main/walk/rotation.h"
#include "main/walk/steps.h"
#include "main/walk/warp.h"

#include <QPointer>
#include <QScopedValueRollback>
#include <QTimer>

using namespace std::chrono_literals;

namespace Walk
{
namespace
{

constexpr auto FrameTime = 16ms, WatchTime = 40ms;

QPointer<QTimer> timer;
double lastTick = 0;
bool moving = false, jumped = false, ownMove = false;

/// True when the picture has changed.
bool walkTick(double seconds)
{
    // Both are asked before the steps below, which may end a landing or change what the parts do,
    // so that the last step still counts.
    const bool partsMove = clockMovesParts();
    const bool landing = isLanding();
    Qmi_SetCurrentTime();
    bool moved = g_WalkPlaying ? Ply_PlayStep(seconds) : warpStep() || userStep(seconds);
    // The joystick is asked first in this line, since after a true `moved` it would be skipped.
    if (!g_WalkPlaying && !isWarping())
        moved = Mai_DealWithJoystick(seconds) || moved;
    if (partsMove && !moved) {
        if (!g_WalkPlaying)
            stand();
        showMove();
    }
    Ply_RecordView();
    if (!g_WalkPlaying &&
        Qmi_CheckSensor(EditSelection.CurrentParts, currentView().eye, std::exchange(jumped, false) || landing) > 0) {
        showMove();
        return true;
    }
    return moved || partsMove;
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    moving = jumped = false;
    timer = new QTimer(&window);
    timer->setTimerType(Qt::PreciseTimer);
    timer->callOnTimeout(tick);
});

} // namespace

void wake()
{
    if (!timer)
        return;
    // After a rest the time is counted anew; otherwise the whole pause would become one huge step.
    if (!moving)
        lastTick = Qmi_GetCurrentTime();
    // Starting a running timer again would put off its next tick, so this is done only when it is
    // stopped or on the slower interval.
    if (!timer->isActive() || timer->intervalAsDuration() != FrameTime)
        timer->start(FrameTime);
}

void tick()
{
    const double now = Qmi_GetCurrentTime();
    const double seconds = std::max(now - std::exchange(lastTick, now), 0.0);
    const bool walking = g_MainMode == ModeWalkThrough;
    // A rotation step that moves something takes the whole tick, and the walk gets none.
    const bool moved = rotationStep(seconds) || (walking && walkTick(seconds));
    if (std::exchange(moving, moved) != moved) {
        Qmi_SetDragMode(moved);
        RX_MAIN::RedrawPane(PanePerspective);
    }
    if (moved)
        wake();
    else if (walking && (g_WalkRecording || watchesController()))
        timer->start(WatchTime);
    else
        timer->stop();
}

bool isTicking() { return timer && timer->isActive(); }

void showMove()
{
    const QScopedValueRollback own(ownMove, true);
    showViewChange();
}

void moveCamera(View view)
{
    view.name = CurrentViewName;
    Qmi_SetView(CurrentView, 0, view);
    showMove();
}

bool isOwnMove() { return ownMove; }

void eyeJumped()
{
    Qmi_CheckProfile();
    jumped = true;
}

} // namespace Walk
