#pragma once
// A drag of the selection, by its body or by one of its handles: one step of undo, or none after Esc.

#include "engine/scene.h"
#include "panes/paneview.h"

/// `handle` of kind 0 drags the body, which was grabbed at that point. Null when all that is selected is locked.
std::unique_ptr<PaneDrag> selectionDrag(int pane, const PaneMouse &press, HandleHit handle, const Vec3 &grabbed);

/// The axis that stays when something moves in this pane.
int fixedAxis(int pane);
/// Of the directions in which things move in this pane, the one that looks most like the arrow.
Vec3 arrowDirection(QPointF arrow, int pane, const Vec3 &from);
