#pragma once
// The controls beside the rows of colours, textures and parts. A button is grey while its function here is empty.

#include "main/palette/palettemodel.h"

enum class ColorCommand { Add = 0, Edit = 1, Delete = 2 };
/// `folder` receives a new colour, and is empty on the tab of the colours in use. `selected` is null for `Add`.
inline std::function<void(ColorCommand command, const QString &folder, const PaletteFileInfo *selected)>
    g_ColorPaletteCommand;

/// Shows the window of the texture settings, which works on `dropSettings()`; false when it was cancelled.
inline std::function<bool(QWidget *parent)> g_EditTextureSettings;

/// Whether the user wants the property window for the items of the palette.
bool GetDetailPropShowMode();
