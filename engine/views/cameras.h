#pragma once
// The camera behind a list and an index, for the engine's own sources.

#include "engine/data/scenedata.h"

namespace engine
{

/// List 0 the current camera, 1 the registered viewpoints, else the keys of that walk path; null when absent.
const CameraData *camera(int list, int index);
bool setCamera(int list, int index, const CameraData &value);

/// The camera with another view; its projection stays, and so do the angles that the user typed while the view
/// looks the same way.
CameraData withView(const CameraData &old, View view);
CameraData withAngles(const CameraData &old, const ViewAngles &angles);

} // namespace engine
