#pragma once
// Copies out of an earlier state of the scene, whatever has become of the original.

#include "engine/session.h"

/// Appends a copy of the part as it was in the snapshot, with its old placement, and gives its index.
int Qmi_CopyPartsFrom(const SceneData &earlier, int part, int target);
