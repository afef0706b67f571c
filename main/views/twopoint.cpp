/*
 * Sets the perspective camera to a standing view, from two points in the plan or from where it is
 * now. TwoPointTool gathers eye and target through press and release, and ComputeEyeAndDirection()
 * turns them into a level view to which the camera glides. The command for touching down shares
 * its rule for the height of the eye; the one for a flat view just removes the tilt. Leaving the
 * tool clears both points, so the view is computed before that.
 */
#include "main/views/twopoint.h"

#include "engine/angles.h"
#include "engine/motion.h"
#include "engine/scene.h"
#include "engine/viewmath.h"
#include "main/core/floorplanprogram.h"
#include "main/core/house.h"
#include "main/core/networkids.h"
#include "main/core/panetool.h"
#include "main/core/viewgesture.h"
#include "main/foundation/events.h"
#include "main/foundation/settings.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"
#include "main/views/cameratool.h"
#include "main/views/cursors.h"
#include "main/views/marks.h"
#include "main/views/viewdialogs.h"

using namespace Qt::StringLiterals;

namespace
{

constexpr double DeadZone = 7; // pixels around the first click that are no direction yet

// Keeps the heading and the eye's place and sets the tilt to zero.
View levelled(View view)
{
    view.direction = -unitVector(0, toAngles(view).direction);
    return view;
}

/// Under the slope of a roof one stoops.
double eyeIn(const Space &space)
{
    constexpr double Crown = 150; // mm of head above the eyes
    // With the floor at 0 and Qmi_GetTall() at 1600, a ceiling at 2400 gives 1600 and one at 1500
    // gives 1350. One at 200 would give 50 and is raised to 150, so the eye stays above the floor.
    // An infinite ceiling sets no limit.
    return std::max(std::min(space.floor + Qmi_GetTall(), space.ceiling - Crown), space.floor + Crown);
}

void touchDown()
{
    View view = levelled(currentView());
    const Space around = spaceAt(view.eye);
    // The space around the eye counts when no storey is chosen and there is a ceiling overhead;
    // otherwise the workspace at that place gives the height.
    const bool inRoom = !isStoreyChosen() && std::isfinite(around.ceiling);
    view.eye.z = eyeIn(inRoom ? around : workspaceAt(view.eye));
    viewGesture().glideTo(view);
}

class TwoPointTool : public PaneTool
{
public:
    explicit TwoPointTool(Actions &actions) : m_actions(actions) {}

    void enter();
    bool leave();

    bool press(PaneView &view, const PaneMouse &mouse) override;
    bool move(PaneView &view, const PaneMouse &mouse) override;
    bool release(PaneView &view, const PaneMouse &mouse) override;
    // Two quick clicks arrive as a press and a double click, and the second must still give the
    // target.
    bool doubleClick(PaneView &view, const PaneMouse &mouse) override { return press(view, mouse); }
    bool escape() override { return leave(); }
    std::optional<QCursor> cursor(PaneView &view, const PaneMouse &) override;
    void paint(PaneView &view, QPainter &painter) override;

private:
    bool takes(const PaneView &view) const { return m_on && view.pane() == PaneTop; }
    bool isAway(QPointF pixel) const;

    Actions &m_actions;
    bool m_on = false;
    std::optional<Vec3> m_eye, m_target; // points of the scene, so that the plan may be scrolled in between
    // Serves the rubber line and is kept in pixels, unlike the two points.
    QPointF m_pointer;
};

void TwoPointTool::enter()
{
    emit events().cancelViewInputModes();
    // The mark is taken off until the user has agreed to the explanation; a refusal then simply
    // returns.
    m_actions.check("ViewTwoPointMenu", false);
    if (!explainClicks(u"２点指示視点設定"_s,
                       u"このウィンドウの[OK]ボタンを押したのち、\n\n"
                       "１．視点位置（どこから見るか）を%1でクリック。\n"
                       "２．視線方向（どこを見るか）を%1でクリック。\n\n"
                       "以上の手順で視点を設定してください。"_s,
                       Settings::ShowTwoViewDialog))
        return;
    if (!MainWindow::instance()->panes().isShown(PaneTop))
        SplitAMenu_CB(TwoPanesEntry);
    m_actions.check("ViewTwoPointMenu");
    m_on = true;
    VIW_MAIN::updateMouseMarks();
    RX_UICTL::ShowStatusHint(u"視点位置（どこから見るか）をクリックしてください"_s);
}

bool TwoPointTool::leave()
{
    // The result tells whether the tool was on, so that Esc and the right button pass on to others
    // when it was not. Repeated calls from the events end here.
    if (!std::exchange(m_on, false))
        return false;
    m_eye = m_target = std::nullopt;
    m_actions.check("ViewTwoPointMenu", false);
    MainWindow::instance()->panes().pane(PaneTop)->unsetCursor();
    RX_UICTL::ShowStatusMessage({});
    RX_MAIN::RedrawPane(PaneTop);
    VIW_MAIN::updateMouseMarks();
    return true;
}

// Needs m_eye. The larger of the two axes counts: 7 by 7 pixels is still at the eye, 8 by 0 is
// away. An eye without a pixel counts as not away.
bool TwoPointTool::isAway(QPointF pixel) const
{
    const QPointF way = pixel - pixelOf(PaneTop, *m_eye).value_or(pixel);
    return std::max(std::abs(way.x()), std::abs(way.y())) > DeadZone;
}

// The first press gives the eye, the next one the target; the view itself is set in release().
bool TwoPointTool::press(PaneView &view, const PaneMouse &mouse)
{
    if (!takes(view) || mouse.button != Qt::LeftButton)
        return false;
    (m_eye ? m_target : m_eye) = pointUnder(PaneTop, m_pointer = mouse.position);
    RX_UICTL::ShowStatusHint(u"視線方向（どこを見るか）をクリックしてください"_s);
    view.update();
    return true;
}

bool TwoPointTool::move(PaneView &view, const PaneMouse &mouse)
{
    if (takes(view) && m_eye) {
        m_pointer = mouse.position;
        view.update();
    }
    return false;
}

bool TwoPointTool::release(PaneView &view, const PaneMouse &mouse)
{
    if (mouse.button == Qt::RightButton)
        return leave();
    if (!takes(view) || mouse.button != Qt::LeftButton || !m_eye)
        return false;
    // A drag out of the dead zone gives both points at once. After a second press m_target is set,
    // so its release goes on even when it lies close to the eye.
    if (!m_target && !isAway(mouse.position))
        return true; // the first of two clicks
    const View standing =
        Viw_TwoPnt::ComputeEyeAndDirection(*m_eye, m_target.value_or(pointUnder(PaneTop, mouse.position)));
    // Clears m_eye and m_target, so it has to come after the view is computed.
    leave();
    VIW_MAIN::SaveCurrentView();
    viewGesture().glideTo(standing, u"２点指示視点設定"_s);
    return true;
}

std::optional<QCursor> TwoPointTool::cursor(PaneView &view, const PaneMouse &)
{
    if (!takes(view))
        return {};
    return paneCursor(m_eye ? u"view/two-points"_s : u"view/eye"_s);
}

void TwoPointTool::paint(PaneView &view, QPainter &painter)
{
    if (!takes(view) || !m_eye)
        return;
    const QPointF eye = pixelOf(PaneTop, *m_eye).value_or(m_pointer);
    if (isAway(m_pointer))
        drawLineMark(painter, {eye, m_pointer}, RubberColour, true);
    drawPointMark(painter, eye, view.palette().color(QPalette::Highlight));
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    auto owned = std::make_unique<TwoPointTool>(actions);
    TwoPointTool *tool = owned.get();
    addPaneTool(window, PaneTool::Input, std::move(owned));
    actions.onCheck("ViewTwoPointMenu", [tool](bool on) { on ? tool->enter() : void(tool->leave()); });
    actions.on("TouchDownMenu", touchDown);
    actions.on("FlatViewMenu", [] { viewGesture().glideTo(levelled(currentView())); });
    for (const auto ends : {&ProgramEvents::cancelViewInputModes, &ProgramEvents::documentReplaced})
        QObject::connect(&events(), ends, &window, [tool] { tool->leave(); });
    QObject::connect(&events(), &ProgramEvents::modeChanged, &window, [tool](MainMode former) {
        // A change to a selecting mode leaves the input running; a change to another mode ends it.
        if (g_MainMode != former && !isSelecting())
            tool->leave();
    });
});

} // namespace

View Viw_TwoPnt::ComputeEyeAndDirection(const Vec3 &from, const Vec3 &to)
{
    View view = levelled(currentView());
    Box3 box;
    Qmi_GetCurrentBoundary(box);
    const double tolerance = 0.06 * Qmi_GetUnitFactor();
    const bool same = std::abs(to.x - from.x) <= tolerance && std::abs(to.y - from.y) <= tolerance;
    // When both points fall together within the tolerance, the view turns to the middle of the
    // scene instead. The factor (1, 1, 0) drops the height, so the view stays level.
    const Vec3 way = ((same ? (box.min + box.max) * 0.5 : to) - from) * Vec3(1, 1, 0);
    // If the middle lies right at the eye too, there is no direction to take and the present
    // heading stays.
    if (way != Vec3(0)) {
        view.direction = glm::normalize(way);
        // From (0, 0) to (300, 400) the direction is (0.6, 0.8, 0), and the distance of 500 is
        // raised to 1000.
        view.distance = std::max(glm::length(way), 1000.0);
    }
    view.eye = {from.x, from.y, eyeIn(workspaceAt(from))};
    return view;
}

bool Viw_TwoPnt::IsInteriorWorkParts(int part)
{
    // Climbs until the parent is an interior; `part` is then the child directly below it, and its
    // id and flags decide. Without an interior above, the climb ends at the top with false.
    for (int parent; part >= 0 && (parent = Qmi_GetParentPartsIndex(part)) >= 0; part = parent)
        if (CommandForm::CheckInterior(parent)) {
            int id = -1, flags = 0;
            Qmi_GetWorkPartsID(part, id, flags);
            return id != -1 && !(flags & FittingFlag);
        }
    return false;
}
