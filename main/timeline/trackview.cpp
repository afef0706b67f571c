/*
 * Draws the sheet as rows of cells below a ruler and turns mouse and keys into cursor moves and
 * shifts of keys. Scroll bars count whole columns and rows, not pixels; columnAt and rowAt turn a
 * point into a cell and cellRect turns it back, so painting and hitting agree. A press sets the
 * cursor and may prepare a drag, moves shift the keys at once, and the release reports the result.
 * Listeners hear aboutToMoveCursor before a press or arrow key changes the cursor, then
 * cursorMoved or keysMoved. During a preview showPlayTime moves a line across and scrolls after
 * it.
 */
#include "main/timeline/trackview.h"

#include "engine/scene.h"
#include "main/timeline/scenekeys.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>

using namespace Qt::StringLiterals;

namespace Timeline
{
namespace
{

constexpr int CellWidth = 12, LabelWidth = 170;
const QColor KeyColour(232, 131, 36);

QColor pale(QColor colour, int alpha)
{
    colour.setAlpha(alpha);
    return colour;
}

} // namespace

TrackView::TrackView(Sheet &sheet) : m_sheet(sheet)
{
    setAccessibleName(u"タイムスケール"_s);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    setMinimumSize(LabelWidth + 20 * CellWidth, 3 * rowHeight());
}

// At least 1 even in a very narrow window, since bringIntoSight needs a lower limit that isn't
// above the upper one.
int TrackView::columnsInSight() const { return std::max(1, (viewport()->width() - LabelWidth) / CellWidth); }

int TrackView::columnAt(int x) const
{
    // floor instead of integer division: 5 pixels left of the first cell is column -1, not 0, so a
    // drag over the labels goes on to the left.
    return std::max(0, horizontalScrollBar()->value() + int(std::floor(double(x - LabelWidth) / CellWidth)));
}

/// The ruler and the first row stand still, and count as one.
int TrackView::rowAt(int y) const
{
    const int line = y / rowHeight() - 1;
    return line <= 0 ? 0 : std::min(line + verticalScrollBar()->value(), rowCount() - 1);
}

// Cells out of sight get a rectangle too, and rows that are scrolled away would land on the ruler
// or the first row; callers have to leave them out.
QRect TrackView::cellRect(int row, int column) const
{
    const int line = row == 0 ? 0 : row - verticalScrollBar()->value();
    return {LabelWidth + (column - horizontalScrollBar()->value()) * CellWidth, (line + 1) * rowHeight(), CellWidth,
            rowHeight()};
}

void TrackView::refresh()
{
    QScrollBar *across = horizontalScrollBar();
    across->setPageStep(columnsInSight());
    // While the slider is held, a growing maximum would shift the scale under the mouse. Counting
    // the present value keeps the view from jumping back when the keys become shorter.
    if (!across->isSliderDown()) // there is always some room behind the end
        across->setMaximum(std::max(columnOf(m_sheet.length(), m_sheet.rate), across->value()) + 10);
    // The 1 stands for the ruler: 8 rows in a height of 6 lines can scroll by 3.
    verticalScrollBar()->setMaximum(std::max(0, rowCount() + 1 - viewport()->height() / rowHeight()));
    viewport()->update();
}

// Scrolls no further than needed: with 20 columns in sight from 0, column 25 makes 6 the first
// one.
void TrackView::bringIntoSight(int column)
{
    QScrollBar *across = horizontalScrollBar();
    const int first = std::clamp(across->value(), column - columnsInSight() + 1, column);
    // A scroll bar cuts its value at the maximum, so that has to grow first.
    across->setMaximum(std::max(across->maximum(), first));
    across->setValue(first);
}

void TrackView::centreCursor()
{
    refresh();
    // Asks for both edges of the wanted page: with 20 columns in sight and the cursor at 50, these
    // are 40 and 59, which leaves 40 as the first column wherever the view was before.
    bringIntoSight(std::max(0, m_sheet.cursor.column - columnsInSight() / 2));
    bringIntoSight(std::max(0, m_sheet.cursor.column + columnsInSight() / 2 - 1));
}

void TrackView::showPlayTime(double seconds)
{
    m_playTime = seconds;
    if (seconds >= 0) {
        const int column = columnOf(seconds, m_sheet.rate);
        // The place reached becomes the left edge: with 20 columns from 0 in sight, column 20 asks
        // for 39 and so makes 20 the first.
        if (column >= horizontalScrollBar()->value() + columnsInSight()) // a page at a time
            bringIntoSight(column + columnsInSight() - 1);
        // Takes effect when the line is left of the view, as when a motion runs backwards or
        // starts over.
        bringIntoSight(column);
    }
    viewport()->update();
}

// Holds for a single left press, which then moves the selection and all later keys to the pressed
// column; an arrow key calls it off.
void TrackView::armShift()
{
    m_shiftArmed = true;
    viewport()->setCursor(Qt::SizeHorCursor);
}

void TrackView::moveCursor(const Cursor &cursor)
{
    m_sheet.cursor = cursor;
    viewport()->update();
    emit cursorMoved();
}

void TrackView::mousePressEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    // Sent while the sheet still has its old cursor, and before that cursor is read here.
    emit aboutToMoveCursor();
    const Cursor before = m_sheet.cursor;
    const int row = rowAt(event->pos().y()), column = columnAt(event->pos().x());
    viewport()->unsetCursor();
    const bool shifts = std::exchange(m_shiftArmed, false);
    // The label of the first row can't be selected: row -1 means no cursor at all.
    if (event->pos().x() < LabelWidth)
        return moveCursor({row > 0 ? row : -1});
    if (shifts) {
        // The distance counts from the left end of the selection: from column 8, a press at 12
        // moves by 4.
        m_sheet.move(column - before.from(), true);
        return emit keysMoved();
    }
    std::optional<Cursor> range;
    // The range stays in the row of the old cursor, whichever row was pressed.
    if (event->modifiers() & Qt::ShiftModifier && before.column >= 0 && before.column != column)
        range = {before.row, before.column, column};
    const bool holdsKeys = before.other >= 0 && !m_sheet.selected().isEmpty();
    // A press inside a range with keys leaves it standing, so that it can be dragged as a whole.
    if (row != before.row || !holdsKeys || column < before.from() || column > before.to())
        m_sheet.cursor = {row, column};
    if (m_sheet.canMove())
        m_drag = {event->pos(), column, range};
    // With Shift, a press on a movable key can mean a range or a drag that carries later keys. The
    // range therefore waits in m_drag and is applied on release if nothing has moved.
    moveCursor(m_drag || !range ? m_sheet.cursor : *range);
}

void TrackView::mouseMoveEvent(QMouseEvent *event)
{
    if (!m_drag)
        return;
    // Once begun, a drag stays so, even when the mouse comes back close to where it was pressed.
    m_drag->begun =
        m_drag->begun || (event->pos() - m_drag->press).manhattanLength() >= QApplication::startDragDistance();
    if (!m_drag->begun)
        return;
    const int gone = m_sheet.move(columnAt(event->pos().x()) - m_drag->column, event->modifiers() & Qt::ShiftModifier);
    // Counts only the columns really gone. Pressed at 5 and stopped by a neighbour after 3, the
    // drag stands at 8 however far the mouse is, and the next move is measured from there.
    m_drag->column += gone;
    m_drag->moved = m_drag->moved || gone != 0;
    bringIntoSight(m_drag->column);
    refresh();
}

void TrackView::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    const int row = m_sheet.cursor.row;
    const QRect label(0, cellRect(row, 0).top(), LabelWidth, rowHeight());
    if (row == std::ssize(m_sheet.tracks) && label.contains(event->pos()))
        return emit activated(); // the row for another part is pressed like a button
    if (!m_drag)
        return;
    // Takes in the last bit of the way, for which no move event may have come.
    mouseMoveEvent(event);
    // The drag is cleared before the signals go out, so whoever reacts to them finds none in
    // progress.
    const Drag drag = *std::exchange(m_drag, {});
    if (drag.moved)
        emit keysMoved();
    else if (drag.range)
        moveCursor(*drag.range);
}

void TrackView::mouseDoubleClickEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        emit activated();
}

void TrackView::wheelEvent(QWheelEvent *event)
{
    // An upright wheel scrolls through time as long as all rows fit.
    const bool rowsScroll = verticalScrollBar()->maximum() > 0 && event->angleDelta().y() != 0;
    QCoreApplication::sendEvent(rowsScroll ? verticalScrollBar() : horizontalScrollBar(), event);
}

void TrackView::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    const int across = (key == Qt::Key_Right) - (key == Qt::Key_Left),
              down = (key == Qt::Key_Down) - (key == Qt::Key_Up);
    // Other keys are passed on to the parent, and so are arrows during a drag, whose keys would
    // otherwise lose their cursor.
    if ((!across && !down) || m_drag)
        return event->ignore();
    m_shiftArmed = false;
    viewport()->unsetCursor();
    emit aboutToMoveCursor();
    // A reference, so after moveCursor it shows the new place, which the scrolling below relies
    // on.
    const Cursor &now = m_sheet.cursor;
    moveCursor({std::clamp(now.row + down, 0, rowCount() - 1), std::max(0, now.column + across)});
    bringIntoSight(now.column);
    QScrollBar *rows = verticalScrollBar();
    // Two lines are taken by the ruler and the first row, which is always in sight. With 4 rows
    // below them, row 7 needs a scroll value from 3 to 6.
    if (const int inSight = std::max(1, viewport()->height() / rowHeight() - 2); now.row > 0)
        rows->setValue(std::clamp(rows->value(), now.row - inSight, now.row - 1));
}

void TrackView::paintRuler(QPainter &painter) const
{
    const int first = horizontalScrollBar()->value(), bottom = cellRect(rowCount() - 1, 0).bottom();
    const QColor line = palette().color(QPalette::Mid);
    painter.setPen(palette().color(QPalette::Text));
    painter.drawText(QRect(0, 0, LabelWidth - 8, rowHeight()), Qt::AlignRight | Qt::AlignVCenter, u"秒"_s);
    for (int column = first; column <= first + columnsInSight(); ++column) {
        const int x = cellRect(0, column).left();
        const bool second = column % m_sheet.rate == 0;
        // Lines of whole seconds reach up into the ruler beside their number, the others begin
        // below it. At rate 4, column 8 is labelled 2.
        const int top = second ? 4 : rowHeight();
        painter.fillRect(QRect(x, top, 1, bottom - top), second ? line : pale(line, 70));
        if (second)
            painter.drawText(QRect(x + 4, 0, 60, rowHeight()), Qt::AlignVCenter,
                             QString::number(column / m_sheet.rate));
    }
}

void TrackView::paintRow(QPainter &painter, int row) const
{
    const int first = horizontalScrollBar()->value(), last = first + columnsInSight();
    // Cuts a stretch of cells to the columns in sight, so that a bar without end isn't drawn far
    // beyond the window. Nothing in sight gives a null rectangle.
    const auto cells = [&](int from, int to) {
        from = std::max(from, first), to = std::min(to, last);
        return from <= to ? cellRect(row, from) | cellRect(row, to) : QRect();
    };
    const QRect label(0, cellRect(row, 0).top(), LabelWidth, rowHeight());
    const QColor accent = palette().color(QPalette::Active, QPalette::Highlight);
    if (const Cursor &cursor = m_sheet.cursor; cursor.row == row)
        painter.fillRect(cursor.isLabel() ? label : cells(cursor.from(), cursor.to()), pale(accent, 110));
    painter.fillRect(QRect(0, label.bottom(), viewport()->width(), 1), palette().mid());

    // Null for the row below the tracks, which shows only its prompt.
    const Track *track = row < std::ssize(m_sheet.tracks) ? &m_sheet.tracks[size_t(row)] : nullptr;
    const QString name = !track ? u"＋ 動かすパーツ"_s
                         : track->kind == Track::Views
                             ? u"視点"_s
                             : u"%1(%2)"_s.arg(Qmi_GetPartsName(track->part), QString::number(track->part));
    painter.setPen(palette().color(track ? QPalette::Text : QPalette::PlaceholderText));
    painter.drawText(label.adjusted(6, 0, 0, 0), Qt::AlignVCenter,
                     fontMetrics().elidedText(name, Qt::ElideMiddle, LabelWidth - 10));
    if (!track)
        return;
    double runs = 0;
    if (track->kind == Track::Starts) {
        runs = runningTime(track->part);
        // A start also sets off the parts on the route, so the bar lasts as long as the slowest of
        // them.
        for (const int leaf : Qmi_GetActionRoute(track->part))
            runs = std::max(runs, runningTime(leaf));
    }
    painter.setPen(Qt::NoPen);
    painter.setBrush(KeyColour);
    for (const Key &key : track->keys) {
        const int column = columnOf(key.time, m_sheet.rate);
        // With runs at 0, as for views and motions, the stretch ends before it begins and no bar
        // appears.
        if (const QRect bar = cells(column + 1, columnOf(key.time + runs, m_sheet.rate)); !bar.isNull())
            painter.fillRect(bar.adjusted(0, 8, 0, -8), pale(KeyColour, 100));
        if (const QRect cell = cells(column, column); !cell.isNull())
            painter.drawRoundedRect(cell.adjusted(2, 4, -1, -4), 3, 3);
    }
}

void TrackView::paintEvent(QPaintEvent *)
{
    QPainter painter(viewport());
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillRect(QRect(0, 0, viewport()->width(), rowHeight()), palette().window());
    paintRuler(painter);
    paintRow(painter, 0);
    // Starts behind the rows that are scrolled away; the first row was drawn on its own as it
    // doesn't scroll.
    for (int row = 1 + verticalScrollBar()->value(); row < rowCount() && cellRect(row, 0).top() < height(); ++row)
        paintRow(painter, row);
    if (m_playTime >= 0) {
        // Not rounded to columns, so the line glides: at rate 4, 1.5 s is 72 pixels from column 0.
        const double x = cellRect(0, 0).left() + m_playTime * m_sheet.rate * CellWidth;
        painter.fillRect(QRectF(x, 0, 2, viewport()->height()), palette().color(QPalette::Active, QPalette::Highlight));
    }
}

} // namespace Timeline
