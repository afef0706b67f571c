/*
 * Connects a widget to one pane of the engine. Painting asks the engine for a redraw, and the
 * picture comes back through showPicture while m_painter is set. Mouse events go out as signals
 * until a listener starts a drag, which then gets the moves and the release instead. What a press
 * records decides later whether its release is also a click.
 */
#include "panes/paneview.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMetaMethod>
#include <QPainter>

bool PaneMouse::hasLeftPress() const { return fromPress.manhattanLength() >= slip; }

PaneView::PaneView(int pane, QWidget *parent, Engine *engine) : QWidget(parent), m_pane(pane), m_engine(engine)
{
    setAttribute(Qt::WA_OpaquePaintEvent); // the picture covers everything: nothing is wiped before
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
}

PaneView::~PaneView() = default;

std::unique_ptr<EngineScope> PaneView::engineScope() const
{
    // Null without an engine of its own; calls then go to whichever is current. Callers hold the
    // result in a local, so it lasts until their block ends.
    return m_engine ? std::make_unique<EngineScope>(*m_engine) : nullptr;
}

void PaneView::expectDrag()
{
    constexpr int SteadyHand = 4;
    // Can only tighten the limit. It lasts for one press, as the next one sets m_slip anew.
    m_slip = std::min(m_slip, SteadyHand);
}

void PaneView::startDrag(std::unique_ptr<PaneDrag> drag)
{
    cancelDrag();
    m_drag = std::move(drag);
}

void PaneView::cancelDrag()
{
    // m_drag is emptied first, so a cancelDrag from within cancel() finds nothing to do.
    if (const auto drag = std::exchange(m_drag, nullptr)) {
        const auto scope = engineScope();
        m_mayClick = false;
        drag->cancel();
    }
}

void PaneView::setOverlay(std::function<void(QPainter &)> paint)
{
    m_overlay = std::move(paint);
    update();
}

void PaneView::showPicture(const QImage &picture)
{
    // Takes one picture per paint event and ignores those that come outside of one. Clearing
    // m_painter tells paintEvent that the picture has come.
    if (m_painter && !picture.isNull())
        std::exchange(m_painter, nullptr)->drawImage(rect(), picture);
}

QImage PaneView::sharpPicture()
{
    grab(); // tells the engine a size that was still pending
    const auto scope = engineScope();
    // Must come between the two grabs: the second one paints what has been finished here.
    Qmi_FinishPicture(m_pane);
    return grab().toImage();
}

void PaneView::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    const auto scope = engineScope();
    m_painter = &painter;
    Qmi_Redraw(m_pane);
    if (std::exchange(m_painter, nullptr)) // no picture came: the pane has no draw area
        painter.fillRect(rect(), palette().window());
    if (m_overlay)
        m_overlay(painter);
}

void PaneView::resizeEvent(QResizeEvent *)
{
    const auto scope = engineScope();
    Qmi_SetScreenSize(m_pane, width(), height());
}

PaneMouse PaneView::mouse(const QSinglePointEvent *event) const
{
    return {event->position(), event->position() - m_press, event->button(),
            event->buttons(),  event->modifiers(),          m_slip};
}

void PaneView::mousePressEvent(QMouseEvent *event)
{
    if (m_drag) // another button during a drag
        return;
    // All of this is set before the signal, because its listeners may call expectDrag or
    // startDrag.
    m_press = event->position();
    m_slip = QApplication::startDragDistance();
    m_dragButton = event->button();
    m_mayClick = event->button() == Qt::LeftButton;
    emit pressed(mouse(event));
}

void PaneView::mouseMoveEvent(QMouseEvent *event)
{
    // Once lost, the click doesn't come back in this press, even if the pointer returns.
    m_mayClick = m_mayClick && !mouse(event).hasLeftPress();
    if (!m_drag) {
        emit moved(mouse(event));
        // A drag begun by this move rules out a click; one begun at the press leaves it possible.
        m_mayClick = m_mayClick && !m_drag;
        return;
    }
    const auto scope = engineScope();
    const auto drag = m_drag;
    drag->move(mouse(event));
}

void PaneView::mouseReleaseEvent(QMouseEvent *event)
{
    if (!m_drag) {
        emit released(mouse(event));
    } else if (event->button() == m_dragButton) {
        // Other buttons coming up don't end the drag.
        const auto scope = engineScope();
        const auto drag = std::exchange(m_drag, nullptr);
        drag->release(mouse(event));
    }
    if (event->button() == Qt::LeftButton && std::exchange(m_mayClick, false))
        emit clicked(mouse(event));
}

void PaneView::mouseDoubleClickEvent(QMouseEvent *event)
{
    if (m_drag)
        return;
    // m_mayClick stays false here, so the second release of a double click emits no `clicked`.
    m_press = event->position();
    m_slip = QApplication::startDragDistance();
    m_dragButton = event->button();
    emit doubleClicked(mouse(event));
}

void PaneView::wheelEvent(QWheelEvent *event)
{
    // One notch of a usual wheel is 120; finer devices give fractions of a step.
    if (event->angleDelta().y() != 0)
        emit wheelTurned(mouse(event), event->angleDelta().y() / 120.0);
    event->accept();
}

void PaneView::keyPressEvent(QKeyEvent *event)
{
    // During a drag, Esc and Undo only call it off; `keyPressed` isn't emitted for them.
    if (m_drag && (event->key() == Qt::Key_Escape || event->matches(QKeySequence::Undo))) {
        cancelDrag();
        return;
    }
    // Accepted before the signal so that a listener can still ignore it. With no listener the key
    // goes on to the parent.
    event->accept();
    if (isSignalConnected(QMetaMethod::fromSignal(&PaneView::keyPressed)))
        emit keyPressed(event);
    else
        event->ignore();
}

void PaneView::keyReleaseEvent(QKeyEvent *event)
{
    if (isSignalConnected(QMetaMethod::fromSignal(&PaneView::keyReleased)))
        emit keyReleased(event);
    else
        event->ignore();
}

void PaneView::leaveEvent(QEvent *) { emit left(); }

void PaneView::hideEvent(QHideEvent *) { cancelDrag(); }
