#pragma once
// Draws the scene in a fraction of the time, for pictures that move.
//
// Rays into the surroundings and to the lights are sent only for a survey with a small share of the pixels. The picture
// takes its corners and the lamps' shadows from there, blurred, and so is as bright as the sharp one everywhere. It
// sends a ray of its own to the sun only where the survey has found the rim of a shadow.

#include "engine/render/shading.h"

namespace engine
{

/// Like trace(), without more rays for the edges. The survey shows the same view, in any size.
void traceQuickly(const LitScene &scene, const TraceOrder &order, const SampleGrid &survey, TracedPicture &picture);

} // namespace engine
