#pragma once
// The axis indicator in the four panes of the main window.

/// The setting 座標軸を表示. Who switches it off for a while puts it back and redraws the panes.
extern bool AxisIndicatorShown;
