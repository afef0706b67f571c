#pragma once
// Locked objects keep their place under the mouse.

#include "main/core/sceneobject.h"

#include <vector>

/// One step of undo.
void lockObjects(const std::vector<SceneObject> &objects, bool locked);

/// Asks before something locked goes, or a room or storey with all that belongs to it. `does` ends the question:
/// "…を%1".
bool mayRemove(const std::vector<SceneObject> &objects, const QString &does = QStringLiteral("削除します"));
