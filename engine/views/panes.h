#pragma once
// What the panes' functions share.

#include "engine/data/scenedata.h"

#include <optional>

namespace engine
{

/// Width of a pane divided by its height.
double paneProportions(int pane);
/// Pixels of the picture for each of the pane. 1 for a pane that has no size yet.
double pictureScale(int pane, QSizeF picture);
/// The camera with the angle or area that pane 3 gives it.
CameraData framed(const CameraData &camera);
/// The same for a picture of these proportions.
CameraData framed(const CameraData &camera, double proportions);
/// The axis across an orthographic pane: 0 X, 1 Y, 2 Z.
int depthAxis(int pane);

/// Whether the perspective keeps upright lines upright. A section never does: it cuts exactly.
bool keepsUpright();

/// The current level with all that is hidden in it, in the coordinates of the views; nothing for empty content.
std::optional<Box3> shownBox();

/// Of the land around the plot, as seen from here, in the coordinates of the views: it lies as low as the lowest thing.
double landHeight(const Vec3 &eye);

} // namespace engine
