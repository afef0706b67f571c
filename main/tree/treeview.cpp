#include "main/tree/treeview.h"

#include "engine/scene.h"

#include <QtWidgets>

namespace Tree
{

TreeView::TreeView(SceneModel &model, std::function<void(Node, Node, bool)> dropped)
    : m_model(model), m_dropped(std::move(dropped))
{
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setIndentation(16);
    setModel(&model);
    // Deep lines are scrolled to, not cut off. Only those in sight are measured.
    header()->setStretchLastSection(false);
    header()->setResizeContentsPrecision(0);
    header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    const auto begin = [this] {
        scheduleDelayedItemsLayout(); // else every unfolding lays out
        unfoldParts(m_model.index(0, 0));
        expand(m_model.index(0, 0));
        setCurrentIndex(m_model.index(0, 0));
    };
    begin();
    connect(&model, &SceneModel::modelReset, this, begin);
    connect(&model, &SceneModel::rowsInserted, this, [this](const QModelIndex &parent, int first, int last) {
        for (int row = first; row <= last; ++row)
            unfoldParts(m_model.index(row, 0, parent));
    });
    m_scrolling.setInterval(100);
    m_scrolling.callOnTimeout(this, &TreeView::scrollAtEdges);
}

void TreeView::unfoldParts(const QModelIndex &index)
{
    if (const Node node = m_model.node(index); !node.is(Kind::Part) || Qmi_GetChildPartsNum(node.part) <= 0)
        return;
    expand(index);
    for (int row = 0, count = m_model.rowCount(index); row < count; ++row)
        unfoldParts(m_model.index(row, 0, index));
}

int TreeView::sizeHintForColumn(int column) const
{
    return std::max(QTreeView::sizeHintForColumn(column), viewport()->width());
}

void TreeView::mousePressEvent(QMouseEvent *event)
{
    endDrag();
    QTreeView::mousePressEvent(event);
    const QModelIndex index = indexAt(m_press = event->pos());
    const Node node = m_model.node(index);
    if (event->button() == Qt::LeftButton && index == currentIndex() && !node.isRoot() &&
        node.is(Kind::Part, Kind::Model, Kind::Shape, Kind::ShapeAnchor, Kind::ShapeInline))
        m_source = node.is(Kind::ShapeAnchor, Kind::ShapeInline) ? index.parent() : index;
}

// The desktop's drag and drop would take Shift for "move", and the tree's lines never leave it.
void TreeView::mouseMoveEvent(QMouseEvent *event)
{
    if (!event->buttons())
        return QTreeView::mouseMoveEvent(event);
    if (m_source.isValid() && !m_scrolling.isActive() &&
        (event->pos() - m_press).manhattanLength() >= QApplication::startDragDistance())
        m_scrolling.start();
    if (!m_scrolling.isActive())
        return;
    pointAt(event->pos());
    viewport()->setCursor(!m_target.isValid()                       ? Qt::ForbiddenCursor
                          : event->modifiers() == Qt::ShiftModifier ? Qt::DragCopyCursor
                                                                    : Qt::DragMoveCursor);
}

void TreeView::pointAt(QPoint position)
{
    m_pointer = position;
    const QModelIndex index = viewport()->rect().contains(position) ? indexAt(position) : QModelIndex();
    m_target = m_model.node(index).is(Kind::Part, Kind::Model) ? index : QModelIndex();
    viewport()->update();
}

void TreeView::scrollAtEdges()
{
    constexpr int Band = 32;
    if (!viewport()->rect().contains(m_pointer))
        return;
    const auto scroll = [](QScrollBar *bar, int at, int length) {
        bar->setValue(bar->value() + bar->singleStep() * ((at > length - Band) - (at < Band)));
    };
    scroll(verticalScrollBar(), m_pointer.y(), viewport()->height());
    scroll(horizontalScrollBar(), m_pointer.x(), viewport()->width());
    pointAt(m_pointer);
}

void TreeView::mouseReleaseEvent(QMouseEvent *event)
{
    const bool dropped = m_scrolling.isActive() && m_source.isValid() && m_target.isValid() && m_source != m_target;
    const Node source = m_model.node(m_source), target = m_model.node(m_target);
    endDrag();
    QTreeView::mouseReleaseEvent(event);
    if (dropped)
        m_dropped(source, target, event->modifiers() == Qt::ShiftModifier);
}

void TreeView::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape && m_scrolling.isActive())
        endDrag();
    else
        QTreeView::keyPressEvent(event);
}

void TreeView::endDrag()
{
    m_scrolling.stop();
    m_source = m_target = QModelIndex();
    viewport()->unsetCursor();
    viewport()->update();
}

void TreeView::paintEvent(QPaintEvent *event)
{
    QTreeView::paintEvent(event);
    if (!m_target.isValid())
        return;
    QPainter painter(viewport());
    painter.setPen(QPen(palette().highlight(), 2));
    painter.drawRect(visualRect(m_target).adjusted(1, 1, -1, -1));
}

} // namespace Tree
