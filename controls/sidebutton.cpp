#include "controls/sidebutton.h"

#include <QEvent>
#include <QPainter>

SideButton::SideButton(Look look, const QString &text, const QIcon &icon) : m_look(look)
{
    setText(text);
    setIcon(icon);
    setAttribute(Qt::WA_Hover);
    setFocusPolicy(Qt::TabFocus); // a click leaves the keys with the panes
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
}

void SideButton::setMarked(bool on)
{
    m_marked = on;
    update();
}

void SideButton::setOpen(bool open)
{
    m_open = open;
    update();
}

QSize SideButton::sizeHint() const
{
    return {fontMetrics().horizontalAdvance(text()) + 40, fontMetrics().height() + 8};
}

/// Behind a modal dialog a button is not told that the pointer leaves.
bool SideButton::event(QEvent *event)
{
    if (event->type() == QEvent::WindowBlocked || event->type() == QEvent::WindowUnblocked) {
        setAttribute(Qt::WA_UnderMouse, false);
        update();
    }
    return QAbstractButton::event(event);
}

void SideButton::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor accent = palette().color(QPalette::Active, QPalette::Highlight);
    const QRectF all = QRectF(rect()).adjusted(m_look == Step ? 10.5 : 3.5, 1.5, -3.5, -1.5);
    const bool chosen = m_marked && m_look != Head, lit = isEnabled() && underMouse();
    if (chosen || lit || hasFocus()) {
        QColor ground = isEnabled() ? accent : palette().color(QPalette::Mid);
        ground.setAlpha((chosen ? 40 : 0) + (isDown() ? 30 : lit ? 18 : 0));
        painter.setPen(hasFocus() ? QPen(accent) : QPen(Qt::NoPen));
        painter.setBrush(ground);
        painter.drawRoundedRect(all, 5, 5);
    }
    if (chosen && m_look == Step) {
        painter.setPen(QPen(accent, 3, Qt::SolidLine, Qt::RoundCap));
        painter.drawLine(QLineF(6, all.top() + 4, 6, all.bottom() - 4));
    }

    QRectF room = all.adjusted(5, 0, -2, 0);
    if (!icon().isNull()) {
        const int side = m_look == Head ? 22 : 18;
        icon().paint(&painter, QRect(qRound(room.left()), (height() - side) / 2, side, side), Qt::AlignCenter,
                     isEnabled() ? QIcon::Normal : QIcon::Disabled);
        room.setLeft(room.left() + side + (m_look == Head ? 8 : 4));
    } else if (m_look == Step) { // below the text of its head, and to the very edge
        room.adjust(23, 0, 2, 0);
    }
    if (m_look == Head) {
        const QPointF at(all.right() - 12, all.center().y());
        painter.setPen(
            QPen(palette().color(QPalette::PlaceholderText), 1.3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.drawPolyline(m_open ? QPolygonF{at + QPointF(-3.5, -1.5), at + QPointF(0, 2), at + QPointF(3.5, -1.5)}
                                    : QPolygonF{at + QPointF(-1.5, -3.5), at + QPointF(2, 0), at + QPointF(-1.5, 3.5)});
        room.setRight(at.x() - 6);
    }

    QFont letters = font();
    letters.setBold(m_look == Head && (m_open || m_marked));
    // Better a little narrower than cut off.
    const double squeeze = std::min(1.0, room.width() / QFontMetricsF(letters).horizontalAdvance(text()));
    painter.setFont(letters);
    painter.setPen(m_marked && m_look == Head && isEnabled() ? accent : palette().color(QPalette::WindowText));
    painter.translate(room.topLeft());
    painter.scale(squeeze, 1);
    painter.drawText(QRectF(0, 0, room.width() / squeeze + 1, room.height()), Qt::AlignVCenter, text());
}

QWidget *dividingLine(Qt::Orientation orientation)
{
    auto *line = new QWidget;
    line->setAutoFillBackground(true);
    line->setBackgroundRole(QPalette::Midlight);
    if (orientation == Qt::Horizontal)
        line->setFixedHeight(1);
    else
        line->setFixedWidth(1);
    return line;
}
