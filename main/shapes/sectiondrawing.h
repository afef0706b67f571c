#pragma once
// How sections and paths and their points look, wherever they are shown, and what is near them.

#include "engine/shapes.h"

#include <QColor>
#include <QPolygonF>

class QPainter;
class QPalette;

constexpr QColor SelectedPointColour(0xe0, 0x30, 0x28);

/// The open line through the points; `filled` joins its ends with dashes and tints the area.
void paintSectionLine(QPainter &painter, const QPolygonF &line, bool filled, const QPalette &palette);
/// A circle for a smooth point, a cross for a corner.
void paintPointMark(QPainter &painter, QPointF place, bool smooth, const QColor &colour);

/// How far the section reaches from the origin along either axis; 1 where that would be nothing.
double sectionReach(const Section &section);
/// Where a point is nearest to the piece of line between two others, as a share of the way from its start.
double shareNearest(QPointF point, QPointF start, QPointF end);
/// The distance from a point to that piece of line.
double Shp_DistPLin(QPointF point, QPointF start, QPointF end);
