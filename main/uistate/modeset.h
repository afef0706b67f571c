#pragma once
#include "main/foundation/modes.h"

/// Whether the main mode is one of these.
template <class... Modes> bool inMode(Modes... modes) { return ((g_MainMode == modes) || ...); }
/// A click selects: no tool, window or walk has taken the panes for itself.
inline bool isSelecting()
{
    return inMode(ModeView, ModeSelect, ModePartSelected, ModeShapeSelected, ModeGroupSelected);
}
