// Which commands each main mode offers. A new one needs no word here: it is offered whenever its menu is, and in the
// file menu whenever a design can be opened.
#include "controls/tabstrip.h"
#include "engine/motion.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/currentstep.h"
#include "main/core/surface.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/mainwindow/toolbars.h"
#include "main/uistate/layers.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"

#include <QMenu>
#include <QSet>

namespace
{

// What one state of the program allows. The flags are worked out when the object is built and
// don't follow later changes, so a new object is needed after a change of mode. Their order
// matters, since `dialog`, `recording`, `playing` and `walking` use flags declared above them.
struct Profile {
    Actions &actions;
    // The names that have been given to `allow` so far, whether on or off, so that `allowOthers`
    // leaves those entries as they were set.
    QSet<QString> named{};
    void allow(bool on, const ActionName &name)
    {
        named.insert(name.text);
        actions.allow(name, on);
    }
    void allow(bool on, std::initializer_list<const char *> names)
    {
        for (const char *name : names)
            allow(on, ActionName(name));
    }
    void allow(bool on, const char *array, std::initializer_list<int> indices)
    {
        for (const int index : indices)
            allow(on, ActionName(array, index));
    }
    /// The commands in the menu that haven't been named.
    void allowOthers(bool on, const char *menu)
    {
        // Entries without an object name are passed over. What counts as named depends on the
        // moment of the call, so this belongs after the rules for the single entries of the menu.
        for (const QAction *entry : actions[menu]->menu()->actions())
            if (const QString name = entry->objectName(); !name.isEmpty() && !named.contains(name))
                actions.allow(name, on);
    }

    // ModeGroupSelected is not among these, so pasting and moving up are off while a group is
    // selected.
    const bool editing = inMode(ModeView, ModeSelect, ModePartSelected, ModeShapeSelected, ModeDragCreate);
    const bool property =
        inMode(ModePartDialog, ModeShapeDialog, ModeGroupPlacement, ModeLightDialog, ModeViewpointDialog);
    const bool busy = inMode(ModeVideoOutput, ModeFileBrowser);
    // Wider than `property`: it also takes in `busy`, so a command that is barred by `dialog` is
    // barred during video output and in the file browser too.
    const bool dialog = property || busy || inMode(ModeMaterialDialog, ModeSensorDialog);
    const bool path = inMode(ModePathEdit);
    const bool lighting = inMode(ModeLightEdit, ModeSunlightCheck);
    const bool walk = inMode(ModeWalkThrough);
    // Within a walk exactly one of `recording`, `playing` and `walking` holds, and recording wins
    // when both global flags are set. Outside a walk all three are false.
    const bool recording = walk && g_WalkRecording;
    const bool playing = walk && !recording && g_WalkPlaying;
    const bool walking = walk && !recording && !playing;
    const bool tree = g_PartsLevelViewOpen;

    void menuBar();
    void files();
    void outputs(const PaneArea &panes);
    void selection();
    void levels();
    void views();
    void walks();
    void tools();
    bool viewList() const;
};

void Profile::menuBar()
{
    const bool filing = !dialog && !path && !recording;
    allow(filing, {"FileMenu"});
    // `filing` still holds during a walk that isn't recorded, so the file menu opens there while
    // this entry is off.
    allow(filing && !walk, {"WriteMenu(0)"});
    allow(!dialog && !path && !walk, {"EditMenu"});
    allow(!busy && !recording && !playing, {"DispMenu"});
    allow(!dialog && !playing, {"ViewMenu"});
    // Video output counts as a dialog, which would close this menu, so it is let through by name.
    allow(inMode(ModeVideoOutput) || (!dialog && !path && !tree), {"WalkThroughMenu"});
    // Closed while walking or recording, but open while a recorded walk is played, as `walking` is
    // false then. The material dialog is let through although it counts as a dialog.
    allow(inMode(ModeMaterialDialog) || (!dialog && !path && !recording && !walking), {"ToolMenu"});
    allow(!dialog && !path && !walk, {"EnvironmentMenu", "ContentsMenu"});
}

void Profile::files()
{
    // A shape's tool stays in hand after its use; until it is put away, this menu only saves.
    const bool creating = inMode(ModeDragCreate);
    const bool opening = !walk && !tree && !creating;
    allow(!walk && !tree, {"WriteMenu(1)"});
    allow(opening, {"ImagePrintMenu", "OpenFileName", "AutoSaveFile"});
    allow(!walk && !creating, {"OpenScriptMenu", "ReadMenu", "PrintMenu", "SendMailMenu", "ExecutePNOMenu"});
    allow(!creating, {"FullScreenMenu", "WorkMenu"});
    allow(true, {"QuitMenu"});
    allow(!walk, {"CopyClipboardMenu", "GazouKakouMenu(0)", "GazouKakouMenu(1)"});
    allow(!walk && !inMode(ModeMeasure), "ExportDataMenu", {0, 1});

    // With `FloorLayers` the placement layer is tested rather than the current level; a negative
    // one, which stands for none, is taken as the root.
    const int level = g_LayerMode == FloorLayers ? std::max(g_PlacementLayer, 0) : EditSelection.CurrentParts;
    // The search through the parts comes last, so it is spared whenever the mode already rules
    // these commands out.
    const bool renders = !walk && !tree && !inMode(ModeRendering) && RX_MAIN::PartsHasShapes(level);
    allow(renders, {"RaytraceFileMenu", "WriteVRMLMenu"});
    allow(renders && !creating, "ExportDataMenu", {2, 3, 4, 6, 7});
    allow(!creating && !tree && !g_FileBrowserOpen && !inMode(ModeRendering), {"DiruvaMenu"});
    // Has to stay the last call here: an entry named further down would first be set by this
    // general rule. Names given by `menuBar` count as well, since both work on the same object.
    allowOthers(opening, "FileMenu");
}

/// A view can be saved, printed and copied while its pane is shown.
void Profile::outputs(const PaneArea &panes)
{
    for (int i = 0; i < 6; ++i) {
        // Entry 0 is the perspective, 1 the top view, 2 to 5 the elevations. Printing has a
        // separate command for the perspective, so its other indices are one lower: entry 3 goes
        // with elevation 1 and `PrintOrthoMenu` 2.
        const int pane = i == 0 ? PanePerspective : i == 1 ? PaneTop : elevationOfEntry(i - 2).pane;
        for (const ActionName &name : {ActionName("CopyClipboard", i), ActionName("ImageWriteMenu", i),
                                       i == 0 ? ActionName("PrintPersMenu") : ActionName("PrintOrthoMenu", i - 1)})
            allow(panes.isShown(pane), name);
    }
}

void Profile::selection()
{
    const bool anything = EditSelection.SelectedParts >= 0 || EditSelection.SelectedShape >= 0;
    const bool part = inMode(ModePartSelected), group = inMode(ModeGroupSelected);
    // While a shape's tool is in hand the mode doesn't tell of a selection, so the selection
    // itself is asked; a selected part counts here too.
    const bool shape = inMode(ModeShapeSelected) || (inMode(ModeDragCreate) && anything);
    allow(part || shape || group || (inMode(ModeView) && anything), {"DeselectMenu"});
    allow(part || shape || group, {"EditAttributeSubMenu(0)", "DeleteMenu"});
    allow(part || shape, {"CutMenu", "CopyMenu(0)", "LockMenu", "AlignModelMenu"});
    // A part qualifies only while one of its surfaces is selected, a shape without that.
    allow(shape || (part && selectedSurface()), "EditAttributeSubMenu", {1, 2});
    allow(part, "EditAttributeSubMenu", {3, 4, 6});
    allow(part, {"CopyMenu(1)", "SetAttributeMenu", "SetObjectMenu", "ModelActionMenu", "RouteMenu", "MoveDownMenu",
                 "SetTransparentToPartsMenu", "AddPartsToListMenu", "CopyToUserPartsMenu"});
    // Stays -1 unless a part is selected, and the test below then stops before it asks the engine
    // about actions.
    const int model = part ? Qmi_GetPartsModelIndex(EditSelection.SelectedParts) : -1;
    allow(model >= 0 && Qmi_CheckAction(model) && Qmi_GetActionNum(model) >= 2, {"ViewActionMenu"});
    allow(inMode(ModeSelect, ModePartSelected, ModeShapeSelected), {"SensorMenu"});

    // Only the buffer that fits the kind copied last is asked; with any other kind the result is
    // false.
    const bool copied =
        g_ClipKind == ClipPart ? Qmi_CheckPartsBuffer() : g_ClipKind == ClipShape && Qmi_CheckShapeBuffer();
    allow((editing || lighting) && copied, {"PasteMenu"});
}

void Profile::levels()
{
    // At the root there is no level above, so both ways up are off.
    allow(editing && EditSelection.CurrentParts != 0, "MoveUpMenu", {0, 1});
    allow(editing || lighting, {"LevelMenu"});
    allow(!lighting, {"CreateChildPartsMenu"});
    allow(!lighting && !tree, {"PartsLevelViewMenu"});
}

void Profile::views()
{
    const bool displayStates = editing || path || walk || lighting ||
                               inMode(ModeLightDialog, ModeViewpointDialog, ModeSunlightSetup, ModeInteriorDiagnosis);
    allow(displayStates, {"PartsDispModeSelectMenu", "PartsDispButton", "WallDispButton"});
    allow(displayStates, "WallDispModeSubMenu", {0, 1, 2});
    allow(!dialog && !playing, {"ScrollButton", "CameraDragButton"});
    allow(!property && !path && !lighting, {"DispModeMenu(5)"});
    allow(!walk, {"PersModeMenu", "PerspectiveViewChange2(2)"});
    // Tests the projection of the current view besides the mode, so a change of projection shows
    // here only when the profile is applied again.
    allow(!walk && !inMode(ModeLightEdit) && Qmi_GetProjectionMode(CurrentView, 0) != ParallelView,
          {"PerspectiveViewChange2(1)"});
    allow(!walk, "PerspectiveViewChange", {0, 1, 2, 4, 5, 6, 8});
    allow(!walk && !path, {"FovySelectMenuA(0)"});
    allow(!walk && !lighting, {"ViewEasySetMenu"});
    allow(!inMode(ModeMeasure), {"ViewDatabase", "RegisterView"});
    allow(!walking && !Qmi_GetViewNames(RegisteredViews).empty(), {"DeleteViewMenu"});
}

bool Profile::viewList() const
{
    // The viewpoint dialog is ruled out although `dialog` includes it. Modes that no flag covers,
    // such as ModeMeasure, leave the list off.
    return !playing && !inMode(ModeViewpointDialog) &&
           (editing || dialog || path || walk || lighting || inMode(ModeEyedropper));
}

void Profile::walks()
{
    const int paths = Qmi_GetPathNum();
    // Also true outside a walk, so a recorded path can be played or made into a video straight
    // from editing.
    const bool idle = !recording && !playing && !inMode(ModeVideoOutput);
    allow(!walk, {"StartWalkThrough"});
    allow(walking || playing, {"StopWalkThrough"});
    allow(walking || recording, {"SpeedMenu", "WalkHomeMenu"});
    allow(walking, {"RegisterWalkThrough", "WalkUndoMenu"});
    allow(recording, {"StopRegister"});
    allow(playing, {"ExitPlay"});
    allow(!recording && !playing, {"AutoPlayMenu", "LeadMenu(0)", "LeadMenu(1)"});
    allow(idle && paths >= 1, {"PlayWalkThrough", "AVIOutputMenu"});
    allow(idle && paths >= 2, "LeadMenu", {2, 3}); // the first is the path round the house
}

void Profile::tools()
{
    allow(editing, {"ModelCreateMenu", "ModelPlugIn(0)", "ModelPlugIn(1)", "ModelPlugIn", "OpenWindowMode"});
    allow(!dialog && !path && !walk && !lighting && !inMode(ModeDragCreate), {"MeasureMenu"});
    allow(!lighting && !g_LightPaletteShown && !g_SunnyPaletteShown, {"LightMenu"});
    allow(g_NaviShown && !tree, "LookChangeMenu", {0, 1});
}

} // namespace

// Whether the part or anything below it holds a shape. It goes down the tree depth first and stops
// at the first find. Visibility isn't asked, so hidden shapes count.
bool RX_MAIN::PartsHasShapes(int part)
{
    // A negative index means that the part has no model of its own; its children may still have
    // shapes, so the search goes on.
    if (const int model = Qmi_GetPartsModelIndex(part); model >= 0 && Qmi_GetShapeNum(model) > 0)
        return true;
    for (int i = 0, count = Qmi_GetChildPartsNum(part); i < count; ++i)
        if (PartsHasShapes(Qmi_GetChildPartsIndex(part, i)))
            return true;
    return false;
}

void applyModeProfile(MainWindow &window)
{
    Profile profile{window.actions()};
    // `menuBar` comes before `files`, whose rule for the remaining entries goes by the names given
    // until then. When two methods name the same command, the later call decides.
    profile.menuBar();
    profile.files();
    profile.outputs(window.panes());
    profile.selection();
    profile.levels();
    profile.views();
    profile.walks();
    profile.tools();
    for (const int item : {ViewListItem, ViewSpinItem})
        window.mainToolBar().ItemAction(item)->setEnabled(profile.viewList());
    // The walker can change the storey, but not the level that is shown.
    const bool noStoreys = profile.walk && g_LayerMode != FloorLayers;
    // Any one of the three reasons is enough to switch the tabs off.
    window.floorTab().setEnabled(!RX_UICTL::isFrozenByMode() && !naviStepEffects().floorsLocked && !noStoreys);
}

bool RX_UICTL::isFrozenByMode()
{
    // Built only for its flags; no command is enabled or disabled here. The main window has to
    // exist, since the object holds a reference to its actions.
    const Profile profile{MainWindow::instance()->actions()};
    // Rendering isn't part of `dialog`, so it is added here.
    return profile.dialog || profile.path || inMode(ModeRendering);
}
