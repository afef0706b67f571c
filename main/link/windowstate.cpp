#include "main/link/windowstate.h"

#include "main/core/currentstep.h"
#include "main/core/networkids.h"
#include "main/core/palettepages.h"
#include "main/core/placement.h"
#include "main/foundation/events.h"
#include "main/foundation/grid.h"
#include "main/furnishing/cargo.h"
#include "main/lights/lamps.h"
#include "main/mainwindow/mainwindow.h"
#include "main/navigation/navigation.h"
#include "main/output/outputrange.h"
#include "main/uistate/layers.h"
#include "main/uistate/uictl.h"
#include "main/views/diruvaviews.h"
#include "main/views/displaymodes.h"
#include "main/views/shasen.h"
#include "main/views/viewlist.h"
#include "platform/usersettings.h"

using namespace Qt::StringLiterals;

namespace
{
struct Left {
    int layerId = -1;
    MainMode tool = ModeView;
};
std::optional<Left> left;

void RestoreLayerState(const Left &state)
{
    const QString step = Mai_GetCurrentNavi();
    const bool outside = step == u"CHCK_EXTR" || step.startsWith(u"EXMT");
    if (state.layerId != -1 && !RX_UICTL::SelectLayerByWizardId(state.layerId) && !outside)
        if (const auto ground = groundFloor())
            RX_UICTL::SelectPlacementLayer(ground->part);
    RX_UICTL::ChangeMode(state.tool);
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&events(), &ProgramEvents::documentReplaced, &window, [] { left.reset(); });
});
} // namespace

void Mai_ForceEditCancel()
{
    Actions &actions = MainWindow::instance()->actions();
    emit actions.starting(u"DiruvaMenu"_s);
    if (g_WalkPlaying)
        actions.run("ExitPlay");
    if (g_WalkRecording)
        actions.run("StopRegister");
    if (paletteType() == PaletteKind::Walk)
        Pal_SelectPalette(PaletteKind::Parts);
    emit events().cancelViewInputModes();
    RX_MAIN::CancelDragState();
    RX_MAIN::CloseAllToolWindows();
    SetShasenCheckMode(false);
    OutPutRange::Reset();
    PRT_ALOC::EndAllocation();
}

void CommandForm::SaveLayerState()
{
    left.reset();
    if (Mai_GetCurrentNavi().startsWith(u"WALK")) // the walker might come back inside a wall
        return;
    left = Left{.tool = RX_UICTL::ToolInHand()};
    if (g_LayerMode == FloorLayers)
        GetNWizID(g_PlacementLayer, left->layerId);
}

void CommandForm::followHouse()
{
    LIT_MAIN::UpdatePartsLightStatus();
    g_DiruvaViews.CollectViews();
    RX_MAIN::ResetLayerCombos(usualLayerMode());
    emit events().sceneChanged();
    emit lightEvents().edited();
    RX_UICTL::UpdateMenus();
    RX_MAIN::RedrawAllPanes();
}

void CommandForm::UpdateMainWindowState(bool rebuilt)
{
    followHouse();
    const bool turn = storedNumber("ExchangeInfo", "3DTurn").value_or(0) != 0;
    const bool keep = rebuilt && left && !turn;
    Mai_ShowNavi(!keep);
    if (keep) {
        RestoreLayerState(*left);
    } else {
        Qmi_SetGridMode(Qmi_GetGridMode() & ~GridShown);
        Mai_FixedViewChange(LevelDiagonal);
        ResetViews();
        ResetNaviSelection();
        OuterNaviSelect(!turn);
    }
    RX_UICTL::ShowStatusMessage(u"処理を完了しました"_s);
}

void CommandForm::ResetViews()
{
    Camera camera = cameraOf();
    camera.view.fieldOfView = 60;
    setCamera(camera);
    Qmi_ViewWholeOrthogonal(WholeScene);
    Qmi_ViewWholePerspective(WholeScene, 0.7);
}
