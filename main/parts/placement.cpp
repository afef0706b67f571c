#include "main/parts/placement.h"

#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/uistate/uictl.h"

static bool isSelectedMode()
{
    return g_MainMode == ModePartSelected || g_MainMode == ModeShapeSelected || g_MainMode == ModeGroupSelected;
}

static void deselect()
{
    if (EditSelection.SelectedShape >= 0)
        Qmi_FixShape(EditSelection.SelectedModel, EditSelection.SelectedShape);
    Qmi_SelectParts(-1);
    Qmi_SetHandleControlSW(7, 7, 7);
    EditSelection = {.CurrentParts = EditSelection.CurrentParts};
}

static void selected(MainMode mode)
{
    if (isSelectedMode() || (mode != ModeSelect && (g_MainMode == ModeSelect || g_MainMode == ModeView)))
        RX_UICTL::ChangeMode(mode);
    emit events().selectionChanged();
    RX_MAIN::RedrawAllPanes();
}

void PRT_ALOC::SelectPart(int part)
{
    deselect();
    EditSelection.SelectedParts = part;
    Qmi_SelectParts(part);
    selected(ModePartSelected);
}

void PRT_ALOC::SelectShape(int model, int shape)
{
    deselect();
    EditSelection.SelectedModel = model;
    EditSelection.SelectedShape = shape;
    EditSelection.SelectedShapeKind = Qmi_GetShapeType(model, shape);
    Qmi_SelectShape(model, shape);
    selected(ModeShapeSelected);
}

void PRT_ALOC::EndAllocation()
{
    deselect();
    selected(ModeSelect);
}
