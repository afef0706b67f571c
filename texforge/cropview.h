#pragma once
// A photograph with the frame of what is cut out. Its corners are dragged one by one; a drag elsewhere draws a new
// rectangle.

#include <QWidget>
#include <functional>

namespace texforge
{

class CropView : public QWidget
{
public:
    /// `corners` are parts of the photograph's sides, and live as long as the view.
    CropView(QPolygonF &corners, std::function<void()> changed);
    void setPhoto(const QImage &photo);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    QTransform toPixels() const;
    QPointF placeAt(QPointF pixel) const;
    int cornerAt(QPointF pixel) const;

    QPolygonF &m_corners;
    std::function<void()> m_changed;
    QImage m_photo;
    int m_held = -1;
    QPointF m_press, m_start; // in pixels, and in parts of the photograph
    bool m_begun = false;
};

} // namespace texforge
