#pragma once
// Draw areas and everything that is kept for drawing and picking.

#include "engine/scenedata.h"
#include "engine/viewstate.h"

#include <QImage>

struct RayScene;

/// Where a pane draws, and its last picture.
struct DrawArea {
    bool ready = false;
    std::weak_ptr<DrawTarget *const> shownBy; // expired: off screen, or the window is gone
    unsigned flags = 0;
    int library = 1;
    QImage picture;
    SceneData drawnScene; // what the picture shows
    ViewState drawnView;

    DrawTarget *target() const
    {
        const auto window = shownBy.lock();
        return window ? *window : nullptr;
    }
};

struct DrawState {
    DrawArea areas[4];
    std::shared_ptr<const RayScene> rays; // the scene as it was last drawn or picked

    void beginScene();
    void release();
};
