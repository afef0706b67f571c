#pragma once
// Asks where, as what and how large a view is to be saved.

#include <QImage>

#include <functional>

class QWidget;

struct ImageOrder {
    enum Kind { Plain, Anaglyph, StereoFile };
    QString path;
    QSize size;
    Kind kind = Plain;
};

namespace Etc_File
{
/// It begins with `order`, whose size is that of the pane, and leaves it alone when cancelled. `draw` gives small
/// pictures with the proportions of the chosen size. Only a perspective has the stereo kinds. The path that comes back
/// has an ending that suits the kind.
bool ShowSaveImageDialog(QWidget *owner, QSize pane, const std::function<QImage(QSize)> &draw, bool perspective,
                         ImageOrder &order);
} // namespace Etc_File
