#pragma once
// Copies out of an earlier state of the scene or of another design, whatever has become of the original.

#include "engine/session.h"

#include <functional>
#include <span>

/// A snapshot of these parts alone, to be kept for long.
std::shared_ptr<const SceneData> Qmi_Excerpt(std::span<const int> parts);

/// Appends a copy of the part as it was in the snapshot, with its old placement, and gives its index.
int Qmi_CopyPartsFrom(const SceneData &earlier, int part, int target);

/// Fills the buffer with the part as it was there, for `Qmi_PastePartsFromBuffer`.
int Qmi_CopyPartsToBufferFrom(const SceneData &earlier, int part, bool link);

/// Keeps a shape, with the other pieces of its wall, as it is now. Each call appends a copy to a model and gives the
/// index of the first piece. Empty when there is no such shape.
std::function<int(int model)> Qmi_CopierOf(int model, int shape);
