#pragma once
// The viewpoints that can be called up: fixed ones, those that came with the rooms of a floor plan, and the ones that
// the user has registered. They stand in the toolbar's list and in the viewpoint menu.

#include "main/core/camera.h"

enum FixedViewId {
    SavedView = 1, // as the design was opened or saved
    FromAbove = 2,
    FromFront = 3,
    FromBack = 4,
    FromLeft = 5,
    FromRight = 6,
    DiagonalLeft = 7,
    DiagonalRight = 8,
    LevelDiagonal = 9,
    FromEast = 10,
    FromWest = 11,
    FromSouth = 12,
    FromNorth = 13,
};
/// Sets the camera, with all of the current level in the picture; makes no step and draws nothing.
void Mai_FixedViewChange(FixedViewId view);
/// The present camera is the one that the design's file holds.
void Mai_KeepSavedView();

/// An entry of a list. Codes from 0 are registered viewpoints, -1 to -8 fixed ones, those below handed-over ones.
struct ViewEntry {
    int code;
    QString name;
};
std::vector<ViewEntry> fixedViewEntries();
std::vector<ViewEntry> registeredViewEntries();

/// Sets the camera for a look at it; makes no step.
void previewView(int code);
/// Goes there as one step of undo, and shows the entry in the toolbar.
void chooseView(int code);

namespace VIW_MAIN
{
/// Fills toolbar and menu anew; `shown` is the code of the entry at which the toolbar's list then stands.
void FillViewNameList(std::optional<int> shown = {});
} // namespace VIW_MAIN

/// Turns the camera where it stands towards the point.
void lookAtPoint(const Vec3 &point);
/// Whether the part, or one above it, is a room that brought a viewpoint along; and going there, or into the part of
/// the room in which it was hit.
bool hasRoomView(int part);
void enterRoom(const PickHit &hit);
