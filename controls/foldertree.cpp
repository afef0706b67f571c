#include "controls/foldertree.h"

#include "controls/pictures.h"

#include <QDir>
#include <QFileSystemModel>
#include <QHeaderView>
#include <QSet>
#include <QSortFilterProxyModel>

using namespace Qt::StringLiterals;

class dir3dkv::Folders : public QSortFilterProxyModel
{
public:
    explicit Folders(QObject *parent) : QSortFilterProxyModel(parent)
    {
        files.setFilter(QDir::Dirs | QDir::NoDotAndDotDot);
        files.setRootPath(QDir::rootPath());
        setSourceModel(&files);
        show(QDir::homePath());
    }

    void show(const QString &path)
    {
        m_shown.insert(path.section(u'/', 1, 1));
        invalidateFilter();
    }

    QModelIndex indexOf(const QString &path) const { return mapFromSource(files.index(path)); }
    QString pathOf(const QModelIndex &index) const { return files.filePath(mapToSource(index)); }

    QVariant data(const QModelIndex &index, int role) const override
    {
        return role == Qt::DecorationRole ? m_picture : QSortFilterProxyModel::data(index, role);
    }

    QFileSystemModel files;

protected:
    bool filterAcceptsRow(int row, const QModelIndex &parent) const override
    {
        return !parent.isValid() || parent.parent().isValid() ||
               m_shown.contains(files.fileName(files.index(row, 0, parent)));
    }

private:
    QSet<QString> m_shown{u"home"_s, u"media"_s, u"mnt"_s};
    QVariant m_picture = Pictures::icon(u"file/folder"_s);
};

dir3dkv::dir3dkv(QWidget *parent) : QTreeView(parent), m_folders(new Folders(this))
{
    setAccessibleName(tr("フォルダー"));
    setModel(m_folders);
    setRootIndex(m_folders->indexOf(QDir::rootPath()));
    for (int column = 1; column < m_folders->columnCount(); ++column)
        hideColumn(column);
    setHeaderHidden(true);
    setUniformRowHeights(true);
    header()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
    header()->setStretchLastSection(false);
    connect(selectionModel(), &QItemSelectionModel::currentChanged, this,
            [this](const QModelIndex &current) { emit SelChange(m_folders->pathOf(current)); });
    // Folders are read on another thread: the chosen one may move out of sight when others appear above it.
    connect(&m_folders->files, &QFileSystemModel::directoryLoaded, this, [this](const QString &path) {
        if (folder().startsWith(path))
            scrollTo(currentIndex());
    });
    // They are sorted a moment later.
    connect(
        m_folders, &QAbstractItemModel::layoutChanged, this,
        [this] {
            if (!hasFocus())
                scrollTo(currentIndex());
        },
        Qt::QueuedConnection);
}

QString dir3dkv::folder() const { return currentIndex().isValid() ? m_folders->pathOf(currentIndex()) : QString(); }

void dir3dkv::setFolder(const QString &path)
{
    const QString full = QDir(path).absolutePath();
    if (!QDir(full).exists())
        return;
    m_folders->show(full);
    const QModelIndex index = m_folders->indexOf(full);
    setCurrentIndex(index);
    expand(index);
    scrollTo(index);
}
