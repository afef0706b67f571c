#include "main/tree/scenemodel.h"

#include "controls/pictures.h"
#include "engine/data/scenedata.h"
#include "main/foundation/events.h"

#include <QFont>
#include <QGuiApplication>
#include <QPalette>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace Tree
{

SceneModel::SceneModel(LevViewItemFlags items, QObject *parent)
    : QAbstractItemModel(parent), m_items(items), m_followed(Qmi_Snapshot())
{
    auto *soon = new QTimer(this);
    soon->setSingleShot(true);
    soon->setInterval(0);
    soon->callOnTimeout(this, &SceneModel::follow);
    for (const auto event : {&ProgramEvents::sceneChanged, &ProgramEvents::historyChanged,
                             &ProgramEvents::selectionChanged, &ProgramEvents::layerChanged})
        connect(&events(), event, soon, qOverload<>(&QTimer::start));
    connect(&events(), &ProgramEvents::documentReplaced, this, [this] {
        beginResetModel();
        m_top = {};
        endResetModel();
    });
    // Not every change is told, and none has to be: comparing two scenes costs nothing.
    auto *watch = new QTimer(this);
    watch->callOnTimeout(this, [this] {
        if (!m_followed->isSame(*Qmi_Snapshot()))
            follow();
    });
    watch->start(200);
}

void SceneModel::setItems(LevViewItemFlags items)
{
    m_items = items;
    follow();
}

void SceneModel::follow()
{
    m_followed = Qmi_Snapshot();
    update(m_top);
}

void SceneModel::update(Line &line)
{
    if (line.state == Line::Listed)
        updateChildren(line);
    const bool emptied = line.state == Line::Promised && !surelyHasChildren(line.node);
    if (emptied || (line.look && *line.look != lookOf(line.node))) {
        line.look.reset();
        if (emptied)
            line.state = Line::Unasked;
        emit dataChanged(indexOf(line), indexOf(line));
    }
    for (const auto &child : line.children)
        update(*child);
}

void SceneModel::updateChildren(Line &line)
{
    const std::vector<Node> wanted = childrenOf(line.node, m_items);
    auto &lines = line.children;
    if (std::ranges::equal(wanted, lines, {}, {}, [](const auto &child) { return child->node; }))
        return;
    // Lines stay as far as they are wanted in their present order.
    std::map<Node, int> places;
    for (const Node &node : wanted)
        places.emplace(node, int(places.size()));
    std::vector<bool> stays(lines.size()), present(wanted.size());
    for (int last = -1; const auto &child : lines)
        if (const auto place = places.find(child->node); place != places.end() && place->second > last) {
            last = place->second;
            stays[size_t(child->row)] = present[size_t(last)] = true;
        }
    const auto renumber = [&lines](int from) {
        for (; from < int(lines.size()); ++from)
            lines[size_t(from)]->row = from;
    };
    for (int end = int(stays.size()), first = end; end > 0; end = --first) {
        while (first > 0 && !stays[size_t(first - 1)])
            --first;
        if (first == end)
            continue;
        beginRemoveRows(indexOf(line), first, end - 1);
        lines.erase(lines.begin() + first, lines.begin() + end);
        renumber(first);
        endRemoveRows();
    }
    for (int first = 0, end = 0; first < int(wanted.size()); first = ++end) {
        while (end < int(wanted.size()) && !present[size_t(end)])
            ++end;
        if (first == end)
            continue;
        beginInsertRows(indexOf(line), first, end - 1);
        for (int row = first; row < end; ++row)
            lines.insert(lines.begin() + row, std::make_unique<Line>(Line{wanted[size_t(row)], &line}));
        renumber(first);
        endInsertRows();
    }
}

SceneModel::Line &SceneModel::line(const QModelIndex &index) const
{
    return index.isValid() ? *static_cast<Line *>(index.internalPointer()) : m_top;
}

SceneModel::Line &SceneModel::opened(const QModelIndex &index) const
{
    Line &found = line(index);
    if (std::exchange(found.state, Line::Listed) != Line::Listed)
        for (const Node &node : childrenOf(found.node, m_items))
            found.children.push_back(std::make_unique<Line>(Line{node, &found, int(found.children.size())}));
    return found;
}

QModelIndex SceneModel::indexOf(Line &line) const
{
    return line.parent ? createIndex(line.row, 0, &line) : QModelIndex();
}

QModelIndex SceneModel::indexOfPart(int part) const
{
    if (part <= 0)
        return part == 0 ? index(0, 0) : QModelIndex();
    for (const auto &child : opened(indexOfPart(Qmi_GetParentPartsIndex(part))).children)
        if (child->node == Node::ofPart(part))
            return indexOf(*child);
    return {};
}

QModelIndex SceneModel::indexOfObject(const SceneObject &object) const
{
    if (!object.isShape())
        return indexOfPart(object.part);
    for (const auto &model : opened(indexOfPart(object.frame())).children)
        if (model->node.is(Kind::Model))
            for (const auto &shape : opened(indexOf(*model)).children)
                if (shape->node.is(Kind::Shape) && shape->node.object() == object)
                    return indexOf(*shape);
    return {};
}

QModelIndex SceneModel::index(int row, int column, const QModelIndex &parent) const
{
    const auto &lines = opened(parent).children;
    return column == 0 && row >= 0 && row < int(lines.size()) ? indexOf(*lines[size_t(row)]) : QModelIndex();
}

QModelIndex SceneModel::parent(const QModelIndex &index) const
{
    return index.isValid() ? indexOf(*line(index).parent) : QModelIndex();
}

bool SceneModel::hasChildren(const QModelIndex &parent) const
{
    Line &asked = line(parent);
    if (asked.state == Line::Unasked && surelyHasChildren(asked.node))
        asked.state = Line::Promised;
    return asked.state == Line::Promised || rowCount(parent) > 0;
}

QVariant SceneModel::data(const QModelIndex &index, int role) const
{
    Line &asked = line(index);
    if (!asked.look)
        asked.look = lookOf(asked.node);
    const Look &look = *asked.look;
    const QPalette colours = QGuiApplication::palette();
    if (role == Qt::DisplayRole)
        return look.text.simplified();
    if (role == Qt::DecorationRole)
        return Pictures::icon(look.hidden ? u"display/walls-hidden"_s : look.locked ? u"edit/lock"_s : look.picture);
    if (role == Qt::ForegroundRole && look.hidden)
        return colours.brush(QPalette::Disabled, QPalette::Text);
    if (role == Qt::BackgroundRole && look.selected)
        return QColor(0xf2, 0x7a, 0x1a, 70); // as its frame in the panes
    if (role == Qt::FontRole && look.current) {
        QFont bold;
        bold.setBold(true);
        return bold;
    }
    return {};
}

} // namespace Tree
