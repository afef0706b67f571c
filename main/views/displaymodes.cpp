#include "main/views/displaymodes.h"

#include "HostUtil/walldisplay.h"
#include "controls/pictures.h"
#include "engine/motion.h"
#include "engine/panelook.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "engine/walls.h"
#include "main/core/camera.h"
#include "main/core/changes.h"
#include "main/core/currentstep.h"
#include "main/core/house.h"
#include "main/core/hungthings.h"
#include "main/core/lent.h"
#include "main/core/partqueries.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/layers.h"
#include "main/uistate/uictl.h"
#include "main/views/visionform.h"
#include "platform/usersettings.h"

using namespace Qt::StringLiterals;

namespace
{

Lent<HiddenLevelsMode> lentRoofs; // until the user makes a choice outside of the steps
Lent<WallMode> lentWalls;
Lent<HiddenLevelsMode> roofsOfFloorPlan; // for as long as that house is open

void showHouse(HiddenLevelsMode roofs, WallMode walls)
{
    PartsDispModeSelect_CB(roofs);
    WallDispModeSelect_CB(walls);
}

bool isInStep() { return !Mai_GetCurrentNavi().isEmpty(); }

/// Who takes off the roofs and chooses a storey wants to look into its rooms: the storeys above go as well.
std::vector<int> storeysInTheWay()
{
    const auto chosen = g_LayerMode == FloorLayers ? storeyWith(g_PlacementLayer) : std::nullopt;
    if (PartsDispMode == HiddenLevelsDrawn || g_MainMode == ModeWalkThrough || !chosen ||
        chosen->part != g_PlacementLayer)
        return {};
    return layersAbove(chosen->base, chosen->house);
}

/// Only hidden levels follow the choice, and a house that the user has drawn has none at first.
void chooseRoofs(int mode)
{
    if (!isInStep())
        lentRoofs = {};
    PartsDispModeSelect_CB(HiddenLevelsMode(mode));
    bool any = !storeysInTheWay().empty();
    forEachPart(0, [&any](int part, const glm::dmat4 &) { any |= isHiddenLevel(part); });
    if (mode != HiddenLevelsDrawn && !any)
        RX_UICTL::ShowStatusMessage(
            u"隠せる屋根・天井がありません（パーツ階層図で［表示］を外したパーツが対象です）"_s);
}

void chooseWalls(int mode)
{
    if (!isInStep())
        lentWalls = {};
    WallDispModeSelect_CB(WallMode(mode));
}

int presentRoofs() { return PartsDispMode; }
int presentWalls() { return WallDispMode; }

struct ThreeWayMode {
    const char *entries, *button;
    int (*value)();
    void (*select)(int);
    const char *pictures[3];
};
const ThreeWayMode threeWayModes[] = {
    {"PartsDispModeSelect", "PartsDispButton", presentRoofs, chooseRoofs, {"htfl", "httl", "htnl"}},
    {"WallDispModeSubMenu", "WallDispButton", presentWalls, chooseWalls, {"htfw", "httw", "htnw"}},
};

void modeChanged()
{
    UpdateDisplayModeMenus();
    RX_MAIN::RedrawAllPanes();
}

/// What lies on a drawn storey is its ceiling. Who papers that sees through it, but not what stands on it.
std::vector<int> takeCeilings(std::vector<int> &storeysAbove)
{
    if (storeysAbove.empty() || hasReadyHouse() || !Mai_IsCurrentNavi({u"INMT_CEIL"_s}))
        return {};
    const double lowest = heightOf({}, storeysAbove.front());
    const auto rest = std::ranges::find_if(storeysAbove, [=](int layer) { return heightOf({}, layer) > lowest + 1; });
    const std::vector<int> ceilings(storeysAbove.begin(), rest);
    storeysAbove.erase(storeysAbove.begin(), rest);
    for (const int ceiling : ceilings)
        std::ranges::copy_if(childrenOf(ceiling), std::back_inserter(storeysAbove),
                             [](int part) { return isThing(SceneObject::Part(part)); });
    return ceilings;
}

/// Doors and windows that stand in these openings.
std::vector<int> fittingsAt(const std::vector<Vec3> &openings)
{
    constexpr double Near = 200; // mm; handles and half-open doors shift the middle
    std::vector<int> fittings;
    if (!openings.empty())
        forEachPart(EditSelection.CurrentParts, [&](int part, const glm::dmat4 &toRoot) {
            Box3 box;
            if (Qmi_GetPartsVisibleGroup(part) != GroupBuilding || Qmi_GetPartsBoundary(part, BoxFrame::Own, box) < 0)
                return;
            const Vec3 middle = transformed(toRoot, (box.min + box.max) / 2.0);
            if (std::ranges::any_of(openings, [&](const Vec3 &hole) { return glm::distance(hole, middle) < Near; }))
                fittings.push_back(part);
        });
    return fittings;
}

/// Walls that stand together. Two houses or ready rooms are looked into one by one.
struct WallGroup {
    Box3 box;
    bool enclosesRoom = false;

    Vec3 middle() const { return (box.min + box.max) * 0.5; }
    bool holds(const Vec3 &place) const
    {
        return !(place.x < box.min.x || place.y < box.min.y || place.x > box.max.x || place.y > box.max.y);
    }
};

/// Joins all groups in the plan that the wall touches.
void addWall(std::vector<WallGroup> &groups, Box3 wall)
{
    constexpr double Slit = 50;
    const auto join = [&wall](const WallGroup &other) {
        const Vec3 low = glm::max(wall.min, other.box.min), high = glm::min(wall.max, other.box.max);
        const bool touches = low.x <= high.x + Slit && low.y <= high.y + Slit;
        if (touches)
            wall = {glm::min(wall.min, other.box.min), glm::max(wall.max, other.box.max)};
        return touches;
    };
    while (std::erase_if(groups, join) > 0)
        ;
    groups.push_back({wall});
}

/// Walls that the user has drawn don't know their room. One of them is in front when it parts the eye from the middle
/// of the walls with which it stands, or of all where these enclose nothing yet. None is shown on ceilings.
void markDrawnWalls(bool all, const std::vector<int> &ceilings)
{
    struct Wall {
        int model, shape;
        bool isOnCeiling;
        Vec3 middle, normal;

        double wayTo(const Vec3 &place) const { return glm::dot(place - middle, normal); }
        bool passesThrough(const Vec3 &place) const // within a millimetre
        {
            return std::abs(wayTo(place)) <= glm::length(normal);
        }
    };
    std::vector<Wall> walls;
    std::vector<WallGroup> groups;
    Box3 around{Vec3(HUGE_VAL), Vec3(-HUGE_VAL)};
    forEachPart(EditSelection.CurrentParts, [&](int part, const glm::dmat4 &toRoot) {
        const int model = Qmi_GetPartsModelIndex(part);
        const bool isOnCeiling = std::ranges::any_of(ceilings, [part](int c) { return isPartWithin(part, c); });
        for (int shape = 0, count = Qmi_GetShapeNum(model); shape < count; ++shape) {
            if (!isWallShape(model, shape) || HUTIL_GetDiruvaShapeInfo(model, shape))
                continue;
            Placement placement;
            Qmi_GetShapeOffset(model, shape, placement);
            const glm::dmat4 matrix = toRoot * placementMatrix(placement);
            const Vec3 middle(matrix[3]), reach = (glm::abs(Vec3(matrix[0])) + glm::abs(Vec3(matrix[1]))) * 0.5;
            walls.push_back({model, shape, isOnCeiling, middle, glm::cross(Vec3(matrix[0]), Vec3(matrix[2]))});
            around = {glm::min(around.min, middle - reach), glm::max(around.max, middle + reach)};
            addWall(groups, {middle - reach, middle + reach});
        }
    });
    const auto groupOf = [&](const Wall &wall) -> WallGroup & {
        return *std::ranges::find_if(groups, [&](const WallGroup &group) { return group.holds(wall.middle); });
    };
    for (const Wall &wall : walls)
        if (WallGroup &group = groupOf(wall); !wall.passesThrough(group.middle()))
            group.enclosesRoom = true;
    const Camera camera = cameraOf();
    for (const Wall &wall : walls) {
        const WallGroup &group = groupOf(wall);
        const Vec3 inside = group.enclosesRoom ? group.middle() : (around.min + around.max) * 0.5;
        const Vec3 toEye = camera.parallel ? -camera.view.direction : camera.view.eye - wall.middle;
        const bool isInFront = !wall.passesThrough(inside) && wall.wayTo(inside) * glm::dot(toEye, wall.normal) < 0;
        const bool hidden = all || wall.isOnCeiling || isInFront;
        quint32 option = 0;
        Qmi_GetShapeOption(wall.model, wall.shape, option);
        if (bool(option & HiddenWallGroup) != hidden)
            Qmi_SetShapeOption(wall.model, wall.shape, option ^ HiddenWallGroup);
    }
}

/// Doors and windows go with their walls.
std::vector<int> fittingsInMarkedWalls()
{
    std::vector<Vec3> openings;
    forEachPart(EditSelection.CurrentParts, [&](int part, const glm::dmat4 &toRoot) {
        const int model = Qmi_GetPartsModelIndex(part);
        for (int shape = 0, count = Qmi_GetShapeNum(model); shape < count; ++shape) {
            quint32 option = 0;
            WallParameter wall;
            Qmi_GetShapeOption(model, shape, option);
            if (!(option & HiddenWallGroup) || Qmi_GetWallParameter(model, shape, wall) < 0 || wall.opening == 0)
                continue;
            const WholeWall whole = wholeWall(part, shape);
            for (const WallOpening &hole : whole.openings) {
                const Vec3 middle = whole.box.min + Vec3(hole.left + hole.right, 1, hole.sill + hole.head) / 2.0;
                openings.push_back(transformed(toRoot * placementMatrix(whole.placement), middle));
            }
        }
    });
    return fittingsAt(openings);
}

std::optional<std::vector<HungThing>> hung;

/// What hangs on marked walls, or before doors and windows that are left out.
std::vector<int> hungOnHiddenWalls(const std::vector<int> &leftOut)
{
    if (!hung || !g_UndoInfo.IsRecording()) // while something is dragged it is not asked again
        hung = thingsOnWalls();
    std::vector<int> hidden;
    for (const auto &[part, on] : *hung) {
        quint32 groups = 0;
        Qmi_GetShapeOption(on.model, on.shape, groups);
        if (groups & HiddenWallGroup ||
            std::ranges::any_of(leftOut, [&](int fitting) { return isPartWithin(on.part, fitting); }))
            hidden.push_back(part);
    }
    return hidden;
}

/// What hangs from a ceiling is left out of the panes; its light stays.
void showCeilingFixtures(bool shown)
{
    forEachPart(0, [shown](int part, const glm::dmat4 &) {
        int type = DrawnAsParent;
        Qmi_GetPartsDrawType(part, type);
        if (Qmi_GetPartsVisibleGroup(part) == GroupOnCeilings && (!shown || type == DrawnNot))
            Qmi_SetPartsDrawType(part, shown ? DrawnAsParent : DrawnNot);
    });
    if (!shown)
        Qmi_SetPartsDrawTypeEnabled(true);
}

void connectSwitches(Actions &actions)
{
    const std::pair<const char *, void (*)(bool)> switches[] = {
        {"ShadingModeMenu", [](bool on) { Qmi_SetShadingMode(on); }},
        {"OutlineModeMenu", Qmi_SetOutlineFlag},
        {"WhiteModelModeMenu", Qmi_SetWhiteModelFlag},
        {"PersModeMenu", PersModeSelect_CB},
        {"PartsDispDrawType", showCeilingFixtures},
    };
    for (const auto &entry : switches)
        actions.onCheck(entry.first, [set = entry.second](bool on) {
            set(on);
            modeChanged();
        });
}

void forgetLoans()
{
    lentRoofs = roofsOfFloorPlan = {};
    lentWalls = {};
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    forgetLoans();
    for (const ThreeWayMode &mode : threeWayModes) {
        actions.onEach(mode.entries, mode.select);
        actions.on(mode.button, [&mode] { mode.select((mode.value() + 2) % 3); });
        for (int entry = 0; entry < 3; ++entry)
            actions[{mode.entries, entry}]->setIcon(
                Pictures::icon(u"toolbar/"_s + QLatin1String(mode.pictures[entry])));
    }
    connectSwitches(actions);
    actions.check("PartsDispDrawType", true);
    QObject::connect(&events(), &ProgramEvents::sceneChanged, &window, [&actions] {
        if (!actions["PartsDispDrawType"]->isChecked())
            showCeilingFixtures(false);
    });
    actions.on("DispModeMenu(6)", [&window] {
        UpdateDisplayModeMenus(); // the press has turned the check over
        Env_SimForm::Execute(&window);
        modeChanged();
    });

    QObject::connect(&events(), &ProgramEvents::documentReplaced, &window, [&actions] {
        hung = {};
        actions.check("PartsDispDrawType", true);
        Qmi_SetShadingMode(1);
        Qmi_SetTextureMode(true);
        const HiddenLevelsMode own = ownRoofs();
        forgetLoans();
        if (hasReadyHouse())
            roofsOfFloorPlan.lend(own, HiddenLevelsDrawn);
        showHouse(hasReadyHouse() ? HiddenLevelsDrawn : own, WallsShown);
    });
    QObject::connect(&events(), &ProgramEvents::sceneChanged, &window, UpdateDisplayModeMenus);
    QObject::connect(&events(), &ProgramEvents::redraw, &window, [](int panes) {
        if (panes >> PanePerspective & 1)
            RX_MAIN::SetWallDisplayAttributes();
    });
});

} // namespace

HiddenLevelsMode roofsOfOpenedDesign() { return hasReadyHouse() ? HiddenLevelsDrawn : ownRoofs(); }

void PartsDispModeSelect_CB(HiddenLevelsMode mode)
{
    Qmi_SetPartsDispMode(PartsDispMode = mode);
    modeChanged();
}

void WallDispModeSelect_CB(WallMode mode)
{
    WallDispMode = mode;
    modeChanged();
}

void PersModeSelect_CB(bool on)
{
    if (on == (Qmi_GetDrawOption(UprightLines) != 0))
        return;
    asOneStep(QME_UNDO_VIEW_PERS, u"あおり補正"_s, [on] { Qmi_SetDrawOption(UprightLines, on); });
    modeChanged();
}

void tellWhenHidden(int part)
{
    if (isHiddenLevel(part) && PartsDispMode != HiddenLevelsLeftOut)
        RX_UICTL::ShowStatusMessage(u"このパーツは、［表示］の［屋根・天井］を非表示にしたときに隠れます"_s);
}

void showHouseWhole()
{
    lentRoofs = {};
    lentWalls = {};
    showHouse(HiddenLevelsDrawn, WallsShown);
}

void lendHouseDisplay(HiddenLevelsMode roofs, WallMode walls)
{
    lentRoofs.lend(lentRoofs.former(PartsDispMode), roofs);
    lentWalls.lend(lentWalls.former(WallDispMode), walls);
    showHouse(roofs, walls);
}

void returnHouseDisplay()
{
    showHouse(lentRoofs.own(PartsDispMode), lentWalls.own(WallDispMode));
    lentRoofs.rest();
    lentWalls.rest();
}

void showOwnHouseDisplay()
{
    showHouse(lentRoofs.former(PartsDispMode), lentWalls.former(WallDispMode));
    lentRoofs.rest();
    lentWalls.rest();
}

HiddenLevelsMode ownRoofs() { return roofsOfFloorPlan.own(lentRoofs.former(PartsDispMode)); }
HiddenLevelsMode roofsOutsideSteps() { return lentRoofs.own(PartsDispMode); }

static bool looksFromWithin()
{
    const Camera camera = cameraOf();
    return !camera.parallel && isBetweenWalls(camera.view.eye);
}

HiddenLevelsMode roofsInPerspective() { return looksFromWithin() ? HiddenLevelsDrawn : PartsDispMode; }
WallMode wallsInPerspective() { return looksFromWithin() ? WallsShown : WallDispMode; }

void RX_MAIN::SetWallDisplayAttributes()
{
    const bool within = looksFromWithin(), whole = within || WallDispMode == WallsShown;
    Qmi_SetPerspectiveWhole(within);
    Qmi_SetHousesHide(WallDispMode == WallsShown);
    const int groups = int(whole ? AllDrawGroups : AllDrawGroups & ~HiddenWallGroup);
    if (Qmi_GetDrawOption(GroupsInPerspective) != groups) {
        const NoChange bookkeeping;
        Qmi_SetDrawOption(GroupsInPerspective, groups);
    }
    std::vector<int> leftOut = within ? std::vector<int>() : storeysInTheWay();
    const std::vector<int> ceilings = takeCeilings(leftOut);
    if (whole)
        return Qmi_SetPartsLeftOut(PanePerspective, leftOut, ceilings);
    const NoChange bookkeeping;
    const quint32 which = WallDispMode == NearWallsHidden ? FacingWalls : InnerWalls | OuterWalls;
    // Equal windows share one model, so they go as parts: a mark on their shapes would hide all of them or none.
    std::ranges::copy(SetDispAttrToWalls(EditSelection.CurrentParts, -1, HiddenWallGroup, which),
                      std::back_inserter(leftOut));
    markDrawnWalls(WallDispMode == WallsHidden, ceilings);
    std::ranges::copy(fittingsInMarkedWalls(), std::back_inserter(leftOut));
    std::ranges::copy(hungOnHiddenWalls(leftOut), std::back_inserter(leftOut));
    Qmi_SetPartsLeftOut(PanePerspective, leftOut, ceilings);
}

void UpdateDisplayModeMenus()
{
    Actions &actions = MainWindow::instance()->actions();
    for (const ThreeWayMode &mode : threeWayModes) {
        actions.check({mode.entries, mode.value()});
        actions[mode.button]->setIcon(actions[{mode.entries, mode.value()}]->icon());
    }
    actions.check("ShadingModeMenu", Qmi_GetShadingMode() == 1);
    actions.check("OutlineModeMenu", Qmi_GetOutlineFlag());
    actions.check("WhiteModelModeMenu", Qmi_GetWhiteModelFlag());
    actions.check("DispModeMenu(6)", Qmi_GetDrawOption(ColourVision) || Qmi_GetDrawOption(Cataract));
    actions.check("PersModeMenu", Qmi_GetDrawOption(UprightLines));
}
