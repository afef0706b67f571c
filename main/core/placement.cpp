/*
 * Turns a choice of objects into shared state and reads it back from there. Select clears the
 * engine's marks and `EditSelection`, stores the new choice, and then lets the handles, the mode
 * and the listeners follow, in that order. SetHandleControl doesn't take the choice as an argument
 * but asks Selected for it, so the state must be complete before it runs.
 */
#include "main/core/placement.h"

#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/house.h"
#include "main/foundation/events.h"
#include "main/foundation/grid.h"
#include "main/foundation/state.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"

#include <algorithm>
#include <ranges>

// Meaningful while `EditSelection.InstanceSource` is 0 or more. A later choice of one object
// leaves the old list standing here, so read it through Selected.
static std::vector<SceneObject> several;

void PRT_ALOC::Select(const std::vector<SceneObject> &objects)
{
    // The call with an empty list can't come back here, as that list holds no part 0.
    if (std::ranges::count(objects, SceneObject::Part(0))) // a command would move the whole design
        return Select({});
    if (EditSelection.SelectedShape >= 0)
        Qmi_FixShape(EditSelection.SelectedModel, EditSelection.SelectedShape);
    Qmi_SelectParts(-1);
    // Keeps the level that is edited and puts all other fields back to their defaults, so nothing
    // of the previous choice survives.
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
    // Objects may have been deleted since they were chosen, so the result can be shorter than the
    // choice, or empty.
    std::erase_if(objects, [](const SceneObject &object) { return !object.exists(); });
    return objects;
}

/// Along which axes a □ does what it shows. A path keeps its length, so only what lies across it can be pulled; and the
/// height of a storey's walls is typed, because what is above goes along.
static int sizedAxes(const SceneObject &object)
{
    // Bits 1, 2 and 4 stand for X, Y and Z: 3 leaves out the height, 7 allows all three.
    if (!object.isShape())
        return isStorey(object) && !wallsWithin(object.part).empty() ? 3 : 7;
    ShapeParameters parameters;
    Qmi_GetShapeParameters(object.model, object.shape, parameters);
    const auto *sweep = std::get_if<SweepParameter>(&parameters);
    if (!sweep || followsSize(sweep->path))
        return 7;
    constexpr double Straight = 1e-6; // of the size
    int axes = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const auto along = [axis](const PathPoint &point) { return point.point[axis]; };
        const auto [least, most] = std::ranges::minmax(sweep->path | std::views::transform(along));
        // An axis is free when the path has no extent along it. A path from (0, 0, 0) to (0, 1, 0)
        // varies in Y, which gives 1 | 4 = 5, so X and Z can be pulled.
        axes |= most - least < Straight ? 1 << axis : 0;
    }
    return axes;
}

void RX_MAIN::SetHandleControl()
{
    const std::vector<SceneObject> selected = PRT_ALOC::Selected();
    auto [move, turn, size] = selected.size() == 1 ? selected[0].handles() : HandleSwitches{7, 7, 7};
    if (selected.size() == 1 && !selected[0].isShape() && !g_DragSizeTilt) {
        // A part turns about Z and has no size handles unless `g_DragSizeTilt` is set. A part
        // whose turning is switched off stays so.
        turn = turn ? 4 : 0;
        size = 0;
    } else if (selected.size() == 1) {
        // Narrows what the object itself allows and never adds an axis: 7 & 5 = 5, but 0 & 5 = 0.
        size &= sizedAxes(selected[0]);
    }
    Qmi_SetHandleControlSW(move, turn, size);
    RedrawAllPanes();
}

int MDL_MAIN::GetAllocateParts()
{
    return g_LayerMode == FloorLayers && g_PlacementLayer >= 0 ? g_PlacementLayer : EditSelection.CurrentParts;
}
