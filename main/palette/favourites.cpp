#include "main/palette/favourites.h"

#include "companions/archives.h"
#include "controls/picturebutton.h"
#include "engine/materials.h"
#include "main/foundation/filekind.h"
#include "main/foundation/product.h"
#include "main/mainwindow/mainwindow.h"
#include "main/palette/palettebrowser.h"
#include "main/palette/palettepanel.h"
#include "main/palette/paletterow.h"
#include "main/palette/recommendations.h"
#include "main/palette/srch_main.h"
#include "main/uistate/tilemode.h"
#include "main/uistate/uictl.h"
#include "platform/files.h"
#include "platform/http.h"

#include <QtWidgets>
#include <bit>

using namespace Qt::StringLiterals;
using namespace RX_FileInfo;

namespace
{
PaletteKind paletteOf(const QString &file)
{
    const RxFileKind kind = GetFileKind(file);
    return kind == FilePart || kind == FileModel ? PaletteKind::Parts
           : IsTextureKind(kind)                 ? PaletteKind::Texture
           : IsColorKind(kind)                   ? PaletteKind::Color
                                                 : PaletteKind::None;
}

QString spelt(const QString &path)
{
    const QString found = findFile(path);
    return found.isEmpty() ? path : found;
}

QString favouritesFolder(PaletteKind kind)
{
    return kind == PaletteKind::Parts ? spelt(spelt(libraryRoot(kind) + u"/Kagu"_s) + u"/99MYPRTS"_s)
                                      : GetSpecialFolder(kind, SpecialFolderType::Favourites);
}

void warn(const QString &text) { QMessageBox::warning(MainWindow::instance(), ProductTitle, text); }

bool hasTextureSize(const QString &picture)
{
    QImageReader reader(picture);
    reader.setDecideFormatFromContent(true);
    const QSize size = reader.size();
    if (!size.isValid() ||
        (std::has_single_bit(unsigned(size.width())) && std::has_single_bit(unsigned(size.height()))))
        return true;
    warn(
        u"このイメージのサイズは、%1×%2です。\nテクスチャは縦及び横のサイズがそれぞれ\n２のべき乗のイメージでないと利用できません。"_s
            .arg(size.width())
            .arg(size.height()));
    RX_UICTL::SetTileMode(false);
    return false;
}

bool copy(const QString &file, const QString &target)
{
    if (IsImageKind(GetFileKind(file)))
        return QXTEXFORGE_CreateTexture(file, target) >= 0;
    QFile source(file);
    return source.open(QFile::ReadOnly) && replaceFile(target, source.readAll()) == WriteResult::Done;
}

void addOnlineItem(int item)
{
    const QString file = SRCH_MAIN::fetchOnlineItem(MainWindow::instance(), item);
    QStringList files;
    if (!file.isEmpty() && (!UnlhaCheckArchive(file) || UnlhaExtract(file, QFileInfo(file).path(), &files) != 0))
        addToFavourites(file);
    for (const QString &unpacked : std::as_const(files))
        if (paletteOf(unpacked) != PaletteKind::None)
            addToFavourites(unpacked);
}

class FavoriteCmd : public PictureButton
{
public:
    FavoriteCmd() : PictureButton(u"palette/favourite"_s, u"お気に入り"_s)
    {
        setObjectName(u"FavoriteCmd"_s);
        setToolTip(u"お気に入り\nここにドラッグすると登録できます"_s);
        setAcceptDrops(true);
        connect(this, &PictureButton::Click, this, [] {
            if (!paletteBrowser().currentTabIs(TabSource::Favourites) &&
                paletteBrowser().selectTabOf(TabSource::Favourites))
                RX_UICTL::ShowStatusMessage(u"お気に入りフォルダを表示します"_s);
        });
        connect(&paletteBrowser(), &PaletteBrowser::itemDragged, this, [this](int item) { m_dragged = item; });
        connect(&paletteBrowser(), &PaletteBrowser::rowChanged, this, [this] { m_dragged = -1; });
        paletteBrowser().row().viewport()->installEventFilter(this);
    }

protected:
    /// The row keeps the mouse while one of its items is dragged.
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::MouseButtonPress)
            m_dragged = -1;
        if (event->type() != QEvent::MouseMove && event->type() != QEvent::MouseButtonRelease)
            return false;
        const QPoint pointer = mapFromGlobal(static_cast<QMouseEvent *>(event)->globalPosition().toPoint());
        const bool over = m_dragged >= 0 && isVisible() && rect().contains(pointer);
        setDown(over && event->type() == QEvent::MouseMove);
        if (event->type() == QEvent::MouseButtonRelease)
            if (const int item = std::exchange(m_dragged, -1); over)
                take(item);
        return false;
    }

    void dragEnterEvent(QDragEnterEvent *event) override
    {
        if (std::ranges::none_of(event->mimeData()->urls(), isTaken))
            return;
        event->setDropAction(event->possibleActions() & Qt::CopyAction ? Qt::CopyAction : Qt::LinkAction);
        event->accept();
        setDown(true);
    }

    void dragLeaveEvent(QDragLeaveEvent *) override { setDown(false); }

    void dropEvent(QDropEvent *event) override
    {
        setDown(false);
        event->setDropAction(event->possibleActions() & Qt::CopyAction ? Qt::CopyAction : Qt::LinkAction);
        event->accept();
        // Later, so that the other program doesn't wait for our messages.
        QTimer::singleShot(0, this, [urls = event->mimeData()->urls()] {
            for (const QUrl &url : urls) {
                const QString file = url.toLocalFile();
                if (isTaken(url) && !url.isLocalFile())
                    g_DownloadFavourite(url);
                else if (isTaken(url) && (paletteOf(file) != PaletteKind::Texture || hasTextureSize(file)))
                    addToFavourites(file);
            }
        });
    }

private:
    static bool isTaken(const QUrl &url)
    {
        return url.isLocalFile() ? paletteOf(url.toLocalFile()) != PaletteKind::None
                                 : isWebAddress(url) && g_DownloadFavourite;
    }

    /// Once the row has ended its drag.
    void take(int item)
    {
        if (paletteBrowser().currentTabIs(TabSource::InternetResults))
            QTimer::singleShot(0, this, [item] { addOnlineItem(item); });
        else
            QTimer::singleShot(0, this, [file = paletteBrowser().files().at(item).path] { addToFavourites(file); });
    }

    int m_dragged = -1;
};

const AreaCommands commands([](Actions &, MainWindow &) {
    for (const PaletteKind kind : {PaletteKind::Parts, PaletteKind::Texture})
        palettePanel().addButton(kind, new FavoriteCmd);
});
} // namespace

QString addToFavourites(const QString &file)
{
    const PaletteKind kind = paletteOf(file);
    const QFileInfo source(file);
    const QString folder = favouritesFolder(kind);
    const QString target = spelt(
        folder + u'/' + (IsImageKind(GetFileKind(file)) ? source.completeBaseName() + u".qtb"_s : source.fileName()));
    if (kind == PaletteKind::None || !QDir().mkpath(folder) || (source != QFileInfo(target) && !copy(file, target))) {
        warn(source.fileName() + u" をお気に入りへコピーできませんでした。"_s);
        return {};
    }
    SRCH_MAIN::AddPartsToDB(target);
    if (paletteType() != kind)
        Pal_SelectPalette(kind);
    emit paletteEvents().libraryChanged();
    Pal_ResetFamilyFilter();
    paletteBrowser().selectTabOf(TabSource::Favourites);
    paletteBrowser().selectPopupItem(0);
    paletteBrowser().Mai_SelectPaletteFromFileName(target);
    RX_UICTL::ShowStatusMessage(source.fileName() + u" をお気に入りへコピーしました"_s);
    return target;
}
