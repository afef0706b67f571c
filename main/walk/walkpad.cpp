/*
 * Draws the pad from one table of cells and turns the mouse into a held walking action. A press or
 * a move is mapped to a cell by `actionAt`, and `hold` hands on a change of that cell through
 * `holdPadAction` and repaints. `m_held` is empty while nothing is held, which differs from
 * holding `Stand`. Release, hiding, disabling and loss of the active window end in `hold({})`, so
 * that no action outlives its press.
 */
#include "main/walk/walkpad.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

using namespace Walk;

namespace
{

constexpr int Side = 28; // of a cell

struct Cell {
    WalkActionCode action;
    int column, row;
    QPointF from, bend, to; // its arrow, from the middle of the cell
};
// `actionAt` and `areaOf` use what they find here unchecked. So there must be a cell for columns 1
// to 3 of each row and for columns 0 and 4 of row 2, and one for each action passed to `areaOf`.
constexpr Cell Cells[] = {
    {AheadLeft, 1, 0, {5, 7}, {5, -2}, {-5, -6}},
    {Ahead, 2, 0, {0, 7}, {0, 0}, {0, -7}},
    {AheadRight, 3, 0, {-5, 7}, {-5, -2}, {5, -6}},
    {TurnLeft, 1, 1, {7, 3}, {0, -10}, {-7, 3}},
    {Stand, 2, 1, {}, {}, {}},
    {TurnRight, 3, 1, {-7, 3}, {0, -10}, {7, 3}},
    {BackLeft, 1, 2, {5, -7}, {5, 2}, {-5, 6}},
    {Back, 2, 2, {0, -7}, {0, 0}, {0, 7}},
    {BackRight, 3, 2, {-5, -7}, {-5, 2}, {5, 6}},
    {SlideLeft, 0, 2, {7, 0}, {0, 0}, {-7, 0}},
    {SlideRight, 4, 2, {-7, 0}, {0, 0}, {7, 0}},
};

/// Whatever lies outside belongs to the nearest cell.
WalkActionCode actionAt(QPoint point)
{
    // The point (10, 30) gives row 1 and column 0, raised to 1: `TurnLeft`. In row 2 the same x
    // stays in column 0: `SlideLeft`.
    const int row = std::clamp(point.y() / Side, 0, 2);
    const int column = row == 2 ? std::clamp(point.x() / Side, 0, 4) : std::clamp(point.x() / Side, 1, 3);
    return std::ranges::find_if(Cells, [=](const Cell &cell) { return cell.column == column && cell.row == row; })
        ->action;
}

QPainterPath arrowOf(const Cell &cell)
{
    QPainterPath path(cell.from);
    if (cell.action == Stand) {
        path.addEllipse(QPointF(), 2, 2);
        return path;
    }
    path.quadTo(cell.bend, cell.to);
    // The curve arrives at its tip from the direction of `bend`, so two barbs turned 38° to either
    // side of that line sit evenly on the arrow's end.
    for (const double side : {-38, 38}) {
        QLineF barb(cell.to, cell.bend);
        barb.setLength(6);
        barb.setAngle(barb.angle() + side);
        path.moveTo(barb.p1());
        path.lineTo(barb.p2());
    }
    return path;
}

} // namespace

WalkPad::WalkPad(QWidget *parent) : QWidget(parent)
{
    setFixedSize(5 * Side, 3 * Side);
    setAccessibleName(QStringLiteral("コントロールパッド"));
}

QRect WalkPad::areaOf(WalkActionCode action) const
{
    const Cell &cell = *std::ranges::find(Cells, action, &Cell::action);
    return {cell.column * Side, cell.row * Side, Side, Side};
}

void WalkPad::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    for (const Cell &cell : Cells) {
        const bool held = m_held == cell.action;
        const QRectF area = QRectF(areaOf(cell.action)).adjusted(1.5, 1.5, -1.5, -1.5);
        painter.setPen(palette().color(QPalette::Mid));
        painter.setBrush(held ? palette().highlight() : palette().base());
        painter.drawRoundedRect(area, 4, 4);
        const QPen pen(held ? palette().highlightedText() : palette().text(), 1.5, Qt::SolidLine, Qt::RoundCap);
        painter.strokePath(arrowOf(cell).translated(area.center()), pen);
    }
}

void WalkPad::mousePressEvent(QMouseEvent *event)
{
    // `actionAt` also answers for the empty corners: (10, 10) gives `AheadLeft`, whose area begins
    // at x = 28. The test of the area keeps such a press from walking, while a move in
    // `mouseMoveEvent` may leave the cells and still hold the nearest.
    if (event->button() == Qt::LeftButton && areaOf(actionAt(event->pos())).contains(event->pos()))
        hold(actionAt(event->pos()));
}

void WalkPad::mouseMoveEvent(QMouseEvent *event)
{
    if (m_held)
        hold(actionAt(event->pos()));
}

void WalkPad::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        hold({});
}

void WalkPad::changeEvent(QEvent *)
{
    if (!isEnabled() || !isActiveWindow()) // no release will come
        hold({});
}

void WalkPad::hold(std::optional<WalkActionCode> action)
{
    // An unchanged action is not reported again, so `hold({})` may be called at any time and as
    // often as wanted.
    if (std::exchange(m_held, action) == action)
        return;
    holdPadAction(action);
    update();
}
