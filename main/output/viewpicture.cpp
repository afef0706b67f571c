#include "main/output/viewpicture.h"

#include "controls/progressbox.h"
#include "engine/engineaside.h"
#include "engine/materials.h"
#include "engine/panelook.h"
#include "engine/pictures.h"
#include "engine/scene.h"
#include "main/core/commandform.h"
#include "main/core/placement.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/uistate/tilemode.h"
#include "main/views/displaymodes.h"
#include "platform/newfile.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

PaneSideView outputView(int entry)
{
    return entry >= 2 ? elevationOfEntry(entry - 2) : PaneSideView{entry == 0 ? PanePerspective : PaneTop};
}

QSize paneSize(int pane)
{
    const QSize size = MainWindow::instance()->panes().pane(pane)->size();
    return size.width() > 1 && size.height() > 1 ? size : QSize(320, 240);
}

QSize panePixels(int pane) { return paneSize(pane) * MainWindow::instance()->devicePixelRatioF(); }

void prepareForOutput()
{
    RX_UICTL::SetTileMode(false);
    emit events().cancelViewInputModes();
}

PictureSnapshot snapshotOf(PaneSideView view, QSize size, Ink ink)
{
    const int pane = view.pane;
    if (pane == PanePerspective) {
        RX_MAIN::SetWallDisplayAttributes();
        return {pane, size};
    }
    const EngineAside sheet;
    Qmi_SetOtherSideViewFlag(pane, view.otherSide);
    if (ink == Ink::ForPaper) {
        if (pane != PaneTop) { // a step that looks into the rooms takes nothing off an elevation
            Qmi_SetPartsDispMode(roofsOutsideSteps());
            Qmi_SetHousesHide(true);
        }
        Qmi_SetBackColor(pane, Qt::white);
        Qmi_SetOrthoForeColor(Qt::black);
        Qmi_SetGridColor({236, 239, 243});
        Qmi_SetAxisColor({206, 212, 225});
    }
    return {pane, size, {.grid = true}};
}

namespace
{
/// The axes of the scene that run to the right and upwards in the pane.
std::pair<int, int> axesOf(int pane) { return {pane == PaneSide ? 1 : 0, pane == PaneTop ? 1 : 2}; }
} // namespace

PictureSnapshot drawingOf(PaneSideView view, QSizeF real, QSize size)
{
    constexpr int LineWeight = 4; // lines are as heavy as in a pane with so many pixels less
    const EngineAside sheet;
    const QSize pane = (size / LineWeight).expandedTo({1, 1});
    Qmi_SetScreenSize(view.pane, pane.width(), pane.height());
    Qmi_SetUnitFactor(100 * real.width() / pane.width());
    Box3 house;
    Qmi_GetCurrentBoundary(house);
    Vec3 middle = Qmi_GetTheCenter();
    const auto [right, up] = axesOf(view.pane);
    for (const auto &[axis, room] : {std::pair(right, real.width()), {up, real.height()}})
        if (house.max[axis] - house.min[axis] < room)
            middle[axis] = (house.min[axis] + house.max[axis]) / 2;
    Qmi_SetTheCenter(middle);
    return snapshotOf(view, size, Ink::ForPaper);
}

QSizeF shownMillimetres(int pane)
{
    QSizeF shown;
    Qmi_GetVirtualWindowSize(pane, shown.rwidth(), shown.rheight());
    Box3 house;
    Qmi_GetCurrentBoundary(house);
    const auto [right, up] = axesOf(pane);
    return shown.boundedTo({house.max[right] - house.min[right], house.max[up] - house.min[up]});
}

QImage Job::render(const PictureSnapshot &snapshot, double from, double to) const
{
    return snapshot.render(stop, [&](double done) { progress(std::lerp(from, to, done)); });
}

bool runWithProgress(QWidget *owner, const QString &text, const std::function<void(const Job &)> &work)
{
    const QScopedValueRollback busy(g_LinkBusy, true);
    std::stop_source stop;
    std::atomic<double> share = 0;
    ProgressBox window(owner, owner->window()->windowTitle(), text);
    window.onCancel = [&] { stop.request_stop(); };
    window.run([&] { work({stop.get_token(), [&](double done) { share = done; }}); },
               [&] {
                   window.setPercent(int(share * 100));
                   if (!window.isVisible())
                       QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
               });
    return !window.isCancelled();
}

std::optional<QImage> renderWithProgress(QWidget *owner, const QString &text, const PictureSnapshot &snapshot)
{
    QImage picture;
    if (!runWithProgress(owner, text, [&](const Job &job) { picture = job.render(snapshot); }))
        return {};
    return picture;
}

QString documentTitle() { return g_DocumentPath.isEmpty() ? u"無題"_s : QFileInfo(g_DocumentPath).completeBaseName(); }

QString viewTitle(int entry)
{
    const QString view = MainWindow::instance()->actions()[{"ImageWriteMenu", entry}]->text().section(u'(', 0, 0);
    return documentTitle() + (entry > 0 ? u'_' + view : QString());
}

QString imageFolder()
{
    return folderToSaveIn(
        {settingText("Directories", "ImageDir"), QStandardPaths::writableLocation(QStandardPaths::PicturesLocation)});
}

QString writeFault(WriteResult result, const QString &path, qsizetype bytes)
{
    if (result == WriteResult::NoPermission)
        return u"「%1」は、\n書き込みが禁止されているため保存ができません。別のフォルダーを選んでください。"_s.arg(
            QFileInfo(path).path());
    return u"保存できませんでした。ディスクがいっぱいか、書き込み禁止になっています。\n約%1MBの空き領域が必要です。"_s
        .arg(double(bytes) / 1024 / 1024, 0, 'f', 1);
}

QByteArray encodePicture(const QImage &picture, const QString &path)
{
    const QString ending = QFileInfo(path).suffix().toLower();
    if (picture.isNull())
        return {};
    if (ending == u"bmp")
        return bitmapFile(picture);
    constexpr int BestJpeg = 100, QuickPng = 80;
    const QImage opaque = picture.convertToFormat(QImage::Format_RGB32);
    QBuffer file;
    const bool done = ending == u"png"
                          ? opaque.save(&file, "PNG", QuickPng)
                          : (ending == u"jpg" || ending == u"jpeg") && opaque.save(&file, "JPEG", BestJpeg);
    return done ? file.data() : QByteArray();
}
