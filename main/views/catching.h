#pragma once
// What the pointer catches when a place on a drawing is meant rather than a pixel: the corners, middles, sides and
// edges of the shapes around it.

#include "engine/views.h"

#include <QPointF>

class QColor;
class QPainter;
class QRect;

constexpr double CatchReach = 8; // pixels

struct Caught {
    /// The better ones first. A side is the outermost place of something round.
    enum Kind { Corner, Side, Foot, Middle, Edge, Grid };
    Kind kind;
    Vec3 point;
    QPointF pixel;
    ShownEdge edge{}; // on which it lies, if any
};
/// The best first. With `from`, also where the line from there meets an edge at a right angle.
std::vector<Caught> catchAround(int pane, QPointF pixel, const std::optional<Vec3> &from = {});

/// Its mark, the edge that it lies on, and its name.
void drawCaught(QPainter &painter, int pane, const Caught &caught, const QColor &colour, const QRect &area);
