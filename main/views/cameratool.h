#pragma once
// Mouse and keys move the views, as far as no other tool takes them.
//
//                   perspective               plan and elevations
//   left drag       as the menu says          scrolls, or drags the camera
//   right drag      orbits; Shift pans        scrolls
//   middle drag     pans; Shift orbits        scrolls
//   wheel           zooms at the pointer      the same
//   arrow keys      orbit; Shift pans         scroll
//   Page Up, Down   zoom                      the same

#include "main/views/cameramoves.h"

namespace VIW_MAIN
{
/// Lets the camera be dragged in the orthographic panes while the viewpoint is set by numbers.
inline bool CameraDragMode = true;

/// Whether a drag from there takes the camera, whatever else lies below it.
bool grabsCamera(int pane, QPointF pixel);
/// What the left button does from now on; the main mode becomes the one of looking around.
void Mai_OrthogonalViewChange(OrthoDrag mode);
void Mai_PerspectiveViewChange(PersDrag mode);
/// The mouse modes are marked only while the left button really does that.
void updateMouseMarks();
} // namespace VIW_MAIN
