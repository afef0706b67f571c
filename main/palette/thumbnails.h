#pragma once
// What the palette shows of a file: its picture, and the line in the status bar.

#include "controls/thumbnailgrid.h"
#include "main/palette/palettemodel.h"

/// What the row's loader gets in the place of a path.
QString thumbnailKey(const PaletteFileInfo &file);
/// Reads the pictures of these files; it takes what it needs of the scene now, and may run on any thread.
ThumbnailGrid::Loader thumbnailLoader(PaletteKind kind, const PaletteFiles &files);

QString statusText(PaletteKind kind, const PaletteFileInfo &file);
