#include "main/foundation/state.h"

MainMode g_MainMode = ModeView;

QString g_DocumentPath;
bool g_SceneModified = false;

EditSelectionState EditSelection;
ClipKind g_ClipKind = ClipNothing;
int g_DragCreateKind = -1;

LayerMode g_LayerMode = PartsLayers;
int g_PlacementLayer = 0;
int g_WalkFloorLayer = -1;

SplitLayoutId g_SplitMode = LayoutTwo;
bool g_FrontOrBack = false;
bool g_RightOrLeft = false;
DirectionMode g_DirectionMode = FrontBackNames;

int ZoomClickMode = 0;
int OrthoDragMode = 1;
int PersDragMode = 8;

int PartsDispMode = 2;
int WallDispMode = 0;

bool g_PartsLevelViewOpen = false;
bool g_NaviShown = false;
bool g_LightPaletteShown = false, g_SunnyPaletteShown = false;
bool g_WalkRecording = false, g_WalkPlaying = false;
int g_ViewpointCameraDrag = 0;
bool g_FileBrowserOpen = false;
bool g_WizardOrWorkMenuActive = false;
bool g_GravityMode = false;
bool g_DevMode = false;
