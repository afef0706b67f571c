#pragma once
// Two small windows of the palette.

#include "main/core/palettepages.h"

namespace Pal_FileForm
{
/// Lets the user edit the roots of colours, textures and parts, beginning with this kind. True when they were stored.
bool SetPaletteDir(QWidget *parent, PaletteKind kind);
} // namespace Pal_FileForm

namespace Pal_ComViewForm
{
/// Shows a file's comment until the user clicks elsewhere. No menu opens it.
void ShowText(QWidget *parent, const QString &text);
} // namespace Pal_ComViewForm
