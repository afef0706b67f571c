#pragma once
// Views, places and directions count in the coordinates of the current level. A file always opens at the top one, and
// the sun knows only the site.

#include "engine/scene.h"
#include "main/core/camera.h"
#include "main/foundation/state.h"

/// While it lives, the engine shows the whole design as the user last saw it, whatever level is being edited: for the
/// picture and the views that go into a file.
class WholeDesignShown
{
public:
    WholeDesignShown();
    ~WholeDesignShown();
    WholeDesignShown(const WholeDesignShown &) = delete;
    WholeDesignShown &operator=(const WholeDesignShown &) = delete;

private:
    const PaneViews m_ofLevel = PaneViews::now();
};

/// While it lives, the engine takes and gives places and directions in the coordinates of the whole design.
class SiteCoordinates
{
public:
    SiteCoordinates() { Qmi_SetCurrentParts(0); }
    ~SiteCoordinates() { Qmi_SetCurrentParts(EditSelection.CurrentParts); }
    SiteCoordinates(const SiteCoordinates &) = delete;
    SiteCoordinates &operator=(const SiteCoordinates &) = delete;
};
