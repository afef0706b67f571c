#include "main/walk/controller.h"

#include "engine/motion.h"
#include "main/foundation/settings.h"
#include "main/walk/clicks.h"
#include "main/walk/headturns.h"
#include "main/walk/steps.h"
#include "main/walk/warp.h"

#include <QApplication>

namespace Walk
{
namespace
{

constexpr double StickReach = 30, Resting = 50; // the amount is the square of the stick's position times its reach
constexpr double ButtonTurn = 500;
constexpr double TiltPerSecond = 75, SteepestTilt = 85;

struct {
    bool found = false;
    std::array<int, 4> buttons{}; // by LookDirection
    int pressed = 0;
    double tilt = 0;
} controller;

double signedSquare(double position) { return std::copysign(std::pow(StickReach * position, 2), position); }

} // namespace

void Mai_InitJoystick()
{
    controller = {};
    controller.found = Qmi_GetJoystickNum() > 0;
    if (!controller.found)
        return;
    const bool calibrated = Settings::Calibrate.value().trimmed() == u"Yes";
    const auto read = [calibrated](const JoystickSetting &setting) {
        return calibrated ? settingNumber("Joystick", setting.name, setting.standard) : setting.standard;
    };
    std::ranges::transform(JoystickButtons, controller.buttons.begin(), read);
    const auto row = [&](int i) {
        return Vec3(read(JoystickAxes[i][0]), read(JoystickAxes[i][1]), read(JoystickAxes[i][2]));
    };
    if (calibrated)
        Qmi_SetJoyCalibrate({row(0), row(1), row(2), row(3), read(JoystickThrottle)});
    else
        Qmi_ResetJoyCalibrate();
}

bool watchesController() { return controller.found; }

bool Mai_DealWithJoystick(double seconds)
{
    if (!controller.found || QApplication::activeModalWidget())
        return false;
    JoystickState stick;
    Qmi_GetJoystickPos(stick);
    double turn = -signedSquare(stick.x);
    const double forward = signedSquare(stick.y), formerTilt = controller.tilt;
    const bool newPress = std::exchange(controller.pressed, stick.button) != stick.button;

    if (const auto found = std::ranges::find(controller.buttons, stick.button);
        stick.button != 0 && found != controller.buttons.end()) {
        const auto direction = LookDirection(found - controller.buttons.begin());
        if (operation() == Operation::Standard) {
            if (newPress)
                Mai_LookSelectDirection(direction);
            return newPress;
        }
        if (direction == LookLeft || direction == LookRight)
            turn += direction == LookLeft ? ButtonTurn : -ButtonTurn;
        else
            controller.tilt = std::clamp(formerTilt + (direction == LookUp ? -1 : 1) * TiltPerSecond * seconds,
                                         -SteepestTilt, SteepestTilt);
    }
    if (controller.tilt != formerTilt)
        Qmi_SetPanning(controller.tilt, 0);
    else if (std::abs(turn) <= Resting && std::abs(forward) <= Resting)
        return false;
    const double throttle = stick.z + 0.5;
    walkStep(throttle * turn, throttle * forward, seconds);
    return true;
}

void Mai_LookSelectDirection(LookDirection direction)
{
    const View view = warpGoal();
    if (direction == LookLeft || direction == LookRight)
        Ply_StartWarp(turnedLeft(view, direction == LookLeft ? 90 : -90));
    else
        Ply_StartWarp(withPitch(view, std::clamp(pitchOf(view) + (direction == LookUp ? 30 : -30), -90.0, 90.0)));
}

} // namespace Walk
