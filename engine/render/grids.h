#pragma once
// Grid and axes: behind the lines of an orthographic pane, and on the ground of the perspective pane.

#include "engine/render/tracer.h"

namespace engine
{

struct GridOrder {
    bool shown = false;
    double interval = 0; // mm; 0 or less: only the axes
    QRgb colour = 0, axisColour = 0;
    bool operator==(const GridOrder &) const = default;
};

/// `width` of the lines, `scale` as in a LineOrder.
void drawPaneGrid(QImage &picture, const Projection &projection, const GridOrder &grid, double width, double scale);
/// `width` of the lines in pixels. Only where the depth, that of a TracedPicture, tells of no surface: a lawn lies
/// below the ground plane, too.
void drawGroundGrid(QImage &picture, const TraceOrder &order, std::span<const float> depth, const GridOrder &grid,
                    float width);

} // namespace engine
