#pragma once
// What menus, toolbars, title and status bar show, brought into step with the state of the program. All of it follows
// the program's events by itself; floor tabs and levels are in layers.h.

#include "main/foundation/modes.h"

#include <QString>

class Actions;
class MainWindow;

namespace RX_UICTL
{
/// The one way to another main mode. With the present mode it only brings the menus up to date. `ModeView` and
/// `ModeSelect` are for commands by which the user chooses that tool; all others go `BackToTool`.
void ChangeMode(MainMode mode);
/// What the left button does while nothing else asks for it, also with a selection: with `ModeView` it moves the views
/// and what is selected, with `ModeSelect` whatever is under it.
MainMode ToolInHand();
/// For whoever has taken the panes for himself, or shows a result: the user goes on with the tool that he had in hand,
/// and with what is selected.
void BackToTool();
/// The same for the present mode, without telling the areas.
void UpdateMenus();
void UpdateUndoMenus();
/// Whether the mode allows no other layer, step of work or kind of palette: a dialog would lose its selection.
bool isFrozenByMode();
/// For a program that only walks through a house: the menus that edit it go. Nothing starts this one so.
void ShowEditingMenus(bool shown);

/// What happens or has happened. It is on the screen at once, also when long work follows, and goes with the next
/// command, or with the next thing that the user does once he has had time to read it.
void ShowStatusMessage(const QString &text);
/// What to do next. It stays until the tool, page or window that says it takes it away.
void ShowStatusHint(const QString &text);
/// The panels for the current level and the selection.
void Qmb_ChangeStatusbar();
/// Of a `ShapeKind`, or of a floor or ceiling that is being drawn (99).
QString shapePicture(int kind);
} // namespace RX_UICTL

namespace RX_MAIN
{
/// The guidance of a command in the status bar: "PersView", "SetTexture" … A key without a text empties it.
void ShowCommandGuide(const char *key);
/// Whether there is any shape in the part or below it.
bool PartsHasShapes(int part);
} // namespace RX_MAIN

void Mai_PrintGridInterval();
void Mai_PrintBaseSize();

// For the main window
void connectUiState(MainWindow &window);
/// Allows the commands that the present mode offers, and no others.
void applyModeProfile(MainWindow &window);
/// Toolbar buttons that stand for one of two commands.
void connectModeButtons(MainWindow &window);
