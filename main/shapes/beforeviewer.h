#pragma once
#include "main/core/sceneobject.h"

/// Puts a new object on the floor or ground where the camera sees it whole and nothing else stands, as near as that
/// goes to what it looks at. With `facing` the front of the object, its side of lower Y, turns to the camera; in a room
/// that is too narrow for it, as nearly as it fits in. False: it had to be made smaller for that.
bool standBeforeViewer(const SceneObject &object, bool facing);
