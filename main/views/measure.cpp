// Measuring: two clicks, or a drag, in one pane give a distance. In the perspective it runs between points on surfaces,
// in the other panes within their plane. The pointer takes what is near it (catching.h), and else a crossing of the
// grid.

#include "controls/lengths.h"
#include "engine/scene.h"
#include "main/core/camera.h"
#include "main/core/house.h"
#include "main/core/panetool.h"
#include "main/core/placement.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/uistate/uictl.h"
#include "main/views/catching.h"
#include "main/views/cursors.h"
#include "main/views/marks.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace
{

// A press that is dragged further than this, counted as |x| + |y|, gives start and end in one go.
constexpr double DeadZone = 7; // pixels
const QColor MeasureColour(214, 84, 32);

// The point counts as hidden when the surface met through its pixel lies more than 5 nearer to the
// ray's origin than the point itself. Without that margin a corner could be hidden by its own
// surface through rounding. With the point at 3000, a surface at 2996 leaves it visible and one at
// 2990 hides it.
bool isHidden(const Vec3 &point, QPointF pixel)
{
    const auto seen = touchedAt(PanePerspective, pixel);
    return seen && seen->distance < glm::distance(rayAt(PanePerspective, pixel).origin, point) - 5;
}

// `caught` stays empty when the point comes from a bare surface, the ground or the pane's plane;
// paint() then draws no catch mark.
struct Spot {
    Vec3 point;
    std::optional<Caught> caught = {};
};

/// Nothing in the sky of the perspective; where no surface is, the ground serves.
std::optional<Spot> spotAt(int pane, QPointF pixel, const std::optional<Vec3> &from)
{
    // Outside the perspective the caught pixel is taken back to the pane's plane, so that depth
    // does not enter the measure.
    const auto taken = [pane](const Caught &caught) {
        return Spot{pane == PanePerspective ? caught.point : pointUnder(pane, caught.pixel), caught};
    };
    for (const Caught &caught : catchAround(pane, pixel, from))
        if (pane != PanePerspective || !isHidden(caught.point, caught.pixel))
            return taken(caught);
    const Vec3 under = pointUnder(pane, pixel);
    if (pane != PanePerspective) {
        // A crossing is taken when the grid snaps and the crossing is less than CatchReach pixels
        // from the pointer; otherwise the point under the pointer stands as it is.
        const Vec3 crossing = Qmi_AdjustToGrid(under, Qmi_GetGridInterval());
        const auto at = Qmi_GetGridMode() & GridSnaps ? pixelOf(pane, crossing) : std::nullopt;
        if (at && QLineF(*at, pixel).length() < CatchReach)
            return taken({Caught::Grid, crossing, *at});
    } else if (!touchedAt(pane, pixel)) {
        const Ray ray = rayAt(pane, pixel);
        // Steps along the ray to the height of the garden: from 1600 above it, with direction.z =
        // -0.5, that is -1600 / -0.5 = 3200. A level ray is given -1 and one that leads away from
        // the ground comes out negative, so both end as sky.
        const double toGround = ray.direction.z == 0 ? -1 : (gardenHeight() - ray.origin.z) / ray.direction.z;
        return toGround > 0 ? std::optional(Spot{ray.origin + ray.direction * toGround}) : std::nullopt;
    }
    return Spot{under};
}

// The sign is dropped: a way towards negative x reads like its opposite.
QString withUnit(double length) { return lengthText(std::abs(length)) + u' ' + unitName(); }

class MeasureTool : public PaneTool
{
public:
    // Forgets the line and waits for a first point. It runs on entering and on leaving the mode,
    // hence the empty hint when the mode is off. m_pointed is kept on purpose, because press()
    // reads it right after this call.
    void start()
    {
        m_pane = -1;
        m_from.reset();
        m_to.reset();
        m_fixed = false;
        RX_MAIN::RedrawAllPanes();
        RX_UICTL::ShowStatusHint(isOn() ? u"距離を測る始点をクリックしてください"_s : QString());
    }
    void toggle();

    bool press(PaneView &view, const PaneMouse &mouse) override;
    bool move(PaneView &view, const PaneMouse &mouse) override;
    bool release(PaneView &view, const PaneMouse &mouse) override;
    bool escape() override;
    std::optional<QCursor> cursor(PaneView &, const PaneMouse &) override
    {
        return isOn() ? std::optional(paneCursor(u"view/measure"_s)) : std::nullopt;
    }
    void paint(PaneView &view, QPainter &painter) override;

private:
    static bool isOn() { return g_MainMode == ModeMeasure; }
    bool isStretching() const { return m_from && !m_fixed; }
    Vec3 way() const;

    int m_pane = -1; // in which the line was begun
    // Both are set together in press(), so a start implies an end; way() and paint() rely on that.
    std::optional<Vec3> m_from, m_to;
    // Once set, the line stays in view and no longer follows the pointer; the next press begins a
    // new one.
    bool m_fixed = false;
    std::optional<Spot> m_pointed;
    int m_pointedPane = -1;
};

// The event has to go out before the mode changes. This tool listens to it as well and would
// switch itself off again if measuring were already on.
void MeasureTool::toggle()
{
    if (isOn())
        return RX_UICTL::BackToTool();
    emit events().cancelViewInputModes();
    RX_UICTL::ChangeMode(ModeMeasure);
}

/// Within the plane of an orthographic pane, wherever the others were scrolled to meanwhile.
Vec3 MeasureTool::way() const
{
    // In the top pane, from (0, 0, 0) to (3000, 4000, 500) gives (3000, 4000, 0) and so a length
    // of 5000.
    Vec3 way = *m_to - *m_from;
    if (m_pane != PanePerspective)
        way[m_pane == PaneFront ? 1 : m_pane == PaneSide ? 0 : 2] = 0;
    return way;
}

bool MeasureTool::press(PaneView &view, const PaneMouse &mouse)
{
    if (!isOn() || mouse.button != Qt::LeftButton)
        return false;
    // Brings m_pointed, and while stretching also m_to with its Shift rule, up to this very pixel;
    // the second click then has no more to do than fix the line.
    move(view, mouse);
    if (!m_pointed)
        return true;
    // A press in another pane than the one the line was begun in starts a new line there.
    if (isStretching() && view.pane() == m_pane) {
        m_fixed = true;
    } else {
        start();
        m_pane = view.pane();
        m_from = m_to = m_pointed->point;
        RX_UICTL::ShowStatusHint(u"終点をクリックしてください（Shift で軸に沿って測ります）"_s);
    }
    return true;
}

bool MeasureTool::move(PaneView &view, const PaneMouse &mouse)
{
    if (!isOn())
        return false;
    // The pane the pointer was in before may still show a catch mark, so it is redrawn before
    // m_pointedPane changes.
    if (m_pointedPane >= 0)
        RX_MAIN::RedrawPane(m_pointedPane);
    m_pointed = spotAt(m_pointedPane = view.pane(), mouse.position,
                       isStretching() && view.pane() == m_pane ? m_from : std::nullopt);
    view.update();
    if (!isStretching() || view.pane() != m_pane || !m_pointed)
        return false;
    m_to = m_pointed->point;
    // way() reads m_to, which therefore has to be set just before. For a way of (300, -1200, 40)
    // the longest axis is y: the end becomes the start with the pointer's y. On a tie x goes
    // before y, and y before z.
    if (const Vec3 size = glm::abs(way()); mouse.modifiers.testFlag(Qt::ShiftModifier)) {
        const int longest = size.x >= std::max(size.y, size.z) ? 0 : size.y >= size.z ? 1 : 2;
        m_to = m_from;
        (*m_to)[longest] = m_pointed->point[longest];
    }
    RX_UICTL::ShowStatusHint(u"距離 %1　（Ｘ %2　Ｙ %3　Ｚ %4）"_s.arg(withUnit(glm::length(way())), withUnit(way().x),
                                                                       withUnit(way().y), withUnit(way().z)));
    return false;
}

bool MeasureTool::release(PaneView &, const PaneMouse &mouse)
{
    if (!isOn() || mouse.button == Qt::MiddleButton)
        return false;
    if (mouse.button == Qt::RightButton)
        return escape();
    // A short click leaves the line open for a second one. A drag of 4 by 4 pixels counts as 8 and
    // fixes it; a line fixed by the press stays fixed.
    m_fixed = m_fixed || (m_from && mouse.fromPress.manhattanLength() > DeadZone);
    return true;
}

bool MeasureTool::escape()
{
    if (!isOn())
        return false;
    // Goes back in two steps: the first call drops a line still being stretched, the next one
    // leaves the mode.
    isStretching() ? start() : toggle();
    return true;
}

void MeasureTool::paint(PaneView &view, QPainter &painter)
{
    if (!isOn())
        return;
    const int pane = view.pane();
    if (m_pointed && m_pointed->caught && pane == m_pointedPane)
        drawCaught(painter, pane, *m_pointed->caught, MeasureColour, view.rect());
    if (!m_from || (pane != m_pane && m_pane != PanePerspective)) // only the perspective gives places in space
        return;
    const auto from = pixelOf(pane, *m_from), to = pixelOf(pane, *m_to);
    // With one end behind the eye there is no pixel to draw to, so the line is left out of this
    // pane.
    if (!from || !to)
        return;
    drawLineMark(painter, {*from, *to}, MeasureColour);
    drawPointMark(painter, *from, MeasureColour);
    drawPointMark(painter, *to, MeasureColour);
    if (pane == m_pane && *from != *to)
        drawLabel(painter, (*from + *to) / 2, withUnit(glm::length(way())), MeasureColour, view.rect());
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    auto owned = std::make_unique<MeasureTool>();
    MeasureTool *tool = owned.get();
    addPaneTool(window, PaneTool::Input, std::move(owned));
    actions.on("MeasureMenu", [tool] { tool->toggle(); });
    QObject::connect(&events(), &ProgramEvents::modeChanged, &window, [tool](MainMode former) {
        // Changes between two other modes pass by; start() runs when measuring begins or ends.
        if ((former == ModeMeasure) != (g_MainMode == ModeMeasure))
            tool->start();
    });
    QObject::connect(&events(), &ProgramEvents::cancelViewInputModes, &window, [tool] {
        if (g_MainMode == ModeMeasure)
            tool->toggle();
    });
});

} // namespace
