/*
 * Draws a section's line and point marks with the caller's painter, and answers small geometric
 * questions. shareNearest projects a point onto a piece of line, and Shp_DistPLin measures the
 * distance to the place at that share. No state is kept between calls.
 */
#include "main/shapes/sectiondrawing.h"

#include <QPainter>
#include <QPalette>

void paintSectionLine(QPainter &painter, const QPolygonF &line, bool filled, const QPalette &palette)
{
    if (filled && !line.isEmpty()) {
        QColor tint = palette.color(QPalette::Active, QPalette::Highlight);
        tint.setAlpha(30);
        painter.setPen(Qt::NoPen);
        painter.setBrush(tint);
        painter.drawPolygon(line);
        painter.setPen(QPen(palette.text(), 1, Qt::DashLine));
        painter.drawLine(line.last(), line.first());
    }
    // Piece by piece: stroking one long line that crosses itself takes many times longer.
    painter.setPen(QPen(palette.text(), 1.4, Qt::SolidLine, Qt::FlatCap));
    // Starts at 1, so an empty line or a single point strokes nothing.
    for (int i = 1; i < line.size(); ++i)
        painter.drawLine(line[i - 1], line[i]);
}

void paintPointMark(QPainter &painter, QPointF place, bool smooth, const QColor &colour)
{
    constexpr double Size = 4;
    painter.setPen(QPen(colour, 2, Qt::SolidLine, Qt::FlatCap));
    painter.setBrush(Qt::NoBrush);
    if (smooth) {
        painter.drawEllipse(place, Size + 0.5, Size + 0.5);
        return;
    }
    for (const QPointF arm : {QPointF(Size, Size), QPointF(Size, -Size)})
        painter.drawLine(place - arm, place + arm);
}

double sectionReach(const Section &section)
{
    double reach = 0;
    for (const SectionPoint &point : section)
        reach = std::max({reach, std::abs(point.point.x), std::abs(point.point.y)});
    // Never 0, so a scale can be divided by it.
    return reach > 1e-6 ? reach : 1;
}

double shareNearest(QPointF point, QPointF start, QPointF end)
{
    const QPointF along = end - start;
    const double square = QPointF::dotProduct(along, along);
    // The projection, held to the ends. From (0,0) to (4,0), the point (1,3) gives 4 / 16 = 0.25,
    // and (6,1) gives 1.5, cut to 1. A piece without length would divide by zero, so it gives its
    // start.
    return square > 0 ? qBound(0.0, QPointF::dotProduct(point - start, along) / square, 1.0) : 0;
}

double Shp_DistPLin(QPointF point, QPointF start, QPointF end)
{
    return QLineF(point, QLineF(start, end).pointAt(shareNearest(point, start, end))).length();
}
