#pragma once
// Locked objects keep their place under the mouse. The engine's steps hold neither locks nor what is hidden.

#include "main/core/sceneobject.h"

#include <vector>

/// Before these are locked or hidden within a step: undo takes that back, too.
void undoSwitchesWithScene(const std::vector<SceneObject> &objects);
/// One step of undo.
void lockObjects(const std::vector<SceneObject> &objects, bool locked);

/// Asks before something locked goes, or what holds things: the ground, a floor, a room. `does` ends the question.
bool mayRemove(const std::vector<SceneObject> &objects, const QString &does = QStringLiteral("削除します"));
