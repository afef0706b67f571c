#pragma once
// The clock, motions of parts with their sounds, sensors, walking, paths, joystick.

#include "engine/basics.h"
#include "engine/views.h"
#include <QString>
#include <functional>
#include <vector>

// Clock

/// Seconds of a steady clock; only differences mean something.
double Qmi_GetCurrentTime();
/// For tests and videos; an empty function goes back to the system's clock.
void Qmi_SetClockSource(std::function<double()> seconds);
/// Moves running motions on to the clock's time now. Between two calls nothing moves.
void Qmi_SetCurrentTime();
/// The same for the motions that a playback has started, to any time of its path, backwards too.
void Qmi_SetDisplayTime(double seconds);

// Motions
struct MotionKey {
    double time = 0;
    Vec3 position{0, 0, 0}, rotation{0, 0, 0}, scale{1, 1, 1};
    bool operator==(const MotionKey &) const = default;
};
enum class MotionEnd { BackToStart = 1, ThereAndBack = 2, Stay = 3 };

/// Whether the model has a motion. Its keys count from the part's own placement.
bool Qmi_CheckAction(int model);
/// With one key at time 0; it takes two to move anything.
int Qmi_CreateNewAction(int model);
int Qmi_DeleteAction(int model);
/// The number of keys; more are copies of the last.
int Qmi_GetActionNum(int model);
int Qmi_SetActionNum(int model, int count);
/// One key; their times rise from 0.
int Qmi_GetActionOffset(int model, int key, MotionKey &value);
int Qmi_SetActionOffset(int model, int key, const MotionKey &value);
/// 0 repetitions: until the part is clicked again.
int Qmi_GetActionType(int model, MotionEnd &end, int &repetitions);
int Qmi_SetActionType(int model, MotionEnd end, int repetitions);
/// The values between the keys.
int Qmi_GetActionOffsetByTime(int model, double time, MotionKey &value);
/// From the coordinates of a part with a motion into those of its parent, in this moment of it.
glm::dmat4 Qmi_GetPoseByTime(int part, double time);
/// Starts the motions of the part and its route, or turns them round; stops an endless one. Negative without any.
int Qmi_QueAction(int part);
/// The part stays where it is. Part 0 stops all, and puts them back to their start.
int Qmi_StopAction(int part);
/// -1 no motion, 0 at the start or stopped, 1 running forward, 2 at the end or running back.
int Qmi_GetActionStatus(int part);
/// A motion that has begun and not come back to its start: a door that stands open, a fan that turns.
struct BegunMotion {
    int part = -1;
    double way = 0; // seconds that it has run
    bool running = false, back = false;
    bool operator==(const BegunMotion &) const = default;
};
std::vector<BegunMotion> Qmi_GetBegunMotions();
/// The parts whose motions start together with this one's.
std::vector<int> Qmi_GetActionRoute(int part);
int Qmi_clearActionRoute(int part);
/// A target that would make a loop is refused.
int Qmi_addActionRoute(int part, int target);
/// True when it would.
bool Qmi_checkLoopActionRoute(int part, int target);
/// The moment of its motion in which a part at rest is shown, a door half open; its route gets it too.
int Qmi_SetActionViewTime(int part, double time);
int Qmi_GetActionViewTime(int part, double &time);
/// Whether it is shown so.
int Qmi_SetEnableActionView(int part, bool on);
int Qmi_GetEnableActionView(int part, bool &on);
/// Switches such poses off for a while, with part 0 in the whole scene. Not recorded.
int Qmi_SwitchActionView(int part, bool on);
/// Slots: 0 and 1 start and end of the way forward, 2 and 3 of the way back.
int Qmi_SetSound(int model, int slot, const QString &file); // empty: none
QString Qmi_GetSound(int model, int slot);
/// On: the engine plays them while the motion runs.
void Qmi_SetSoundSwitch(int model, bool on);
bool Qmi_GetSoundSwitch(int model);

// Sensors
enum class SensorAction { None = 0, Start = 1, Show = 2, Hide = 3 };
struct Sensor {
    QString name;
    Vec3 position, size;
    SensorAction action = SensorAction::Start;
    int target = -1;
    bool operator==(const Sensor &) const = default;
};

/// Boxes in the part's coordinates that act on their target, -1 the part itself, when the walker's eye enters.
int Qmi_GetSensorNum(int part);
int Qmi_GetSensor(int part, int index, Sensor &sensor);
int Qmi_SetSensor(int part, int index, const Sensor &sensor);
/// Inserts at the index.
int Qmi_AddSensor(int part, int index, const Sensor &sensor);
int Qmi_DelSensor(int part, int index);
int Qmi_SwapSensor(int part, int a, int b);
/// While on, the views show the sensors of the current part.
void Qmi_SetSensorDefineMode(bool on);
/// Gives one of them the handles; -1 none.
void Qmi_SetSelectSensor(int index);
/// The nearest one on the ray; -1 none.
int Qmi_SelectSensor(const Ray &ray);
/// Lets those act that the eye has entered since the last call, and counts them. After a jump none acts.
int Qmi_CheckSensor(int part, const Vec3 &eye, bool jumped);

// Walking

enum WalkKind {
    WalkLevel = -1, // at the present height
    WalkFlying = 0,
    WalkOnFloors = 1,
};
void Qmi_SetWalkThroughMode(bool collision, int kind);
void Qmi_GetWalkThroughMode(bool &collision, int &kind);
/// Of the eye above the floor. None of these four moves the camera.
void Qmi_SetTall(double height);
double Qmi_GetTall();
/// The highest step that is climbed.
void Qmi_SetThreshold(double height);
/// Tells floors, stairs and the ground from all else, which stops the walker however low it is. Until it is set he
/// climbs whatever he can.
void Qmi_SetFloorTest(std::function<bool(const PickHit &)> isFloor);
/// These parts and what lies below them in the tree let the walker through, as curtains do; until the next scene.
void Qmi_SetPartsWalkedThrough(const std::vector<int> &parts);
/// The ground where no surface lies below.
void Qmi_SetWalkHeight(double z);
/// Moves `from` and makes that the camera; 1 when a wall has stopped it. Steps, by the clock (100 is 500 mm or 30
/// degrees a second): 0 dx turns, -dy goes ahead; -1 dy slides; -2 dy lifts. Drags, in pixels: 1 level, 2 upright, 3
/// round the target, 4 along the sight, 5 look around, 6 angle of view, 7 bank.
int Qmi_WalkAlong(int mode, const View &from, double dx, double dy, View *result = nullptr);
/// The eye dragged in an orthographic pane; 1 when a wall has stopped it.
int Qmi_WalkOrthogonal(int pane, const Vec3 &from, const Vec3 &to);
/// About the vertical through the eye, positive to the left.
void Qmi_TurnAround(double angle);
/// Looks aside from the walking direction, which stays; negative tilt looks up.
void Qmi_SetPanning(double tilt, double pan);
/// Before a jump of the view: forgets the walker's floor, and which sensors it has entered.
void Qmi_CheckProfile();

// Paths

/// An empty path. Its number, 2 or more, is a list of views for the functions of views.h.
int Qmi_CreateLead();
int Qmi_DeleteLead(int lead);
/// With "一周まわす", which every design has.
int Qmi_GetPathNum();
/// 1 straight lines between the keys; else a smooth curve.
int Qmi_SetLeadType(int lead, int type);
/// The number of keys.
int Qmi_GetLeadPointNum(int lead);
/// A key with the seconds from it to the next one.
int Qmi_GetViewWithTime(int lead, int key, View &view, double &duration);
int Qmi_SetViewWithTime(int lead, int key, const View &view, double duration);
/// Appends a key that is reached so many seconds after the last, and gives its index.
int Qmi_InsertViewWithTime(int lead, const View &view, double sinceLast);
/// Its length in seconds.
int Qmi_GetPathTime(int lead, double &total);
/// Times outside count as the nearer end.
int Qmi_GetViewByTime(int lead, double time, View &view);
/// The path whose line the orthographic panes draw; -1 none.
void Qmi_SetCurrentLead(int lead);
/// Starts a part's motion at a time of the path. Gives its id, which stays when others are deleted.
int Qmi_CreatePathAction(int lead);
int Qmi_DeletePathAction(int lead, int id);
/// All ids lie below it; a free one has part -1.
int Qmi_GetPathActionNum(int lead);
int Qmi_GetPathAction(int lead, int id, double &time, int &part);
int Qmi_SetPathAction(int lead, int id, double time, int part);
/// A motion that runs at this time stops there: a door stays half open.
int Qmi_AddPathStop(int lead, double time, int part);
int Qmi_DeletePathStops(int lead, int part);
/// The motions that have begun before the path does; else its parts begin at rest.
std::vector<BegunMotion> Qmi_GetPathBeginning(int lead);
int Qmi_SetPathBeginning(int lead, std::vector<BegunMotion> motions);
/// Removes the motions of deleted parts from all paths.
int Qmi_DeleteNonPartsID_inLead();
/// After a jump of the time: all actions are ready again, the parts as at the path's beginning.
int Qmi_SetupPathAction(int lead);
/// Starts and stops those that are due, each as if it was done at its own time.
int Qmi_DealWithPathAction(int lead, double time);

// Joystick
struct JoystickState {
    double x = 0, y = 0, z = 0.5;
    int button = 0;
};
struct JoystickCalibration {
    Vec3 min, max, rest, deadZone;
    int throttle = 0;
}; // device values

/// 0 without a game controller.
int Qmi_GetJoystickNum();
/// Of the first one: x and y from -1 to 1, the lever z from -0.5 to 0.5. Negative when it was pulled out.
int Qmi_GetJoystickPos(JoystickState &state);
/// How device values become positions.
void Qmi_SetJoyCalibrate(const JoystickCalibration &calibration);
void Qmi_ResetJoyCalibrate();
