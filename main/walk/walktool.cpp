// Mouse and keys during a walk.
//
//   left drag in the perspective     walks and steers, the faster the farther from the press
//   right or middle drag             looks around
//   wheel, Page Up and Down          a stride ahead or back
//   arrows                           ahead, back, and to the sides
//   digits, as on the number pad     ahead, back, turning and both at once; with Shift or Ctrl 4 and 6 go to the sides

#include "engine/motion.h"
#include "main/core/panetool.h"
#include "main/core/viewgesture.h"
#include "main/foundation/events.h"
#include "main/foundation/product.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/uictl.h"
#include "main/views/cameramoves.h"
#include "main/views/cursors.h"
#include "main/walk/clicks.h"
#include "main/walk/frametimer.h"
#include "main/walk/playback.h"
#include "main/walk/steps.h"
#include "main/walk/walking.h"
#include "main/walk/warp.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace Walk
{
namespace
{

constexpr double Stride = 300; // mm

// Narrower than `isWalking()`: while a dialog has the main mode the walk lasts, but mouse and keys
// are not for it.
bool isOn() { return g_MainMode == ModeWalkThrough; }

// Hands over the whole way from the press, not the last movement, so a pointer that rests away
// from the press goes on walking. Release and cancel both end that with an empty value.
class WalkDrag : public PaneDrag
{
public:
    void move(const PaneMouse &mouse) override { holdDrag(mouse.fromPress); }
    void release(const PaneMouse &) override { cancel(); }
    void cancel() override { holdDrag({}); }
};

class LookDrag : public PaneDrag
{
public:
    void move(const PaneMouse &mouse) override
    {
        // `fromPress` counts from the press, and `m_done` is the part already applied: positions
        // 10 and then 15 turn by 10 and then by 5. `finishWarp` comes before `currentView()` is
        // read, so that the turn builds on the view it leaves behind.
        const QPointF way = mouse.fromPress - std::exchange(m_done, mouse.fromPress);
        finishWarp();
        Qmi_WalkAlong(DragLookAround, currentView(), way.x(), way.y()); // from the present view: keys go on walking
        showMove();
    }
    // What has been turned stays turned.
    void cancel() override {}

private:
    QPointF m_done;
};

// A press is kept in `m_button` until it proves to be a drag in `move` or a click in `release`;
// whichever comes first clears it, so one press is never both. Events in the perspective are
// claimed during a walk even when nothing is done with them.
class WalkTool : public PaneTool
{
public:
    bool press(PaneView &view, const PaneMouse &mouse) override
    {
        if (takes(view))
            m_button = mouse.button;
        return takes(view);
    }

    bool move(PaneView &view, const PaneMouse &mouse) override
    {
        if (!takes(view) || !mouse.buttons.testAnyFlag(m_button) || !mouse.isMoving())
            return takes(view);
        // Cleared before the look at playback, so that a drag made while a path plays does not
        // count as a click when it is released.
        const bool walks = std::exchange(m_button, Qt::NoButton) == Qt::LeftButton;
        if (g_WalkPlaying)
            return true;
        viewGesture().finish();
        // Once for each drag and before its first movement, so that stepping back leads to the
        // view from before the drag.
        keepStepBackView();
        auto drag = walks ? std::unique_ptr<PaneDrag>(new WalkDrag) : std::make_unique<LookDrag>();
        // Applies the way made before the drag was recognised, without waiting for the next
        // movement.
        drag->move(mouse);
        view.startDrag(std::move(drag));
        return true;
    }

    bool release(PaneView &view, const PaneMouse &mouse) override
    {
        if (!takes(view))
            return false;
        // A click needs the button of the press, still unused by a drag. The middle one has no
        // click, and where double clicks act on parts a single click does nothing.
        if (std::exchange(m_button, Qt::NoButton) == mouse.button && mouse.button != Qt::MiddleButton &&
            operation() != Operation::DoubleClickActs)
            Ply_ActOnClickedParts(mouse.position, mouse.button);
        return true;
    }

    bool doubleClick(PaneView &view, const PaneMouse &mouse) override
    {
        if (!takes(view) || mouse.button != Qt::LeftButton)
            return takes(view);
        if (operation() == Operation::DoubleClickActs)
            Ply_ActOnClickedParts(mouse.position, mouse.button);
        else
            Ply_WalkToClickedPoint(mouse.position);
        return true;
    }

    bool wheel(PaneView &view, const PaneMouse &, double steps) override { return takes(view) && go(steps); }

    bool key(PaneView &view, const QKeyEvent &key) override
    {
        // `WalkKeys` takes Page Up and Down of the number pad as 9 and 3; the separate ones mean
        // nothing to it and arrive here.
        static const QHash<int, int> strides = {
            {Qt::Key_PageUp, 1}, {Qt::Key_Plus, 1}, {Qt::Key_PageDown, -1}, {Qt::Key_Minus, -1}};
        return takes(view) && strides.contains(key.key()) && go(strides[key.key()]);
    }

    bool escape() override
    {
        if (!isOn())
            return false;
        // During playback or recording the first Escape ends that alone, and the next one the
        // walk.
        g_WalkPlaying || g_WalkRecording ? stopPlayback() : stopWalking();
        return true;
    }

    std::optional<QCursor> cursor(PaneView &view, const PaneMouse &) override
    {
        return takes(view) ? std::optional(paneCursor(u"walk/walk"_s)) : std::nullopt;
    }

private:
    static bool takes(const PaneView &view) { return isOn() && view.pane() == PanePerspective; }
    static bool go(double strides)
    {
        // A wheel turned by half a step goes 150 mm. During playback the event is claimed but the
        // eye stays on its path.
        if (!g_WalkPlaying)
            stride(strides * Stride);
        return true;
    }

    Qt::MouseButton m_button = Qt::NoButton; // down, and not yet known to be a click or a drag
};

/// The key as it is called on the number pad, whatever Shift and Num Lock make of it; arrows stay arrows.
int padKey(const QKeyEvent &event)
{
    static const QHash<int, int> withoutNumLock = {{Qt::Key_End, Qt::Key_1},      {Qt::Key_Down, Qt::Key_2},
                                                   {Qt::Key_PageDown, Qt::Key_3}, {Qt::Key_Left, Qt::Key_4},
                                                   {Qt::Key_Right, Qt::Key_6},    {Qt::Key_Home, Qt::Key_7},
                                                   {Qt::Key_Up, Qt::Key_8},       {Qt::Key_PageUp, Qt::Key_9}};
    // Shift turns the digit 4 into a dollar sign, and 6 into an ampersand or a circumflex
    // depending on the keyboard's layout. These two digits are enough, as they are the ones
    // `actionOf` gives a meaning with Shift.
    static const QHash<int, int> shifted = {
        {Qt::Key_Dollar, Qt::Key_4}, {Qt::Key_Ampersand, Qt::Key_6}, {Qt::Key_AsciiCircum, Qt::Key_6}};
    if (event.modifiers().testFlag(Qt::KeypadModifier))
        return withoutNumLock.value(event.key(), event.key());
    return event.modifiers().testFlag(Qt::ShiftModifier) ? shifted.value(event.key(), event.key()) : event.key();
}

WalkActionCode actionOf(const QKeyEvent &event)
{
    static const QHash<int, WalkActionCode> plain = {
        {Qt::Key_Up, Ahead},    {Qt::Key_Down, Back},  {Qt::Key_Left, SlideLeft}, {Qt::Key_Right, SlideRight},
        {Qt::Key_7, AheadLeft}, {Qt::Key_8, Ahead},    {Qt::Key_9, AheadRight},   {Qt::Key_4, TurnLeft},
        {Qt::Key_6, TurnRight}, {Qt::Key_1, BackLeft}, {Qt::Key_2, Back},         {Qt::Key_3, BackRight}};
    // `Stand` means here that the key is none for walking; `press` then leaves it to others.
    const WalkActionCode action = plain.value(padKey(event), Stand);
    const bool control = event.modifiers().testFlag(Qt::ControlModifier);
    if (event.modifiers().testFlag(Qt::AltModifier))
        return Stand;
    // Ctrl with 4 slides to the left, but Ctrl with 8 gives `Stand`, so other combinations with
    // Ctrl remain free for commands.
    if ((action == TurnLeft || action == TurnRight) && (control || event.modifiers().testFlag(Qt::ShiftModifier)))
        return action == TurnLeft ? SlideLeft : SlideRight;
    return control ? Stand : action;
}

/// Turns once round in 120 pictures, and tells how long they took.
void runBenchmark(MainWindow &window)
{
    constexpr int Pictures = 120;
    RX_UICTL::ShowStatusMessage(u"ベンチマーク開始"_s);
    // Before the clock is read, so that a warp under way does not count.
    finishWarp();
    const double start = Qmi_GetCurrentTime();
    for (int i = 0; i < Pictures; ++i) {
        Qmi_TurnAround(360.0 / Pictures);
        showMove();
        // Lets the window paint between turns of 3°, while keys and mouse wait and cannot disturb
        // the measurement.
        QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    }
    QMessageBox::information(&window, ProductTitle,
                             u"%1秒/%2回描画"_s.arg(Qmi_GetCurrentTime() - start, 0, 'f', 3).arg(Pictures));
}

/// Keys walk wherever in the main window the focus is, except in fields and lists. The one that was pressed last
/// counts.
class WalkKeys : public QObject
{
public:
    explicit WalkKeys(MainWindow &window) : QObject(&window), m_window(window) {}

    void switchOn(bool on)
    {
        // Qt keeps a filter once however often it is installed, so repeated changes into the mode
        // do no harm. Once the filter is removed no release is seen any more, hence `releaseAll`.
        if (on)
            return qApp->installEventFilter(this);
        qApp->removeEventFilter(this);
        releaseAll();
    }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::ShortcutOverride: // the digits would choose palettes
        case QEvent::KeyPress:
            return mayWalkIn(watched) && press(*static_cast<QKeyEvent *>(event));
        case QEvent::KeyRelease:
            // Not limited by `mayWalkIn`, because the focus may have moved since the press. The
            // releases of auto-repeat are skipped, or a held key would keep stopping.
            if (const auto &key = *static_cast<QKeyEvent *>(event); !key.isAutoRepeat())
                release(nameOf(key));
            return false;
        case QEvent::FocusOut: // the release will go elsewhere
        case QEvent::WindowDeactivate:
            releaseAll();
            return false;
        case QEvent::MouseButtonPress:
            if (watched == &m_window && static_cast<QMouseEvent *>(event)->modifiers() ==
                                            (Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier))
                QTimer::singleShot(0, this, [this] { runBenchmark(m_window); });
            return false;
        default:
            return false;
        }
    }

private:
    bool mayWalkIn(QObject *watched) const
    {
        // The filter sits on the application and sees the events of all its objects, among them
        // some that are no widgets and those of other windows.
        const auto *widget = qobject_cast<QWidget *>(watched);
        return widget && widget->window() == &m_window && !qobject_cast<const QLineEdit *>(widget) &&
               !qobject_cast<const QComboBox *>(widget) && !qobject_cast<const QMenuBar *>(widget);
    }

    /// The same at the press and the release, also when Shift was let go in between.
    static int nameOf(const QKeyEvent &key) { return key.nativeScanCode() ? -int(key.nativeScanCode()) : padKey(key); }

    bool press(QKeyEvent &key)
    {
        const WalkActionCode action = actionOf(key);
        if (action == Stand)
            return false;
        key.accept();
        // The same key comes first as `ShortcutOverride`. Accepting it there makes Qt send it on
        // as a plain key press, and only that one starts the walk.
        if (key.type() == QEvent::KeyPress) {
            // Auto-repeat brings the key again; it is taken out first so that it stands in the
            // list once, at the end.
            m_held.removeIf([&](const auto &held) { return held.first == nameOf(key); });
            m_held.append({nameOf(key), action});
            holdKeyAction(action);
        }
        return true;
    }

    void release(int name)
    {
        // With Up held and then Right, letting go of Right walks ahead again. A key that was not
        // held changes nothing.
        if (m_held.removeIf([name](const auto &held) { return held.first == name; }))
            holdKeyAction(m_held.isEmpty() ? std::nullopt : std::optional(m_held.last().second));
    }

    void releaseAll()
    {
        m_held.clear();
        holdKeyAction({});
    }

    MainWindow &m_window;
    // In the order of pressing, the last one counting. The first number comes from `nameOf`: a
    // scan code made negative, so that it cannot be mistaken for a key's code, or else that code.
    QList<std::pair<int, WalkActionCode>> m_held;
};

const AreaCommands commands([](Actions &, MainWindow &window) {
    addPaneTool(window, PaneTool::Walking, std::make_unique<WalkTool>());
    auto *keys = new WalkKeys(window);
    // Also covers dialogs that take the main mode for a while: the keys go off with it and on
    // again when it comes back.
    QObject::connect(&events(), &ProgramEvents::modeChanged, keys, [keys] { keys->switchOn(isOn()); });
});

} // namespace
} // namespace Walk
