/*
 * Brings the whole program to an empty scene. Mai_Initialize lets go of the former scene, starts
 * the engine and the panes, clears selection and history, loads the settings, sets up the views
 * and the floor tabs, and only then tells the listeners. The helpers write to the engine and to
 * global variables, so each step builds on what the ones before have left there.
 */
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
    // The engine keeps a current part and a layer of its own, which have to go back to 0 along
    // with the program's variables.
    Qmi_SetCurrentParts(0);
    Qmi_SetAllocateLayer(0);
    g_DocumentPath.clear();
    g_SceneModified = false;
    g_DragCreateKind = -1;
    PersAxis = 0;
}

void resetViews()
{
    ZoomClickMode = ZoomOff;
    OrthoDragMode = DragScroll;
    PersDragMode = DragOrbit;
    // The engine gets the present values of PartsDispMode, g_FrontOrBack and g_RightOrLeft, so
    // these must be final before this function runs.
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
    const bool loaded = QFile::exists(file) && Qmi_LoadColorFile(file, color, name) >= 0;
    RX_MAIN::WriteLog(file + (loaded ? u" の読み込み成功"_s : u" の読み込み失敗"_s));
    if (!loaded) {
        RX_MAIN::WriteLog(u"既定のデフォルト色を適用"_s);
        // Replaces the whole record, so nothing that a failed reading may have put there remains.
        color = {.dark = {0.8, 0.8, 0.8}, .base = {0.8, 0.8, 0.8}};
    }
    Qmi_SetColor(0, color, name);
}

} // namespace

void Mai_Initialize()
{
    RX_MAIN::WriteLogRule();
    RX_MAIN::WriteLog(u"Mai_Initialize 開始"_s);
    DBG_UTIL::PutLogSection(u"Mai_Initialize 開始"_s);
    // Dialogs and drags let go of the former scene while it is still there.
    RX_MAIN::CloseAllToolWindows();
    emit events().cancelViewInputModes();
    // Without a main window there is no drag to cancel, and the loop doesn't run.
    for (int pane = 0; MainWindow::instance() && pane < 4; ++pane)
        MainWindow::instance()->panes().pane(pane)->cancelDrag();

    Qmi_SetTempWork(workFolderName);
    logStep(u"Zo3z.dll 初期化"_s, Qmi_Initialize);
    logStep(u"描画ウインドウ 初期化"_s, Mai_InitDrawAreas);
    DBG_UTIL::PutLog(u"描画ウインドウ 初期化"_s);
    setDefaultColor();
    logStep(u"オブジェクトを初期化"_s, [] {
        resetEditing();
        g_AppState.Initialize();
        g_UndoInfo.Initialize(true, 32);
    });
    DBG_UTIL::PutLog(u"環境設定ロード開始"_s);
    logStep(u"環境設定ロード"_s, Mai_LoadSettings);
    DBG_UTIL::PutLog(u"環境設定ロード終了"_s);
    RX_MAIN::WriteLog(u"視線、視線を初期化開始"_s);
    logStep(u"視点関連パラメータ初期化"_s, resetViews);
    logStep(u"視点コンボ・フロアタブ初期化"_s, RX_UICTL::FillPartsLayerList);
    // Listeners may read settings, views and selection at once, so this waits until those are in
    // place. The navigation panel, for one, forgets here that the view was moved.
    emit events().sceneInitialized();
    emit events().selectionChanged();
    logStep(u"メニューモード設定 "_s, [] { RX_UICTL::ChangeMode(ModeView); });
    // Cleared again after resetEditing, so that nothing the steps in between have done counts as a
    // change by the user.
    g_SceneModified = false;
    logStep(u"描画準備"_s, RX_MAIN::RedrawAllPanes);
    RX_MAIN::WriteLog(u"Qmi_Initialize 終了"_s);
    RX_MAIN::WriteLogRule();
    DBG_UTIL::PutLog(u"Mai_Initialize 終了"_s);
}
