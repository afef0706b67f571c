#pragma once
// Files and links that other programs drop on the panes or on the palette, and items that first have to be fetched.

#include "main/furnishing/cargo.h"

#include <QUrl>

class QMimeData;

namespace Furnishing
{
/// What the palettes can use of a drop, of one kind only: parts before textures before colours before archives.
QList<QUrl> Mai_GetDroppedFiles(const QMimeData &data);

/// Brings files, links and the content of archives into the favourites of their kinds, and shows the last one there.
/// Gives the copies; none after Cancel, which keeps what was there, and after a failure, which the user was told.
QStringList addToFavourites(const QList<QUrl> &addresses);

/// An item of the tab of internet results. It is downloaded into the favourites when it is dropped.
std::unique_ptr<Cargo> onlineCargo(int item);

/// A bitmap of more than 24 bits becomes a texture among the favourites, and the user is told. Gives the file to lay:
/// that one, or the one given where nothing had to be done; empty after a failure.
QString ConvertAndCopyTextureFile(const QString &file);

/// Opens the favourites of the file's kind, with the file selected.
void showFavourite(const QString &file);

} // namespace Furnishing
