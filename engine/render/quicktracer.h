#pragma once
// Draws the scene in a fraction of the time, for pictures that move.
//
// Rays into the surroundings and to the lights are sent only for a survey with a sixteenth of the pixels. The picture
// takes its corners and the lamps' shadows from there, blurred, and so is as bright as the sharp one everywhere. It
// sends a ray of its own to the sun only where the survey has found the rim of a shadow.

#include "engine/render/shading.h"

namespace engine
{

/// Pixels of the picture across each one of its survey.
constexpr int SurveyStep = 4;

/// Like trace(), without more rays for the edges. The survey shows the same view, in any size.
void traceQuickly(const LitScene &scene, const TraceOrder &order, const SampleGrid &survey, TracedPicture &picture);

} // namespace engine
