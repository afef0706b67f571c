#include "controls/foldertree.h"

#include <QDir>
#include <QFileSystemModel>
#include <QHeaderView>

dir3dkv::dir3dkv(QWidget *parent) : QTreeView(parent), m_folders(new QFileSystemModel(this))
{
    setAccessibleName(tr("フォルダー"));
    m_folders->setFilter(QDir::Dirs | QDir::NoDotAndDotDot | QDir::Drives);
    m_folders->setRootPath(QDir::rootPath());
    setModel(m_folders);
    for (int column = 1; column < m_folders->columnCount(); ++column)
        hideColumn(column);
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setAnimated(false);
    header()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
    header()->setStretchLastSection(false);
    connect(selectionModel(), &QItemSelectionModel::currentChanged, this,
            [this](const QModelIndex &current) { emit SelChange(m_folders->filePath(current)); });
    // The model reads folders on its own thread: the chosen one may move out of sight when others appear above it.
    connect(m_folders, &QFileSystemModel::directoryLoaded, this, [this](const QString &path) {
        if (folder().startsWith(path))
            scrollTo(currentIndex());
    });
}

QString dir3dkv::folder() const
{
    return m_folders->filePath(currentIndex());
}

void dir3dkv::setFolder(const QString &path)
{
    const QModelIndex index = QDir(path).exists() ? m_folders->index(path) : QModelIndex();
    if (!index.isValid())
        return;
    setCurrentIndex(index);
    expand(index);
    scrollTo(index);
}
