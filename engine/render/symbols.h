#pragma once
// What is drawn over the scene in a window, and never in a picture for keeping: symbols of lights and camera,
// sensors, the selection's frame and handles. They are painted from the engine's state each time.

#include "engine/render/panepicture.h"

namespace engine
{

/// `picture` is a copy of the pane's, with its pixel ratio.
void drawSymbols(QImage &picture, int pane, const PanePicture &scene);

} // namespace engine
