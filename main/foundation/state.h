#pragma once
// Shared state that no area owns: the document, the selection, the layout of the panes, the view modes. What an area
// writes alone stands in a header of that area. -1 means none.

#include "engine/heldshape.h"
#include "engine/options.h"
#include "main/foundation/modes.h"

#include <QString>

// The document
extern QString g_DocumentPath; // empty while it has no name
extern bool g_SceneModified;   // changes that are not saved yet

// The selection
struct EditSelectionState {
    int CurrentParts = 0; // the level that is being edited; 0 is the whole scene
    int SelectedParts = -1;
    int SelectedModel = -1;
    HeldShape SelectedShape{}; // of that model
    int SelectedShapeKind = -1;
    int InstanceSource = -1; // the part that stands for a selection of several
};
extern EditSelectionState EditSelection;

enum ClipKind { ClipNothing = 0, ClipShape = 1, ClipPart = 2 };
extern ClipKind g_ClipKind;  // what was copied or cut last
extern int g_DragCreateKind; // the shape that is being dragged into being

// Layers
enum LayerMode { PartsLayers = 0, FloorLayers = 1 };
extern LayerMode g_LayerMode;
extern int g_PlacementLayer; // the part that receives new parts
extern int g_WalkFloorLayer; // the floor that is being walked on

// The panes
enum SplitLayoutId {
    LayoutFront = 0,
    LayoutSide = 1,
    LayoutTop = 2,
    LayoutPerspective = 3,
    LayoutFour = 4,
    LayoutTwo = 5
};
extern SplitLayoutId g_SplitMode;
extern bool g_FrontOrBack; // pane 0 shows the back
extern bool g_RightOrLeft; // pane 1 shows the left side

/// How elevations are named: by the house's front, or by the compass.
enum DirectionMode { FrontBackNames = 1, CompassNames = 2 };
extern DirectionMode g_DirectionMode;

// What clicks and drags in a pane do; the numbers are those of the entries `BothViewChange`, `OrthogonalViewChange` and
// `PerspectiveViewChange`.
enum ZoomClick { ZoomOff = 0, ZoomIn = 1, ZoomOut = 2 };
extern ZoomClick ZoomClickMode;
enum OrthoDrag { DragScroll = 1, DragCamera = 2, DragSection = 3 };
extern OrthoDrag OrthoDragMode;
enum PersDrag {
    DragPan = 0,
    DragLevel = 1,
    DragUpright = 2,
    DragAroundTarget = 3,
    DragZoom = 4,
    DragLookAround = 5,
    DragFieldOfView = 6,
    DragBank = 7,
    DragOrbit = 8,
};
extern PersDrag PersDragMode;

// How things are shown
extern HiddenLevelsMode PartsDispMode; // roofs and ceilings
enum WallMode { WallsShown = 0, NearWallsHidden = 1, WallsHidden = 2 };
extern WallMode WallDispMode; // in the perspective

// What is open or running
extern bool g_PartsLevelViewOpen; // the window of the parts tree
extern bool g_NaviShown;          // the navigation panel
extern bool g_LightPaletteShown, g_SunnyPaletteShown;
extern bool g_WalkRecording, g_WalkPlaying;
extern bool g_FileBrowserOpen;        // the thumbnail browser
extern bool g_WizardOrWorkMenuActive; // another program of the suite is at work for this one
extern bool g_GravityMode;
extern bool g_DevMode; // started with /dev

/// Everything above as it is when the program starts.
void resetSharedState();
