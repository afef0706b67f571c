// Game controllers, read by SDL. Its fifty libraries are loaded when a controller is first asked for.

#include "engine/motion.h"

#include <QLibrary>
#include <SDL2/SDL.h>

namespace
{

// Reads one game controller through SDL, which is loaded at run time. devices() builds the only
// Devices on first use, and its constructor loads the library and starts the joystick part. A
// position query goes through first(), which calls count() to poll SDL and keeps one controller
// open; position() then scales the axes by the shared calibration, and pressedButton() reduces hat
// and buttons to one number. If loading or starting fails, m_ready stays false, so the count is 0
// and the query returns -1.
class Devices
{
public:
    Devices()
    {
        if (!m_library.load())
            return;
        SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
        SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1"); // no window is SDL's
        m_ready = InitSubSystem(SDL_INIT_JOYSTICK) == 0;
        if (m_ready)
            JoystickEventState(SDL_IGNORE); // nobody would fetch them
    }

    int count()
    {
        if (!m_ready)
            return 0;
        // With events ignored, the list of devices and their values change only when SDL is polled
        // here.
        JoystickUpdate();
        return std::max(NumJoysticks(), 0);
    }

    /// Null without one. A controller that was pulled out gives way to the next.
    SDL_Joystick *first()
    {
        const int present = count();
        // Clearing m_first here lets the block below open the controller now at index 0 within the
        // same call.
        if (m_first && !JoystickGetAttached(m_first))
            JoystickClose(std::exchange(m_first, nullptr));
        if (!m_first && present > 0) {
            m_first = JoystickOpen(0);
            JoystickUpdate();
        }
        return m_first;
    }

private:
    QLibrary m_library{QStringLiteral("SDL2-2.0"), 0};
    bool m_ready = false;
    SDL_Joystick *m_first = nullptr;

public:
// Members are initialised in order of declaration, so m_library must stay above these pointers.
// resolve() loads the library by itself, before the constructor's body runs.
#define FROM_SDL(name) decltype(SDL_##name) *name = reinterpret_cast<decltype(name)>(m_library.resolve("SDL_" #name))
    FROM_SDL(SetHint);
    FROM_SDL(InitSubSystem);
    FROM_SDL(NumJoysticks);
    FROM_SDL(JoystickEventState);
    FROM_SDL(JoystickUpdate);
    FROM_SDL(JoystickOpen);
    FROM_SDL(JoystickClose);
    FROM_SDL(JoystickGetAttached);
    FROM_SDL(JoystickNumAxes);
    FROM_SDL(JoystickNumButtons);
    FROM_SDL(JoystickGetAxis);
    FROM_SDL(JoystickGetButton);
    FROM_SDL(JoystickGetHat);
#undef FROM_SDL
};

Devices &devices()
{
    static Devices one;
    return one;
}

const JoystickCalibration AsReported{Vec3(SDL_JOYSTICK_AXIS_MIN), Vec3(SDL_JOYSTICK_AXIS_MAX), Vec3(0), Vec3(0)};
JoystickCalibration calibrated = AsReported;

/// From -1 to 1.
double position(double value, int axis)
{
    const double way = value - calibrated.rest[axis];
    // Each side of the rest position has its own reach: with min 0, rest 400 and max 1000, a value
    // of 700 gives 300 / 600 = 0.5 and 200 gives -200 / 400 = -0.5.
    const double reach =
        way < 0 ? calibrated.rest[axis] - calibrated.min[axis] : calibrated.max[axis] - calibrated.rest[axis];
    // A side without reach gives 0 instead of a division by zero. The dead zone is not subtracted:
    // with a reach of 1000 and a dead zone of 100, 99 off rest gives 0 and 100 gives 0.1.
    if (calibrated.min[axis] == calibrated.max[axis] || reach <= 0 || std::abs(way) < calibrated.deadZone[axis])
        return 0;
    return std::clamp(way / reach, -1.0, 1.0);
}

// The hat goes before the buttons, and the order of its table decides on diagonals: up and right
// together give 15. Of several buttons the lowest counts, numbered from one, so that 0 can mean
// none.
int pressedButton(const Devices &sdl, SDL_Joystick *stick)
{
    static constexpr std::pair<int, int> hat[] = {
        {SDL_HAT_UP, 15}, {SDL_HAT_RIGHT, 11}, {SDL_HAT_DOWN, 7}, {SDL_HAT_LEFT, 3}};
    for (const auto &[side, number] : hat)
        if (sdl.JoystickGetHat(stick, 0) & side)
            return number;
    for (int button = 0; button < sdl.JoystickNumButtons(stick); ++button)
        if (sdl.JoystickGetButton(stick, button))
            return button + 1;
    return 0;
}

} // namespace

int Qmi_GetJoystickNum() { return devices().count(); }

// The state is cleared even when -1 is returned. The calibration's throttle counts axes from one,
// and 0 picks axis 2; z runs from 0.5 at the lever's lowest value to -0.5 at its highest.
int Qmi_GetJoystickPos(JoystickState &state)
{
    state = {};
    Devices &sdl = devices();
    SDL_Joystick *stick = sdl.first();
    if (!stick)
        return -1;
    state.x = position(sdl.JoystickGetAxis(stick, 0), 0);
    state.y = position(sdl.JoystickGetAxis(stick, 1), 1);
    // A lever that is pushed ahead, like a pad's trigger at rest, reports its lowest value.
    if (const int lever = calibrated.throttle > 0 ? calibrated.throttle - 1 : 2; lever < sdl.JoystickNumAxes(stick))
        state.z = -position(sdl.JoystickGetAxis(stick, lever), 2) / 2;
    state.button = pressedButton(sdl, stick);
    return 0;
}

void Qmi_SetJoyCalibrate(const JoystickCalibration &calibration) { calibrated = calibration; }

void Qmi_ResetJoyCalibrate() { calibrated = AsReported; }
