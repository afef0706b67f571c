#pragma once
// Views count in the coordinates of the current level. A file always opens at the top one.

#include "main/core/camera.h"

/// What the panes show of the whole design, or showed when the user last saw it; all of it, where it has outgrown that.
PaneViews viewsOfWholeDesign();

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
