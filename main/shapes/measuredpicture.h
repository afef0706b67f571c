#pragma once
// A rectangle drawn to scale with its dimension lines, and an inner rectangle whose edges are dragged with the mouse:
// the elevation of a wall with its opening, the plan of a roof with its ridge.

#include <QWidget>

class MeasuredPicture : public QWidget
{
public:
    MeasuredPicture();

    /// The drawn rectangle and the inner one, in pixels.
    QRectF outer() const;
    QRectF inner() const;

protected:
    /// Width and height in millimetres.
    virtual QSizeF measures() const = 0;
    /// In fractions of the whole, from its upper left corner.
    virtual QRectF innerShare() const = 0;
    /// The directions in which the inner rectangle counts: it is measured along them, and can be dragged.
    virtual Qt::Orientations directions() const = 0;
    /// What a press here would take; all four edges stand for the whole inner rectangle.
    virtual Qt::Edges edgesAt(QPointF position) const;
    virtual void paintBody(QPainter &painter) = 0;
    virtual void startDrag() = 0;
    /// The way since the press, in fractions of the whole; y grows downwards.
    virtual void drag(Qt::Edges edges, QPointF way) = 0;

    void paintEvent(QPaintEvent *) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *) override { m_held = {}; }

    static constexpr Qt::Edges AllEdges = Qt::LeftEdge | Qt::RightEdge | Qt::TopEdge | Qt::BottomEdge;

private:
    void paintChain(QPainter &painter, Qt::Orientation direction, int line, const QList<double> &shares) const;

    Qt::Edges m_held;
    QPointF m_press;
    bool m_begun = false;
};
