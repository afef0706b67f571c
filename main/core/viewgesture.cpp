/*
 * Turns a run of view moves into one undo step. `begin` stores the views as they were, `moved`
 * asks for quick pictures, and `finish` leaves drag mode and hands the stored views to
 * `recordViewChange`. A glide is such a gesture driven by an animation instead of the mouse, and a
 * timer can stand in for a missing end.
 */
#include "main/core/viewgesture.h"

#include "engine/angles.h"
#include "engine/motion.h"
#include "engine/viewmath.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"

#include <QPointer>

namespace
{

QPointer<ViewGesture> theGesture;

} // namespace

View viewBetween(const View &from, const View &to, double share)
{
    const ViewAngles a = toAngles(from), b = toAngles(to);
    View view = to;
    view.eye = glm::mix(from.eye, to.eye, share);
    // From 350 to 10 degrees the remainder of -340 is 20, so halfway gives 360 and not 180.
    view.heading = a.direction + std::remainder(b.direction - a.direction, 360) * share;
    view.direction = -unitVector(std::lerp(a.elevation, b.elevation, share), view.heading);
    view.fieldOfView = std::lerp(from.fieldOfView, to.fieldOfView, share);
    return view;
}

ViewGesture &viewGesture()
{
    return *(theGesture ? theGesture : theGesture = new ViewGesture(*MainWindow::instance()));
}

ViewGesture::ViewGesture(MainWindow &window) : QObject(&window)
{
    m_glide.setStartValue(0.0);
    m_glide.setEndValue(1.0);
    m_glide.setDuration(1000);
    m_glide.setEasingCurve(QEasingCurve::InOutSine);
    connect(&m_glide, &QVariantAnimation::finished, this, &ViewGesture::finish);
    connect(&m_glide, &QVariantAnimation::valueChanged, this, [this](const QVariant &share) {
        if (!m_goal)
            return;
        Qmi_SetView(CurrentView, 0, viewBetween(m_before.camera.view, *m_goal, share.toDouble()));
        moved(PanePerspective);
    });

    m_rest.setSingleShot(true);
    m_rest.setInterval(350);
    connect(&m_rest, &QTimer::timeout, this, &ViewGesture::finish);
    // Undo right after the wheel takes back the wheel, and no move reaches into another design.
    connect(&window.actions(), &Actions::starting, this, [this] {
        // Only a waiting wheel or key gesture or a glide is ended here; a drag without the timer
        // goes on.
        if (m_rest.isActive() || m_goal)
            finish();
    });
    connect(&events(), &ProgramEvents::closeToolWindows, this, &ViewGesture::finish);
}

void ViewGesture::begin(UndoType type, const QString &caption)
{
    m_rest.stop();
    // Keeps the older `m_before`, so several notches of the wheel make one step.
    if (type == m_type && !m_goal)
        return;
    finish();
    m_type = type;
    m_caption = caption;
    m_before = PaneViews::now();
}

void ViewGesture::moved(int pane)
{
    Qmi_SetDragMode(true);
    emit events().viewChanged();
    emit events().redraw(m_type == QME_UNDO_VIEW_ORTHO ? 0b0111 : 1 << pane | 1 << PanePerspective);
}

void ViewGesture::finish()
{
    m_rest.stop();
    // Taken first, so that a further call returns at once and nothing is recorded twice.
    const UndoType type = std::exchange(m_type, QME_UNDO_NONE);
    if (type == QME_UNDO_NONE)
        return;
    m_glide.stop();
    // A glide that is cut short jumps to its goal before the step is recorded.
    if (const auto goal = std::exchange(m_goal, {}))
        Qmi_SetView(CurrentView, 0, *goal);
    Qmi_SetDragMode(false);
    recordViewChange(type, m_before, m_caption);
    showViewChange();
}

void ViewGesture::finishSoon() { m_rest.start(); }

void ViewGesture::glideTo(const View &view, const QString &caption)
{
    // `begin` alone would go on with a running camera gesture, and the glide would start from its
    // old view.
    finish();
    begin(QME_UNDO_VIEW_PERS, caption);
    Qmi_SetPanning(0, 0);
    m_goal = view;
    m_glide.start();
}

void ViewGesture::cancel()
{
    // Otherwise `finish` would still jump to the goal.
    m_goal.reset();
    if (m_type != QME_UNDO_NONE)
        m_before.apply();
    finish();
}
