#pragma once
// The pictures that a saved design or part carries of itself.

#include <QImage>

constexpr QSize ThumbnailSize(100, 63);

struct DocumentPictures {
    QImage picture; ///< with its background, for the file dialogs
    QImage cutOut;  ///< of `ThumbnailSize`, with a transparent background, for the palettes
};

namespace RX_Thumb
{
/// What the perspective pane shows, without grid and handles. Nothing in the scene changes for it.
/// `part` is the one that is saved: the whole design, or the current level.
DocumentPictures ComposeThumbnail(int part = 0);
} // namespace RX_Thumb
