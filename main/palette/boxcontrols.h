#pragma once
// The controls beside the rows of colours, textures and parts.

#include "main/materials/colortable.h"
#include "main/palette/palettemodel.h"

/// Edits or deletes a colour of the palette.
void changePaletteColor(COL_MAIN::Command command, const PaletteFileInfo &color);

/// Whether the user wants the property window for the items of the palette.
bool GetDetailPropShowMode();
