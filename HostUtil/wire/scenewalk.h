#pragma once
// Which shapes of the scene take part in a drawing, where they stand and what they look like.

#include "HostUtil/wire/wire.h"

struct WireSelection {
    int rootPart = 0, startPart = -1;
    int excluded = 0, options = 0;
    /// As the perspective pane has the scene: in the root part's own coordinates, with doors as far open as they are
    /// there, and without the parts that the pane leaves out.
    bool asShown = false;
};
/// Takes no copies, so it is quick; the shapes stay as they are whatever happens to the scene afterwards.
WireResult collectShapes(const WireSelection &selection, HleObject &object);

bool IsSmoothShape(int model, int shape);
/// Whether the perspective pane shows one of its display groups.
bool IsShapeGroupDrawn(int model, int shape);
bool IsTextureBlackTransparent(int texture);

/// These two give a `WireCategory` or 0. `word` is 0 at the root; a part adds to it and hands it to its children.
int GetHiddenCategory(int part, quint32 &word);
int GetWorkPartCategory(int part, quint32 &word);
