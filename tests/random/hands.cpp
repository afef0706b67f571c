/*
 * Plays a user's mouse and keyboard by handing events to Qt's window system interface. The public
 * functions append closures to m_planned, and each call of move runs one of them; mayMove tells
 * when the program is ready for it. Position, held button and modifiers change when a closure
 * runs, not when it is planned. The closures keep windows by QPointer, since a window may be gone
 * before its turn comes.
 */
#include "tests/random/hands.h"

#include <QApplication>
#include <QKeyEvent>
#include <qpa/qwindowsysteminterface.h>

using System = QWindowSystemInterface;

// Marks the moment for an errand; eventFilter swallows it, so the window itself never acts on it.
static constexpr Qt::Key ErrandKey = Qt::Key_F35;

// The place on the screen is settled now and doesn't follow a window that moves before its turn.
Spot::Spot(const QWidget &widget, QPoint inWidget)
    : window(widget.window()->windowHandle()), onScreen(widget.mapToGlobal(inWidget))
{
}

void Hands::enter(const Spot &spot)
{
    m_position = spot.onScreen;
    // A hidden or deleted window counts as none. Leaving the old window is reported before
    // entering the new one.
    QWindow *window = spot.window && spot.window->isVisible() ? spot.window.data() : nullptr;
    if (window == m_underMouse)
        return;
    if (m_underMouse)
        System::handleLeaveEvent(m_underMouse);
    m_underMouse = window;
    if (window)
        System::handleEnterEvent(window, window->mapFromGlobal(m_position), m_position);
}

void Hands::sendMouse(QEvent::Type type, Qt::MouseButton button)
{
    // A release has to arrive somewhere, also when its window is gone.
    QWindow *window = m_underMouse && m_underMouse->isVisible() ? m_underMouse.data() : nullptr;
    if (!window && type != QEvent::MouseButtonRelease)
        return;
    const QPoint local = window ? window->mapFromGlobal(m_position) : m_position;
    System::handleMouseEvent(window, m_time += 20, local, m_position, m_held, button, type, m_keys);
}

void Hands::sendKey(QEvent::Type type, QKeyCombination key, const QString &text)
{
    if (QWindow *window = QGuiApplication::focusWindow(); window && window->isVisible())
        System::handleKeyEvent(window, m_time += 20, type, key.key(), key.keyboardModifiers(), text);
}

void Hands::point(const Spot &spot)
{
    m_planned.push_back([=, this] {
        // Modifiers of an earlier click end here.
        m_keys = {};
        enter(spot);
        sendMouse(QEvent::MouseMove, Qt::NoButton);
    });
}

void Hands::click(const Spot &spot, Qt::MouseButton button, Qt::KeyboardModifiers keys)
{
    press(spot, button, keys);
    release();
}

void Hands::press(const Spot &spot, Qt::MouseButton button, Qt::KeyboardModifiers keys)
{
    point(spot);
    m_planned.push_back([=, this] {
        // Set before sending, because the buttons reported with a press include the new one.
        m_held = button;
        m_keys = keys;
        sendMouse(QEvent::MouseButtonPress, button);
    });
}

void Hands::dragTo(QPoint onScreen)
{
    m_planned.push_back([=, this] {
        // Without enter, so the events keep going to the window of the press, even outside it.
        m_position = onScreen;
        sendMouse(QEvent::MouseMove, Qt::NoButton);
    });
}

void Hands::release()
{
    // The exchange clears m_held before the event is sent, so the release no longer reports the
    // button as held.
    m_planned.push_back([this] { sendMouse(QEvent::MouseButtonRelease, std::exchange(m_held, Qt::NoButton)); });
}

void Hands::turnWheel(const Spot &spot, int notches, Qt::KeyboardModifiers keys)
{
    m_planned.push_back([=, this] {
        // Qt counts 120 to a notch, so -2 notches give -240.
        if (spot.window && spot.window->isVisible())
            System::handleWheelEvent(spot.window, m_time += 20, spot.window->mapFromGlobal(spot.onScreen),
                                     spot.onScreen, {}, {0, 120 * notches}, keys);
    });
}

void Hands::activate(const QWidget &widget)
{
    m_planned.push_back([window = QPointer(widget.window()->windowHandle())] {
        // A window blocked by a modal one isn't asked to become active.
        const QWindow *modal = QGuiApplication::modalWindow();
        if (window && window->isVisible() && window != QGuiApplication::focusWindow() && (!modal || modal == window))
            window->requestActivate();
    });
}

void Hands::key(QKeyCombination key, int heldMilliseconds)
{
    // Key_A gives the text "a", with Ctrl none; keys without a character, such as F1, lie above
    // 0x7f and give none either.
    const bool writes = key.key() < 0x7f && !(key.keyboardModifiers() & Qt::ControlModifier);
    const QString text = writes ? QString(QChar(int(key.key())).toLower()) : QString();
    m_planned.push_back([=, this] { sendKey(QEvent::KeyPress, key, text); });
    rest(heldMilliseconds);
    m_planned.push_back([=, this] { sendKey(QEvent::KeyRelease, key, text); });
}

void Hands::type(const QString &text)
{
    for (const QChar letter : text)
        m_planned.push_back([=, this] {
            // 家 has no key code here and arrives by its text alone.
            const Qt::Key key = letter.unicode() < 0x7f ? Qt::Key(letter.toUpper().unicode()) : Qt::Key_unknown;
            sendKey(QEvent::KeyPress, key, letter);
            sendKey(QEvent::KeyRelease, key, letter);
        });
}

void Hands::close(const QWidget &window)
{
    m_planned.push_back([window = QPointer(window.windowHandle())] {
        if (window && window->isVisible())
            System::handleCloseEvent(window);
    });
}

void Hands::rest(int milliseconds)
{
    m_planned.push_back([=, this] { m_rest.setRemainingTime(milliseconds); });
}

void Hands::whenListening(const QWidget &window, std::function<void()> errand)
{
    m_planned.push_back([=, this, window = QPointer(window.windowHandle())] {
        if (!window)
            return;
        m_errand = errand;
        // Installing the filter again replaces the earlier installation, so it still runs once for
        // each event.
        window->installEventFilter(this);
        System::handleKeyEvent(window, m_time += 20, QEvent::KeyPress, ErrandKey, {});
    });
}

bool Hands::eventFilter(QObject *, QEvent *event)
{
    if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent *>(event)->key() != ErrandKey)
        return false;
    // Taken out before it runs, so it can't run twice. While a popup is open it is dropped.
    if (const auto errand = std::exchange(m_errand, {}); errand && !QApplication::activePopupWidget())
        errand();
    return true;
}

bool Hands::mayMove() const { return m_rest.hasExpired() && System::windowSystemEventsQueued() == 0; }

bool Hands::move()
{
    if (m_planned.empty()) {
        // Two planned clicks have their presses 60 ms apart, after release, move and press, and
        // make a double click. This second keeps separate actions from doing so.
        m_time += 1000;
        return false;
    }
    // Stays in the deque while it runs; push_back wouldn't move it if it planned more.
    m_planned.front()();
    m_planned.pop_front();
    return true;
}
