#pragma once
// The modal dialogs behind the menu of a palette item. They do their work themselves and tell of failures.

#include "main/palette/palettemodel.h"

class QWidget;

namespace Furnishing
{

/// Renames a part or texture file, or the colour in a colour file or in the design. Gives the item's file afterwards.
QString PartsReNameForm(QWidget *parent, PaletteKind kind, const PaletteFileInfo &item);

/// Moves or copies a texture or a colour into another category of the palette that is shown.
void PartsMoveDialog(QWidget *parent, bool move, const QString &file);

} // namespace Furnishing
