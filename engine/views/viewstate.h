#pragma once
// How the scene is shown: settings that no undo step touches.

#include "engine/lights/lightmath.h"
#include "engine/views.h"

#include <map>

namespace engine
{

struct SubView {
    bool visible = false;
    int option = 0;
    bool operator==(const SubView &) const = default;
};
struct PaneState {
    QSize size{1, 1};       // in pane pixels
    bool otherSide = false; // pane 0 the back, pane 1 the left side
    SubView subViews[3] = {{true, 0}, {}, {}};
    bool operator==(const PaneState &) const = default;
};

struct ViewState {
    PaneState panes[4];
    bool cameraMode = false;  // the camera's handles in the orthographic panes
    bool dragMode = false;    // the camera moves continuously: draw faster, less finely
    double frame = 0;         // of pane 3: Qmi_SetPerspectiveFrame
    double tilt = 0, pan = 0; // degrees by which pane 3 looks aside: down, to the left

    int currentLead = -1; // the walk path that the orthographic panes draw

    int shading = 1; // 1 shaded, 0 plain colours
    bool textures = true, outlines = false, whiteModel = false, forceModulation = false;
    int drawDepth = 1000; // of the parts tree, from the current part
    bool drawTypesOn = false;
    std::map<int, int> drawTypes; // by part; 0 where none stands

    bool fixedClip = false;           // section of pane 3
    double nearClip = 1, farClip = 0; // mm from the eye; far not above near: no limit

    SpotFallOff spotFallOff;
    bool lightsFollowLayers = true; // lights of parts light what their effect layer allows, whatever their lit parts
    int currentLight = -1;          // its symbol is marked
    std::map<quint64, PartsRenderInfo> shapeShadows; // for the ray tracer, by the shapes' ids

    int gridMode = GridSnaps | GridShown | GuideGridShown;
    double gridInterval = 1000;
    QColor gridColor{224, 228, 234}, axisColor{150, 162, 190}, lineColor{38, 44, 52};

    bool operator==(const ViewState &) const = default;

    void beginScene()
    {
        drawTypes.clear();
        shapeShadows.clear();
        currentLight = -1;
        currentLead = -1;
        tilt = pan = 0;
    }
};

} // namespace engine
