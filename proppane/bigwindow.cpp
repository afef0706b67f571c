#include "proppane/bigwindow.h"

#include "proppane/picturebox.h"

#include <QPushButton>
#include <QScreen>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace proppane
{
namespace
{
constexpr int Margin = 6;
}

CBigWin::CBigWin(QWidget *parent)
    : FloatingWindow(u"拡大表示"_s, parent), m_picture(new PictureBox),
      m_close(newButton(u"閉じる"_s, [this] { hide(); }))
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(Margin, Margin, Margin, Margin);
    column->setSpacing(Margin);
    column->addWidget(m_picture, 1);
    column->addWidget(m_close, 0, Qt::AlignHCenter);
}

void CBigWin::showPicture(const QImage &picture, QPoint corner)
{
    const QRect screen = parentWidget()->screen()->geometry();
    const QSize frame(2 * Margin, 3 * Margin + m_close->sizeHint().height());
    const QSize room = QSize(screen.width(), corner.y() - screen.top()) - frame;
    m_picture->setPicture(picture, PictureBox::ShrinkOnly);
    place(corner, picture.size().scaled(room.boundedTo(picture.size()), Qt::KeepAspectRatio) + frame);
    show();
    raise();
}

} // namespace proppane
