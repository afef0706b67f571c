#pragma once
// Lines, points and labels over the picture of a pane, to be seen on any ground.

#include "engine/basics.h"

#include <QColor>
#include <QLineF>
#include <optional>

class QPainter;

inline const QColor RubberColour(102, 102, 102);

/// Nothing for a point behind the eye.
std::optional<QPointF> pixelOf(int pane, const Vec3 &point);

void drawLineMark(QPainter &painter, const QLineF &line, const QColor &colour, bool arrow = false);
void drawPointMark(QPainter &painter, QPointF point, const QColor &colour);
/// Just above the point, and within the area.
void drawLabel(QPainter &painter, QPointF point, const QString &text, const QColor &colour, const QRect &area);
