#pragma once
// Locked objects keep their place under the mouse.

#include "main/core/sceneobject.h"

#include <vector>

/// One step of undo.
void lockObjects(const std::vector<SceneObject> &objects, bool locked);

/// Asks before something locked goes, or what holds things: the ground, a floor, a room. `does` ends the question.
bool mayRemove(const std::vector<SceneObject> &objects, const QString &does = QStringLiteral("削除します"));
