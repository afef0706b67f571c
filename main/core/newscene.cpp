#include "main/core/newscene.h"

#include "engine/materials.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "main/core/startsettings.h"
#include "main/core/undoinfo.h"
#include "main/foundation/appstate.h"
#include "main/foundation/events.h"
#include "main/foundation/grid.h"
#include "main/foundation/startlog.h"
#include "main/foundation/workfolder.h"
#include "main/mainwindow/drawareas.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/uistate/layers.h"
#include "main/uistate/uictl.h"
#include "platform/library.h"
#include "platform/log.h"

#include <QFile>

using namespace Qt::StringLiterals;

namespace
{

void resetEditing()
{
    EditSelection = {};
    g_PlacementLayer = 0;
    g_WalkFloorLayer = -1;
    Qmi_SetCurrentParts(0);
    Qmi_SetAllocateLayer(0);
    g_DocumentPath.clear();
    g_SceneModified = false;
    g_ClipKind = ClipNothing;
    g_DragCreateKind = -1;
    PersAxis = 0;
}

void resetViews()
{
    ZoomClickMode = 0;
    OrthoDragMode = 1;
    PersDragMode = 8;
    g_ViewpointCameraDrag = 0;
    Qmi_SetPartsDispMode(PartsDispMode);
    Qmi_SetPartsDrawTypeEnabled(true);
    Qmi_SetOutlineFlag(false);
    Qmi_SetDrawOption(Cataract, 0);
    Qmi_SetDrawOption(ColourVision, 0);
    Qmi_SetDrawOption(PixelEffects, 1);
    ChangeViewModeFlg(PaneFront, g_FrontOrBack);
    ChangeViewModeFlg(PaneSide, g_RightOrLeft);
    fitViewsToLevel();
}

void setDefaultColor()
{
    ColorRecord color;
    QString name = u"ﾃﾞﾌｫﾙﾄ色"_s;
    const QString file = generatedFolder() + u'/' + name + u".rxc"_s;
    if (!QFile::exists(file) || Qmi_LoadColorFile(file, color, name) < 0)
        color = {.dark = {0.8, 0.8, 0.8}, .base = {0.8, 0.8, 0.8}};
    Qmi_SetColor(0, color, name);
}

} // namespace

void Mai_Initialize()
{
    RX_MAIN::WriteLog(u"Mai_Initialize 開始"_s);
    DBG_UTIL::PutLogSection(u"Mai_Initialize 開始"_s);
    // Dialogs and drags let go of the former scene while it is still there.
    RX_MAIN::CloseAllToolWindows();
    emit events().cancelViewInputModes();
    for (int pane = 0; MainWindow::instance() && pane < 4; ++pane)
        MainWindow::instance()->panes().pane(pane)->cancelDrag();

    Qmi_SetTempWork(workFolderName);
    Qmi_Initialize();
    Mai_InitDrawAreas();
    setDefaultColor();
    resetEditing();
    g_AppState.Initialize();
    g_UndoInfo.Initialize(true, 32);
    Mai_LoadSettings();
    resetViews();
    RX_UICTL::FillPartsLayerList();
    emit events().sceneInitialized();
    emit events().selectionChanged();
    RX_UICTL::ChangeMode(ModeView);
    g_SceneModified = false;
    RX_MAIN::RedrawAllPanes();
    DBG_UTIL::PutLog(u"Mai_Initialize 終了"_s);
}
