#include "main/uistate/layers.h"

#include "controls/tabstrip.h"
#include "engine/panelook.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "engine/views.h"
#include "main/core/camera.h"
#include "main/core/house.h"
#include "main/core/lent.h"
#include "main/core/networkids.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/uictl.h"
#include "platform/usersettings.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;
using RX_UICTL::Layer;

namespace
{

const QString wholeHouse = u"　全体　"_s, site = u"　敷地　"_s, basement = u"　地下　"_s, allRooms = u"*階　"_s;
constexpr int gap = -1;

struct Lists {
    QList<Layer> parts, placements;
    QList<Layer> tabs; // as the bar shows them
    QString litPattern;
    bool wholeHouseLit = false; // beside those of the pattern
    QString litBeforeWalk;
    Lent<int> layer; // for placing
} lists;

const QList<Layer> &decidingList() { return g_LayerMode == FloorLayers ? lists.placements : lists.parts; }

int indexOf(const QList<Layer> &list, int part)
{
    const auto found = std::ranges::find(list, part, &Layer::part);
    return part == gap || found == list.end() ? -1 : int(found - list.begin());
}

int chosenPart() { return g_LayerMode == FloorLayers ? g_PlacementLayer : EditSelection.CurrentParts; }

Tab3DKV3 &bar() { return MainWindow::instance()->floorTab(); }

bool matches(const QString &caption, const QString &pattern)
{
    const QString expression = QRegularExpression::escape(pattern).replace(u"\\*"_s, u".*"_s);
    return QRegularExpression(QRegularExpression::anchoredPattern(expression)).match(caption).hasMatch();
}

/// With its storey, if it is named like a part of a ready house.
Layer layerOf(int part, const QString &name)
{
    static const QRegularExpression ofStorey(u"^([1-4]階|地下)(インテリア|外壁|屋根)"_s);
    const QRegularExpressionMatch match = ofStorey.match(name);
    if (!match.hasMatch())
        return {name == u"基礎" ? site : name, part};
    QString storey = match.captured(1);
    if (storey[0].isDigit())
        storey[0] = QChar(u'０' + (storey[0].unicode() - u'0'));
    const QString role = match.captured(2);
    if (role == u"インテリア")
        return {u'　' + storey + u'　', part, storey, &Storey::part};
    return {storey + role, part, storey, role == u"外壁" ? &Storey::walls : &Storey::roof};
}

/// The storeys of a further house have its name, and namesakes have numbers.
void tellApart(QList<Layer> &layers)
{
    const auto nameOfHouse = [](int house) {
        for (int around = house; around > 0 && !Qmi_GetPartsLayerDispSW(around);
             around = Qmi_GetParentPartsIndex(around))
            house = around; // a design that was read into this one has the name of its file
        return house > 0 ? Qmi_GetPartsName(house) + u' ' : QString();
    };
    const int first = layers.size() > 1 ? houseOf(layers[1].part) : 0;
    QHash<QString, int> uses;
    for (Layer &layer : layers) {
        const int house = houseOf(layer.part);
        QString title = (house == first ? QString() : nameOfHouse(house)) + layer.caption.trimmed();
        if (const int use = ++uses[title]; use > 1)
            title += u"（%1）"_s.arg(use);
        layer.tab = layer.caption.startsWith(u'　') ? u'　' + title + u'　' : title;
    }
}

void readLayers()
{
    lists.parts = {{u"最上層"_s, 0}};
    lists.placements = {{u"▼エクステリア"_s, 0}};
    for (int part = Qmi_GetNextPartsIndex(Qmi_GetTopPartsIndex()); part >= 0; part = Qmi_GetNextPartsIndex(part)) {
        if (!Qmi_GetPartsLayerDispSW(part))
            continue;
        const QString name = Qmi_GetPartsName(part);
        lists.parts.append({name, part});
        if (!name.startsWith(u'　') || RX_UICTL::IsWizardParts(part))
            lists.placements.append(layerOf(part, name.mid(name.startsWith(u'▼'))));
    }
    tellApart(lists.parts);
    tellApart(lists.placements);
}

/// A house stands in the bar from its top down, with a gap before each storey.
QList<Layer> tabsOfMode()
{
    if (g_LayerMode == PartsLayers)
        return lists.parts;
    QList<Layer> layers(lists.placements.rbegin(), std::prev(lists.placements.rend()));
    if (!hasReadyHouse()) // drawn in any order
        std::ranges::stable_sort(layers, std::greater(),
                                 [](const Layer &layer) { return std::lround(heightOf({}, layer.part)); });
    QList<Layer> tabs = {{.caption = wholeHouse, .tab = wholeHouse}};
    for (const Layer &layer : layers) {
        if (matches(layer.caption, allRooms))
            tabs.append({{}, gap});
        tabs.append(layer);
    }
    return tabs;
}

bool isLit(const QString &caption, const QString &pattern)
{
    return matches(caption, pattern) || (pattern == allRooms && caption == basement);
}

void lightTabs()
{
    for (int i = 0; i < lists.tabs.size(); ++i) {
        const bool lit = !hasReadyHouse() || g_LayerMode == PartsLayers || (i == 0 && lists.wholeHouseLit) ||
                         isLit(lists.tabs[i].caption, lists.litPattern);
        bar().SetTabState(i, lit ? Tab3DKV3::Lit : Tab3DKV3::Plain);
    }
}

/// The lit tab to choose: the last roof of roofs, else the one of the present storey, else the first. -1 for none.
int tabOfGroup(const QString &pattern)
{
    const int present = lists.layer.own(g_PlacementLayer);
    const QString storey = lists.tabs.value(indexOf(lists.tabs, present)).storey;
    int best = -1;
    for (int i = 0; i < lists.tabs.size(); ++i) {
        const QString &caption = lists.tabs[i].caption;
        if (lists.tabs[i].part == gap || !isLit(caption, pattern))
            continue;
        const bool sameStorey =
            !storey.isEmpty() && lists.tabs[i].storey == storey && houseOf(lists.tabs[i].part) == houseOf(present);
        if (sameStorey || pattern.contains(u"屋根") || (best < 0 && caption != basement))
            best = i;
    }
    return best;
}

/// A level that is in no list has a tab of its own while the user is in it.
void fillTabs()
{
    QList<Layer> tabs = tabsOfMode();
    if (const int level = EditSelection.CurrentParts; indexOf(tabs, level) < 0)
        tabs.append({.caption = Qmi_GetPartsName(level), .part = level, .tab = Qmi_GetPartsName(level)});
    if (tabs != lists.tabs) {
        lists.tabs = tabs;
        bar().ClearTabs();
        for (const Layer &tab : tabs)
            tab.part == gap ? bar().AddGap(5) : bar().AddTab(tab.tab);
    }
    lightTabs();
}

void showChosen(int part)
{
    fillTabs();
    QStringList captions;
    for (const Layer &layer : decidingList())
        captions.append(layer.title().replace(u'&', u"&&"_s));
    Actions &actions = MainWindow::instance()->actions();
    actions.fill("LevelMenu", captions.size() > 1 ? captions : QStringList(), indexOf(decidingList(), part));
    bar().SelectTab(indexOf(lists.tabs, part));
}

/// Adds the ceilings and other hidden levels that lie in the part.
void listHiddenLevels(int part, std::vector<int> &list)
{
    for (const int child : childrenOf(part))
        isHiddenLevel(child) ? list.push_back(child) : listHiddenLevels(child, list);
}

/// Those that lead up to this height from a storey below.
std::vector<int> stairsTo(double height)
{
    constexpr double Step = 300; // that one climbs without a thought
    std::vector<int> stairs;
    for (int part = Qmi_GetNextPartsIndex(0); part >= 0 && height > HeadRoom; part = Qmi_GetNextPartsIndex(part)) {
        const SceneObject object = SceneObject::Part(part);
        const Box3 box = object.viewBox();
        if (box.min.z > height - HeadRoom || box.max.z < height - Step)
            continue;
        if (const auto head = headOfStairs(part);
            head && std::abs(object.toView(transformed(placementMatrix(object.placement()), *head)).z - height) < Step)
            stairs.push_back(part);
    }
    return stairs;
}

/// Unless a roof is the chosen part, the top view looks into the rooms, whatever the other panes show of roofs and
/// ceilings. With a storey of a ready house it shows the outer walls of that one only, with the rooms in them. Whoever
/// walks through a drawn house sees the plan of the storey where he is. Below a drawn upper storey the house stays in
/// sight, as on tracing paper: all of it is pale, or a window that juts out of the wall below would seem to be of the
/// wall above.
void showOnlyStoreyOf(int layer)
{
    const auto own = g_LayerMode == FloorLayers ? storeyWith(layer) : std::nullopt;
    const bool follows = g_MainMode == ModeWalkThrough && drawsStoreys();
    std::vector<int> others, stairs;
    std::optional<double> height, floor;
    if (own || follows) {
        const Vec3 eye = currentView().eye;
        const auto storey = follows ? storeyAt(eye + Vec3(0, 0, 1)) : own;
        others = follows ? layersAbove(eye.z) : layersAbove(own->base, own->house);
        if (!hasReadyHouse() && storey && storey->base > HeadRoom)
            floor = storey->base;
        if (storey)
            stairs = stairsTo(storey->base);
    }
    if (own && hasReadyHouse()) {
        for (const Storey &storey : storeys()) {
            if (storey.walls != own->walls)
                others.push_back(storey.walls);
            if (storey.roof != layer && storey.house == own->house) // the house beside it lies under its own
                others.push_back(storey.roof);
        }
        if (layer != own->roof) {
            listHiddenLevels(own->part, others);
            height = own->base + PlanEyeHeight;
        }
        std::erase(others, -1);
    }
    Qmi_SetPartsLeftOut(PaneTop, others);
    Qmi_SetPartsKept(PaneTop, stairs);
    Qmi_SetPlanHeight(height);
    Qmi_SetPlanShowsRooms(!own || layer != own->roof);
    Qmi_SetPlanFloor(floor);
}

void followStorey()
{
    showOnlyStoreyOf(g_WalkFloorLayer >= 0 ? g_WalkFloorLayer : g_PlacementLayer);
    RX_MAIN::RedrawPane(PaneTop);
}

void setPlacementLayer(int part)
{
    g_PlacementLayer = part;
    Qmi_SetAllocateLayer(part);
}

void clickTab(int tab)
{
    const int part = lists.tabs.value(tab, {{}, gap}).part, entry = indexOf(decidingList(), part);
    if (g_MainMode == ModeWalkThrough && g_LayerMode == FloorLayers && hasReadyHouse())
        RX_UICTL::SelectWizardParts(entry);
    else if (g_MainMode == ModeWalkThrough && drawsStoreys() && entry >= 0)
        RX_UICTL::SelectPlacementLayer(part); // also the one that is chosen: the walk has left it
    else
        RX_UICTL::SetCurrentLayer(entry);
}

} // namespace

bool drawsStoreys() { return g_LayerMode == FloorLayers && EditSelection.CurrentParts == 0 && !hasReadyHouse(); }

LayerMode usualLayerMode()
{
    return hasReadyHouse() || storedNumber("Environment", "PartsLayerMode") == FloorLayers ? FloorLayers : PartsLayers;
}

bool RX_UICTL::IsWizardParts(int part) { return Qmi_GetWizardPartsID(part); }

const QList<Layer> &RX_UICTL::placementLayers() { return lists.placements; }

std::optional<Layer> RX_UICTL::layerAround(int part)
{
    for (; part > 0; part = Qmi_GetParentPartsIndex(part))
        if (const int entry = indexOf(lists.placements, part); entry >= 0)
            return lists.placements[entry];
    return {};
}

void RX_UICTL::FillPartsLayerList()
{
    readLayers();
    if (!MainWindow::instance())
        return;
    if (Qmi_CheckPartsIndex(EditSelection.CurrentParts) != 0)
        leaveLostLevel();
    else if (indexOf(lists.placements, g_PlacementLayer) < 0) // its tab is gone, with or without the part
        setPlacementLayer(EditSelection.CurrentParts);
    showChosen(g_WalkFloorLayer >= 0 ? g_WalkFloorLayer : chosenPart());
    followStorey();
}

bool RX_UICTL::SetCurrentLayer(int entry)
{
    if (entry < 0 || entry >= decidingList().size())
        return false;
    const int part = decidingList()[entry].part;
    const int level = g_LayerMode == FloorLayers ? 0 : part;
    if (part == chosenPart() && level == EditSelection.CurrentParts) {
        showChosen(part);
        return false;
    }
    if (level != EditSelection.CurrentParts)
        Mai_DispSelectLevel(level);
    if (g_LayerMode == FloorLayers) {
        PRT_ALOC::EndAllocation();
        SelectPlacementLayer(part);
        ChangeMode(g_MainMode);
    }
    return true;
}

void RX_UICTL::showTab(int part) { bar().SelectTab(indexOf(lists.tabs, part)); }

bool RX_UICTL::SelectWizardParts(int entry)
{
    if (g_LayerMode != FloorLayers || !hasReadyHouse() || entry < 0 || entry >= lists.placements.size())
        return false;
    const int part = lists.placements[entry].part;
    if (std::exchange(g_WalkFloorLayer, part) == part)
        return false;
    EditSelection.CurrentParts = 0;
    Qmi_SetCurrentParts(0);
    bar().SelectTab(indexOf(lists.tabs, part));
    emit events().layerChanged();
    RX_MAIN::RedrawAllPanes();
    return true;
}

void RX_UICTL::SelectPlacementLayer(int part)
{
    setPlacementLayer(part);
    showChosen(part);
    emit events().layerChanged();
    RX_MAIN::RedrawAllPanes();
}

bool RX_UICTL::SelectLayerByWizardId(int id)
{
    const auto found = std::ranges::find_if(lists.placements, [id](const Layer &layer) {
        int its = 0;
        return layer.part == 0 ? id == 0 : CommandForm::GetNWizID(layer.part, its) && its == id;
    });
    if (id == -1 || g_LayerMode != FloorLayers || found == lists.placements.end())
        return false;
    SelectPlacementLayer(found->part);
    return true;
}

void RX_UICTL::HighlightFloorGroup(const QString &pattern, bool select)
{
    if (g_LayerMode == PartsLayers)
        return;
    lists.wholeHouseLit = false;
    lists.litPattern = pattern == allRooms && tabOfGroup(pattern) < 0 ? u"*インテリア*"_s : pattern;
    lightTabs();
    if (const int tab = tabOfGroup(lists.litPattern); select && tab >= 0) {
        const int layer = lists.tabs[tab].part;
        lists.layer.lend(g_PlacementLayer, layer);
        SetCurrentLayer(indexOf(lists.placements, layer));
    }
}

void RX_UICTL::returnFloorTabs()
{
    if (g_LayerMode == PartsLayers)
        return;
    HighlightFloorGroup({}, false);
    SetCurrentLayer(indexOf(lists.placements, lists.layer.takeBack(g_PlacementLayer)));
}

void RX_UICTL::HighlightAllStoreys()
{
    HighlightFloorGroup(allRooms, false);
    lists.wholeHouseLit = true;
    lightTabs();
}

void RX_MAIN::ResetLayerCombos(LayerMode mode)
{
    if (std::exchange(g_LayerMode, mode) == mode)
        return;
    RX_UICTL::FillPartsLayerList();
    Mai_DispSelectLevel(0);
}

void connectLayers(MainWindow &window)
{
    lists = {};
    g_LayerMode = usualLayerMode();
    QObject::connect(&window.floorTab(), &Tab3DKV3::TabClick, &window, clickTab);
    QObject::connect(&events(), &ProgramEvents::sceneInitialized, &window, [] { lists.layer = {}; });
    QObject::connect(&events(), &ProgramEvents::sceneChanged, &window, RX_UICTL::FillPartsLayerList);
    QObject::connect(&events(), &ProgramEvents::documentReplaced, &window, [] {
        lists.litPattern.clear();
        lists.wholeHouseLit = false;
        g_LayerMode = usualLayerMode();
        RX_UICTL::FillPartsLayerList();
    });
    QObject::connect(&events(), &ProgramEvents::layerChanged, &window, followStorey);
    QObject::connect(&events(), &ProgramEvents::redraw, &window, [](int panes) {
        if (panes >> PaneTop & 1 && g_MainMode == ModeWalkThrough && drawsStoreys())
            showOnlyStoreyOf(g_PlacementLayer);
    });
    QObject::connect(&events(), &ProgramEvents::modeChanged, &window, [](MainMode former) {
        if ((former == ModeWalkThrough) != (g_MainMode == ModeWalkThrough))
            followStorey();
        if (former != ModeWalkThrough && g_MainMode == ModeWalkThrough && hasReadyHouse()) {
            lists.litBeforeWalk = lists.litPattern;
            RX_UICTL::HighlightAllStoreys(); // the tabs on which one can walk
        } else if (former == ModeWalkThrough && g_MainMode != ModeWalkThrough && lists.wholeHouseLit) {
            RX_UICTL::HighlightFloorGroup(lists.litBeforeWalk, false);
        }
    });
    window.actions().onEach("LevelMenu", RX_UICTL::SetCurrentLayer);
    connectLevelCommands(window);
}
