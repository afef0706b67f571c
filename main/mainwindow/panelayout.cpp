/*
 * Computes the rectangles of the panes from the layout, the area and the lines, without touching a
 * widget. paneRects() reckons from 0, 0 and shifts the results to the corner of the area at the
 * end, and panesHaveRoom() judges the same rectangles.
 */
#include "main/mainwindow/panelayout.h"

#include <algorithm>

std::array<QRect, 4> paneRects(SplitLayoutId layout, const QRect &area, const SplitLines &lines)
{
    std::array<QRect, 4> panes;
    const int w = area.width(), h = area.height();
    const int left = lines.x - lines.half, upper = lines.y - lines.half;  // widths and heights before the lines
    const int x = lines.x + lines.half + 1, y = lines.y + lines.half + 1; // what lies behind them
    switch (layout) {
    case LayoutTwo:
        panes[PaneTop] = {0, 0, left, h};
        panes[PanePerspective] = {x, 0, w - x, h};
        break;
    case LayoutFour:
        panes[PaneTop] = {0, 0, left, upper};
        panes[PanePerspective] = {x, 0, w - x, upper};
        panes[PaneFront] = {0, y, left, h - y};
        panes[PaneSide] = {x, y, w - x, h - y};
        break;
    default:
        // Here the layout must be the number of the only pane, as it is used as the index.
        panes[layout] = {0, 0, w, h};
    }
    for (QRect &pane : panes)
        pane = pane.isEmpty() ? QRect() : pane.translated(area.topLeft());
    return panes;
}

bool panesHaveRoom(SplitLayoutId layout, const QSize &area, const SplitLines &lines)
{
    const std::array<QRect, 4> panes = paneRects(layout, QRect(QPoint(), area), lines);
    const auto roomy = [](const QRect &pane) { return pane.width() > 10 && pane.height() > 10; };
    // One pane alone needs no lines, so nothing is demanded of it.
    const int wanted = layout == LayoutFour ? 4 : layout == LayoutTwo ? 2 : 0;
    return std::count_if(panes.begin(), panes.end(), roomy) >= wanted;
}
