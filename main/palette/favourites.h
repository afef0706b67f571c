#pragma once
// The user's favourites. Their button shows their tab, and takes what is dropped on it: items of the palette's row,
// and files and links from outside.

#include <QUrl>
#include <functional>

/// Copies a part, texture or colour into the favourites of its kind, in the place of one of that name; a plain picture
/// becomes a texture. Then shows it there. Gives the copy; empty after a failure, which the user was told.
QString addToFavourites(const QString &file);

/// Set by whoever downloads web items: brings the link's file into the favourites. Until then links are not taken.
inline std::function<void(const QUrl &)> g_DownloadFavourite;
