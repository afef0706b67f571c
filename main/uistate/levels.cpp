// Going up and down in the tree of parts, and making a new level in it.
#include "engine/scene.h"
#include "engine/views.h"
#include "main/core/networkids.h"
#include "main/core/placement.h"
#include "main/core/undoinfo.h"
#include "main/core/viewgesture.h"
#include "main/core/wholedesign.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/toolbars.h"
#include "main/uistate/layers.h"
#include "main/uistate/uictl.h"

#include <QInputDialog>

using namespace Qt::StringLiterals;

namespace
{

PaneViews viewsOfTopLevel; // when it was left

void moveUp(int toRoot)
{
    const int left = EditSelection.CurrentParts;
    Mai_DispSelectLevel(toRoot ? 0 : Qmi_GetParentPartsIndex(left));
    RX_UICTL::ChangeMode(ModeSelect);
    if (!toRoot)
        PRT_ALOC::SelectPart(left);
}

void listSelectedPart(bool listed)
{
    UndoRecord record(QME_UNDO_PARTS_PROPERTY, u"階層リスト"_s);
    Qmi_SetPartsLayerDispSW(EditSelection.SelectedParts, listed);
    g_SceneModified = true;
    record.keep();
    emit events().sceneChanged();
}

} // namespace

WholeDesignShown::WholeDesignShown()
{
    if (EditSelection.CurrentParts == 0)
        return;
    Qmi_SetCurrentParts(0);
    viewsOfTopLevel.apply();
}

WholeDesignShown::~WholeDesignShown()
{
    if (EditSelection.CurrentParts == 0)
        return;
    Qmi_SetCurrentParts(EditSelection.CurrentParts);
    m_ofLevel.apply();
}

void fitViewsToLevel()
{
    Qmi_ViewInitialize();
    Qmi_ViewWholeOrthogonal(WholeLevel);
    Qmi_ViewWholePerspective(WholeLevel);
}

void Mai_DispSelectLevel(int part)
{
    if (Qmi_CheckPartsIndex(part) != 0)
        return;
    if (part != EditSelection.CurrentParts) { // what is under way holds points of the former level
        viewGesture().finish();
        emit events().cancelViewInputModes();
    }
    if (EditSelection.CurrentParts == 0)
        viewsOfTopLevel = PaneViews::now();
    PRT_ALOC::EndAllocation();
    EditSelection.CurrentParts = part;
    if (Qmi_SetCurrentParts(part) == 0) {
        fitViewsToLevel();
        MainWindow::instance()->mainToolBar().SetListIndex(ViewListItem, 0);
    }
    RX_UICTL::SelectPlacementLayer(part);
    RX_UICTL::ChangeMode(g_MainMode);
}

void Prt_NameForm::createLevel()
{
    createLevelIn(g_LayerMode == FloorLayers ? g_PlacementLayer : EditSelection.CurrentParts);
}

void Prt_NameForm::createLevelIn(int parent)
{
    bool accepted = false;
    const QString name = QInputDialog::getText(MainWindow::instance(), u"新規パーツの作成"_s, u"新規パーツ名"_s,
                                               QLineEdit::Normal, u"新規パーツ"_s, &accepted);
    if (!accepted || Qmi_CheckPartsIndex(parent) != 0)
        return;
    PRT_ALOC::EndAllocation();
    Vec3 centre = Qmi_GetTheCenter();
    Qmi_TransferPoints({&centre, 1}, EditSelection.CurrentParts, parent);
    // A storey drawn in the new level has to meet the walls below it: both grids coincide, and the level starts on the
    // ground, not at the height that the elevations happen to show.
    centre = Qmi_AdjustToGrid(centre, Qmi_GetGridInterval());
    centre.z = 0;
    const int part = Qmi_CreateChildParts(parent);
    CommandForm::SetNewNWID(part, true);
    Qmi_SetPartsVisibleGroup(part, GroupFurniture);
    Qmi_SetPartsName(part, name);
    Qmi_SetPartsOffset(part, {.position = centre});
    g_SceneModified = true;
    emit events().sceneChanged();
    Mai_DispSelectLevel(part);
    if (!g_PartsLevelViewOpen)
        RX_UICTL::ChangeMode(ModeView);
}

void connectLevelCommands(MainWindow &window)
{
    Actions &actions = window.actions();
    actions.onEach("MoveUpMenu", moveUp);
    actions.on("MoveDownMenu", [] { Mai_DispSelectLevel(EditSelection.SelectedParts); });
    actions.on("CreateChildPartsMenu", Prt_NameForm::createLevel);
    actions.onCheck("AddPartsToListMenu", listSelectedPart);
}
