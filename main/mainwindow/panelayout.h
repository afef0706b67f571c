#pragma once
// Where the view panes go inside the 3D area.

#include "main/foundation/state.h"

#include <QRect>
#include <array>

/// The lines between the panes, from the top left corner of the area.
struct SplitLines {
    int x = 0, y = 0;
    int half = 0; // the pixels from x - half to x + half stay free
};

/// One rectangle for each ViewPaneId; empty for a pane that isn't shown or would have no room.
std::array<QRect, 4> paneRects(SplitLayoutId layout, const QRect &area, const SplitLines &lines);

/// Whether every pane of the layout is more than 10 pixels wide and high.
bool panesHaveRoom(SplitLayoutId layout, const QSize &area, const SplitLines &lines);
