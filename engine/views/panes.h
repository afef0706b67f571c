#pragma once
// What the panes' functions share.

#include "engine/views.h"

#include <optional>

namespace engine
{

/// Width of a pane divided by its height.
double paneProportions(int pane);
/// The axis across an orthographic pane: 0 X, 1 Y, 2 Z.
int depthAxis(int pane);

/// What the views show, and the whole scene, both in the coordinates of the views; nothing for empty content.
std::optional<Box3> shownBox();
std::optional<Box3> sceneBox();

enum DrawOption {
    SymbolsInPerspective = 4,
    GroupsOfPane0 = 17, // and the following three
    ByPixels = 33,
    EyeDistance = 48,
    StereoDepth = 49,
    UprightLines = 51,
    Shadows = 0x10000,
    HiddenCastShadows = 0x10001,
    ShadowDarkness = 0x10002,
    ShadowSoftness = 0x10003,
    PixelEffects = 0x20001,
    ColourVision = 0x30000,
    Cataract = 0x30001,
};

} // namespace engine
