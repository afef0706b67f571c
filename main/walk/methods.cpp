/*
 * Keeps the chosen walking method with its climbable height and speed, and passes changes on to
 * the engine, the menu and the camera. Choosing a method takes its row from the table, or the
 * user's own row, and during a walk lets the camera glide to the result. Single values go through
 * setValue(), which also writes them into the own row while that method is chosen. Both count from
 * the goal of a running glide, so that changes in quick succession add up.
 */
#include "main/walk/methods.h"

#include "engine/motion.h"
#include "main/core/camera.h"
#include "main/foundation/events.h"
#include "main/foundation/settings.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/walk/floors.h"
#include "main/walk/frametimer.h"
#include "main/walk/headturns.h"
#include "main/walk/playback.h"
#include "main/walk/walkevents.h"
#include "main/walk/warp.h"

using namespace Qt::StringLiterals;

namespace Walk
{
namespace
{

struct MethodRow {
    WalkKind kind;
    int eyeHeight, pitch, fieldOfView, climbable; // mm, degrees, degrees, cm
};
// The rows stand in the order of Method, whose numbers are the indices. The last one holds the
// first values of the user's own method.
constexpr MethodRow WalkMethodTable[] = {
    {WalkOnFloors, 1500, 0, 60, 45}, {WalkOnFloors, 1000, 0, 60, 2}, {WalkFlying, 5000, 0, 60, 0},
    {WalkLevel, 5000, 0, 60, 0},     {WalkOnFloors, 800, 0, 60, 15}, {WalkOnFloors, 400, 0, 60, 10},
};
// In the order of Value, by which setValue() picks the field. The keys are those in the stored
// settings, so another spelling would lose the saved values.
constexpr std::pair<const char *, int MethodRow::*> CustomSettings[] = {{"Heiht", &MethodRow::eyeHeight},
                                                                        {"direct", &MethodRow::pitch},
                                                                        {"Sihgt", &MethodRow::fieldOfView},
                                                                        {"threshold", &MethodRow::climbable}};
// Also in the order of Value, but in its units: the eye height here is in centimetres, while the
// rows hold millimetres.
constexpr std::pair<double, double> Ranges[] = {{0, 9999}, {-90, 90}, {30, 120}, {0, 100}};
constexpr int FirstSpeedLevel = 5;

struct {
    Method method = Method::Adult;
    MethodRow custom = WalkMethodTable[int(Method::Custom)];
    double climbable = 45;
    WalkCtlClass control;
} state;

Actions &actions() { return MainWindow::instance()->actions(); }

const MethodRow &rowOf(Method method) { return method == Method::Custom ? state.custom : WalkMethodTable[int(method)]; }

double inRange(Value which, double value) { return std::clamp(value, Ranges[which].first, Ranges[which].second); }

std::pair<bool, int> engineMode()
{
    std::pair<bool, int> mode;
    Qmi_GetWalkThroughMode(mode.first, mode.second);
    return mode;
}

void UpdateWalkMethodMenu()
{
    actions().check({"MethodCheck", int(state.method)});
    actions().check("PollingCheck", passesWalls());
    emit walkEvents().changed();
}

/// A new scene begins with what the settings have given the engine.
void Ply_SyncWalkOptions()
{
    const int kind = engineMode().second;
    // The engine knows only the kind of walking, and several methods share the one on floors. This
    // setting decides between two of them; the child's and the user's own method are not restored.
    const bool seated = Settings::WalkThroughMode2.value() != 0;
    state.method = kind == WalkLevel    ? Method::BirdView
                   : kind == WalkFlying ? Method::Fly
                   : seated             ? Method::BarrierFree
                                        : Method::Adult;
    state.climbable = seated ? rowOf(Method::BarrierFree).climbable : Settings::Threshold.value().toDouble() / 10;
    resetSpeed();
    UpdateWalkMethodMenu();
}

void SetThreshold(double centimetres)
{
    state.climbable = inRange(ClimbableHeight, centimetres);
    Qmi_SetThreshold(state.climbable * 10);
}

/// Who flies is as high as the eye; who walks, so much above the floor.
void setEyeHeight(View &view, double millimetres)
{
    // The old height must be read before it is replaced, and the method must already be the new
    // one. On a floor at 3000, an eye at 4500 goes to 4000 when the height changes from 1500 to
    // 1000; in flight the number is the height itself.
    view.eye.z = walksOnFloors() ? view.eye.z + millimetres - Qmi_GetTall() : millimetres;
    Qmi_SetTall(millimetres);
}

void showSpeed(int level)
{
    actions().setCaption("SpeedMenu", u"速度(%1) (&V)"_s.arg(level));
    actions().check({"SpeedSelectMenu", 11 - level});
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    state = {};
    for (const auto &[name, field] : CustomSettings)
        state.custom.*field = settingNumber("WalkParam", name, state.custom.*field);

    actions.onEach("MethodCheck", [](int index) { SetWalkThroughHeight(Method(index)); });
    actions.onCheck("PollingCheck", setPassesWalls);
    actions.onEach("SpeedSelectMenu", [](int index) {
        const int level = 11 - index;
        // The menu counts downwards: entry 8 is level 3, which gives -600 and 0.9.
        state.control = {-200.0 * level, 0.3 * level};
        showSpeed(level);
    });
    QObject::connect(&events(), &ProgramEvents::sceneInitialized, &window, Ply_SyncWalkOptions);
    QObject::connect(&events(), &ProgramEvents::ending, &window, [] {
        for (const auto &[name, field] : CustomSettings)
            setSetting("WalkParam", name, state.custom.*field);
    });
});

} // namespace

Method method() { return state.method; }

bool walksOnFloors() { return rowOf(state.method).kind == WalkOnFloors; }

double eyeHeightOf(Method method) { return inRange(EyeHeight, rowOf(method).eyeHeight / 10.0) * 10; }

void SetWalkThroughHeight(Method method)
{
    const MethodRow &row = rowOf(method);
    // Has to be asked before the method changes, as the answer comes from the current one.
    const bool flew = !walksOnFloors();
    state.method = method;
    Qmi_SetWalkThroughMode(engineMode().first, row.kind);
    SetThreshold(row.climbable);
    View view = warpGoal();
    // Needed outside a walk too, since it also sets the engine's eye height; the view is then
    // dropped.
    setEyeHeight(view, eyeHeightOf(method));
    if (g_MainMode == ModeWalkThrough && !g_WalkPlaying) {
        // Coming down from flight, the landing starts from the unchanged goal and finds the floor
        // below it. The view with the new height would be of no use there, as its sum assumes an
        // eye that already stands on a floor.
        view = flew && walksOnFloors() ? SetTouchDownPosition(warpGoal()) : aimedAfterLanding(view);
        startLanding(method == Method::Custom ? withPitch(view, inRange(Pitch, row.pitch)) : view);
    }
    UpdateWalkMethodMenu();
}

bool passesWalls() { return !engineMode().first; }

void setPassesWalls(bool on)
{
    // The engine's flag says the opposite, that walls stop the walker; the kind of walking is
    // handed back unchanged.
    Qmi_SetWalkThroughMode(!on, engineMode().second);
    UpdateWalkMethodMenu();
}

const WalkCtlClass &walkControl() { return state.control; }

void resetSpeed()
{
    state.control = {};
    showSpeed(FirstSpeedLevel);
}

double value(Value which)
{
    const View view = warpGoal();
    switch (which) {
    case EyeHeight:
        // In flight this is the height of the eye in the scene, otherwise that above the floor.
        return (walksOnFloors() || g_WalkPlaying ? Qmi_GetTall() : view.eye.z) / 10;
    case Pitch:
        return pitchOf(view);
    case FieldOfView:
        return view.fieldOfView;
    default:
        return state.climbable;
    }
}

void setValue(Value which, double wanted, Change change)
{
    const double value = inRange(which, wanted);
    // A glide still running would go on to its old goal and undo the change.
    if (change == Change::AtOnce)
        finishWarp();
    View view = warpGoal();
    switch (which) {
    case EyeHeight:
        setEyeHeight(view, value * 10);
        break;
    case Pitch:
        view = withPitch(view, value);
        break;
    case FieldOfView:
        view.fieldOfView = value;
        break;
    case ClimbableHeight:
        SetThreshold(value);
        break;
    }
    // The user's own row is in millimetres for the eye height, so 152.5 becomes 1525; the other
    // values keep their unit.
    if (state.method == Method::Custom)
        state.custom.*CustomSettings[which].second = qRound(which == EyeHeight ? value * 10 : value);
    // The climbable height changes nothing in the picture, so the camera is left alone.
    if (which != ClimbableHeight) {
        if (g_WalkPlaying)
            overridePath(which, value);
        else
            change == Change::Gliding ? Ply_StartWarp(view) : moveCamera(view);
    }
    emit walkEvents().changed();
}

double steppedValue(Value which, int direction)
{
    const double now = std::round(value(which));
    const bool fine = now < 5 || (now == 5 && direction < 0); // a wheelchair minds each centimetre
    const double step = std::array{walksOnFloors() ? 10 : 50, 5, 10, fine ? 1 : 5}[which];
    // Goes to the next multiple of the step: with 10, 152 becomes 160 or 150, and 150 becomes 160
    // or 140. For the climbable height, 5 goes up to 10 but down to 4. Rounding first keeps a
    // value such as 149.99 from stopping at 150.
    return inRange(which, (direction > 0 ? std::floor(now / step) + 1 : std::ceil(now / step) - 1) * step);
}

std::pair<int, int> sliderRange(Value which)
{
    // Narrower than what setValue() accepts, so a height may lie beyond the end of the slider.
    if (which == EyeHeight)
        return walksOnFloors() ? std::pair(40, 240) : std::pair(0, 1000);
    return {int(Ranges[which].first), int(Ranges[which].second)};
}

} // namespace Walk
