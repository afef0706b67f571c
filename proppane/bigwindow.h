#pragma once
#include "proppane/floatingwindow.h"

namespace proppane
{

class PictureBox;

/// A photo in its own size, or as large as the screen allows, above a button that closes it.
class CBigWin : public FloatingWindow
{
public:
    explicit CBigWin(QWidget *parent);
    /// With this bottom left corner.
    void showPicture(const QImage &picture, QPoint corner);

private:
    PictureBox *m_picture;
    QPushButton *m_close;
};

} // namespace proppane
