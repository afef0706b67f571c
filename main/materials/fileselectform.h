#pragma once
// The window that chooses a texture or a model by its picture. One is open at a time; a second call gives false.

#include <QString>
#include <functional>

class QWidget;

namespace FileSelectForm
{
enum ThumbBrowseKind { Model = 1, Texture = 2 };

/// `file` tells where to begin, and receives a file that can be a texture. With `checkSize`, a picture that is not as
/// the palettes want it becomes a texture file among the user's own first.
bool ImgFileSelect(QWidget *owner, QString &file, bool checkSize = true);

/// Stays open beside the panes, into which its files are dragged like those of a file manager. 開く hands the file to
/// `open` and closes the window; with `closeAfterDrop`, a drop closes it too.
bool showForDragging(ThumbBrowseKind kind, const QString &caption, const QString &folder, bool closeAfterDrop,
                     std::function<void(const QString &path)> open);
void CloseWindow();
} // namespace FileSelectForm

/// As `textureFault`, but reads the whole picture, and so finds one that is cut off.
QString pictureFault(const QString &path);
