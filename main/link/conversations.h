#pragma once
// What this program asks of its partners. Each function returns when the conversation is over, and has told the user
// of a failure.

#include "main/core/floorplanprogram.h"
#include "main/link/link.h"

namespace CommandForm
{
/// The floor plan has split the building's frame into single parts. It says so; nothing here depends on it.
inline bool m_DividFlg = false;

// Blocks that several commands share
void addFloorPlan(CommandSender &stream);
void takeStyles(Arrival &arrival);
void takeDimensions(Arrival &arrival);

// Documents

/// True also without a floor-plan program.
bool clearFloorPlan(Link &link, const QString &reason);
enum class Opened { Failed, Here, InPlan };
/// Gives the floor-plan program the plan of a design that was just opened; the one that saved it last is to show it.
Opened handOverDesign(Link &link, WinParam place, const QString &reasonWithoutPlan);
/// Asks which rooms these lamps light; with none, all lamps of the house.
void QueryLightPartsTable(Link &link, const std::vector<int> &lamps = {});
void FileQWDOpen3D(Link &link, const QString &path);
/// Fetches the present floor plan, then lets `save` write; gives its `FileCode`.
int FileSave3D(Link &link, const QString &path, const QString &comment, const std::function<int()> &save);

// Leaving

void ExecDiruva(Link &link);
void ReturnMenu(Link &link, WinParam place);
/// The user ends the program: the partners end with it.
void QuitCmd(bool menuToo);
/// The system ends the program while the floor-plan program is in front: that one saves first. False when this save
/// has failed; the window is back then.
bool SendEndSave();

// The house

/// Tells where the user's parts stand, and answers the questions about them.
bool SendChangeParts(Link &link);
bool SendExteriorChange(Link &link, const QString &styleFile);
/// Hands the board that this program has written over to the floor-plan program, which adds its plans.
bool handOverBoard(Link &link, int application, const QString &planName);
std::optional<InteriorVerdict> IssueInteriorCheckCommand(Link &link, const InteriorQuestion &question);
/// The number of the room; 0 for none, or when no answer comes in two seconds.
int IssueRoomInsideCheckCommand(Link &link, const Vec3 &point);
/// The doors and windows of the rooms at a point of this part, seen from the eye.
std::vector<int> IssueFurnitureCheckCommand(Link &link, int part, const Vec3 &point, const Vec3 &eye);
} // namespace CommandForm
