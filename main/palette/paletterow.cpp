/*
 * Shows thumbnails one row at a time and turns from row to row by bar, wheel and keys. The row on
 * show follows from `m_anchor` and the number of columns, and `updateGeometries` sets both the bar
 * and the view's hidden scroll bar from it. User input goes through `turnTo`, which raises
 * `turned`; calls from code use `showRowOf`, which does not. The mouse handlers share `m_pressed`,
 * so one press ends as either a click or a drag.
 */
#include "main/palette/paletterow.h"

#include "controls/scrollbar.h"

#include <QApplication>
#include <QPainter>
#include <QWheelEvent>

using namespace Qt::StringLiterals;

PaletteRow::PaletteRow() : m_bar(new SCL3DKV(this))
{
    setFrameShape(NoFrame);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setAutoScroll(false);
    setDragEnabled(false);
    m_bar->setObjectName(u"VScroll1"_s);
    m_bar->setPageStep(1);
    for (const auto moved : {&SCL3DKV::Scroll, &SCL3DKV::Change})
        connect(m_bar, moved, this, [this] { turnTo(m_bar->value()); });
}

int PaletteRow::columns() const
{
    // As the view has laid them out, so that both always agree.
    int count = 1;
    const int top = rectForIndex(model()->index(0, 0)).top();
    // An empty model leaves the count at 1, so callers can divide by it.
    while (count < model()->rowCount() && rectForIndex(model()->index(count, 0)).top() == top)
        ++count;
    return count;
}

// Item 7 with 3 columns gives 6; after widening to 5 columns it gives 5, and item 7 is still in
// the row.
int PaletteRow::firstShown() const { return m_anchor / columns() * columns(); }

void PaletteRow::showRowOf(int item)
{
    m_anchor = item >= 0 && item < model()->rowCount() ? item : 0;
    // The layout must be up to date before `updateGeometries` counts the columns from it.
    executeDelayedItemsLayout();
    updateGeometries();
    point(-1);
}

QRect PaletteRow::itemRect(int item) const
{
    return visualRect(model()->index(item, 0)).translated(viewport()->mapToGlobal(QPoint()));
}

void PaletteRow::updateGeometries()
{
    ThumbnailGrid::updateGeometries();
    // Ten items at 4 per row give 9 / 4 = 2, the third row.
    const int perRow = columns(), lastRow = std::max(model()->rowCount() - 1, 0) / perRow;
    m_bar->setMaximum(lastRow);
    m_bar->setValue(m_anchor / perRow);
    m_bar->setEnabled(lastRow > 0);
    verticalScrollBar()->setMaximum(lastRow * gridSize().height());
    verticalScrollBar()->setValue(m_bar->value() * gridSize().height());
}

void PaletteRow::turnTo(int row)
{
    const int first = std::clamp(row, 0, m_bar->maximum()) * columns();
    // Also stops turning past either end, and the second of the bar's two signals for one move.
    if (first == firstShown())
        return;
    showRowOf(first);
    emit turned();
}

void PaletteRow::point(int item)
{
    if (std::exchange(m_pointed, item) != item)
        emit itemPointed(item);
}

bool PaletteRow::viewportEvent(QEvent *event)
{
    if (event->type() == QEvent::Leave)
        point(-1);
    return ThumbnailGrid::viewportEvent(event);
}

void PaletteRow::paintEvent(QPaintEvent *event)
{
    ThumbnailGrid::paintEvent(event);
    QPainter painter(viewport());
    if (hasFocus() && window()->testAttribute(Qt::WA_KeyboardFocusChange)) {
        painter.setPen(palette().color(QPalette::Highlight));
        painter.drawRect(viewport()->rect().adjusted(0, 0, -1, -1));
    }
    if (!items().empty())
        return;
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap, m_emptyText);
}

void PaletteRow::wheelEvent(QWheelEvent *event)
{
    // Fine wheels send parts of a step, which add up here: three turns of -40 make -120, one row
    // forward, and the remainder is kept for the next event.
    m_wheel += event->angleDelta().y();
    turnTo(m_bar->value() - m_wheel / QWheelEvent::DefaultDeltasPerStep);
    m_wheel %= QWheelEvent::DefaultDeltasPerStep;
}

void PaletteRow::keyPressEvent(QKeyEvent *event)
{
    // Ignored, the key climbs on to the parent widgets.
    if (event->key() >= Qt::Key_1 && event->key() <= Qt::Key_4) // these choose the kind
        return event->ignore();
    const int before = currentItem();
    ThumbnailGrid::keyPressEvent(event);
    // A key that leaves the current item alone does not pull the view back from a row reached by
    // wheel.
    if (currentItem() >= 0 && currentItem() != before)
        turnTo(currentItem() / columns());
}

// The view's own drag would take the pointer away into a drag between programs, and without it the selection would
// follow the pointer: so a press only selects, and whoever listens follows the mouse from `itemDragged` on.
void PaletteRow::mousePressEvent(QMouseEvent *event)
{
    const QModelIndex index = indexAt(event->pos());
    m_pressed = event->button() == Qt::LeftButton ? index.row() : -1;
    m_pressedAt = event->pos();
    if (!index.isValid())
        return;
    selectionModel()->setCurrentIndex(index, QItemSelectionModel::ClearAndSelect);
    emit itemPressed(index.row(), event->button(), event->modifiers());
}

void PaletteRow::mouseMoveEvent(QMouseEvent *event)
{
    if (event->buttons() == Qt::NoButton)
        point(indexAt(event->pos()).row());
    else if (m_pressed >= 0 && (event->pos() - m_pressedAt).manhattanLength() >= QApplication::startDragDistance())
        emit itemDragged(std::exchange(m_pressed, -1));
}

void PaletteRow::mouseReleaseEvent(QMouseEvent *)
{
    // After a drag `m_pressed` is already -1, so its release is no click.
    if (m_pressed >= 0)
        emit itemClicked(std::exchange(m_pressed, -1));
}

void PaletteRow::mouseDoubleClickEvent(QMouseEvent *event)
{
    const int item = indexAt(event->pos()).row();
    // If the row has turned since the first click, another item lies under the pointer, and this
    // counts as a plain press.
    if (event->button() == Qt::LeftButton && item >= 0 && item == currentItem())
        emit itemActivated(item);
    else
        mousePressEvent(event);
}

void PaletteRow::contextMenuEvent(QContextMenuEvent *event)
{
    const bool byMouse = event->reason() == QContextMenuEvent::Mouse;
    if (const int item = byMouse ? indexAt(event->pos()).row() : currentItem(); item >= 0)
        emit itemMenuAsked(item, byMouse ? event->globalPos() : itemRect(item).center());
}
