#include "main/views/viewlist.h"

#include "HostUtil/extendblocks.h"
#include "controls/toolbar.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "main/core/fittings.h"
#include "main/core/house.h"
#include "main/core/viewgesture.h"
#include "main/core/wallplan.h"
#include "main/core/wholedesign.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/toolbars.h"
#include "main/views/diruvaviews.h"
#include "main/views/displaymodes.h"
#include "main/views/viewdialogs.h"

#include <QActionGroup>

using namespace Qt::StringLiterals;

namespace
{

constexpr int FirstHandedOver = -9, MenuEntries = 10;
constexpr double LensAngles[] = {0, -1, 20, 30, 45, 60, 90, 120}; // by the entries of the menu; 0 is parallel

Camera savedCamera;           // in the coordinates of the whole scene
std::vector<int> listedCodes; // of the toolbar's entries behind the first, which is the present view
Camera listedCamera;          // what the entry shown there stands for

Camera cameraOfRoom(const View &view)
{
    const View now = currentView();
    Camera camera{inCurrentLevel(view), false, {}};
    if (!(view.distance > 0))
        camera.view.distance = now.distance;
    return camera;
}

/// The side of the house that faces this way.
FixedViewId sideFacing(FixedViewId compass)
{
    const DirectionType directions[] = {East, West, South, North};
    const PaneSideView side = GetDispViewFromDirectType(directions[compass - FromEast]);
    return side.pane == PaneFront ? (side.otherSide ? FromBack : FromFront) : (side.otherSide ? FromLeft : FromRight);
}

void showInToolbar(std::optional<int> code)
{
    const auto found = code ? std::ranges::find(listedCodes, *code) : listedCodes.end();
    listedCamera = cameraOf();
    if (MainWindow *window = MainWindow::instance())
        window->mainToolBar().SetListIndex(ViewListItem,
                                           found == listedCodes.end() ? 0 : int(found - listedCodes.begin()) + 1);
}

std::optional<View> roomView(int part)
{
    for (; part >= 0; part = Qmi_GetParentPartsIndex(part))
        if (const auto view = g_DiruvaViews.GetViewById(GetPartsNWID(part)))
            return view;
    return {};
}

/// A partition may have been put up since the room got its viewpoint. Who then means the other part of it stands in the
/// corner there from which he sees farthest.
View viewWithin(View view, const PickHit &hit)
{
    constexpr double Before = 300, FromCorner = 700;
    const int level = asLevel(EditSelection.CurrentParts);
    const glm::dmat4 toScene = matrixBetween(level, 0), toLevel = matrixBetween(0, level);
    Vec3 place = hit.point + hit.normal * Before;
    place.z = spaceAt(place).floor;
    place = transformed(toScene, place);
    const WallPlan plan(place.z);
    const int room = plan.roomAt(glm::dvec2(place));
    if (room < 0 || plan.roomAt(glm::dvec2(view.eye)) == room)
        return view;

    const QPolygonF outline = plan.floorOf(room, 0);
    const QPointF center = outline.boundingRect().center();
    const Vec3 middle(center.x(), center.y(), view.eye.z);
    double farthest = 0;
    for (const QPointF &corner : outline) {
        const Vec3 way = middle - Vec3(corner.x(), corner.y(), middle.z);
        const double length = glm::length(way);
        const Vec3 eye = middle - way * std::max(1 - FromCorner / length, 0.5), from = transformed(toLevel, eye);
        const auto hits = wholeHouseAlong({from, glm::normalize(transformed(toLevel, eye + way) - from)});
        if (plan.roomAt(glm::dvec2(eye)) != room || hits.empty() || hits[0].distance <= farthest)
            continue;
        farthest = hits[0].distance;
        view.eye = eye;
        view.direction = glm::normalize(way / length + Vec3(0, 0, view.direction.z));
        view.distance = length;
    }
    return view;
}

void showLens(Actions &actions)
{
    const Camera camera = cameraOf();
    const double angle = camera.parallel ? 0 : camera.view.fieldOfView;
    actions.setCaption("FovyMenu", u"望遠／広角(%1°) (&N)"_s.arg(angle, 0, 'f', 2));
    for (QAction *action : actions.all("FovySelectMenuA")) {
        action->actionGroup()->setExclusionPolicy(QActionGroup::ExclusionPolicy::ExclusiveOptional);
        action->setChecked(std::abs(LensAngles[ActionName(action->objectName()).index()] - angle) < 0.005);
    }
}

void chooseLens(int entry)
{
    changeView(QME_UNDO_VIEW_PERS, [angle = LensAngles[entry]] {
        View view = currentView();
        view.fieldOfView = angle; // 0 keeps the present one
        Qmi_SetView(CurrentView, 0, view);
        Qmi_SetProjectionMode(CurrentView, 0, angle == 0);
    });
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.onEach("FixedViewMenu", [](int view) { chooseView(-view); });
    actions.onEach("ViewData", [](int entry) { chooseView(registeredViewEntries().at(entry - 1).code); });
    actions.onEach("FovySelectMenuA", chooseLens);
    actions.on("RegisterView", [&window] { Viw_NameForm::Execute(&window, cameraOf()); });
    actions.on("OtherViewData", [&window] { Viw_OtherForm::Execute(&window); });
    actions.on("DeleteViewMenu", [&window] { Viw_RemoveForm::RemoveView(&window); });
    QObject::connect(&window.mainToolBar(), &Bar3DKV3::ListChange, &window, [](int item, int entry) {
        if (item == ViewListItem && entry > 0)
            chooseView(listedCodes.at(entry - 1));
    });

    const auto refill = [&actions] {
        VIW_MAIN::FillViewNameList();
        showLens(actions);
    };
    QObject::connect(&events(), &ProgramEvents::documentReplaced, &window, [refill] {
        Mai_KeepSavedView();
        g_DiruvaViews.CollectViews();
        refill();
    });
    for (const auto event : {&ProgramEvents::sceneChanged, &ProgramEvents::namingChanged, &ProgramEvents::layerChanged})
        QObject::connect(&events(), event, &window, refill);
    QObject::connect(&events(), &ProgramEvents::viewChanged, &window, [&actions] {
        if (cameraOf() != listedCamera)
            showInToolbar({});
        showLens(actions);
    });
});

} // namespace

void Mai_KeepSavedView() { savedCamera = viewsOfWholeDesign().camera; }

void Mai_FixedViewChange(FixedViewId view)
{
    if (view == SavedView) {
        Camera camera = savedCamera;
        camera.view = inCurrentLevel(camera.view);
        return setCamera(camera);
    }
    static const std::map<FixedViewId, std::pair<double, double>> elevationAndDirection = {
        {FromAbove, {90, -90}}, {FromFront, {20, -90}},     {FromBack, {20, 90}},       {FromLeft, {20, 180}},
        {FromRight, {20, 0}},   {DiagonalLeft, {45, -135}}, {DiagonalRight, {45, -45}}, {LevelDiagonal, {0, -135}},
    };
    ViewAngles angles;
    Qmi_GetView2(CurrentView, 0, angles);
    std::tie(angles.elevation, angles.direction) = elevationAndDirection.at(view >= FromEast ? sideFacing(view) : view);
    angles.bank = 0;
    Qmi_SetView2(CurrentView, 0, angles);
    Qmi_ViewWholePerspective(WholeLevel, 0.95);
}

std::vector<ViewEntry> fixedViewEntries()
{
    const QStringList sides = g_DirectionMode == CompassNames
                                  ? QStringList{u"東側から"_s, u"西側から"_s, u"南側から"_s, u"北側から"_s}
                                  : QStringList{u"正面から20°"_s, u"背面から20°"_s, u"左側から20°"_s, u"右側から20°"_s};
    std::vector<ViewEntry> entries;
    for (const QString &name : QStringList{u"保存時の視点"_s, u"真上から"_s} + sides +
                                   QStringList{u"斜め 左から 45°"_s, u"斜め 右から 45°"_s})
        entries.push_back({-int(entries.size()) - 1, name});
    return entries;
}

std::vector<ViewEntry> registeredViewEntries()
{
    std::vector<ViewEntry> entries;
    for (const ViewName &view : Qmi_GetViewNames(RegisteredViews))
        entries.push_back({view.index, view.name});
    return entries;
}

void previewView(int code)
{
    if (code >= 0) {
        if (View view; Qmi_GetView(RegisteredViews, code, view) == 0)
            setCamera(cameraOf(RegisteredViews, code));
    } else if (code <= FirstHandedOver) {
        if (const auto view = g_DiruvaViews.GetView(FirstHandedOver - code))
            setCamera(cameraOfRoom(*view));
    } else {
        const bool byCompass = g_DirectionMode == CompassNames && -code >= FromFront && -code <= FromRight;
        Mai_FixedViewChange(FixedViewId(byCompass ? -code - FromFront + FromEast : -code));
    }
}

void chooseView(int code)
{
    changeView(QME_UNDO_VIEW_PERS, [code] { previewView(code); });
    if (code >= 0 || code == -SavedView) // a picture of the house, not just a direction
        showOwnHouseDisplay();
    showInToolbar(code);
}

void VIW_MAIN::FillViewNameList(std::optional<int> shown)
{
    MainWindow *window = MainWindow::instance();
    if (!window)
        return;
    std::vector<ViewEntry> entries = fixedViewEntries();
    for (int i = 0; i < g_DiruvaViews.GetViewCount(); ++i)
        entries.push_back({FirstHandedOver - i, g_DiruvaViews.captionOf(i)});
    QStringList captions;
    for (const ViewEntry &entry : registeredViewEntries()) {
        entries.push_back(entry);
        captions.append(QString(entry.name).replace(u'&', u"&&"_s));
    }
    window->actions().fill("ViewData", captions.mid(0, MenuEntries));

    Bar3DKV3 &bar = window->mainToolBar();
    bar.ClearList(ViewListItem);
    bar.AddListItem(ViewListItem, CurrentViewName);
    listedCodes.clear();
    for (const ViewEntry &entry : entries) {
        bar.AddListItem(ViewListItem, entry.name);
        listedCodes.push_back(entry.code);
    }
    showInToolbar(shown);
}

void lookAtPoint(const Vec3 &point)
{
    View view = currentView();
    if (const double distance = glm::distance(point, view.eye); distance > 0) {
        view.direction = (point - view.eye) / distance;
        view.distance = distance;
        viewGesture().glideTo(view);
    }
}

bool hasRoomView(int part) { return roomView(part).has_value(); }

void enterRoom(const PickHit &hit)
{
    if (const auto view = roomView(hit.part))
        changeView(QME_UNDO_VIEW_PERS, [&] { setCamera(cameraOfRoom(viewWithin(*view, hit))); });
}
