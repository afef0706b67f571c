#pragma once
// The property window over the palette. While the user wants details, it comes by itself: at a click on a part or a
// texture, and when the pointer rests on one.

#include "proppane/proppane.h"

/// For an item of `paletteBrowser().files()`, whether the user wants details or not. Nothing happens under a kind
/// other than parts and textures.
void Pal_ShowItemProperties(int item);
void ClosePropPanel();
