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
#include "main/core/fittings.h"
#include "main/core/house.h"
#include "main/core/hungthings.h"
#include "main/core/lent.h"
#include "main/core/partqueries.h"
#include "main/core/perdesign.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/layers.h"
#include "main/uistate/uictl.h"
#include "main/views/visionform.h"
#include "platform/usersettings.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace
{

/// Drawn roofs follow the choice for roofs once it has been made for their house: at first all of it is in sight.
struct Roofs {
    HiddenLevelsMode mode;
    bool areDrawnMeant = true;
    bool operator==(const Roofs &) const = default;
};
bool areDrawnRoofsMeant = false;
Roofs roofsNow() { return {PartsDispMode, areDrawnRoofsMeant}; }

Lent<Roofs> lentRoofs; // until the user makes a choice outside of the steps
Lent<WallMode> lentWalls;
Lent<HiddenLevelsMode> roofsOfFloorPlan; // for as long as that house is open

void showHouse(const Roofs &roofs, WallMode walls)
{
    PartsDispModeSelect_CB(roofs.mode);
    areDrawnRoofsMeant = roofs.areDrawnMeant;
    WallDispModeSelect_CB(walls);
}

bool isInStep() { return !Mai_GetCurrentNavi().isEmpty(); }

/// By its tab.
std::optional<Storey> chosenStorey()
{
    const auto chosen = g_LayerMode == FloorLayers ? storeyWith(g_PlacementLayer) : std::nullopt;
    return chosen && chosen->part == g_PlacementLayer ? chosen : std::nullopt;
}

/// Who takes off the roofs and chooses a storey wants to look into it.
std::optional<Storey> openedStorey()
{
    return PartsDispMode == HiddenLevelsDrawn || g_MainMode == ModeWalkThrough ? std::nullopt : chosenStorey();
}

/// A roof, a ceiling or a loft: it has no walls, and lies on what has some.
bool isRoofStorey(int part)
{
    const int model = Qmi_GetPartsModelIndex(part);
    bool covers = false;
    for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
        covers |= !isThing(SceneObject::Shape(model, shape));
    return covers && SceneObject::Part(part).viewBox().min.z > HeadRoom &&
           std::ranges::none_of(wallsWithin(part),
                                [](const WholeWall &wall) { return WallFrame(wall).size().z > HeadRoom; });
}

/// Of a house that the user has drawn.
std::vector<int> allDrawnRoofs()
{
    static PerDesign<std::vector<int>> known;
    if (hasReadyHouse() || EditSelection.CurrentParts != 0)
        return {};
    return known.get([] {
        std::vector<int> found;
        forEachPart(0, [&found](int part, const glm::dmat4 &) {
            if (isStorey(SceneObject::Part(part)) && isRoofStorey(part))
                found.push_back(part);
        });
        return found;
    });
}

/// Without the storey in which the user works.
std::vector<int> drawnRoofs()
{
    std::vector<int> roofs = allDrawnRoofs();
    std::erase(roofs, g_PlacementLayer);
    return roofs;
}

/// The storeys above the opened one go as well. The roof over a loft stands on the same walls.
std::vector<int> storeysInTheWay()
{
    const auto opened = openedStorey();
    std::vector<int> inTheWay;
    if (!opened)
        return inTheWay;
    if (!hasReadyHouse() && isRoofStorey(opened->part))
        std::ranges::copy_if(drawnRoofs(), std::back_inserter(inTheWay), [&](int roof) {
            return houseOf(roof) == opened->house && std::abs(heightOf({}, roof) - opened->base) <= 1;
        });
    std::ranges::copy(layersAbove(opened->base, opened->house), std::back_inserter(inTheWay));
    return inTheWay;
}

std::vector<int> roofShapesOf(int model)
{
    std::vector<int> roofs;
    for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
        if (Qmi_GetShapeType(model, shape) == int(ShapeKind::Roof))
            roofs.push_back(shape);
    return roofs;
}

/// With a floor below its roof. A roof with its ceiling is built alike: only the user's name for the tab tells which of
/// them he works on.
bool isLoftWithRoof(int part)
{
    static const QRegularExpression roof(u"屋根(?!裏)"_s);
    const int model = Qmi_GetPartsModelIndex(part);
    const size_t roofs = roofShapesOf(model).size();
    return roofs > 0 && int(roofs) < Qmi_GetShapeNum(model) && !Qmi_GetPartsName(part).contains(roof);
}

/// A roof that was drawn in the tab of a loft goes by itself, once the choice for roofs is meant for this house.
void markRoofOfLoft()
{
    const auto opened = hasReadyHouse() || !areDrawnRoofsMeant ? std::nullopt : openedStorey();
    for (const RX_UICTL::Layer &layer : RX_UICTL::placementLayers()) {
        const int model = Qmi_GetPartsModelIndex(layer.part);
        const bool goes = opened && opened->part == layer.part && isLoftWithRoof(layer.part);
        for (const int roof : roofShapesOf(model)) {
            quint32 option = 0;
            Qmi_GetShapeOption(model, roof, option);
            const quint32 to = goes ? option | HiddenRoofGroup : option & ~HiddenRoofGroup;
            if (to != option)
                Qmi_SetShapeOption(model, roof, to);
        }
    }
}

/// Only hidden levels and drawn roofs follow the choice, and a house that the user has drawn has none at first.
void chooseRoofs(int mode)
{
    if (!isInStep())
        lentRoofs = {};
    PartsDispModeSelect_CB(HiddenLevelsMode(mode));
    const auto chosen = chosenStorey();
    bool any = !storeysInTheWay().empty() || !drawnRoofs().empty() || (chosen && isLoftWithRoof(chosen->part));
    forEachPart(0, [&any](int part, const glm::dmat4 &) { any |= isHiddenLevel(part); });
    if (mode != HiddenLevelsDrawn && !any)
        RX_UICTL::ShowStatusMessage(
            allDrawnRoofs().empty()
                ? u"隠せる屋根・天井がありません（「屋根」の階の中身と、パーツ階層図で［表示］を外したパーツが対象です）"_s
                : u"選んでいるタブの屋根・天井は隠れません。ほかのタブを選ぶと隠れます"_s);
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

/// Of a drawn house, what the perspective shows as roofs and ceilings: where a storey is chosen the roof that lies on
/// it, and in the step for ceilings whatever does. Who papers that sees through it, but not what stands on it.
std::vector<int> takeCeilings(std::vector<int> &storeysAbove)
{
    const std::vector<int> roofs = drawnRoofs();
    if (!chosenStorey())
        return areDrawnRoofsMeant ? roofs : std::vector<int>();
    if (storeysAbove.empty() || hasReadyHouse())
        return {};
    const bool papers = Mai_IsCurrentNavi({u"INMT_CEIL"_s});
    const double lowest = heightOf({}, storeysAbove.front());
    const auto rest = std::ranges::find_if(storeysAbove, [&](int layer) {
        return std::ranges::count(roofs, layer) == 0 && !(papers && heightOf({}, layer) <= lowest + 1);
    });
    const std::vector<int> ceilings(storeysAbove.begin(), rest);
    storeysAbove.erase(storeysAbove.begin(), rest);
    for (const int ceiling : papers ? ceilings : std::vector<int>())
        std::ranges::copy_if(childrenOf(ceiling), std::back_inserter(storeysAbove),
                             [](int part) { return isThing(SceneObject::Part(part)); });
    return ceilings;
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

bool isMarked(int model, int shape)
{
    quint32 groups = 0;
    Qmi_GetShapeOption(model, shape, groups);
    return groups & HiddenWallGroup;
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
        if (isMarked(wall.model, wall.shape) == hidden)
            continue;
        quint32 option = 0;
        Qmi_GetShapeOption(wall.model, wall.shape, option);
        Qmi_SetShapeOption(wall.model, wall.shape, option ^ HiddenWallGroup);
    }
}

/// Doors and windows, each with a piece of every wall through which it passes.
std::vector<std::pair<int, std::vector<SceneObject>>> findFittings()
{
    std::vector<std::pair<int, std::vector<SceneObject>>> found;
    const std::vector<WallFrame> walls = framesOf(wallsWithin(0));
    for (const Fitting &fitting : fittingsAmong(walls)) {
        auto &[part, its] = found.emplace_back(fitting.part.part, std::vector<SceneObject>());
        for (const int wall : fitting.walls)
            its.push_back(SceneObject::Shape(walls[wall].wall().model, walls[wall].wall().pieces.front()));
    }
    return found;
}

/// They go with the last of these walls, or that of the next room would have a hole.
std::vector<int> fittingsInMarkedWalls()
{
    static PerDesign<decltype(findFittings())> known;
    std::vector<int> hidden;
    for (const auto &[part, walls] : known.get(findFittings))
        if (!walls.empty() &&
            std::ranges::all_of(walls, [](const SceneObject &wall) { return isMarked(wall.model, wall.shape); }))
            hidden.push_back(part);
    return hidden;
}

struct Hung {
    explicit Hung(const HungThing &thing)
        : part(thing.part), holder(thing.on[0].part), shape(SceneObject::Shape(thing.on[0].model, thing.on[0].shape))
    {
    }
    int part, holder;
    SceneObject shape; // of the holder
};
std::optional<std::vector<Hung>> hung;

/// What hangs on marked walls, or before doors and windows that are left out.
std::vector<int> hungOnHiddenWalls(const std::vector<int> &leftOut)
{
    if (!hung || !g_UndoInfo.IsRecording()) // while something is dragged it is not asked again
        hung.emplace(thingsOnWalls().begin(), thingsOnWalls().end());
    std::vector<int> hidden;
    for (const Hung &thing : *hung)
        if (isMarked(thing.shape.model, thing.shape.shape) ||
            std::ranges::any_of(leftOut, [&](int fitting) { return isPartWithin(thing.holder, fitting); }))
            hidden.push_back(thing.part);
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
    lentRoofs = {};
    roofsOfFloorPlan = {};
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
        showHouse({hasReadyHouse() ? HiddenLevelsDrawn : own, false}, WallsShown);
    });
    QObject::connect(&events(), &ProgramEvents::sceneChanged, &window, UpdateDisplayModeMenus);
    QObject::connect(&events(), &ProgramEvents::redraw, &window, [](int panes) {
        if (panes >> PanePerspective & 1)
            RX_MAIN::SetWallDisplayAttributes();
        for (const int pane : {PaneFront, PaneSide, PaneTop})
            if (panes >> pane & 1)
                Qmi_SetPartsShownAsLevels(pane, areDrawnRoofsMeant ? drawnRoofs() : std::vector<int>());
    });
});

} // namespace

HiddenLevelsMode roofsOfOpenedDesign() { return hasReadyHouse() ? HiddenLevelsDrawn : ownRoofs(); }

void PartsDispModeSelect_CB(HiddenLevelsMode mode)
{
    Qmi_SetPartsDispMode(PartsDispMode = mode);
    areDrawnRoofsMeant = true;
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
    showHouse({HiddenLevelsDrawn}, WallsShown);
}

void lendHouseDisplay(HiddenLevelsMode roofs, WallMode walls)
{
    lentRoofs.lend(lentRoofs.former(roofsNow()), {roofs});
    lentWalls.lend(lentWalls.former(WallDispMode), walls);
    showHouse({roofs}, walls);
}

void returnHouseDisplay()
{
    showHouse(lentRoofs.own(roofsNow()), lentWalls.own(WallDispMode));
    lentRoofs.rest();
    lentWalls.rest();
}

void showOwnHouseDisplay()
{
    showHouse(lentRoofs.former(roofsNow()), lentWalls.former(WallDispMode));
    lentRoofs.rest();
    lentWalls.rest();
}

HiddenLevelsMode ownRoofs() { return roofsOfFloorPlan.own(lentRoofs.former(roofsNow()).mode); }
HiddenLevelsMode roofsOutsideSteps() { return lentRoofs.own(roofsNow()).mode; }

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
    const int groups = int(AllDrawGroups & ~(whole ? 0 : HiddenWallGroup) & ~(within ? 0 : HiddenRoofGroup));
    {
        const NoChange bookkeeping;
        markRoofOfLoft();
        if (Qmi_GetDrawOption(GroupsInPerspective) != groups)
            Qmi_SetDrawOption(GroupsInPerspective, groups);
    }
    std::vector<int> leftOut = within ? std::vector<int>() : storeysInTheWay();
    const std::vector<int> ceilings = takeCeilings(leftOut);
    Qmi_SetPartsShownAsLevels(PanePerspective, ceilings);
    if (whole)
        return Qmi_SetPartsLeftOut(PanePerspective, leftOut);
    const NoChange bookkeeping;
    const quint32 which = WallDispMode == NearWallsHidden ? FacingWalls : InnerWalls | OuterWalls;
    // Equal windows share one model, so they go as parts: a mark on their shapes would hide all of them or none.
    std::ranges::copy(SetDispAttrToWalls(EditSelection.CurrentParts, -1, HiddenWallGroup, which),
                      std::back_inserter(leftOut));
    markDrawnWalls(WallDispMode == WallsHidden, ceilings);
    std::ranges::copy(fittingsInMarkedWalls(), std::back_inserter(leftOut));
    std::ranges::copy(hungOnHiddenWalls(leftOut), std::back_inserter(leftOut));
    Qmi_SetPartsLeftOut(PanePerspective, leftOut);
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
