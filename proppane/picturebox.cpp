#include "proppane/picturebox.h"

#include <QPainter>

namespace proppane
{

void PictureBox::setPicture(const QImage &picture, Scaling scaling, QSizeF proportions)
{
    m_picture = picture;
    m_scaling = scaling;
    m_proportions = proportions.isEmpty() ? picture.size() : proportions;
    m_scaled = {};
    update();
}

void PictureBox::paintEvent(QPaintEvent *)
{
    if (m_picture.isNull())
        return;
    const QSize room = m_scaling == ShrinkOnly ? size().boundedTo(m_picture.size()) : size();
    const QSize shown = m_proportions.scaled(room, Qt::KeepAspectRatio).toSize().expandedTo({1, 1});
    if (const QSize pixels = shown * devicePixelRatioF(); m_scaled.size() != pixels)
        m_scaled = QPixmap::fromImage(m_picture.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    const QPoint corner((width() - shown.width()) / 2, (height() - shown.height()) / 2);
    QPainter(this).drawPixmap(QRect(corner, shown), m_scaled);
}

} // namespace proppane
