#pragma once
// The selected parts and shapes, which the handles and the property dialogs work on. A single one stands in
// `EditSelection`; these functions keep that, the engine's handles and the main mode in step.
//
// Several objects are a list kept here, and `EditSelection.InstanceSource` is the level that holds them. They are not
// gathered in a part of their own, so selecting never changes the design, its history or what is saved meanwhile.

#include "main/core/sceneobject.h"

#include <QPointF>
#include <vector>

namespace PRT_ALOC
{
/// Selects and shows the handles. In the modes of selecting, the main mode follows; under a dialog it stays.
void Select(const std::vector<SceneObject> &objects);
void SelectPart(int part);
void SelectShape(int model, int shape);
/// Selects nothing.
void EndAllocation();

std::vector<SceneObject> Selected();
} // namespace PRT_ALOC

namespace RX_MAIN
{
/// Shows the handles that the selected object allows now.
void SetHandleControl();
} // namespace RX_MAIN

/// Selects what a press there would drag.
void selectUnderPointer(int pane, QPointF position);
/// Opens the property window of what is selected.
void AllocateSelection();

namespace MDL_MAIN
{
/// The part that receives new shapes and parts: the chosen floor, else the level that is being edited.
int GetAllocateParts();
} // namespace MDL_MAIN
