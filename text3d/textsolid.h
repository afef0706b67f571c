#pragma once
// The 3D text as a scene script: a part for each character, an extrusion for each of its pieces. The text lies in
// the plane z = 0, half of its thickness on either side, with the top of its first line at y = 0.

#include "engine/script/scenescript.h"
#include "text3d/textsettings.h"

/// Nothing for a text that shows nothing.
std::optional<RXScene> BuildScene(const TextSettings &settings);
