#pragma once
// How the camera and the orthographic panes follow the mouse. Each function sets the view at once and draws nothing.
// A drag passes the camera at the press and the whole way since, so rounding never adds up.

#include "main/core/camera.h"
#include "main/foundation/state.h"

#include <QPointF>

namespace VIW_MAIN
{

/// What a drag does that begins here. Who would go through rooms on his way round the house looks around instead.
PersDrag DragFrom(const Camera &start, PersDrag mode);
/// `grabbed` is the point of the scene under `press`.
void DragPerspective(PersDrag mode, const Camera &anchor, const Vec3 &grabbed, QPointF press, QPointF now);
/// Moves the eye across the line of sight so that the grabbed point comes from under `press` to under `now`.
void PanPerspective(const Camera &anchor, const Vec3 &grabbed, QPointF press, QPointF now);
/// Scrolls the orthographic panes so that what was under `from` is under `to`.
void Scroll(int pane, QPointF from, QPointF to);
/// Makes things larger by the factor; what is under the pixel stays there.
void ZoomAt(int pane, QPointF pixel, double factor);

/// Whether the pixel of an orthographic pane lies on the camera's symbol.
bool IsOnCamera(int pane, QPointF pixel);
/// Grabs the camera, or turns it to the pixel. Gives the distance from the eye that the drag keeps: 0 when grabbed.
double BeginCameraDrag(int pane, QPointF pixel);
void DragCameraInPane(int pane, QPointF pixel, double aimDistance);
/// Puts the eye under the pixel.
void PlaceCamera(int pane, QPointF pixel);

/// The view to which a walk can go back: that of its beginning, or before the last two-point viewpoint.
void SaveCurrentView();
const View &GetSavedView();

} // namespace VIW_MAIN
