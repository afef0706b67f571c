#include "main/foundation/state.h"

#include <tuple>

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

ZoomClick ZoomClickMode = ZoomOff;
OrthoDrag OrthoDragMode = DragScroll;
PersDrag PersDragMode = DragOrbit;

HiddenLevelsMode PartsDispMode = HiddenLevelsLeftOut;
WallMode WallDispMode = WallsShown;

bool g_PartsLevelViewOpen = false;
bool g_NaviShown = false;
bool g_LightPaletteShown = false, g_SunnyPaletteShown = false;
bool g_WalkRecording = false, g_WalkPlaying = false;
bool g_FileBrowserOpen = false;
bool g_WizardOrWorkMenuActive = false;
bool g_GravityMode = false;
bool g_DevMode = false;

namespace
{

const auto everything =
    std::tie(g_MainMode, g_DocumentPath, g_SceneModified, EditSelection, g_ClipKind, g_DragCreateKind, g_LayerMode,
             g_PlacementLayer, g_WalkFloorLayer, g_SplitMode, g_FrontOrBack, g_RightOrLeft, g_DirectionMode,
             ZoomClickMode, OrthoDragMode, PersDragMode, PartsDispMode, WallDispMode, g_PartsLevelViewOpen, g_NaviShown,
             g_LightPaletteShown, g_SunnyPaletteShown, g_WalkRecording, g_WalkPlaying, g_FileBrowserOpen,
             g_WizardOrWorkMenuActive, g_GravityMode, g_DevMode);
const auto atStart = std::apply([](auto... values) { return std::tuple(values...); }, everything);

} // namespace

void resetSharedState()
{
    auto variables = everything;
    variables = atStart;
}
