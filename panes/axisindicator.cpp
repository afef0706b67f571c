/*
 * Draws the three scene axes as arrows with letters, turned as one pane sees them, and on request
 * a tinted patch between two of them. The directions come from probing the engine's projection in
 * axesIn. They stay unit vectors until the painting scales them to pixels around the foot.
 */
#include "panes/axisindicator.h"

#include "engine/views.h"

#include <QPainter>
#include <QPainterPath>

namespace
{
constexpr double Length = 26, LetterRoom = 8, Head = 6; // pixels
constexpr double Foreshortened = 0.15;                  // an axis that looks shorter points at the eye

/// The axes of the scene as the pane shows them: x to the right, y down, z away from the eye.
glm::dmat3 axesIn(int pane)
{
    // The lines of sight beside the middle one tell which ways are right and down, in any projection.
    const QSize size = Qmi_GetScreenSize(pane);
    // A point well along the line of sight through a pixel near the middle. In a parallel
    // projection the origins of these lines differ, in perspective their directions; a distant
    // point shows both.
    const auto at = [&](double right, double down) {
        PanePoint under;
        Qmi_GetVirtualCoordinates(pane, size.width() / 2.0 + right, size.height() / 2.0 + down, under);
        return under.ray.origin + under.ray.direction * 1000.0;
    };
    const Vec3 right = glm::normalize(at(1, 0) - at(-1, 0)), down = glm::normalize(at(0, 1) - at(0, -1));
    // Transposing turns the pane's directions into rows, so column i is scene axis i in pane
    // coordinates.
    return glm::transpose(glm::dmat3(right, down, glm::cross(right, down)));
}

QPointF flat(const Vec3 &way) { return {way.x, way.y}; }

void paintArrow(QPainter &painter, const Vec3 &way, int axis)
{
    const double shown = std::hypot(way.x, way.y);
    // Written as a negation so that NaN is left out too. It also keeps the division below away
    // from zero.
    if (!(shown > Foreshortened))
        return;
    const QColor colour(AxisColours[axis]), halo(255, 255, 255, 200);
    const QPointF ahead = flat(way) / shown, across(-ahead.y(), ahead.x()), tip = flat(way) * Length;
    // The head is never longer than the arrow: with 0.2 shown, the arrow has 5.2 pixels and is all
    // head.
    const QPointF neck = tip - ahead * std::min(Head, shown * Length);
    QPainterPath shaft, solid;
    shaft.lineTo(neck);
    solid.addPolygon(QPolygonF({tip, neck + across * Head / 2, neck - across * Head / 2, tip}));
    QFont font = painter.font();
    font.setPixelSize(11);
    font.setBold(true);
    QPainterPath letter;
    letter.addText(0, 0, font, QChar(u'X' + axis));
    solid.addPath(letter.translated(tip + ahead * LetterRoom - letter.boundingRect().center()));

    // Both halos come before both colours, or the halo of the head would cover the end of the
    // shaft.
    painter.strokePath(shaft, QPen(halo, 3.5, Qt::SolidLine, Qt::RoundCap));
    painter.strokePath(solid, QPen(halo, 2.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.strokePath(shaft, QPen(colour, 1.6, Qt::SolidLine, Qt::RoundCap));
    painter.fillPath(solid, colour);
}
} // namespace

void paintAxisIndicator(QPainter &painter, QPointF foot, int pane, int plane)
{
    const glm::dmat3 axes = axesIn(pane);
    // If the probed points coincide, normalizing divides by zero and the determinant isn't finite.
    if (!std::isfinite(glm::determinant(axes)))
        return;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(foot);
    if (plane >= 0 && plane <= 2) {
        // Plane 0 takes axes 0 and 1, plane 1 takes 0 and 2, plane 2 takes 1 and 2.
        const QPointF one = flat(axes[plane == 2 ? 1 : 0]) * Length * 0.65;
        const QPointF other = flat(axes[plane == 0 ? 1 : 2]) * Length * 0.65;
        painter.setPen(QColor(0xa8, 0x7a, 0x10));
        painter.setBrush(QColor(0xff, 0xd2, 0x4a, 170));
        painter.drawPolygon(QPolygonF({QPointF(), one, one + other, other}));
    }
    std::array farthestFirst{0, 1, 2};
    // Greater z is farther from the eye, so nearer arrows are painted over farther ones.
    std::ranges::sort(farthestFirst, std::greater(), [&](int axis) { return axes[axis].z; });
    for (const int axis : farthestFirst)
        paintArrow(painter, axes[axis], axis);
    painter.restore();
}
