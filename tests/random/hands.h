#pragma once
// Mouse and keyboard. Their events enter Qt where those of a window system do, so they are blocked by modal windows,
// grabbed by menus, turned into shortcuts and held back during long work just as a user's are.

#include <QDeadlineTimer>
#include <QKeyCombination>
#include <QPointer>
#include <QWidget>
#include <QWindow>
#include <deque>
#include <functional>

/// A place in a window.
struct Spot {
    Spot(const QWidget &widget, QPoint inWidget);
    QPointer<QWindow> window;
    QPoint onScreen;
};

/// The functions only plan; `move` does the next thing.
class Hands : public QObject
{
public:
    void point(const Spot &spot);
    void click(const Spot &spot, Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers keys = {});
    void press(const Spot &spot, Qt::MouseButton button, Qt::KeyboardModifiers keys = {});
    /// With the button held; the window of the press keeps the mouse.
    void dragTo(QPoint onScreen);
    void release();
    void turnWheel(const Spot &spot, int notches, Qt::KeyboardModifiers keys);
    void activate(const QWidget &widget);
    /// To the active window.
    void key(QKeyCombination key, int heldMilliseconds = 0);
    void type(const QString &text);
    void close(const QWidget &window);
    void rest(int milliseconds);
    /// Runs the errand at a moment when the window takes input, or not at all.
    void whenListening(const QWidget &window, std::function<void()> errand);

    /// Whether the program has taken the last event.
    bool mayMove() const;
    /// False when nothing is planned.
    bool move();

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void enter(const Spot &spot);
    void sendMouse(QEvent::Type type, Qt::MouseButton button);
    void sendKey(QEvent::Type type, QKeyCombination key, const QString &text);

    std::deque<std::function<void()>> m_planned;
    std::function<void()> m_errand;
    QDeadlineTimer m_rest;
    QPointer<QWindow> m_underMouse;
    QPoint m_position;
    Qt::MouseButton m_held = Qt::NoButton;
    Qt::KeyboardModifiers m_keys;
    ulong m_time = 0; // of its own, so that a slow machine still gets double clicks
};
