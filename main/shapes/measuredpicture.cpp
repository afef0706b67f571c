/*
 * Draws a rectangle to scale with its dimension lines and turns mouse movement at the inner
 * rectangle into calls of drag(). The subclass supplies the measures and the inner share; outer()
 * fits the measures into the widget and inner() maps the share onto that box. Hit testing and the
 * dimension lines use the same geometry, so they stay in step when the widget is resized. A press
 * notes the point and the edges held there, moves report the way since that press, and the release
 * lets go of the edges.
 */
#include "main/shapes/measuredpicture.h"

#include "controls/lengths.h"
#include "main/shapes/shapesample.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>

namespace
{

constexpr double Reach = 5, LineDistance = 22, Tick = 3;

/// Of two edges the nearer one within reach; where they coincide, the one on whose side the pointer is.
Qt::Edges nearEdge(double at, double low, double high, Qt::Edge lowEdge, Qt::Edge highEdge)
{
    // The middle decides, so edges closer together than the reach can still be told apart: with
    // edges at 100 and 104, a pointer at 101 takes the low one and a pointer at 103 the high one.
    const bool isLow = at < (low + high) / 2;
    return std::abs(at - (isLow ? low : high)) < Reach ? Qt::Edges(isLow ? lowEdge : highEdge) : Qt::Edges();
}

Qt::CursorShape cursorFor(Qt::Edges edges)
{
    const bool left = edges & Qt::LeftEdge, right = edges & Qt::RightEdge;
    const bool top = edges & Qt::TopEdge, bottom = edges & Qt::BottomEdge;
    // Opposite edges together mean that the whole is moved. nearEdge gives one edge per direction,
    // so this takes an override of edgesAt.
    if (left && right)
        return Qt::SizeAllCursor;
    // Equal flags mean top left or bottom right, the two corners on the falling diagonal.
    if ((left || right) && (top || bottom))
        return left == top ? Qt::SizeFDiagCursor : Qt::SizeBDiagCursor;
    return left || right ? Qt::SizeHorCursor : top || bottom ? Qt::SizeVerCursor : Qt::ArrowCursor;
}

} // namespace

MeasuredPicture::MeasuredPicture()
{
    setMinimumSize(380, 230);
    // Without tracking, moves would arrive only while a button is down, and the cursor could not
    // show what a press would take.
    setMouseTracking(true);
    setFocusPolicy(Qt::ClickFocus); // a number that is being typed is taken before the drag
}

QRectF MeasuredPicture::outer() const
{
    // Right and below there is room for two dimension lines: 2 * 22 + 14 = 58 and 2 * 22 + 12 = 56
    // pixels.
    const QRectF room = QRectF(rect()).adjusted(18, 16, -2 * LineDistance - 14, -2 * LineDistance - 12);
    // The lower bounds keep a measure of zero from spoiling the ratio, and the box at least one
    // pixel wide and high, since mouseMoveEvent divides by its size.
    const QSizeF whole = measures().expandedTo({1e-3, 1e-3});
    QRectF box(QPointF(), whole.scaled(room.size(), Qt::KeepAspectRatio).expandedTo({1, 1}));
    box.moveCenter(room.center());
    return box;
}

QRectF MeasuredPicture::inner() const
{
    const QRectF box = outer();
    // Stretches the unit square over the box: a share of 0.25 in a box 200 wide that begins at 50
    // lands on 100.
    return QTransform(box.width(), 0, 0, box.height(), box.left(), box.top()).mapRect(innerShare());
}

Qt::Edges MeasuredPicture::edgesAt(QPointF position) const
{
    const QRectF box = inner();
    Qt::Edges edges;
    if (directions() & Qt::Horizontal)
        edges |= nearEdge(position.x(), box.left(), box.right(), Qt::LeftEdge, Qt::RightEdge);
    if (directions() & Qt::Vertical)
        edges |= nearEdge(position.y(), box.top(), box.bottom(), Qt::TopEdge, Qt::BottomEdge);
    return edges;
}

/// A dimension line, the first or the second from the drawing, with a tick at each share of the whole.
void MeasuredPicture::paintChain(QPainter &painter, Qt::Orientation direction, int line,
                                 const QList<double> &shares) const
{
    const QRectF box = outer();
    const bool across = direction == Qt::Horizontal;
    const double pixels = across ? box.width() : box.height(),
                 whole = across ? measures().width() : measures().height();
    painter.save();
    if (across) {
        // The half pixel puts a thin line on the middle of a pixel row, so it is not smeared over
        // two.
        painter.translate(box.left(), std::round(box.bottom() + line * LineDistance) + 0.5);
    } else { // read from the right, as on a plan
        painter.translate(std::round(box.right() + line * LineDistance) + 0.5, box.bottom());
        painter.rotate(-90);
    }
    // After the turn by -90 degrees the painter's x runs upwards from the lower edge, whereas
    // shares count from the top; share 0 therefore lies at the far end.
    const auto at = [&](double share) { return pixels * (across ? share : 1 - share); };
    painter.setPen(palette().color(QPalette::Dark));
    painter.drawLine(QLineF(0, 0, pixels, 0));
    for (double share : shares)
        painter.drawLine(QLineF(at(share), -Tick, at(share), Tick));
    painter.setPen(palette().color(QPalette::Text));
    for (int i = 1; i < shares.size(); ++i) {
        const QString text = lengthText(whole * (shares[i] - shares[i - 1]));
        const double width = painter.fontMetrics().horizontalAdvance(text);
        // The number of an undivided line is drawn however narrow it is. In a divided one a number
        // that does not fit is left out, which also drops sections of length zero.
        if (shares.size() == 2 || width + 2 <= std::abs(at(shares[i]) - at(shares[i - 1])))
            painter.drawText(QPointF((at(shares[i]) + at(shares[i - 1]) - width) / 2, -4), text);
    }
    painter.restore();
}

void MeasuredPicture::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    paintSheet(painter, *this);
    paintBody(painter);
    QFont small = font();
    small.setPixelSize(11);
    painter.setFont(small);
    const QRectF share = innerShare();
    const bool across = directions() & Qt::Horizontal, upright = directions() & Qt::Vertical;
    if (across)
        paintChain(painter, Qt::Horizontal, 1, {0, share.left(), share.right(), 1});
    if (upright)
        paintChain(painter, Qt::Vertical, 1, {0, share.top(), share.bottom(), 1});
    // The flag counts as 0 or 1: the overall measure moves out to the second line where a divided
    // one takes the first.
    paintChain(painter, Qt::Horizontal, 1 + across, {0, 1});
    paintChain(painter, Qt::Vertical, 1 + upright, {0, 1});
}

void MeasuredPicture::mousePressEvent(QMouseEvent *event)
{
    m_press = event->position();
    m_held = edgesAt(m_press);
    m_begun = false;
    // Called for each press, even one that holds no edge, and after m_held is set.
    startDrag();
}

void MeasuredPicture::mouseMoveEvent(QMouseEvent *event)
{
    if (!m_held || !event->buttons()) {
        setCursor(cursorFor(edgesAt(event->position())));
        return;
    }
    const QPointF way = event->position() - m_press;
    // Once the threshold is passed the drag stays begun, so the pointer can return to where it
    // started.
    m_begun = m_begun || way.manhattanLength() >= QApplication::startDragDistance();
    if (!m_begun)
        return;
    // The way counts from the press and not from the last move, so it must be applied to the state
    // at the press and not added up. 50 pixels in a box 200 wide give 0.25.
    drag(m_held, {way.x() / outer().width(), way.y() / outer().height()});
}
