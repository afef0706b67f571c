/*
 * Shows a photograph and lets the mouse choose the four-cornered piece that is cut out of it. The
 * corners belong to the caller and are kept as parts of the photograph's sides, 0 to 1, so they
 * hold for a copy of any size. Painting turns them into pixels through one transform, and the
 * mouse goes back through its inverse. A press records where the drag starts and which corner it
 * holds; moves then replace the corners and call the callback.
 */
#include "texforge/cropview.h"

#include "texforge/forging.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

namespace texforge
{

constexpr int Reach = 12;

CropView::CropView(QPolygonF &corners, std::function<void()> changed) : m_corners(corners), m_changed(changed)
{
    setFixedSize(560, 460);
    setMouseTracking(true);
}

void CropView::setPhoto(const QImage &photo)
{
    m_photo = photo;
    update();
}

// The margin of Reach pixels leaves room for the circles of corners at the photograph's edge. A
// photograph of 900 × 600 is shown 536 wide and about 357 high, at 12 from the left and about 51
// from the top.
QTransform CropView::toPixels() const
{
    const QSizeF shown = QSizeF(m_photo.size()).scaled(size() - QSize(2 * Reach, 2 * Reach), Qt::KeepAspectRatio);
    return {shown.width(), 0, 0, shown.height(), (width() - shown.width()) / 2, (height() - shown.height()) / 2};
}

// Clamping keeps a corner on the photograph when the mouse leaves it.
QPointF CropView::placeAt(QPointF pixel) const
{
    const QPointF place = toPixels().inverted().map(pixel);
    return {std::clamp(place.x(), 0.0, 1.0), std::clamp(place.y(), 0.0, 1.0)};
}

int CropView::cornerAt(QPointF pixel) const
{
    // Where circles overlap, the corner with the lowest index is taken.
    for (int corner = 0; corner < 4; ++corner)
        if (QLineF(toPixels().map(m_corners[corner]), pixel).length() <= Reach)
            return corner;
    return -1;
}

void CropView::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), palette().alternateBase());
    if (m_photo.isNull()) {
        painter.drawText(rect(), Qt::AlignCenter,
                         QStringLiteral("［画像を開く］で、床や壁、景色の写真を選んでください。"));
        return;
    }
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    const QRectF all = toPixels().mapRect(QRectF(0, 0, 1, 1));
    const QPolygonF frame = toPixels().map(m_corners);
    painter.drawImage(all, m_photo);
    // The path fills by the odd-even rule, so the frame inside the rectangle becomes a hole and
    // only what is cut away is darkened.
    QPainterPath outside;
    outside.addRect(all);
    outside.addPolygon(frame);
    painter.fillPath(outside, QColor(0, 0, 0, 120));
    painter.setPen(QPen(palette().highlight(), 2));
    painter.drawPolygon(frame);
    painter.setBrush(Qt::white);
    for (const QPointF &corner : frame)
        painter.drawEllipse(corner, 6, 6);
}

void CropView::mousePressEvent(QMouseEvent *event)
{
    m_press = event->position();
    m_begun = false;
    m_held = cornerAt(event->position());
    m_start = placeAt(event->position());
}

void CropView::mouseMoveEvent(QMouseEvent *event)
{
    if (m_photo.isNull())
        return;
    if (!(event->buttons() & Qt::LeftButton))
        return setCursor(cornerAt(event->position()) >= 0 ? Qt::SizeAllCursor : Qt::CrossCursor);
    // Stays true until the next press, so a mere click leaves the frame alone, while a drag may
    // return close to its start.
    m_begun = m_begun || (event->position() - m_press).manhattanLength() >= QApplication::startDragDistance();
    if (!m_begun)
        return;
    // Normalizing keeps the corners in the same order, from the top left clockwise, even when the
    // drag goes up or to the left.
    const QRectF drawn = QRectF(m_start, placeAt(event->position())).normalized();
    QPolygonF corners{{drawn.topLeft(), drawn.topRight(), drawn.bottomRight(), drawn.bottomLeft()}};
    if (m_held >= 0) {
        corners = m_corners;
        corners[m_held] = placeAt(event->position());
    }
    // A refused shape leaves the last accepted frame in place, and the drag goes on from there.
    if (!isConvex(corners))
        return;
    // The corners must be set before the callback, which reads them through the caller's own
    // variable.
    m_corners = corners;
    update();
    m_changed();
}

} // namespace texforge
