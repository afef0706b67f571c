/*
 * Shows folders as nodes that carry their full path and real name as data, and lists a folder's
 * subfolders when its node is unfolded. read() starts the listing on another thread, and fill()
 * merges the result into the tree back on the tree's own thread. setFolder() goes down from the
 * nearest known place, makes the nodes that are missing and doesn't wait for the listings.
 * Listing, searching and inserting must share the order of comesBefore().
 */
#include "controls/foldertree.h"

#include "controls/pictures.h"
#include "controls/places.h"
#include "platform/library.h"
#include "platform/threads.h"

#include <QDir>
#include <QFutureWatcher>
#include <QHeaderView>
#include <QtConcurrentRun>

using namespace Qt::StringLiterals;

namespace
{
QString pathOf(const QTreeWidgetItem *node) { return node ? node->data(0, Qt::UserRole).toString() : QString(); }

/// Its own, by which it sorts; in the library another one is shown.
QString nameOf(const QTreeWidgetItem *node) { return node->data(0, Qt::UserRole + 1).toString(); }

// A folder lies in itself. The slash is added so that /home/ab doesn't count as lying in /home/a;
// the root already ends with one.
bool liesIn(const QString &path, const QString &folder)
{
    return path == folder || path.startsWith(folder.endsWith(u'/') ? folder : folder + u'/');
}

bool comesBefore(const QString &a, const QString &b)
{
    // Names that differ only in case still get a fixed order, so that the binary search in fill()
    // can tell "Docs" from "docs".
    const int order = a.compare(b, Qt::CaseInsensitive);
    return order != 0 ? order < 0 : a < b;
}

QStringList folderNames(const QString &path)
{
    QStringList names = QDir(path).entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Unsorted);
    std::sort(names.begin(), names.end(), comesBefore);
    return names;
}
} // namespace

dir3dkv::dir3dkv(QWidget *parent) : QTreeWidget(parent), m_picture(Pictures::icon(u"file/folder"_s))
{
    setAccessibleName(tr("フォルダー"));
    setHeaderHidden(true);
    setUniformRowHeights(true);
    header()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
    header()->setStretchLastSection(false);

    const auto addPlace = [this](QTreeWidgetItem *above, const Place &place, const QString &picture) {
        QTreeWidgetItem *node = addNode(above, place.name, place.path);
        node->setIcon(0, Pictures::icon(picture));
        node->setToolTip(0, place.path);
        // A heading without a path, such as the network, is no place where a path can begin.
        if (!place.path.isEmpty())
            m_places += node;
        return node;
    };
    for (const Place &place : ownPlaces())
        addPlace(invisibleRootItem(), place, place.path == QDir::homePath() ? u"file/folder-home"_s : u"file/folder"_s);
    const Mounts mounts = findMounts();
    m_computer = addPlace(invisibleRootItem(), {tr("コンピューター"), QDir::rootPath()}, u"file/computer"_s);
    m_computer->setChildIndicatorPolicy(QTreeWidgetItem::DontShowIndicatorWhenChildless);
    for (const Place &drive : mounts.drives)
        addPlace(m_computer, drive, u"file/drive"_s);
    m_computer->setExpanded(true);
    if (!mounts.shares.isEmpty()) {
        QTreeWidgetItem *network = addPlace(invisibleRootItem(), {tr("ネットワーク"), {}}, u"file/web"_s);
        network->setFlags(Qt::ItemIsEnabled);
        for (const Place &share : mounts.shares)
            addPlace(network, share, u"file/drive"_s);
        network->setExpanded(true);
    }

    connect(selectionModel(), &QItemSelectionModel::currentChanged, this, [this] {
        if (!folder().isEmpty())
            emit SelChange(folder());
    });
    connect(this, &QTreeWidget::itemExpanded, this, &dir3dkv::read);
}

QString dir3dkv::folder() const { return pathOf(currentItem()); }

QTreeWidgetItem *dir3dkv::addPlace(const QString &name, const QString &path)
{
    // Inserting at the computer's row pushes the computer down, so places added later stand in the
    // order of the calls.
    return m_places.emplace_back(addNode(invisibleRootItem(), name, path, indexOfTopLevelItem(m_computer)));
}

void dir3dkv::setFolder(const QString &path)
{
    const QString full = QDir(path).absolutePath();
    if (!QDir(full).exists())
        return;
    // The computer holds the root, so there is always a start. The longest matching path wins:
    // with /home/u and /home/u/Pictures as places, /home/u/Pictures/a starts at the second.
    QTreeWidgetItem *node = m_computer;
    for (QTreeWidgetItem *place : std::as_const(m_places))
        if (liesIn(full, pathOf(place)) && pathOf(place).size() > pathOf(node).size())
            node = place;
    QList<QTreeWidgetItem *> way{node};
    for (const QString &name : full.mid(pathOf(node).size()).split(u'/', Qt::SkipEmptyParts))
        way += nodeBelow(way.last(), name);
    for (QTreeWidgetItem *step : std::as_const(way)) {
        if (step->isExpanded())
            continue;
        // Without the blocker, itemExpanded could start a second read beside the one called here.
        const QSignalBlocker quiet(this);
        step->setExpanded(true);
        read(step);
    }
    setCurrentItem(way.last());
    scrollToItem(way.last());
}

QTreeWidgetItem *dir3dkv::addNode(QTreeWidgetItem *parent, const QString &name, const QString &path, int row)
{
    // Subfolders of the library show another name, but the real one is stored too, because sorting
    // and fill() compare real names.
    const bool ofLibrary = path != libraryFolder() && liesIn(path, libraryFolder());
    auto *node = new QTreeWidgetItem({ofLibrary ? shownFolderName(path) : name});
    node->setData(0, Qt::UserRole, path);
    node->setData(0, Qt::UserRole + 1, name);
    node->setIcon(0, m_picture);
    node->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
    parent->insertChild(row < 0 ? parent->childCount() : row, node);
    return node;
}

/// It is made where the folder has not been read, or hides it.
QTreeWidgetItem *dir3dkv::nodeBelow(QTreeWidgetItem *parent, const QString &name)
{
    const QString path = QDir(pathOf(parent)).filePath(name);
    // The new row comes behind the last child that is a place or sorts before the name, so drives
    // stay above folders made under the computer.
    int row = 0;
    for (int i = 0; i < parent->childCount(); ++i) {
        if (pathOf(parent->child(i)) == path)
            return parent->child(i);
        if (m_places.contains(parent->child(i)) || comesBefore(nameOf(parent->child(i)), name))
            row = i + 1;
    }
    return addNode(parent, name, path, row);
}

void dir3dkv::read(QTreeWidgetItem *node)
{
    // The children of these nodes are set by the program; a listing would add the system's folders
    // or remove the drives.
    if (node == m_computer || pathOf(node).isEmpty())
        return;
    auto *reading = new QFutureWatcher<QStringList>(this);
    // The node may be deleted while the thread reads. The persistent index then turns invalid and
    // the result is dropped.
    connect(reading, &QFutureWatcherBase::finished, this,
            [this, reading, index = QPersistentModelIndex(indexFromItem(node))] {
                if (index.isValid())
                    fill(itemFromIndex(index), reading->result());
                reading->deleteLater();
            });
    // Set after connecting, so that a quick listing can't finish unheard.
    reading->setFuture(QtConcurrent::run(&slowReading(), folderNames, pathOf(node)));
}

/// Nodes that are there stay as they are, folded or not.
void dir3dkv::fill(QTreeWidgetItem *node, const QStringList &names)
{
    // Goes backwards, since deleting a row moves those behind it. The branch with the chosen
    // folder stays even if the listing lacks it, as with a hidden folder.
    for (int row = node->childCount(); row-- > 0;) {
        const QTreeWidgetItem *child = node->child(row);
        if (!std::binary_search(names.begin(), names.end(), nameOf(child), comesBefore) &&
            !liesIn(folder(), pathOf(child)))
            delete child;
    }
    const QDir directory(pathOf(node));
    int row = 0;
    // Both sides are sorted, so one pass will do: with a and d present and a, b, d listed, b goes
    // in at row 1 and d is found at row 2.
    for (const QString &name : names) {
        while (row < node->childCount() && comesBefore(nameOf(node->child(row)), name))
            ++row;
        if (row == node->childCount() || nameOf(node->child(row)) != name)
            addNode(node, name, directory.filePath(name), row);
    }
    node->setChildIndicatorPolicy(QTreeWidgetItem::DontShowIndicatorWhenChildless);
    // The chosen folder may have moved out of sight below those that appeared.
    if (!hasFocus() && liesIn(folder(), pathOf(node)))
        scrollToItem(currentItem());
}
