#pragma once
// What a photographer does before the shot. A room that only its windows light is far darker than the panes show it,
// and one full of lamps brighter; so the view is measured, and the light balanced until it is as bright as the pane's.

#include "qmrender/tracer/paths.h"

namespace qmrender
{

struct Balance {
    float windows = 1, fill = 0; // factors for those parts of a sample
    glm::vec3 all{1};            // exposure and white balance

    glm::vec3 of(const Sample &s) const
    {
        return all * (s.steady + windows * s.windows + std::min(windows, 2.0f) * s.sheer + fill * s.fill);
    }
};

/// Also lets the paths learn which windows and lamps count for this view.
Balance meter(Paths &paths);

} // namespace qmrender
