/*
 * Stores the rectangle and the maximised state of a window in the settings and brings them back,
 * corrected so that the window fits on a screen that exists now. The stored corner is that of the
 * frame, but the stored size is that of the inside, which matches what move() and resize() expect
 * on the way back.
 */
#include "main/mainwindow/windowplace.h"

#include "platform/usersettings.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

namespace
{

constexpr const char *key = "Environment";
enum WindowState { Normal = 1, Maximised = 3 };
constexpr QSize firstSize(1280, 800); // the whole toolbar has room

/// The size of the frame is unknown until the window manager has drawn it.
QRect roomWithoutFrame(const QScreen *screen) { return screen->availableGeometry().adjusted(0, 0, -4, -40); }

// The centre decides, then the top left corner. If neither lies on a screen, perhaps because a
// monitor is gone, the primary one is taken.
QScreen *screenOf(const QRect &window)
{
    QScreen *screen = QGuiApplication::screenAt(window.center());
    if (!screen)
        screen = QGuiApplication::screenAt(window.topLeft());
    return screen ? screen : QGuiApplication::primaryScreen();
}

/// The place at which a window came back maximised. As long as it has not been shown there, it has no frame.
constexpr const char *NeverShownAt = "neverShownAt";

} // namespace

// The size is cut first, because std::clamp needs an upper bound that is not below the lower one.
// On a screen 1920 wide that starts at 0, a window 1280 wide with left edge 1000 moves to 640.
QRect keptOnScreen(QRect window, const QRect &screen)
{
    window.setSize(window.size().boundedTo(screen.size()));
    window.moveLeft(std::clamp(window.left(), screen.left(), screen.left() + screen.width() - window.width()));
    window.moveTop(std::clamp(window.top(), screen.top(), screen.top() + screen.height() - window.height()));
    return window;
}

void restoreWindowPlacement(QWidget &window)
{
    const QRect desktop = roomWithoutFrame(QGuiApplication::primaryScreen());
    QRect first(QPoint(), firstSize.boundedTo(desktop.size()));
    first.moveCenter(desktop.center());
    const auto stored = [](const char *name, int missing) {
        // Bounds whatever the settings contain, so that the sums of edges and sizes stay far from
        // the limits of int.
        return std::clamp(settingNumber(key, name, missing), -100000, 100000);
    };
    const QPoint corner(stored("MainWindowLeft", first.left()), stored("MainWindowTop", first.top()));
    const QSize size(stored("MainWindowWidth", first.width()), stored("MainWindowHeight", first.height()));
    QRect place(corner, size.expandedTo(window.minimumSize()));
    place = keptOnScreen(place, roomWithoutFrame(screenOf(place)));
    window.resize(place.size());
    window.move(place.topLeft());
    if (settingNumber(key, "WindowState", Normal) == Maximised) {
        window.setProperty(NeverShownAt, place);
        window.setWindowState(Qt::WindowMaximized);
    }
}

void Mai_SaveWindowPlacement(const QWidget &window)
{
    const SettingsTogether together;
    const QRect inside = window.normalGeometry().isValid() ? window.normalGeometry() : window.geometry();
    // A window restored as maximised and never shown at its normal place has no frame offset to
    // measure yet. Its rectangle still equals the remembered one, whose corner already is that of
    // the frame, so nothing is added; otherwise the place would drift from run to run.
    const QPoint frame = window.property(NeverShownAt).toRect() == inside
                             ? QPoint()
                             : window.frameGeometry().topLeft() - window.geometry().topLeft();
    const QPoint corner = inside.topLeft() + frame;
    setSetting(key, "MainWindowTop", corner.y());
    setSetting(key, "MainWindowLeft", corner.x());
    setSetting(key, "MainWindowWidth", inside.width());
    setSetting(key, "MainWindowHeight", inside.height());
    setSetting(key, "WindowState", window.isMaximized() ? Maximised : Normal);
}
