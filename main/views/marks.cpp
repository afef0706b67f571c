/*
 * Turns scene points into pane pixels and paints lines, points and labels over a pane; the drawing
 * functions leave their pen, brush and antialiasing set in the painter.
 */
#include "main/views/marks.h"

#include "engine/views.h"

#include <QPainter>

std::optional<QPointF> pixelOf(int pane, const Vec3 &point)
{
    QPointF pixel;
    return Qmi_GetPosInWindow(pane, point, pixel.rx(), pixel.ry()) ? std::optional(pixel) : std::nullopt;
}

void drawLineMark(QPainter &painter, const QLineF &line, const QColor &colour, bool arrow)
{
    QList<QLineF> lines{line};
    // Both strokes start at the end point and run 12 pixels back, each 25 degrees off the line.
    if (arrow)
        for (const double turn : {155, -155})
            lines.append(QLineF::fromPolar(12, line.angle() + turn).translated(line.p2()));
    painter.setRenderHint(QPainter::Antialiasing);
    // The wide white pen goes first, leaving a rim of one pixel on each side of the colour.
    for (const QPen &pen : {QPen(QColor(255, 255, 255, 200), 3.5), QPen(colour, 1.5)}) {
        painter.setPen(pen);
        painter.drawLines(lines);
    }
}

void drawPointMark(QPainter &painter, QPointF point, const QColor &colour)
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Qt::white, 1.5));
    painter.setBrush(colour);
    painter.drawEllipse(point, 4, 4);
}

void drawLabel(QPainter &painter, QPointF point, const QString &text, const QColor &colour, const QRect &area)
{
    QRectF box(QPointF(), QSizeF(painter.fontMetrics().size(0, text)) + QSizeF(14, 6));
    // The outer max wins when the label is wider than the area, so its beginning stays visible.
    // With area 300, box 80 and point 290, left becomes 220.
    box.moveLeft(std::max(0.0, std::min(point.x() - box.width() / 2, area.width() - box.width())));
    box.moveTop(std::max(0.0, std::min(point.y() - box.height() - 8, area.height() - box.height())));
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(colour);
    painter.drawRoundedRect(box, 4, 4);
    painter.setPen(Qt::white);
    painter.drawText(box, Qt::AlignCenter, text);
}
