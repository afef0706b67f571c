/*
 * Lets the user lay a slab over the top view and shows the perspective cut to it. clsSection holds
 * the near line, a signed depth and a status; SectionTool turns clicks and drags into its points.
 * When the section is complete the tool copies it, and the copy sets the camera and the clipping
 * distances. These distances are worked out again when the view or the scene changes. The copy is
 * also what a broken-off drag returns to.
 */
#include "main/views/section.h"

#include "engine/angles.h"
#include "engine/scene.h"
#include "main/core/camera.h"
#include "main/core/panetool.h"
#include "main/foundation/events.h"
#include "main/foundation/settings.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/uictl.h"
#include "main/views/cursors.h"
#include "main/views/marks.h"
#include "main/views/viewdialogs.h"

using namespace Qt::StringLiterals;

namespace
{

constexpr double LineReach = 10, DeadZone = 7; // pixels

// Depends on the unit factor alone, not on the zoom. AddPoint() takes half of it as the least
// length and depth.
double pixelSize() { return Qmi_GetUnitFactor() / 100; }

// Below 30 degrees the way becomes level, above 60 upright, and between them diagonal with its
// length kept. (400, 100) gives (400, 0); (400, 300) has a slope of about 37 degrees and a length
// of 500 and gives about (354, 354). The signs keep the quadrant.
glm::dvec2 snapped(glm::dvec2 way)
{
    const double slope = atan2Degrees(std::abs(way.y), std::abs(way.x));
    if (slope < 30 || slope > 60)
        return slope < 30 ? glm::dvec2(way.x, 0) : glm::dvec2(0, way.y);
    return glm::sign(way) * (glm::length(way) * std::sqrt(0.5));
}

// `along` is 0 at the first end and 1 at the second; clamping it makes a point beyond an end
// measure to that end. The line must have a length, as its square is the divisor.
double distanceTo(const QLineF &line, QPointF point)
{
    const QPointF way = line.p2() - line.p1();
    const double along = QPointF::dotProduct(point - line.p1(), way) / QPointF::dotProduct(way, way);
    return QLineF(point, line.pointAt(std::clamp(along, 0.0, 1.0))).length();
}

} // namespace

// The way turned by a quarter: a line from (0, 0) to (1000, 0) gives (0, 1). A line without length
// gives zero, since it cannot be normalized.
glm::dvec2 clsSection::normal() const
{
    const glm::dvec2 way = m_end - m_start;
    return way == glm::dvec2(0) ? way : glm::normalize(glm::dvec2(-way.y, way.x));
}

// The near line moved by `depth` along the normal: 0 gives the near line itself, m_depth the far
// one.
QLineF clsSection::linePixels(double depth) const
{
    const auto pixel = [&](glm::dvec2 point) {
        return pixelOf(PaneTop, Vec3(point + normal() * depth, 0)).value_or(QPointF());
    };
    return {pixel(m_start), pixel(m_end)};
}

void clsSection::DrawRubber(QPointF pixel, bool snap)
{
    const glm::dvec2 point(pointUnder(PaneTop, pixel));
    // Signed: it is negative on the other side of the near line, so the slab may lie on either
    // side.
    const double depth = glm::dot(point - m_start, normal());
    if (m_status == Empty) {
        m_start = m_end = point;
    } else if (m_status == NearStarted) {
        m_end = m_start + (snap ? snapped(point - m_start) : point - m_start);
    } else if (m_status == MovingNear) {
        // The near line moves by `way` and the depth shrinks by as much, so the far line stays
        // where it is. With a depth of 2000 and the pointer 500 inside, the line moves by 500 and
        // 1500 remain.
        const glm::dvec2 way = normal() * depth;
        m_start += way;
        m_end += way;
        // The branch after this one serves NearGiven and MovingFar; a complete section is left
        // untouched by the pointer.
        m_depth -= depth;
    } else if (m_status != Complete) {
        m_depth = depth;
    }
}

void clsSection::AddPoint(QPointF pixel, bool snap)
{
    // The geometry of this click has to be worked out under the old status, before the status
    // moves on.
    DrawRubber(pixel, snap);
    if (m_status == Empty)
        m_status = NearStarted;
    else if (m_status == NearStarted)
        m_status = glm::distance(m_start, m_end) > pixelSize() / 2 ? NearGiven : NearStarted;
    else if (std::abs(m_depth) > pixelSize() / 2)
        m_status = Complete;
}

void clsSection::Redraw(QPainter &painter) const
{
    if (m_status == Empty)
        return;
    const QColor fixed = Qt::blue;
    const QLineF near = linePixels(0), far = linePixels(m_depth);
    drawLineMark(painter, near, m_status == NearStarted || m_status == MovingNear ? RubberColour : fixed);
    if (m_status == NearStarted)
        return drawPointMark(painter, near.p1(), fixed);
    drawLineMark(painter, far, m_status == NearGiven || m_status == MovingFar ? RubberColour : fixed);
    // The arrow shows the direction of sight, and is left out when the lines are 14 pixels or less
    // apart, where it would have no room.
    if (const QLineF sight(near.center(), far.center()); sight.length() > 2 * DeadZone)
        drawLineMark(painter, sight, RubberColour, true);
}

clsSection::Line clsSection::CheckSectionLine(QPointF pixel) const
{
    if (m_status != Complete)
        return NoLine;
    const double near = distanceTo(linePixels(0), pixel), far = distanceTo(linePixels(m_depth), pixel);
    // When both lines are equally near, the near one is taken.
    return std::min(near, far) >= LineReach ? NoLine : near <= far ? NearLine : FarLine;
}

// The status alone changes here; DrawRubber() then moves the line, and AddPoint() sets the section
// back to Complete.
bool clsSection::EditSection(QPointF pixel)
{
    const Line line = CheckSectionLine(pixel);
    if (line != NoLine)
        m_status = line == NearLine ? MovingNear : MovingFar;
    return line != NoLine;
}

bool clsSection::CalcSectionView() const
{
    if (m_status != Complete)
        return false;
    Box3 box;
    Qmi_GetCurrentBoundary(box);
    Camera camera = cameraOf();
    View &view = camera.view;
    const double width = glm::distance(m_start, m_end);
    view.direction = Vec3(normal() * glm::sign(m_depth), 0);
    // Steps back until the near line spans the field of view: a width of 4000 at 60 degrees gives
    // 2000 / tan(30°), about 3464. The eye stands that far before the middle of the line, at half
    // the height of the scene's boundary, and looks towards the far line.
    view.distance = width / 2 / std::tan(glm::radians(view.fieldOfView / 2));
    view.eye = Vec3((m_start + m_end) / 2.0, (box.min.z + box.max.z) / 2) - view.direction * view.distance;
    camera.extent = {width, 0};
    setCamera(camera);
    // Must follow setCamera(), because it reads the current view.
    applyClipping();
    return true;
}

void clsSection::applyClipping() const
{
    const View view = currentView();
    const Vec3 near((m_start + m_end) / 2.0, view.eye.z + view.direction.z * view.distance);
    // `a` is how far the near line lies before the eye, measured along the view; `b` is the same
    // for the far line, and adds or takes away the depth depending on whether the slab runs with
    // the view or against it. With a = 3464 and a depth of 2000 ahead, the cuts are at 3464 and
    // 5464. Seen from behind, b is the smaller, hence min and max. The floors of 1 and 2 keep the
    // cuts before the eye and in order.
    const double a = glm::dot(near - view.eye, view.direction);
    const double b = a + std::copysign(m_depth, glm::dot(normal() * m_depth, glm::dvec2(view.direction)));
    Qmi_SetFixedNearClip(std::max(std::min(a, b), 1.0));
    Qmi_SetFixedFarClip(std::max({a, b, 2.0}));
}

namespace
{

constexpr const char *SectionMenu = "DispModeMenu(5)";

/// The section of the perspective pane: its input, and afterwards its lines, which can be dragged.
class SectionTool : public PaneTool
{
public:
    explicit SectionTool(Actions &actions) : m_actions(actions) {}
    void enter();
    bool leave();
    void cut()
    {
        if (m_cutting)
            m_cutting->applyClipping();
    }

    bool press(PaneView &view, const PaneMouse &mouse) override;
    bool move(PaneView &view, const PaneMouse &mouse) override;
    bool release(PaneView &view, const PaneMouse &mouse) override;
    // The second press of a quick pair arrives as a double click; without this a fast second point
    // would be lost. On a complete section it does nothing.
    bool doubleClick(PaneView &view, const PaneMouse &mouse) override { return isAsking() && press(view, mouse); }
    bool escape() override;
    std::optional<QCursor> cursor(PaneView &view, const PaneMouse &mouse) override;
    void paint(PaneView &view, QPainter &painter) override
    {
        if (m_section && view.pane() == PaneTop)
            m_section->Redraw(painter);
    }

private:
    // True during the first input and also while a line is being dragged.
    bool isAsking() const { return m_section && m_section->GetStatus() != clsSection::Complete; }
    void addPoint(const PaneMouse &mouse);
    void guide();

    Actions &m_actions;
    std::optional<clsSection> m_section, m_cutting; // as the user works on it; as the pane shows it
};

void SectionTool::enter()
{
    // Must come before m_section is filled: this tool's own leave() answers the event and would
    // clear it again.
    emit events().cancelViewInputModes();
    const bool wanted = explainClicks(u"断面指定"_s,
                                      u"このウインドウの[OK]ボタンを押したのち、\n\n"
                                      "1. 手前の断面位置の始点を%1でクリック。\n"
                                      "2. 終点を%1でクリック。\n"
                                      "3. 奥の断面位置を%1でクリック。\n\n"
                                      "以上の手順で視点を設定してください。"_s,
                                      Settings::ShowSectionDialog);
    m_actions.check(SectionMenu, wanted);
    if (!wanted)
        return;
    if (g_SplitMode != LayoutFour && g_SplitMode != LayoutTwo)
        SplitAMenu_CB(TwoPanesEntry);
    m_section.emplace();
    guide();
}

bool SectionTool::leave()
{
    if (!m_section)
        return false;
    // Clipping was turned on only if a section had been completed.
    if (m_cutting)
        Qmi_SetClippingMode(0);
    m_section = m_cutting = std::nullopt;
    m_actions.check(SectionMenu, false);
    RX_UICTL::ShowStatusMessage({});
    RX_MAIN::RedrawAllPanes();
    return true;
}

void SectionTool::guide()
{
    // In the order of SectionStatus from Empty to Complete. The two moving states lie beyond the
    // list, and value() gives an empty hint for them.
    const QStringList steps = {u"手前の断面位置の始点をクリックしてください"_s,
                               u"終点をクリックしてください（Shift で45°ごと）"_s,
                               u"奥の断面位置をクリックしてください"_s, u"断面の線はドラッグで動かせます"_s};
    RX_UICTL::ShowStatusHint(steps.value(m_section->GetStatus()));
    RX_MAIN::RedrawPane(PaneTop);
}

void SectionTool::addPoint(const PaneMouse &mouse)
{
    m_section->AddPoint(mouse.position, mouse.modifiers.testFlag(Qt::ShiftModifier));
    if (!isAsking()) {
        // The copy has to be made first, as the view is calculated from it.
        m_cutting = m_section;
        changeView(QME_UNDO_VIEW_PERS, [this] { m_cutting->CalcSectionView(); });
    }
    guide();
}

bool SectionTool::press(PaneView &view, const PaneMouse &mouse)
{
    if (!m_section || view.pane() != PaneTop || mouse.button != Qt::LeftButton)
        return false;
    // On a complete section a press that misses both lines returns false and is left to others.
    if (!isAsking())
        return m_section->EditSection(mouse.position);
    addPoint(mouse);
    return true;
}

bool SectionTool::move(PaneView &view, const PaneMouse &mouse)
{
    if (isAsking() && view.pane() == PaneTop) {
        m_section->DrawRubber(mouse.position, mouse.modifiers.testFlag(Qt::ShiftModifier));
        view.update();
    }
    return false;
}

bool SectionTool::release(PaneView &view, const PaneMouse &mouse)
{
    if (mouse.button == Qt::RightButton)
        return escape();
    if (!isAsking() || view.pane() != PaneTop || mouse.button != Qt::LeftButton)
        return false;
    // A drag gives its end as a point too, so press, drag and release can draw the near line or
    // move a line in one go.
    if (std::max(std::abs(mouse.fromPress.x()), std::abs(mouse.fromPress.y())) > DeadZone)
        addPoint(mouse);
    // Still asking although a section is shown means that the line was not put down, for instance
    // because the drag left the slab too thin; escape() then brings back the section shown.
    return !m_cutting || !isAsking() || escape(); // a line that was only touched stays where it was
}

bool SectionTool::escape()
{
    if (!isAsking())
        return false;
    // During the first input there is nothing to return to, so the tool ends. During a drag the
    // last complete section comes back.
    if (!m_cutting)
        return leave();
    m_section = m_cutting;
    guide();
    return true;
}

std::optional<QCursor> SectionTool::cursor(PaneView &view, const PaneMouse &mouse)
{
    if (!m_section || view.pane() != PaneTop)
        return {};
    if (isAsking() && !m_cutting)
        return paneCursor(u"display/section"_s);
    if (isAsking() || m_section->CheckSectionLine(mouse.position) != clsSection::NoLine)
        return Qt::SizeAllCursor;
    return {};
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    auto owned = std::make_unique<SectionTool>(actions);
    SectionTool *tool = owned.get();
    addPaneTool(window, PaneTool::Input, std::move(owned));
    actions.onCheck(SectionMenu, [tool](bool on) { on ? tool->enter() : void(tool->leave()); });
    for (const auto ends : {&ProgramEvents::cancelViewInputModes, &ProgramEvents::documentReplaced})
        QObject::connect(&events(), ends, &window, [tool] { tool->leave(); });
    // The engine cuts at distances from the eye; the slab stays where it is when the eye moves.
    for (const auto moved : {&ProgramEvents::viewChanged, &ProgramEvents::sceneChanged})
        QObject::connect(&events(), moved, &window, [tool] { tool->cut(); });
});

} // namespace
