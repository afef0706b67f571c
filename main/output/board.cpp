#include "main/output/board.h"

#include "HostUtil/datafolder.h"
#include "engine/engineaside.h"
#include "engine/panelook.h"
#include "engine/pictures.h"
#include "engine/scene.h"
#include "main/core/commandform.h"
#include "main/core/placement.h"
#include "main/foundation/events.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/output/linedrawings.h"
#include "main/uistate/layers.h"
#include "main/uistate/uictl.h"
#include "main/views/displaymodes.h"
#include "main/views/viewlist.h"
#include "platform/files.h"
#include "platform/usersettings.h"

#include <QDir>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

namespace
{
const QString Perspective = u"パース図"_s;
constexpr QSize PictureSize(1000, 750);

struct BoardView {
    const char16_t *name;
    PlanElevationView side;
};
std::span<const BoardView> boardViews(bool site = hasReadyHouse())
{
    static constexpr BoardView ofSite[] = {{u"東立面図", EastElevation},
                                           {u"西立面図", WestElevation},
                                           {u"南立面図", SouthElevation},
                                           {u"北立面図", NorthElevation},
                                           {u"平面図", PlanView}};
    // Without a site, north lies at the back.
    static constexpr BoardView ofModel[] = {{u"正面図", SouthElevation},
                                            {u"背面図", NorthElevation},
                                            {u"右側面図", EastElevation},
                                            {u"左側面図", WestElevation},
                                            {u"上面図", PlanView}};
    return site ? ofSite : ofModel;
}

/// All that an earlier output may have left. The user may keep pictures of his own beside them.
QStringList filesOfBoard()
{
    QStringList names{Perspective + u".bmp"_s};
    for (const bool site : {true, false})
        for (const BoardView &view : boardViews(site))
            for (const QString &ending : {u".bmp"_s, u".qxm"_s})
                names += QString::fromUtf16(view.name) + ending;
    return names;
}

/// The perspective becomes the board's camera, and shows all walls and no section.
void showForBoard(const BoardOrder &order)
{
    if (order.TargetParts >= 0)
        Qmi_SetCurrentParts(order.TargetParts);
    if (order.TargetLayer >= 0)
        Qmi_SetAllocateLayer(order.TargetLayer);
    if (order.PartsDrawMode >= 0)
        Qmi_SetPartsDispMode(order.PartsDrawMode);
    Qmi_SetClippingMode(0);
    Qmi_ResizePerspective(PictureSize.width(), PictureSize.height());
    const QScopedValueRollback<WallMode> walls(WallDispMode, WallsShown);
    RX_MAIN::SetWallDisplayAttributes();
}

bool savePicture(const QString &path)
{
    const QImage picture = Qmi_RenderPicture(PanePerspective, PictureSize);
    return !picture.isNull() && replaceFile(path, bitmapFile(picture)) == WriteResult::Done;
}

void lookFrom(WireViewKind kind, const Box3 &box)
{
    constexpr double Clearance = 200; // mm between the eye and the model
    const Vec3 half = (box.max - box.min) / 2.0;
    ViewAngles view{.target = box.min + half, .fieldOfView = currentView().fieldOfView, .name = CurrentViewName};
    view.elevation = kind == WireFromAbove ? 90 : 0;
    view.direction = kind == WireFromRight ? 0 : kind == WireFromLeft ? 180 : kind == WireFromBack ? 90 : -90;
    view.distance = Clearance + (kind == WireFromAbove ? half.z : kind <= WireFromRight ? half.x : half.y);
    Qmi_SetView2(CurrentView, 0, view);

    // One scale, at which the model fits from every side.
    constexpr double Proportions = double(PictureSize.width()) / PictureSize.height(), Room = 1.2;
    const double width = Room * 2 * std::max(half.x, Proportions * std::max(half.y, half.z));
    Qmi_SetProjectionMode(CurrentView, 0, ParallelView);
    Qmi_SetViewExtent(CurrentView, 0, width, width / Proportions);
}

bool writePictures(const QString &folder, const BoardOrder &order)
{
    const EngineAside studio;
    showForBoard(order);
    Box3 box;
    if (Qmi_GetCurrentBoundary(box) < 0)
        return false;
    if (order.wholeDesign) {
        Qmi_SetProjectionMode(CurrentView, 0, PerspectiveView);
        Mai_FixedViewChange(LevelDiagonal);
        Qmi_ViewWholePerspective(WholeScene, 1.0);
    }
    bool written = savePicture(folder + u'/' + Perspective + u".bmp"_s);

    Qmi_SetOutlineFlag(true);
    const QStringList names = GetPNOViewNames(u"bmp"_s);
    for (int i = 0; BoardView view : boardViews()) {
        lookFrom(RX_PRINT::MapElevationView(view.side, GetDirection()), box);
        written &= savePicture(folder + u'/' + names[i++]);
    }
    return written;
}
} // namespace

QStringList GetPNOViewNames(const QString &extension)
{
    QStringList names;
    for (const BoardView &view : boardViews())
        names += QString::fromUtf16(view.name) + u'.' + extension;
    return names;
}

WireResult PNOOutputQxmFile(const QString &folder, int part, int layer)
{
    // A house is drawn without what was placed in and around it. Without a floor plan that would leave nothing.
    const int excluded = hasReadyHouse() ? WireInInterior | WirePlacedParts | WireWorkKind15 : 0;
    const bool dimensions = storedNumber("Others", "ShowDimension").value_or(0) != 0;
    const QStringList names = GetPNOViewNames(u"qxm"_s);
    WireResult outcome = WireDone;
    for (int i = 0; const BoardView &view : boardViews()) {
        const WireResult result = RX_PRINT::WriteViewMetafile({QDir(folder).filePath(names[i++]),
                                                               {part, layer, view.side, excluded, true, dimensions},
                                                               {.format = WireOutputOptions::BoardFile}});
        if (result == WireCancelled)
            return result;
        if (outcome == WireDone)
            outcome = result;
    }
    return outcome;
}

bool PNOOutput(const QString &dataPath, const BoardOrder &order)
{
    if (!RX_MAIN::PartsHasShapes(0))
        return false;
    if (order.nOutputFlags == 0)
        return true;
    if (InitDataFolder(dataPath, Perspective, filesOfBoard()) != DataFolderReady)
        return false;
    const QScopedValueRollback busy(g_LinkBusy, true);
    const QString folder = dataPath + u'/' + Perspective;
    PRT_ALOC::EndAllocation();
    const WireResult drawings = order.nOutputFlags & BoardOrder::Drawings ? PNOOutputQxmFile(folder, 0, 0) : WireDone;
    if (drawings == WireCancelled)
        return false;
    const bool pictures = !(order.nOutputFlags & BoardOrder::Pictures) || writePictures(folder, order);
    return drawings == WireDone && pictures;
}
