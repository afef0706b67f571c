#include "main/furnishing/outside.h"

#include "controls/progressbox.h"
#include "engine/files.h"
#include "engine/materials.h"
#include "formats/filekinds.h"
#include "main/core/currentstep.h"
#include "main/foundation/libraryfile.h"
#include "main/furnishing/download.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/navigation/navigation.h"
#include "main/palette/palettebrowser.h"
#include "main/palette/paletterow.h"
#include "main/palette/recommendations.h"
#include "main/palette/srch_main.h"
#include "main/uistate/uictl.h"
#include "platform/newfile.h"

#include <QDropEvent>
#include <QFileInfo>
#include <QMessageBox>
#include <QMimeData>
#include <QScopedValueRollback>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace Furnishing
{
namespace
{
bool isDrawing(const QUrl &address) { return fileKind(address.toLocalFile()) == FileDxf; }

void showPalette(PaletteKind kind)
{
    if (Mai_IsCurrentNavi({u"EXMT_ALLC"_s, u"INMT_ALLC"_s}))
        ResetNaviSelection();
    if (paletteType() != kind)
        Pal_SelectPalette(kind);
}

void dropFile(const QString &file, const PaneSpot &spot)
{
    const PaletteKind kind = paletteOfFile(file);
    if (mayFurnish())
        (kind == PaletteKind::Texture || kind == PaletteKind::Color ? materialCargo(kind, {file}) : partCargo(file))
            ->drop(spot);
}

/// Each part is a step of undo, so Cancel keeps those that stand. Of several materials a surface wears the last.
void dropFiles(const QStringList &files, const PaneSpot &spot)
{
    if (files.isEmpty() || paletteOfFile(files.last()) != PaletteKind::Parts)
        return files.isEmpty() ? void() : dropFile(files.last(), spot);
    ProgressBox box(MainWindow::instance(), u"パーツの配置"_s, u"パーツを配置しています。"_s);
    for (qsizetype i = 0; i < files.size() && box.goOn(); ++i) {
        box.setPercent(int(100 * i / files.size()));
        dropFile(files[i], spot);
    }
}

/// Parts and colours of this machine are used where they lie; all else comes into the favourites first.
void dropOnPane(const QList<QUrl> &addresses, const PaneSpot &spot)
{
    QStringList present;
    QList<QUrl> others;
    for (const QUrl &address : addresses) {
        const QString local = address.toLocalFile();
        const PaletteKind kind = isDrawing(address) ? PaletteKind::Parts : paletteOfFile(local);
        if (kind == PaletteKind::Parts || kind == PaletteKind::Color)
            present += local;
        else
            others += address;
    }
    if (!present.isEmpty()) {
        showPalette(isDrawing(addresses.first()) ? PaletteKind::Parts : paletteOfFile(present.first()));
        dropFiles(present, spot);
    }
    // What comes in one archive is for choosing from.
    if (const QStringList files = others.isEmpty() ? QStringList() : addToFavourites(others);
        files.size() <= others.size())
        dropFiles(files, spot);
}

/// Of the folders behind the current tab, the one whose category counts most. Empty where the tab takes nothing.
QString folderForDrops()
{
    const PaletteBrowser &browser = paletteBrowser();
    const PaletteKind kind = paletteType();
    if ((kind != PaletteKind::Parts && kind != PaletteKind::Texture && kind != PaletteKind::Color) ||
        (!browser.currentTabIs(TabSource::Folders) && !browser.currentTabIs(TabSource::Favourites) &&
         !browser.currentTabIs(TabSource::Styles)))
        return {};
    if (browser.currentTabIs(TabSource::Favourites) && browser.currentTab()->PopupItemPos == 0)
        return GetSpecialFolder(kind, SpecialFolderType::Favourites);
    const QStringList &folders = browser.currentTab()->item().folders;
    const auto best = std::ranges::max_element(folders, Pal_IsLowerCategoryPriority, Pal_GetPartsCategory);
    return best == folders.end() ? QString() : *best;
}

void Pal_DropOnTab(const QList<QUrl> &addresses)
{
    const QString folder = folderForDrops();
    DownloadClass download(paletteType(), folder);
    if (!folder.isEmpty())
        download.Execute(addresses);
    if (download.FileNum() == 0)
        return;
    if (paletteOfFile(download.SavedFileName()) != paletteType())
        return showFavourite(download.SavedFileName());
    emit paletteEvents().libraryChanged();
    Pal_ResetFamilyFilter();
    paletteBrowser().Mai_SelectPaletteFromFileName(download.SavedFileName());
}

class OutsideDrops : public QObject
{
public:
    explicit OutsideDrops(MainWindow &window) : QObject(&window)
    {
        QList<QWidget *> targets{paletteBrowser().row().viewport()};
        for (int pane = 0; pane < 4; ++pane)
            targets += window.panes().pane(pane);
        for (QWidget *target : std::as_const(targets)) {
            target->setAcceptDrops(true);
            target->installEventFilter(this);
        }
    }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() != QEvent::DragEnter && event->type() != QEvent::DragMove && event->type() != QEvent::Drop)
            return false;
        auto &drop = static_cast<QDropEvent &>(*event);
        const auto *view = qobject_cast<PaneView *>(watched);
        const QList<QUrl> addresses = Mai_GetDroppedFiles(*drop.mimeData());
        const bool taken =
            !addresses.isEmpty() && !m_busy && !RX_UICTL::isFrozenByMode() && (view || !folderForDrops().isEmpty());
        drop.setDropAction(drop.possibleActions() == Qt::LinkAction ? Qt::LinkAction : Qt::CopyAction);
        drop.setAccepted(taken);
        // Later, so that the other program doesn't wait for our windows.
        if (taken && event->type() == QEvent::Drop)
            QTimer::singleShot(0, this, [this, addresses, spot = PaneSpot{view ? view->pane() : -1, drop.position()}] {
                take(addresses, spot);
            });
        return true;
    }

private:
    void take(const QList<QUrl> &addresses, const PaneSpot &spot)
    {
        const QScopedValueRollback busy(m_busy, true);
        RX_MAIN::CancelDragState();
        // The next keys are meant for what was dropped. On Wayland only a click may say so; desktops there would answer
        // with a notice that the window is ready.
        if (!QGuiApplication::platformName().startsWith(u"wayland"))
            MainWindow::instance()->activateWindow();
        spot.pane >= 0 ? dropOnPane(addresses, spot) : Pal_DropOnTab(addresses);
    }

    bool m_busy = false;
};

class OnlineCargo : public Cargo
{
public:
    explicit OnlineCargo(int item) : m_item(item) {}
    void drop(const PaneSpot &spot) override
    {
        const QString file = SRCH_MAIN::fetchOnlineItem(MainWindow::instance(), m_item);
        if (DownloadClass download; !file.isEmpty() && download.Execute({QUrl::fromLocalFile(file)}))
            download.FileNum() == 1 ? dropFile(download.SavedFileName(), spot)
                                    : showFavourite(download.SavedFileName());
    }

private:
    const int m_item;
};

const AreaCommands commands([](Actions &, MainWindow &window) { new OutsideDrops(window); });
} // namespace

QList<QUrl> Mai_GetDroppedFiles(const QMimeData &data)
{
    QList<QUrl> all = data.urls();
    if (const QString text = data.text().trimmed(); all.isEmpty())
        all += text.startsWith(u'/') ? QUrl::fromLocalFile(text) : QUrl(text);
    for (const PaletteKind kind : {PaletteKind::Parts, PaletteKind::Texture, PaletteKind::Color, PaletteKind::None}) {
        QList<QUrl> kept;
        for (const QUrl &address : std::as_const(all))
            if (isDrawing(address) ? kind == PaletteKind::Parts
                                   : DownloadClass::takes(address) && paletteOfFile(address.path()) == kind)
                kept += address;
        if (!kept.isEmpty())
            return kept;
    }
    return {};
}

QStringList addToFavourites(const QList<QUrl> &addresses)
{
    DownloadClass download;
    const bool whole = download.Execute(addresses);
    if (download.FileNum() == 0)
        return {};
    showFavourite(download.SavedFileName());
    RX_UICTL::ShowStatusMessage(
        download.FileNum() == 1 ? QFileInfo(download.SavedFileName()).fileName() + u" をお気に入りへコピーしました"_s
                                : u"%1個のファイルをお気に入りへコピーしました"_s.arg(download.FileNum()));
    return whole ? download.placedFiles() : QStringList();
}

std::unique_ptr<Cargo> onlineCargo(int item) { return std::make_unique<OnlineCargo>(item); }

void showFavourite(const QString &file)
{
    showPalette(paletteOfFile(file));
    emit paletteEvents().libraryChanged();
    Pal_ResetFamilyFilter();
    paletteBrowser().selectTabOf(TabSource::Favourites);
    paletteBrowser().selectPopupItem(0);
    paletteBrowser().Mai_SelectPaletteFromFileName(file);
}

QString ConvertAndCopyTextureFile(const QString &file)
{
    PictureSize size;
    if (fileKind(file) != FileBmp || Qmi_GetBmpSize(file, size) != 0 || size.bits <= 24)
        return file;
    const auto tell = [](const QString &text) { QMessageBox::information(MainWindow::instance(), u"確認"_s, text); };
    const QString folder = GetSpecialFolder(PaletteKind::Texture, SpecialFolderType::Favourites);
    if (freeFileName(folder + u'/' + QFileInfo(file).completeBaseName() + u".qtb"_s, 100).isEmpty()) {
        tell(
            u"貼り付けできない形式の画像のため変換が必要ですが、\nお気に入りに同名ファイルが大量にあるため、変換できません。\n"
            u"お気に入りのファイルを整理してください。"_s);
        return {};
    }
    const LibraryFile taken = takeAsTexture(file, folder);
    tell(taken.path.isEmpty() ? taken.fault
                              : u"貼り付けできない形式の画像のため、変換します。\nお気に入り/%1 に保存します。"_s.arg(
                                    QFileInfo(taken.path).fileName()));
    if (!taken.path.isEmpty())
        showFavourite(taken.path);
    return taken.path;
}

} // namespace Furnishing
