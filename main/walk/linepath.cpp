/*
 * Collects clicks in the plan as eye positions and turns them into a path of timed views in the
 * engine. Each click gets its height from the point before it and takes the camera there at once,
 * so that the perspective shows the view. Ending the drawing runs through finish(), which may ask
 * for an eye height, lets build() write the views and then clears the points. The menu, the
 * program's events and the two public functions reach the one tool through the pointer `tool`.
 */
#include "main/walk/linepath.h"

#include "controls/fielddialog.h"
#include "engine/motion.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/camera.h"
#include "main/core/changes.h"
#include "main/core/panetool.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/settings.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/uistate/uictl.h"
#include "main/views/cameratool.h"
#include "main/views/cursors.h"
#include "main/views/marks.h"
#include "main/views/viewdialogs.h"
#include "main/walk/floors.h"
#include "main/walk/footway.h"
#include "main/walk/frametimer.h"
#include "main/walk/headturns.h"
#include "main/walk/paths.h"
#include "main/walk/playback.h"
#include "main/walk/walkevents.h"
#include "main/walk/walking.h"
#include "main/walk/warp.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;
using namespace Walk;

namespace
{

constexpr double DeadZone = 7; // pixels around a point that are no new one
constexpr double Pace = 500;   // mm in a second
constexpr int StraightLines = 1;

// Points are kept as eyes but their way is sought at the feet. The two functions cancel each other
// out only while the engine's eye height stays the same.
Vec3 eyeAbove(const Vec3 &foot) { return foot + Vec3(0, 0, Qmi_GetTall()); }
Vec3 footBelow(const Vec3 &eye) { return eye - Vec3(0, 0, Qmi_GetTall()); }

struct PlayChoice {
    double eyeHeight;
    bool play;
};

// The path is made whatever the answer: the height is returned even if the dialog is cancelled,
// and only playing depends on its acceptance. The tick for playing is remembered in both cases.
PlayChoice Viw_LinePathPlayForm(QWidget *owner)
{
    enum { Adult, Child, Any };
    int who = method() == Method::Adult ? Adult : method() == Method::Child ? Child : Any;
    // Brought into the range of the field below, since a flying method may have an eye height
    // outside it.
    double height = std::clamp(eyeHeightOf(method()), 400.0, 9999.0);
    bool playNow = settingNumber("Environment", "LinePathPlayNow", 1) != 0;

    FieldDialog dialog(owner);
    dialog.setWindowTitle(u"軌跡の再生"_s);
    FieldSet &fields = dialog.fields();
    QGridLayout *grid = fieldGrid();
    const auto choose = [&](int chosen) {
        who = chosen;
        if (who != Any)
            height = eyeHeightOf(who == Adult ? Method::Adult : Method::Child);
    };
    int row = 0;
    for (QRadioButton *option : fields.options({u"大人"_s, u"子供"_s, u"任意の高さ"_s}, [&] { return who; }, choose))
        grid->addWidget(option, row++, 0);
    NumberEdit *tall = fields.length(height, 400, 9999);
    // The number of the choice serves as its row too, which puts the field beside the third
    // button.
    grid->addWidget(tall, Any, 1);
    fields.onShow([&] { tall->setEnabled(who == Any); });
    auto *content = new QVBoxLayout;
    content->addWidget(framed(u"目線の高さ"_s, grid));
    content->addWidget(fields.check(u"すぐに再生する"_s, playNow));
    dialog.setContent(content, true);
    const bool accepted = dialog.Execute();
    setSetting("Environment", "LinePathPlayNow", playNow);
    return {height, accepted && playNow};
}

class LinePathTool : public PaneTool
{
public:
    explicit LinePathTool(MainWindow &window) : m_window(window) {}

    bool isOn() const { return m_on; }
    void enter();
    /// With `ask`, the user chooses the eye height and may play the path at once.
    bool finish(bool ask);
    void forget();

    bool press(PaneView &view, const PaneMouse &mouse) override
    {
        if (!takes(view) || mouse.button != Qt::LeftButton)
            return false;
        // Only the first point is set on pressing; the others are set on release. So a line can be
        // drawn by dragging as well: press for its start, let go at its end. A plain first click
        // adds just one point, because its release lies within the dead zone.
        if (m_eyes.empty())
            add(mouse.position);
        return true;
    }
    bool move(PaneView &view, const PaneMouse &mouse) override
    {
        if (takes(view) && !m_eyes.empty()) {
            m_pointer = mouse.position;
            view.update();
        }
        return false;
    }
    bool release(PaneView &view, const PaneMouse &mouse) override
    {
        // The right button ends the drawing in whichever pane it is released, while points are
        // taken only in the plan.
        if (m_on && mouse.button == Qt::RightButton)
            return finish(true);
        if (!takes(view) || mouse.button != Qt::LeftButton)
            return false;
        if (!m_eyes.empty() && isAway(mouse.position))
            add(mouse.position);
        return true;
    }
    bool doubleClick(PaneView &view, const PaneMouse &mouse) override
    {
        return takes(view) && mouse.button == Qt::LeftButton && finish(true);
    }
    bool key(PaneView &, const QKeyEvent &key) override
    {
        if (!m_on || key.key() != Qt::Key_Backspace)
            return false;
        // The key is taken even when no point is left, and the drawing stays on.
        if (!m_eyes.empty())
            m_eyes.pop_back();
        lookFromLastPoint();
        return true;
    }
    // Escape keeps what has been drawn and asks like the right click; it does not throw the points
    // away.
    bool escape() override { return finish(true); }
    std::optional<QCursor> cursor(PaneView &view, const PaneMouse &) override
    {
        return takes(view) ? std::optional(paneCursor(u"toolbar/scpath"_s)) : std::nullopt;
    }
    void paint(PaneView &view, QPainter &painter) override;

private:
    bool takes(const PaneView &view) const { return m_on && view.pane() == PaneTop; }
    QPointF pixel(size_t point) const { return pixelOf(PaneTop, m_eyes[point]).value_or(m_pointer); }
    // Needs at least one point. The zone is a square: with 7 pixels, an offset of (7, 7) is still
    // the same point and (8, 0) is a new one.
    bool isAway(QPointF from) const
    {
        const QPointF way = from - pixel(m_eyes.size() - 1);
        return std::max(std::abs(way.x()), std::abs(way.y())) > DeadZone;
    }
    void add(QPointF at)
    {
        const Vec3 clicked = pointUnder(PaneTop, m_pointer = at);
        const Vec3 above(clicked.x, clicked.y, currentView().eye.z); // where he starts on the floor that he stands on
        // The first point starts at the camera's height over the clicked place, a later one at the
        // point before it. Thus a click beyond the stairs finds the floor to which they lead, not
        // just the one below the camera.
        m_eyes.push_back(eyeAbove(footAt(footBelow(m_eyes.empty() ? above : m_eyes.back()), clicked)));
        lookFromLastPoint();
    }
    View viewAt(size_t point) const;
    void lookFromLastPoint();
    int build();
    void showState();

    MainWindow &m_window;
    // There is something to save from two points on. build() leaves the points and `m_on` as they
    // are, so it can be called in the middle of a drawing.
    const UnfinishedWork m_work{[this] { return m_eyes.size() > 1; }, [this] { build(); }};
    bool m_on = false;
    std::vector<Vec3> m_eyes; // points of the scene, so that the plan may be scrolled in between
    QPointF m_pointer;
};

void LinePathTool::enter()
{
    // This must come before `m_on` is set, because EndLinePath() listens to the same signal and
    // would end the new drawing at once. If one is already going on, it is finished here.
    emit events().cancelViewInputModes();
    // Stays off if one of the returns below is taken; showState() ticks it once the drawing has
    // really begun.
    m_window.actions().check("LeadMenu(0)", false);
    if (!explainClicks(u"軌跡作成"_s,
                       u"このウインドウの[OK]ボタンを押したのち、\n\n"
                       "１．%1で左クリックし、通過する点を決めていく。\n"
                       "２．決め終わったら、%1で右クリック。\n\n"
                       "以上の手順で、軌跡が作成されます。"_s,
                       Settings::ShowLinePathDialog))
        return;
    if (!m_window.panes().isShown(PaneTop) || !m_window.panes().isShown(PanePerspective))
        lendLayout(LayoutTwo);
    if (!isWalking() && !startWalking())
        return;
    if (!walksOnFloors())
        SetWalkThroughHeight(Method::Adult);
    // The change of method may have started a landing. It has to be over before the first click,
    // which takes its height from the current view.
    finishWarp();
    m_on = true;
    Qmi_SetCurrentLead(-1);
    showState();
    RX_UICTL::ShowStatusHint(u"左クリック:軌跡を描く BackSpace:１つ戻る 右クリック:作成終了"_s);
}

void LinePathTool::showState()
{
    m_window.actions().check("LeadMenu(0)", m_on);
    m_window.panes().pane(PaneTop)->unsetCursor();
    VIW_MAIN::updateMouseMarks();
    RX_MAIN::RedrawPanesNoPers();
    emit walkEvents().changed();
}

void LinePathTool::forget()
{
    // Makes no path: the points belong to the scene that has just been replaced.
    m_eyes.clear();
    if (std::exchange(m_on, false))
        showState();
}

bool LinePathTool::finish(bool ask)
{
    if (!m_on)
        return false;
    // With fewer than two points or without a question this height stands, and the correction
    // further down comes to 0.
    PlayChoice choice{Qmi_GetTall(), false};
    if (ask && m_eyes.size() > 1) {
        m_pointer = pixel(m_eyes.size() - 1); // the line goes no further
        choice = Viw_LinePathPlayForm(&m_window);
    }
    if (!std::exchange(m_on, false)) // it has ended under the question
        return true;
    UndoRecord record(QME_UNDO_REGISTER_VIEW, u"軌跡作成"_s);
    const int lead = build();
    View view;
    // The views were built at the walker's eye height and are now shifted to the chosen one: from
    // 1500 to 1000, each eye sinks by 500. As all shift alike, the distances and so the times stay
    // right.
    for (int key = 0; Qmi_GetView(lead, key, view) >= 0; ++key) {
        view.eye.z += choice.eyeHeight - Qmi_GetTall();
        Qmi_SetView(lead, key, view);
    }
    record.keep();
    m_eyes.clear();
    showState();
    RX_UICTL::ShowStatusMessage({});
    if (lead < 0) {
        RefreshCombBox();
        return true;
    }
    ReplaceCombBox(lead);
    emit events().sceneChanged();
    if (ask)
        SetPlayWalkIndex(lead);
    // Can be true only after the question, so the new path has already been selected for playing.
    if (choice.play)
        playOrPause();
    return true;
}

/// Each point looks along the line that leaves it, the last one along the line that has led to it.
View LinePathTool::viewAt(size_t point) const
{
    View view = withPitch(currentView(), 0);
    view.eye = m_eyes[point];
    if (m_eyes.size() < 2)
        return view;
    // With three points, the first looks from 0 to 1 and both others from 1 to 2. The height is
    // left out of the direction so that the view stays level on stairs.
    const size_t from = std::min(point, m_eyes.size() - 2);
    return lookingAt(view, view.eye + (m_eyes[from + 1] - m_eyes[from]) * Vec3(1, 1, 0));
}

void LinePathTool::lookFromLastPoint()
{
    if (!m_eyes.empty()) {
        // A glide still under way would pull the camera off the point again. The jump is reported
        // before the camera moves, so that the sensors on the way there stay quiet.
        cancelWarp();
        eyeJumped();
        Qmi_SetPanning(0, 0);
        moveCamera(viewAt(m_eyes.size() - 1));
        Mai_ChangeFloorTabByHeight(m_eyes.back().z);
    }
    RX_MAIN::RedrawPane(PaneTop);
}

/// -1 when there is no line.
int LinePathTool::build()
{
    const QString name = newPathName();
    const int lead = m_eyes.size() < 2 ? -1 : Qmi_CreateLead();
    if (lead < 0)
        return -1;
    Qmi_SetLeadType(lead, StraightLines);
    View view = viewAt(0);
    // Only the first view bears the name of the path; the views after it have theirs cleared.
    view.name = name;
    Qmi_InsertViewWithTime(lead, view, 0);
    for (size_t i = 1; i < m_eyes.size(); ++i) {
        // One line may need several views, since its height changes at steps and stairs. The last
        // place is the clicked point itself.
        const std::vector<Vec3> feet = footWay(footBelow(m_eyes[i - 1]), footBelow(m_eyes[i]));
        for (const Vec3 &foot : feet) {
            const Vec3 before = view.eye;
            // Views within the line look along it; the one at its end already looks along the next
            // line.
            view = viewAt(&foot == &feet.back() ? i : i - 1);
            view.eye = eyeAbove(foot);
            view.name.clear();
            // The time is that for the piece since the view before, with its rise included: 1500
            // mm take 3 seconds.
            Qmi_InsertViewWithTime(lead, view, glm::distance(before, view.eye) / Pace);
        }
    }
    return lead;
}

void LinePathTool::paint(PaneView &view, QPainter &painter)
{
    if (!takes(view) || m_eyes.empty())
        return;
    const QColor accent = view.palette().color(QPalette::Highlight);
    for (size_t i = 1; i < m_eyes.size(); ++i)
        drawLineMark(painter, {pixel(i - 1), pixel(i)}, accent);
    // The same test as on release, so the dashed line appears just when letting go would set a
    // point.
    if (isAway(m_pointer))
        drawLineMark(painter, {pixel(m_eyes.size() - 1), m_pointer}, RubberColour, true);
    for (size_t i = 0; i < m_eyes.size(); ++i)
        drawPointMark(painter, pixel(i), accent);
}

// The window's tools own the object; this is cleared with the window, after which the public
// functions return false.
LinePathTool *tool = nullptr; // while there is a window

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    auto owned = std::make_unique<LinePathTool>(window);
    tool = owned.get();
    addPaneTool(window, PaneTool::Input, std::move(owned));
    actions.onCheck("LeadMenu(0)", [](bool on) { on ? tool->enter() : void(tool->finish(true)); });
    // Another input mode ends the drawing without a question, but its path is still made.
    QObject::connect(&events(), &ProgramEvents::cancelViewInputModes, &window, Viw_LinePath::EndLinePath);
    QObject::connect(&events(), &ProgramEvents::sceneInitialized, &window, [] { tool->forget(); });
    QObject::connect(&window, &QObject::destroyed, [] { tool = nullptr; });
});

} // namespace

bool Viw_LinePath::isDrawing() { return tool && tool->isOn(); }

bool Viw_LinePath::EndLinePath() { return tool && tool->finish(false); }
