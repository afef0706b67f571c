#pragma once
// Locked objects keep their place under the mouse.

#include "main/core/sceneobject.h"

#include <vector>

/// One step of undo.
void lockObjects(const std::vector<SceneObject> &objects, bool locked);
