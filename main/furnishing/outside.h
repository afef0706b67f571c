#pragma once
// Files and links that other programs drop on the panes or on the palette, and items that first have to be fetched.

#include "main/furnishing/cargo.h"

namespace Furnishing
{

/// An item of the tab of internet results. It is downloaded into the favourites when it is dropped.
std::unique_ptr<Cargo> onlineCargo(int item);

/// A bitmap of more than 24 bits becomes a texture among the favourites, and the user is told. Gives the file to lay:
/// that one, or the one given where nothing had to be done; empty after a failure.
QString ConvertAndCopyTextureFile(const QString &file);

/// Opens the favourites of the file's kind, with the file selected.
void showFavourite(const QString &file);

} // namespace Furnishing
