#pragma once
// The main window before it is left to a partner, and after the partner has changed the design.

/// Ends drags, inputs, tool windows, walking and playback, and selects nothing.
void Mai_ForceEditCancel();

namespace CommandForm
{
/// Before going to the floor plan: storey, mode and view are to come back with the rebuilt house.
void SaveLayerState();
/// Lists, tabs and lamps follow a house that was built or rebuilt.
void followHouse();
/// The same for a house that the user is about to see: from outside, or after a rebuild as he has left it.
void UpdateMainWindowState(bool rebuilt);
/// 60 degrees, and the whole design in all panes.
void ResetViews();
} // namespace CommandForm
