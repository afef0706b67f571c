/*
 * Shows the files of one folder as a grid of small pictures and reports which one is selected. The
 * folder comes from the tree, from setFolder or from selectFile, and each change of it ends in
 * list, which fills the grid anew, shows the name and announces the selection. The grid calls
 * smallPicture to get the pictures themselves, apart from the listing. m_folder is the state they
 * share: it is set before the tree is told, so that the tree's answer starts no second listing.
 */
#include "main/core/picturebrowser.h"

#include "controls/foldertree.h"
#include "controls/thumbnailgrid.h"
#include "engine/files.h"
#include "engine/materials.h"
#include "engine/pictures.h"
#include "platform/library.h"

#include <QDateTime>
#include <QDir>
#include <QGridLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

QImage smallPicture(const QString &path, const QSize &size)
{
    const QFileInfo file(path);
    // For "wall.oak.png" this is "wall.oak.qbs" in the same folder, as only the last suffix goes.
    const QFileInfo copy(file.path() + u'/' + file.completeBaseName() + u".qbs"_s);
    // An older one is that of a file which had the name before.
    const QString source = copy.exists() && copy.lastModified() >= file.lastModified() ? copy.filePath() : path;
    // Asks for the size before decoding, so an oversized file costs no memory: a side of 16384
    // still passes, 16385 gives a null picture.
    if (PictureSize full; Qmi_GetBmpSize(source, full) < 0 || std::max(full.width, full.height) > LongestPictureSide)
        return {};
    // What OpenQTB recognises skips the quick reader, and whatever that can't read gets a second
    // try as a texture.
    const QImage quick = OpenQTB(source) ? QImage() : readPicture(source, size);
    const QImage picture = quick.isNull() ? readTexturePicture(source) : quick;
    // A picture of 4000 x 10 in a cell of 100 x 100 would come to 100 x 0; expandedTo makes it 100
    // x 1. The ratio is settled by then, so the scaling itself may ignore it. Smaller pictures are
    // enlarged.
    return picture.isNull() ? picture
                            : picture.scaled(picture.size().scaled(size, Qt::KeepAspectRatio).expandedTo({1, 1}),
                                             Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

PictureBrowser::PictureBrowser(const QStringList &patterns, const QSize &cell, QWidget *parent)
    : QWidget(parent), m_patterns(patterns), m_tree(new dir3dkv), m_path(new QLabel), m_grid(new ThumbnailGrid)
{
    m_tree->setFixedWidth(200);
    m_tree->addPlace(u"ライブラリ"_s, libraryFolder());
    // A file name that looks like markup is shown as it is.
    m_path->setTextFormat(Qt::PlainText);
    // A long name is cut off instead of widening the window.
    m_path->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    m_grid->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn); // its coming and going would change the columns
    m_grid->setLoader(smallPicture);
    setCellSize(cell);
    // The children were made without a parent; adding them to this layout makes the browser their
    // owner.
    auto *layout = new QGridLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_tree, 0, 0, 2, 1);
    layout->addWidget(m_grid, 0, 1);
    layout->addWidget(m_path, 1, 1);

    connect(m_tree, &dir3dkv::SelChange, this, [this](const QString &folder) {
        if (std::exchange(m_folder, folder) != folder)
            list();
    });
    connect(m_grid, &ThumbnailGrid::itemSelected, this, [this] {
        showPath();
        emit selectionChanged();
    });
    connect(m_grid, &ThumbnailGrid::itemActivated, this, &PictureBrowser::activated);
    connect(m_grid, &ThumbnailGrid::itemDragged, this, &PictureBrowser::dragged);
}

void PictureBrowser::focusPictures() { m_grid->setFocus(); }

void PictureBrowser::setPatterns(const QStringList &patterns)
{
    m_patterns = patterns;
    list();
}

void PictureBrowser::setCellSize(const QSize &cell)
{
    m_grid->setThumbnailSize(cell);
    // Another cell size moves the rows, and the selected picture could be out of sight.
    m_grid->scrollTo(m_grid->currentIndex());
}

bool PictureBrowser::setFolder(const QString &folder)
{
    if (!QFileInfo(folder).isDir())
        return false;
    m_folder = QDir(folder).absolutePath();
    m_tree->setFolder(m_folder);
    list();
    return true;
}

QString PictureBrowser::selectedFile() const
{
    const int item = m_grid->currentItem();
    return item < 0 ? QString() : m_grid->items()[item].path;
}

void PictureBrowser::selectFile(const QString &path)
{
    // Silences this browser only; the grid's signals still arrive, and so does the new listing.
    const QSignalBlocker quiet(this);
    const QFileInfo file(path);
    // With an empty path or a missing file the folder stays, and the search below finds nothing to
    // select unless the old list still has it.
    if (file.isFile() && file.absolutePath() != m_folder)
        setFolder(file.absolutePath());
    const auto &items = m_grid->items();
    const auto found = std::ranges::find(items, file.absoluteFilePath(), &ThumbnailGrid::Item::path);
    m_grid->setCurrentItem(found == items.end() ? -1 : int(found - items.begin()));
    showPath();
}

void PictureBrowser::list()
{
    std::vector<ThumbnailGrid::Item> items;
    // An empty path would make QDir list the program's working directory.
    if (const QDir folder(m_folder); !m_folder.isEmpty())
        for (const QString &name : folder.entryList(m_patterns, QDir::Files, QDir::Name | QDir::IgnoreCase))
            items.push_back({folder.filePath(name), {}});
    m_grid->setItems(std::move(items));
    showPath();
    emit selectionChanged();
}

void PictureBrowser::showPath()
{
    const QString file = selectedFile();
    // The message is for an empty list; with files but no selection the line stays blank.
    m_path->setText(m_grid->items().empty() ? u"このフォルダーには該当するファイルがありません。"_s
                                            : QFileInfo(file).fileName());
    m_path->setToolTip(file);
}
