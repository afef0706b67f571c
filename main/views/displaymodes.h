#pragma once
// How the house is shown: roofs and ceilings, walls, shading, and the other switches of the display menu.
// None of them changes the design.

#include "main/foundation/state.h"

/// Roofs and ceilings.
void PartsDispModeSelect_CB(HiddenLevelsMode mode);
/// Roofs that were lifted to furnish one house must not be missing from the next one.
HiddenLevelsMode roofsOfOpenedDesign();
/// Walls in the perspective; near ones are those in front of the rooms.
void WallDispModeSelect_CB(WallMode mode);
/// Upright lines stay upright in the perspective; one step of undo.
void PersModeSelect_CB(bool on);
/// A part that is not to be shown counts as a roof, so it may still be there: the status bar says so.
void tellWhenHidden(int part);
/// Roofs, ceilings and all walls.
void showHouseWhole();
/// A step of work or a walk shows the house so for its own time. What the user chooses meanwhile is for that time, too:
/// he keeps seeing it when he leaves the steps, but neither the next one nor a kept viewpoint brings it back.
void lendHouseDisplay(HiddenLevelsMode roofs, WallMode walls);
void returnHouseDisplay();
/// As he has chosen outside of the steps, for a kept viewpoint.
void showOwnHouseDisplay();
/// The user's own choice for roofs, whatever a step shows.
HiddenLevelsMode ownRoofs();
/// What he sees of them without what a step of work takes off by itself, for drawings of the house.
HiddenLevelsMode roofsOutsideSteps();
/// What the perspective shows of them: who looks from within a room sees all of it, and who looks from outside or from
/// above looks in where he has chosen to.
HiddenLevelsMode roofsInPerspective();
WallMode wallsInPerspective();

/// The marks of the display menu show what the engine holds.
void UpdateDisplayModeMenus();

namespace RX_MAIN
{
/// Hides the walls that the wall mode names for the present camera. Every redraw of the perspective does it;
/// whoever draws by himself calls it first.
void SetWallDisplayAttributes();
} // namespace RX_MAIN
