#pragma once
// Who clicks a wall, a floor or a ceiling of a room selects the room, but that surface is what he wants to paint.

#include "engine/views.h"
#include "main/core/sceneobject.h"

#include <QPointF>
#include <optional>

/// The selected shape, or where the selected room was clicked.
std::optional<SceneObject> selectedSurface();
/// Where it was clicked, if it was.
std::optional<PickHit> clickedPlace();

/// For whoever selects what lies under the pointer, before he does.
void rememberSurface(int pane, QPointF position);
