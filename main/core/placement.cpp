#include "main/core/placement.h"

#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/house.h"
#include "main/foundation/events.h"
#include "main/foundation/grid.h"
#include "main/foundation/state.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"

static std::vector<SceneObject> several;

void PRT_ALOC::Select(const std::vector<SceneObject> &objects)
{
    if (std::ranges::count(objects, SceneObject::Part(0))) // a command would move the whole design
        return Select({});
    if (EditSelection.SelectedShape >= 0)
        Qmi_FixShape(EditSelection.SelectedModel, EditSelection.SelectedShape);
    Qmi_SelectParts(-1);
    EditSelection = {.CurrentParts = EditSelection.CurrentParts};

    if (objects.size() > 1) {
        several = objects;
        EditSelection.InstanceSource = EditSelection.CurrentParts;
    } else if (!objects.empty() && objects[0].isShape()) {
        EditSelection.SelectedModel = objects[0].model;
        EditSelection.SelectedShape = objects[0].shape;
        EditSelection.SelectedShapeKind = Qmi_GetShapeType(objects[0].model, objects[0].shape);
        Qmi_SelectShape(objects[0].model, objects[0].shape);
    } else if (!objects.empty()) {
        EditSelection.SelectedParts = objects[0].part;
        Qmi_SelectParts(objects[0].part);
    }
    RX_MAIN::SetHandleControl();
    if (inMode(ModePartSelected, ModeShapeSelected, ModeGroupSelected) || (!objects.empty() && isSelecting()))
        RX_UICTL::BackToTool();
    emit events().selectionChanged();
}

void PRT_ALOC::SelectPart(int part) { Select({SceneObject::Part(part)}); }

void PRT_ALOC::SelectShape(int model, int shape) { Select({SceneObject::Shape(model, shape)}); }

void PRT_ALOC::EndAllocation() { Select({}); }

std::vector<SceneObject> PRT_ALOC::Selected()
{
    std::vector<SceneObject> objects;
    if (EditSelection.InstanceSource >= 0)
        objects = several;
    else if (EditSelection.SelectedShape >= 0)
        objects = {SceneObject::Shape(EditSelection.SelectedModel, EditSelection.SelectedShape)};
    else
        objects = {SceneObject::Part(EditSelection.SelectedParts)};
    std::erase_if(objects, [](const SceneObject &object) { return !object.exists(); });
    return objects;
}

void RX_MAIN::SetHandleControl()
{
    const std::vector<SceneObject> selected = PRT_ALOC::Selected();
    auto [move, turn, size] = selected.size() == 1 ? selected[0].handles() : HandleSwitches{7, 7, 7};
    if (selected.size() == 1 && !selected[0].isShape() && !g_DragSizeTilt) {
        turn = turn ? 4 : 0;
        size = 0;
    } else if (selected.size() == 1 && isStorey(selected[0]) && !wallsWithin(selected[0].part).empty()) {
        size &= 3; // the height of its walls is typed: what is above goes along
    }
    Qmi_SetHandleControlSW(move, turn, size);
    RedrawAllPanes();
}

int MDL_MAIN::GetAllocateParts()
{
    return g_LayerMode == FloorLayers && g_PlacementLayer >= 0 ? g_PlacementLayer : EditSelection.CurrentParts;
}
