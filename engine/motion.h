#pragma once
// The clock, motions of parts with their sounds, sensors, walking, paths, joystick.

#include "engine/basics.h"
#include "engine/views.h"
#include <QString>
#include <functional>
#include <vector>

// Clock
double Qmi_GetCurrentTime();
void Qmi_SetClockSource(std::function<double()> seconds);
void Qmi_SetCurrentTime();
void Qmi_SetDisplayTime(double seconds);

// Motions
struct MotionKey {
    double time = 0;
    Vec3 position{0, 0, 0}, rotation{0, 0, 0}, scale{1, 1, 1};
    bool operator==(const MotionKey &) const = default;
};
enum class MotionEnd { BackToStart = 1, ThereAndBack = 2, Stay = 3 };

bool Qmi_CheckAction(int model);
int Qmi_CreateNewAction(int model);
int Qmi_DeleteAction(int model);
int Qmi_GetActionNum(int model);
int Qmi_SetActionNum(int model, int count);
int Qmi_GetActionOffset(int model, int key, MotionKey &value);
int Qmi_SetActionOffset(int model, int key, const MotionKey &value);
int Qmi_GetActionType(int model, MotionEnd &end, int &repetitions);
int Qmi_SetActionType(int model, MotionEnd end, int repetitions);
int Qmi_GetActionOffsetByTime(int model, double time, MotionKey &value);
int Qmi_QueAction(int part);
int Qmi_StopAction(int part);
int Qmi_NeglectActionOffset(int part);
int Qmi_GetActionStatus(int part);
std::vector<int> Qmi_GetActionRoute(int part);
int Qmi_clearActionRoute(int part);
int Qmi_addActionRoute(int part, int target);
bool Qmi_checkLoopActionRoute(int part, int target);
int Qmi_SetActionViewTime(int part, double time);
int Qmi_GetActionViewTime(int part, double &time);
int Qmi_SetEnableActionView(int part, bool on);
int Qmi_GetEnableActionView(int part, bool &on);
int Qmi_SwitchActionView(int part, bool on);
int Qmi_SetSound(int model, int slot, const QString &file); // empty: none
QString Qmi_GetSound(int model, int slot);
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

int Qmi_GetSensorNum(int part);
int Qmi_GetSensor(int part, int index, Sensor &sensor);
int Qmi_SetSensor(int part, int index, const Sensor &sensor);
int Qmi_AddSensor(int part, int index, const Sensor &sensor);
int Qmi_DelSensor(int part, int index);
int Qmi_SwapSensor(int part, int a, int b);
void Qmi_SetSensorDefineMode(bool on);
void Qmi_SetSelectSensor(int index);
int Qmi_SelectSensor(const Ray &ray);
int Qmi_CheckSensor(int part, const Vec3 &eye, bool jumped);

// Walking
void Qmi_SetWalkThroughMode(bool collision, int kind);
void Qmi_GetWalkThroughMode(bool &collision, int &kind);
void Qmi_SetTall(double height);
double Qmi_GetTall();
void Qmi_SetThreshold(double height);
void Qmi_SetWalkHeight(double z);
int Qmi_WalkAlong(int mode, const View &from, double dx, double dy, View *result = nullptr);
int Qmi_WalkOrthogonal(int pane, const Vec3 &from, const Vec3 &to);
void Qmi_TurnAround(double angle);
void Qmi_SetPanning(double tilt, double pan);
void Qmi_CheckProfile();

// Paths
int Qmi_CreateLead();
int Qmi_DeleteLead(int lead);
int Qmi_GetPathNum();
int Qmi_GetLeadType(int lead);
int Qmi_SetLeadType(int lead, int type);
int Qmi_GetLeadPointNum(int lead);
int Qmi_GetViewWithTime(int lead, int key, View &view, double &duration);
int Qmi_SetViewWithTime(int lead, int key, const View &view, double duration);
int Qmi_InsertViewWithTime(int lead, const View &view, double sinceLast);
int Qmi_InsertViewByTime(int lead, double time);
int Qmi_GetPathTime(int lead, double &total);
int Qmi_GetViewByTime(int lead, double time, View &view);
void Qmi_SetCurrentLead(int lead);
int Qmi_SavePath(int lead);
int Qmi_RestorePath(int lead);
int Qmi_CreatePathAction(int lead);
int Qmi_DeletePathAction(int lead, int id);
int Qmi_GetPathActionNum(int lead);
int Qmi_GetPathAction(int lead, int id, double &time, int &part);
int Qmi_SetPathAction(int lead, int id, double time, int part);
int Qmi_DeleteNonPartsID_inLead();
int Qmi_SetupPathAction(int lead);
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

int Qmi_GetJoystickNum();
int Qmi_GetJoystickPos(JoystickState &state);
void Qmi_SetJoyCalibrate(const JoystickCalibration &calibration);
void Qmi_ResetJoyCalibrate();
