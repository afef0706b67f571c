#pragma once
// Asks where, as what and how large a view is to be saved.

#include <QImage>

class QWidget;

struct ImageOrder {
    enum Kind { Plain, Anaglyph, StereoFile };
    QString path;
    QSize size;
    Kind kind = Plain;
};

namespace Etc_File
{
/// It begins with `order`, and leaves it alone when cancelled. Only a perspective has the stereo kinds.
/// The path that comes back has an ending that suits the kind.
bool ShowSaveImageDialog(QWidget *owner, const QImage &preview, bool perspective, ImageOrder &order);
} // namespace Etc_File
