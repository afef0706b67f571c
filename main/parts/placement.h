#pragma once
// The selected part or shape, which the handles and the property dialogs work on. It stands in `EditSelection`;
// these functions keep that, the engine's handles and the main mode in step.

namespace PRT_ALOC {
/// Selects and shows the handles. In the modes of selecting, the main mode follows; under a dialog it stays.
void SelectPart(int part);
void SelectShape(int model, int shape);
/// Selects nothing.
void EndAllocation();
} // namespace PRT_ALOC
