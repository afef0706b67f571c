#pragma once
// What steers the work in the scene without being part of it: levels, selection, handles.

#include "engine/data/scenedata.h"
#include "engine/heldshape.h"

namespace engine
{

struct SelectionState {
    int currentPart = 0;                        // the level that the views show
    int placementLayer = -1;                    // where new parts go; limits picks while above 0
    int hiddenLevels = HiddenLevelsLeftOut;     // a `HiddenLevelsMode`
    bool perspectiveWhole = false;              // it shows them whatever the mode
    int hiddenLevelsSeen = HiddenLevelsLeftOut; // the same as the user has it, for the scene written for the ray tracer
    int part = -1;                              // selected part, or
    int model = -1;                             // that of the selected shape
    HeldShape shape;
    bool sensors = false; // the sensors of the current part are being defined, and the selected one has the handles
    int sensor = -1;
    int handles[3] = {7, 7, 0}; // axes that the selected object may be moved along, turned about, resized along
    bool handlesShown = true;

    int hiddenLevelsIn(int pane) const { return perspectiveWhole && pane == 3 ? HiddenLevelsDrawn : hiddenLevels; }
};

} // namespace engine
