#pragma once
// The three arrows in a corner of a pane that tell where X, Y and Z point.

#include <QPointF>

class QPainter;

/// Pane pixels from the foot of the arrows to the end of their letters.
constexpr int AxisIndicatorRadius = 40;

/// For a pane of the current engine. `plane` is marked between its two arrows: 0 X-Y, 1 X-Z, 2 Y-Z, -1 none.
void paintAxisIndicator(QPainter &painter, QPointF foot, int pane, int plane = -1);
