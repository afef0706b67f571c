#pragma once
// The view of the parts tree. All parts are unfolded into sight; parts, models and shapes can be dragged.

#include "main/tree/scenemodel.h"

#include <QTimer>
#include <QTreeView>

namespace Tree
{

class TreeView : public QTreeView
{
public:
    /// `dropped` gets what was dragged, where to, and whether Shift was held.
    TreeView(SceneModel &model, std::function<void(Node, Node, bool)> dropped);
    Node currentNode() const { return m_model.node(currentIndex()); }

protected:
    int sizeHintForColumn(int column) const override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void unfoldParts(const QModelIndex &index);
    void pointAt(QPoint position);
    void scrollAtEdges();
    void endDrag();

    SceneModel &m_model;
    const std::function<void(Node, Node, bool)> m_dropped;
    QPersistentModelIndex m_source, m_target;
    QPoint m_press, m_pointer;
    QTimer m_scrolling; // runs as long as the drag
};

} // namespace Tree
