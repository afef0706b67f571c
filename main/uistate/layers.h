#pragma once
// The level that is being edited, the layer that receives new parts, and the floor tabs that choose them.
//
// Layers are the parts whose layer switch is on. With `PartsLayers` a tab makes its part the current level; with
// `FloorLayers`, for a house from the floor plan, the whole house stays in view and a tab only chooses the storey.
// Lists and tabs follow `sceneChanged` and `documentReplaced` by themselves.

#include "main/core/storeys.h"
#include "main/foundation/state.h"

#include <QList>

class MainWindow;

/// Whether the user draws storeys of his own, each a layer with a tab, while the whole house is in view.
bool drawsStoreys();
/// Of a ready house; of others as the user has chosen in the settings.
LayerMode usualLayerMode();

/// Makes the part the level that is shown and edited, and the placement layer. Nothing stays selected.
void Mai_DispSelectLevel(int part);
/// When the current level is gone, as after undo: the user is back where he came from, and sees what he saw there.
void leaveLostLevel();
/// The cameras at their start, showing all of the current level.
void fitViewsToLevel();

namespace RX_MAIN
{
/// Another mode begins at the root.
void ResetLayerCombos(LayerMode mode);
} // namespace RX_MAIN

namespace Prt_NameForm
{
/// Asks for a name and makes a new, empty part the current level.
void createLevel();
void createLevelIn(int parent);
} // namespace Prt_NameForm

namespace RX_UICTL
{

struct Layer {
    QString caption;
    int part = 0;
    QString storey = {};         // "１階" of "1階屋根"
    int Storey::*role = nullptr; // in that storey, if its name tells one
    QString tab = {};            // the caption with what tells it from others
    bool operator==(const Layer &) const = default;
    QString title() const { return tab.trimmed(); }
};
/// The root and the layers under the names of their storeys.
const QList<Layer> &placementLayers();
/// The nearest one that holds the part, unless that is the root.
std::optional<Layer> layerAround(int part);

/// Reads the layers of the scene again. A current level that is gone gives way to the one before it, a placement
/// layer to the current level.
void FillPartsLayerList();
/// Chooses an entry of the list that the layer mode goes by; false when it was the present one.
bool SetCurrentLayer(int entry);
/// While walking, chooses the storey to walk on; the placement layer stays.
bool SelectWizardParts(int entry);
/// Lights its tab; what is chosen stays.
void showTab(int part);
/// With `FloorLayers`: the part becomes the placement layer, and its tab the chosen one.
void SelectPlacementLayer(int part);
/// The same for the layer with this network id, 0 the root; false when there is none.
bool SelectLayerByWizardId(int id);

/// Lights the tabs whose captions match, "*階　" all storeys; with `select` one of them is chosen until they are given
/// back.
void HighlightFloorGroup(const QString &pattern, bool select);
void returnFloorTabs();
void HighlightAllStoreys();

bool IsWizardParts(int part);

} // namespace RX_UICTL

// For the main window
void connectLayers(MainWindow &window);
void connectLevelCommands(MainWindow &window);
