#include "main/navigation/navigation.h"

#include "controls/tabstrip.h"
#include "engine/engineaside.h"
#include "engine/scene.h"
#include "main/core/floorplanprogram.h"
#include "main/core/house.h"
#include "main/core/lent.h"
#include "main/core/naviinfo.h"
#include "main/core/placement.h"
#include "main/core/sceneobject.h"
#include "main/foundation/events.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/navigation/navipanel.h"
#include "main/navigation/steps.h"
#include "main/palette/dropsettings.h"
#include "main/palette/palettebrowser.h"
#include "main/uistate/layers.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"
#include "main/views/displaymodes.h"
#include "main/views/shasen.h"
#include "main/views/viewlist.h"
#include "main/walk/rotation.h"

#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

namespace
{

using StepView = NaviStep::View;

NaviPanel *panel = nullptr;
bool selecting = false;                         // the palette changes because of a step
std::optional<PaletteTabRecord> m_FloorNaviTab; // that was last used for placing on the floor
Lent<MainMode> lentTool;

Actions &commandsOfWindow() { return MainWindow::instance()->actions(); }
bool hasHouse() { return RX_MAIN::FindChildByWorkId(0) >= 0; }
bool isLibraryKind(PaletteKind kind) { return kind >= PaletteKind::Color && kind <= PaletteKind::Parts; }

void showState()
{
    for (const NaviGroup &group : naviGroups())
        for (const NaviStep &step : group.steps)
            if (step.entry)
                commandsOfWindow().enable(step.entry, canSelect(step));
    commandsOfWindow().check("NaviPaletteMenu", g_NaviShown);
    panel->showState();
}

void makeCurrent(const NaviStep *step)
{
    if (Mai_GetCurrentNavi() == u"DIAG_SLSH")
        SetShasenCheckMode(false);
    dropSettings().SetPalTexAllParam();
    g_NaviInfoClass.SetCurrentNavi(step ? step->code : QString());
    if (step) {
        const bool range = step->drop == NaviStep::Drop::Range;
        // Without a house from a floor plan, the tabs are the user's own levels.
        setNaviStepEffects({step->place, range, step->drop == NaviStep::Drop::Preview,
                            step->floors == NaviStep::Floors::AllLocked && hasHouse()});
        if (range)
            dropSettings().GetPalTexAllParam();
    }
    emit dropSettings().changed();
    RX_UICTL::UpdateMenus();
    showState();
}

void selectTab(const NaviStep &step)
{
    PaletteBrowser &browser = paletteBrowser();
    if (step.code == u"PRTS_FLOR" && m_FloorNaviTab) {
        if (const int tab = browser.model().palette(step.kind).find(*m_FloorNaviTab); tab >= 0)
            return browser.Pal_SelectTab(tab);
    }
    if (step.code == u"EXTR_EXTR")
        browser.selectTabByFolder(u"*/Exterior/*"_s);
    for (const QString &pattern : step.tabs)
        if (browser.Pal_SelectTabFromCaption(pattern) >= 0)
            break;
    if (step.code == u"EXTR_GRDN")
        browser.Mai_ScrollPaletteWithKeyWord(u"*Exterior*"_s, u"*鉢植え*"_s);
}

void openPalette(const NaviStep &step)
{
    // Colours serve wherever textures do.
    if (step.kind == PaletteKind::Texture && paletteType() == PaletteKind::Color)
        return;
    const QScopedValueRollback because(selecting, true);
    Pal_SelectPalette(step.kind);
    selectTab(step);
}

/// A drawn house may have storeys of any name, and no tab for its site: there the user's own storey is meant, or all.
void selectFloors(NaviStep::Floors floors)
{
    using enum NaviStep::Floors;
    if (floors == Storey && !hasHouse())
        RX_UICTL::returnFloorTabs();
    else if (floors != Keep)
        RX_UICTL::HighlightFloorGroup(floors == Storey               ? u"*階　"_s
                                      : floors == Site && hasHouse() ? u"　敷地　"_s
                                                                     : u"　全体　"_s,
                                      true);
}

void showHouse(const NaviStep &step)
{
    if (step.view == StepView::Keep)
        return;
    const bool inside = step.view == StepView::Inside || step.view == StepView::Ceiling;
    lendHouseDisplay(step.view == StepView::Inside    ? HiddenLevelsLeftOut
                     : step.view == StepView::Ceiling ? HiddenLevelsTranslucent
                                                      : HiddenLevelsDrawn,
                     inside ? NearWallsHidden : WallsShown);
}

/// A camera that takes in the whole site leaves the rooms too small to work in.
void closeInOnStorey()
{
    if (g_PlacementLayer <= 0 || !RX_MAIN::PartsHasShapes(g_PlacementLayer))
        return;
    const auto closer = [] {
        const EngineAside aside;
        Qmi_SelectParts(g_PlacementLayer);
        Qmi_ViewWholePerspective(WholeSelection, 0.95);
        return cameraOf();
    };
    setCamera(closer());
}

/// The roof of a drawn house may be one that cannot be taken off.
bool areRoomsCovered()
{
    const QSize pane = Qmi_GetScreenSize(PanePerspective);
    const auto seen = touchedAt(PanePerspective, QRectF({}, pane).center());
    return seen && !isBetweenWalls(seen->point + seen->normal * 300.0);
}

/// In a drawn house the camera stays with the user, but for the steps that show him the whole.
void moveCamera(const NaviStep &step)
{
    if (step.view == StepView::Keep || !g_NaviInfoClass.CheckIfViewChange(NaviInfoClass::Viewpoint))
        return;
    if (!hasHouse() && !(step.code.startsWith(u"CHCK_") && RX_MAIN::PartsHasShapes(EditSelection.CurrentParts)))
        return;
    changeView(QME_UNDO_VIEW_PERS, [&step] {
        Mai_FixedViewChange(step.view == StepView::Outside ? LevelDiagonal : DiagonalLeft);
        if (step.view == StepView::Outside || step.view == StepView::High)
            Qmi_ViewWholePerspective(WholeLevel, step.view == StepView::High ? 1 : 0.7); // a site fills less from above
        else if (!hasHouse() && areRoomsCovered())
            Mai_FixedViewChange(LevelDiagonal);
        else
            closeInOnStorey();
    });
    g_NaviInfoClass.NaviViewChanged = false;
}

/// The step's camera goes along to another storey, unless the user has taken it over.
void followFloorTab()
{
    const NaviStep *step = findStep(Mai_GetCurrentNavi());
    const auto storey = storeyWith(g_PlacementLayer);
    if (step && step->floors == NaviStep::Floors::Storey && !g_NaviInfoClass.NaviViewChanged &&
        g_MainMode != ModeWalkThrough && storey && storey->part == g_PlacementLayer)
        moveCamera(*step);
}

/// For the steps whose page doesn't tell what to do.
QString hintOf(const NaviStep &step)
{
    if (step.kind != PaletteKind::None && !commandsOfWindow()["PaletteShowMenu"]->isChecked())
        return u"パレットが隠れています。［表示］の［下部パレット］を選ぶと表示されます"_s;
    switch (step.kind) {
    case PaletteKind::Texture:
        return u"パレットの柄を、パース図の貼りたい場所までドラッグします"_s;
    case PaletteKind::Parts:
        return u"パレットのパーツを、図面の置きたい場所までドラッグします"_s;
    case PaletteKind::ExteriorPack:
    case PaletteKind::InteriorPack:
    case PaletteKind::LightPack:
        return u"パレットから好きなサムネイルをクリックします"_s;
    case PaletteKind::Arrange:
        return u"描き方を選んで［アレンジ開始］を押します"_s;
    default:
        return {};
    }
}

void endWhatRuns(const NaviStep &next)
{
    if (g_WalkRecording)
        commandsOfWindow().run("StopRegister");
    emit events().cancelViewInputModes();
    if (next.kind != PaletteKind::Walk) // which begins at what is selected
        PRT_ALOC::EndAllocation();
}

/// Whoever checks the house has the tools for looking in hand, and his own again afterwards.
void takeTool(std::optional<MainMode> ofStep)
{
    const MainMode own = lentTool.takeBack(RX_UICTL::ToolInHand());
    if (ofStep == ModeView)
        lentTool.lend(own, ModeView);
    RX_UICTL::ChangeMode(ofStep.value_or(own));
    if (isSelecting())
        RX_UICTL::BackToTool();
}

void followPalette(PaletteKind former)
{
    const PaletteKind kind = paletteType();
    if (selecting || kind == former || (isLibraryKind(kind) && isLibraryKind(former)))
        return;
    if (kind == PaletteKind::Walk)
        Mai_SelectWalkNavi();
    else
        ResetNaviSelection();
}

void setUnfolded(bool unfolded)
{
    using enum PaletteKind;
    g_NaviShown = unfolded;
    const PaletteKind kind = paletteType();
    if (!unfolded && (kind == ExteriorCheck || kind == InteriorCheck || kind == LightPack || kind == SlantCheck))
        Pal_SelectPalette(Parts);
    else if (!unfolded && (kind == ExteriorPack || kind == InteriorPack))
        returnToLibraryPalette();
    emit dropSettings().changed();
    RX_UICTL::UpdateMenus();
    showState();
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    g_NaviShown = true;
    m_FloorNaviTab.reset();
    panel = new NaviPanel(window);
    actions.onCheck("NaviPaletteMenu", setUnfolded);
    for (const NaviGroup &group : naviGroups())
        for (const NaviStep &step : group.steps) {
            if (step.entry)
                actions.on(step.entry, [&step] { Mai_SelectNavi(step.code); });
            if (step.command)
                QObject::connect(actions[step.command], &QAction::enabledChanged, panel, &NaviPanel::showState);
        }
    for (const char *entry : {"DiruvaMenu", "WalkThroughMenu"})
        QObject::connect(actions[entry], &QAction::enabledChanged, panel, &NaviPanel::showState);

    QObject::connect(&paletteEvents(), &PaletteEvents::kindShown, panel, followPalette);
    QObject::connect(&paletteBrowser(), &PaletteBrowser::tabChosen, panel, [] {
        if (Mai_GetCurrentNavi() == u"PRTS_FLOR" && paletteType() == PaletteKind::Parts)
            m_FloorNaviTab = *paletteBrowser().currentTab();
    });
    // Queued: the tab has to become the placement layer first.
    QObject::connect(&window.floorTab(), &Tab3DKV3::TabClick, panel, followFloorTab, Qt::QueuedConnection);
    QObject::connect(&events(), &ProgramEvents::documentReplaced, panel, [] {
        lentTool = {};
        ResetNaviSelection();
    });
    QObject::connect(&events(), &ProgramEvents::sceneChanged, panel, showState);
    QObject::connect(&events(), &ProgramEvents::modeChanged, panel, showState);
});

} // namespace

QString whatIsLacking(const NaviStep &step)
{
    if (step.needs == NaviStep::Needs::HouseAndProgram && !FloorPlanProgram::running)
        return u"間取り編集プログラムが必要です。"_s;
    if (step.needs != NaviStep::Needs::Nothing && !hasHouse())
        return u"間取りから作成した建物が必要です。"_s;
    if (step.needs == NaviStep::Needs::ZonedSite && !hasShasenPlanes())
        return u"敷地の用途地域が必要です。間取り編集プログラムで設定します。"_s;
    return {};
}

bool canSelect(const NaviStep &step)
{
    if (RX_UICTL::isFrozenByMode() || !whatIsLacking(step).isEmpty())
        return false;
    if (step.command && !commandsOfWindow()[step.command]->isEnabled())
        return false;
    if (g_PartsLevelViewOpen && step.code.endsWith(u"_ALLC"))
        return false;
    if (step.kind == PaletteKind::Walk && !commandsOfWindow()["WalkThroughMenu"]->isEnabled())
        return false;
    return step.kind == PaletteKind::None || hasPalette(step.kind);
}

void Mai_SelectNavi(const QString &code)
{
    const NaviStep *step = findStep(code);
    if (!step || !canSelect(*step))
        return;
    if (step->kind == PaletteKind::None)
        return commandsOfWindow().run(step->command);

    endWhatRuns(*step);
    RX_UICTL::ShowStatusMessage({});
    makeCurrent(step);
    const bool movedByUser = g_NaviInfoClass.NaviViewChanged;
    openPalette(*step);
    g_NaviInfoClass.NaviViewChanged = movedByUser; // a walk that ends there belongs to the former step
    selectFloors(step->floors);
    if (step->mode != ModeWalkThrough) // which is begun by its page
        takeTool(step->mode);
    const SplitLayoutId layout = step->panes == NaviStep::Panes::One ? LayoutPerspective : LayoutTwo;
    if (g_NaviInfoClass.CheckIfViewChange(NaviInfoClass::Layout))
        lendLayout(layout);
    showHouse(*step);
    moveCamera(*step);
    if (const QString hint = hintOf(*step); !hint.isEmpty())
        RX_UICTL::ShowStatusMessage(hint);

    if (step->kind == PaletteKind::SlantCheck)
        SetShasenCheckMode(true);
    if (step->command) {
        commandsOfWindow().run(step->command);
        if (paletteType() == PaletteKind::Walk)
            Mai_SelectWalkNavi();
    }
}

void ResetNaviSelection()
{
    makeCurrent(nullptr);
    if (isSelecting())
        takeTool({});
    RX_UICTL::returnFloorTabs();
    returnHouseDisplay();
    returnLayout();
}

void Mai_SelectWalkNavi() { makeCurrent(findStep(u"WALK_WALK"_s)); }

void OuterNaviSelect(bool lap)
{
    Mai_SelectNavi(u"CHCK_EXTR"_s);
    commandsOfWindow().run({"PerspectiveViewChange", DragOrbit});
    if (lap)
        Walk::startRotation();
}

bool Mai_ShowNavi(bool reset)
{
    setUnfolded(true);
    if (reset && hasReadyHouse()) {
        Mai_DispSelectLevel(0);
        showHouseWhole();
    }
    return hasReadyHouse();
}

void RX_MAIN::ToggleNaviPanel() { setUnfolded(!g_NaviShown); }
