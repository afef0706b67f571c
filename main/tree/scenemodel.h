#pragma once
// The scene as an item model. It follows every change by itself and tells only the difference, so a view keeps what is
// unfolded, chosen and scrolled. Lines are made when somebody asks for them.

#include "engine/session.h"
#include "main/tree/nodes.h"

#include <QAbstractItemModel>
#include <optional>

namespace Tree
{

class SceneModel : public QAbstractItemModel
{
public:
    SceneModel(LevViewItemFlags items, QObject *parent);

    Node node(const QModelIndex &index) const { return line(index).node; }
    QModelIndex indexOfPart(int part) const;
    /// Of a part or a shape.
    QModelIndex indexOfObject(const SceneObject &object) const;
    LevViewItemFlags items() const { return m_items; }
    void setItems(LevViewItemFlags items);
    /// At once, for those who have just changed the scene and go on with its lines.
    void follow();

    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override { return int(opened(parent).children.size()); }
    int columnCount(const QModelIndex & = {}) const override { return 1; }
    bool hasChildren(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role) const override;

private:
    struct Line {
        Node node;
        Line *parent = nullptr;
        int row = 0;
        enum { Unasked, Promised, Listed } state = Unasked; // what a view has been told of its children
        std::vector<std::unique_ptr<Line>> children = {};
        std::optional<Look> look = {}; // as it was told
    };
    Line &line(const QModelIndex &index) const;
    Line &opened(const QModelIndex &index) const;
    QModelIndex indexOf(Line &line) const;
    void update(Line &line);
    void updateChildren(Line &line);

    LevViewItemFlags m_items;
    mutable Line m_top;
    std::shared_ptr<const SceneData> m_followed;
};

} // namespace Tree
