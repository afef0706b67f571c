#include "controls/split.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

Split::Split(QWidget *parent) : QWidget(parent)
{
    setAccessibleName(tr("画面の分割線"));
    setFocusPolicy(Qt::TabFocus);
    setMouseTracking(true);
}

void Split::SetSplitEnabled(bool on)
{
    m_enabled = on;
    setFocusPolicy(on && m_panes > 1 ? Qt::TabFocus : Qt::NoFocus);
    update();
}

void Split::SetPaneCount(int count)
{
    if (count != 1 && count != 2 && count != 4)
        return;
    m_panes = count;
    SetSplitEnabled(m_enabled);
}

int Split::SplitX() const { return qRound(m_x * width()); }

int Split::SplitY() const { return qRound(m_y * height()); }

void Split::SetSplitPosition(int x, int y) { moveTo(x, y); }

void Split::CenterSplit()
{
    m_x = m_y = 0.5;
    update();
}

void Split::moveTo(int x, int y)
{
    const auto share = [this](int at, int size) {
        return size > 2 * BarHalfWidth() ? double(qBound(BarHalfWidth(), at, size - BarHalfWidth() - 1)) / size : 0.5;
    };
    m_x = share(x, width());
    m_y = share(y, height());
    update();
}

Split::Lines Split::linesAt(QPoint point) const
{
    if (!m_enabled || m_panes == 1)
        return {};
    const int reach = BarHalfWidth() + 2;
    return {qAbs(point.x() - SplitX()) <= reach, m_panes == 4 && qAbs(point.y() - SplitY()) <= reach};
}

void Split::mousePressEvent(QMouseEvent *event)
{
    m_drag = event->button() == Qt::LeftButton ? linesAt(event->pos()) : Lines{};
    if (!m_drag)
        return;
    m_grab = event->pos() - QPoint(SplitX(), SplitY());
    emit HidePanes();
}

void Split::mouseMoveEvent(QMouseEvent *event)
{
    if (!m_drag) {
        const Lines lines = linesAt(event->pos());
        setCursor(lines.vertical && lines.horizontal ? Qt::SizeAllCursor
                  : lines.vertical                   ? Qt::SplitHCursor
                  : lines.horizontal                 ? Qt::SplitVCursor
                                                     : Qt::ArrowCursor);
        return;
    }
    const QPoint at = event->pos() - m_grab;
    moveTo(m_drag.vertical ? at.x() : SplitX(), m_drag.horizontal ? at.y() : SplitY());
    emit LineMoving();
}

void Split::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton || !m_drag)
        return;
    m_drag = {};
    update();
    emit LineMoved();
}

void Split::keyPressEvent(QKeyEvent *event)
{
    constexpr int step = 10;
    int dx = 0, dy = 0;
    switch (event->key()) {
    case Qt::Key_Left:
        dx = -step;
        break;
    case Qt::Key_Right:
        dx = step;
        break;
    case Qt::Key_Up:
        dy = -step;
        break;
    case Qt::Key_Down:
        dy = step;
        break;
    default:
        QWidget::keyPressEvent(event);
        return;
    }
    if (!m_enabled || m_panes == 1)
        return;
    moveTo(SplitX() + dx, SplitY() + (m_panes == 4 ? dy : 0));
    emit LineMoved();
}

void Split::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    const QColor line = hasFocus() || m_drag ? palette().color(QPalette::Highlight) : palette().color(QPalette::Mid);
    painter.fillRect(rect(), palette().color(QPalette::Window));
    if (m_panes == 1)
        return;
    painter.fillRect(SplitX(), 0, 1, height(), line);
    if (m_panes == 4)
        painter.fillRect(0, SplitY(), width(), 1, line);
}
