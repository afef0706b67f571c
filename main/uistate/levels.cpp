// Going up and down in the tree of parts, and making a new level in it.
#include "HostUtil/walldisplay.h"
#include "controls/lengths.h"
#include "engine/engineaside.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "engine/views.h"
#include "main/core/house.h"
#include "main/core/networkids.h"
#include "main/core/placement.h"
#include "main/core/undoinfo.h"
#include "main/core/viewgesture.h"
#include "main/core/wallplan.h"
#include "main/core/wholedesign.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/toolbars.h"
#include "main/uistate/layers.h"
#include "main/uistate/uictl.h"

#include <QInputDialog>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace
{

/// When it was left.
struct {
    PaneViews views;
    Box3 content{};
} topLevel;
struct Level {
    int part = 0;
    PaneViews views;
};
std::vector<Level> formerLevels; // the one that was left last is the last one

int createPart(int parent, const QString &name, const Vec3 &place)
{
    const int part = Qmi_CreateChildParts(parent);
    CommandForm::SetNewNWID(part, true);
    Qmi_SetPartsVisibleGroup(part, GroupFurniture);
    Qmi_SetPartsName(part, name);
    Qmi_SetPartsOffset(part, {.position = place});
    return part;
}

/// The same views in the coordinates of another level.
PaneViews viewsIn(int level)
{
    PaneViews views = PaneViews::now();
    Qmi_TransferPoints({&views.center, 1}, asLevel(EditSelection.CurrentParts), asLevel(level));
    Qmi_TransferPointsAndNormals({&views.camera.view.eye, 1}, {&views.camera.view.direction, 1},
                                 asLevel(EditSelection.CurrentParts), asLevel(level));
    return views;
}

void moveUp(int toRoot)
{
    const int left = EditSelection.CurrentParts;
    Mai_DispSelectLevel(toRoot ? 0 : Qmi_GetParentPartsIndex(left));
    RX_UICTL::BackToTool();
    if (!toRoot)
        PRT_ALOC::SelectPart(left);
}

/// Where a new storey stands: on the walls of the house that is there. A garden wall or a shed may be higher.
double topOfWalls()
{
    constexpr double Near = 250;
    struct Wall {
        glm::dvec2 min, max;
        double length, top;
    };
    std::vector<Wall> others;
    for (const WallBody &wall : wallBodies()) {
        const auto [a, b, c, d] = wall.corners();
        others.push_back({glm::min(glm::min(a, b), glm::min(c, d)) - Near, glm::max(glm::max(a, b), glm::max(c, d)),
                          wall.length, wall.top});
    }
    double largest = 0, top = 0;
    while (!others.empty()) {
        std::vector<Wall> house{others.back()};
        others.pop_back();
        double length = 0, highest = 0;
        for (size_t i = 0; i < house.size(); ++i) {
            const Wall wall = house[i];
            length += wall.length;
            highest = std::max(highest, wall.top);
            const auto meeting = std::partition(others.begin(), others.end(), [&wall](const Wall &other) {
                return glm::any(glm::greaterThan(wall.min, other.max)) ||
                       glm::any(glm::greaterThan(other.min, wall.max));
            });
            house.insert(house.end(), meeting, others.end());
            others.erase(meeting, others.end());
        }
        if (length > largest) {
            largest = length;
            top = highest;
        }
    }
    return std::round(top * 100) / 100;
}

/// "2階", "３Ｆ", "ロフト", "屋根" and the like. The ground floor, whose walls may have been drawn before, a garden, a
/// shed or a fence stands on the ground.
bool isUpperStorey(const QString &name)
{
    static const QRegularExpression upper(u"階(?!段)|屋根|屋上|天井|小屋裏|ロフト|塔屋|ペントハウス|\\b[0-9R]F\\b"_s);
    static const QRegularExpression ground(u"地下|(?<![0-9十])[1一](階|F\\b)(?!.*(屋根|屋上|天井))"_s);
    const QString plain = name.normalized(QString::NormalizationForm_KC);
    return plain.contains(upper) && !plain.contains(ground);
}

/// With storeys for tabs, the house stays in view and the new part receives what is drawn.
void createLayer(const QString &name)
{
    const double height = isUpperStorey(name) ? topOfWalls() : 0;
    UndoRecord record(QME_UNDO_PARTS_PROPERTY, u"下層パーツの作成"_s);
    const int part = createPart(0, name, {0, 0, height});
    Qmi_SetPartsLayerDispSW(part, true);
    record.keep();
    emit events().sceneChanged();
    RX_UICTL::SelectPlacementLayer(part);
    RX_UICTL::ChangeMode(g_MainMode);
    const QString place = height > 0 ? u"高さ %1 %2"_s.arg(lengthText(height), unitName()) : u"地面"_s;
    RX_UICTL::ShowStatusMessage(u"「%1」を%2に作りました。これから描く形は「%1」に入ります"_s.arg(name, place));
}

void listSelectedPart(bool listed)
{
    UndoRecord record(QME_UNDO_PARTS_PROPERTY, u"階層リスト"_s);
    Qmi_SetPartsLayerDispSW(EditSelection.SelectedParts, listed);
    record.keep();
    emit events().sceneChanged();
}

} // namespace

PaneViews viewsOfWholeDesign()
{
    if (EditSelection.CurrentParts == 0)
        return PaneViews::now();
    const PaneViews ofLevel = viewsIn(0);
    const EngineAside aside;
    Qmi_SetCurrentParts(0);
    Box3 now;
    const auto &[views, then] = topLevel;
    const Vec3 play = (then.max - then.min) * 0.1;
    if (Qmi_GetCurrentBoundary(now) != 0 || (glm::all(glm::greaterThanEqual(now.min, then.min - play)) &&
                                             glm::all(glm::lessThanEqual(now.max, then.max + play))))
        return views;
    ofLevel.apply(); // what has been built since would be missing there, or a dot
    Qmi_ViewWholeOrthogonal(WholeLevel);
    Qmi_ViewWholePerspective(WholeLevel);
    return PaneViews::now();
}

WholeDesignShown::WholeDesignShown()
{
    if (EditSelection.CurrentParts == 0)
        return;
    const PaneViews whole = viewsOfWholeDesign();
    Qmi_SetCurrentParts(0);
    whole.apply();
}

WholeDesignShown::~WholeDesignShown()
{
    if (EditSelection.CurrentParts == 0)
        return;
    Qmi_SetCurrentParts(EditSelection.CurrentParts);
    m_ofLevel.apply();
}

void fitViewsToLevel()
{
    Qmi_ViewInitialize();
    Qmi_ViewWholeOrthogonal(WholeLevel);
    Qmi_ViewWholePerspective(WholeLevel);
}

void Mai_DispSelectLevel(int part)
{
    if (Qmi_CheckPartsIndex(part) != 0)
        return;
    if (part != EditSelection.CurrentParts) { // what is under way holds points of the former level
        viewGesture().finish();
        emit events().cancelViewInputModes();
        if (const int left = EditSelection.CurrentParts; Qmi_CheckPartsIndex(left) == 0) {
            std::erase_if(formerLevels, [left](const Level &level) { return level.part == left; });
            formerLevels.push_back({left, PaneViews::now()});
        }
    }
    if (EditSelection.CurrentParts == 0) {
        topLevel = {PaneViews::now()};
        Qmi_GetCurrentBoundary(topLevel.content);
    }
    PRT_ALOC::EndAllocation();
    const PaneViews before = part == 0 ? viewsOfWholeDesign() : viewsIn(part);
    EditSelection.CurrentParts = part;
    if (Qmi_SetCurrentParts(part) == 0) {
        if (part != 0 && RX_MAIN::PartsHasShapes(part))
            fitViewsToLevel();
        else // what is drawn in a new level is to fit to what was in sight
            before.apply();
        MainWindow::instance()->mainToolBar().SetListIndex(ViewListItem, 0);
    }
    RX_UICTL::SelectPlacementLayer(part);
    RX_UICTL::ChangeMode(g_MainMode);
}

void leaveLostLevel()
{
    while (formerLevels.size() > 1 && Qmi_CheckPartsIndex(formerLevels.back().part) != 0)
        formerLevels.pop_back();
    const Level former = formerLevels.empty() ? Level() : formerLevels.back(); // the list is about to change
    Mai_DispSelectLevel(former.part);
    former.views.apply();
}

void Prt_NameForm::createLevel() { createLevelIn(drawsStoreys() ? 0 : MDL_MAIN::GetAllocateParts()); }

void Prt_NameForm::createLevelIn(int parent)
{
    bool accepted = false;
    const QString name = QInputDialog::getText(MainWindow::instance(), u"新規パーツの作成"_s, u"新規パーツ名"_s,
                                               QLineEdit::Normal, u"新規パーツ"_s, &accepted);
    if (!accepted || Qmi_CheckPartsIndex(parent) != 0)
        return;
    PRT_ALOC::EndAllocation();
    if (parent == 0 && drawsStoreys())
        return createLayer(name);
    Vec3 centre = Qmi_GetTheCenter();
    Qmi_TransferPoints({&centre, 1}, asLevel(EditSelection.CurrentParts), parent);
    // What is drawn in the new level has to meet what is there: both grids coincide, and the level starts on the
    // ground, not at the height that the elevations happen to show.
    centre = Qmi_AdjustToGrid(centre, Qmi_GetGridInterval());
    centre.z = 0;
    UndoRecord record(QME_UNDO_PARTS_PROPERTY, u"下層パーツの作成"_s);
    const int part = createPart(parent, name, centre);
    record.keep();
    emit events().sceneChanged();
    Mai_DispSelectLevel(part);
    if (!g_PartsLevelViewOpen)
        RX_UICTL::BackToTool();
}

void connectLevelCommands(MainWindow &window)
{
    Actions &actions = window.actions();
    actions.onEach("MoveUpMenu", moveUp);
    actions.on("MoveDownMenu", [] { Mai_DispSelectLevel(EditSelection.SelectedParts); });
    actions.on("CreateChildPartsMenu", Prt_NameForm::createLevel);
    actions.onCheck("AddPartsToListMenu", listSelectedPart);
    QObject::connect(&events(), &ProgramEvents::sceneInitialized, &window, [] { formerLevels.clear(); });
}
