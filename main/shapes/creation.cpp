// The commands ModelCreate(0) to (10) and the tool that they arm. The base is dragged in any pane; in the perspective
// pane the height follows, and for cylinders and prisms the size of the top, each fixed by a click.

#include "controls/lengths.h"
#include "controls/numberedit.h"
#include "controls/pictures.h"
#include "engine/scene.h"
#include "main/core/house.h"
#include "main/core/panetool.h"
#include "main/foundation/events.h"
#include "main/foundation/grid.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/shapes/creationsettings.h"
#include "main/shapes/shapedraft.h"
#include "main/shapes/surroundings.h"
#include "main/uistate/uictl.h"

#include <QPainter>
#include <QPainterPath>

using namespace Qt::StringLiterals;

namespace
{

PanePoint under(int pane, QPointF position)
{
    PanePoint place;
    Qmi_GetVirtualCoordinates(pane, position.x(), position.y(), place);
    return place;
}

/// Nothing for a point behind the eye.
std::optional<QPointF> inPane(int pane, const Vec3 &point)
{
    QPointF place;
    return Qmi_GetPosInWindow(pane, point, place.rx(), place.ry()) ? std::optional(place) : std::nullopt;
}

QCursor drawingCursor(const CreationKind &kind, double pixelRatio)
{
    // A pixmap is measured in device pixels: at a ratio of 1.5 it has 54 x 54. With the ratio set,
    // all drawing below keeps to 36 x 36.
    QPixmap picture(QSize(36, 36) * pixelRatio);
    picture.setDevicePixelRatio(pixelRatio);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    // Wide white under thin black keeps the cross visible on light and dark ground. Its lines meet
    // at (9, 9), which is also the hot spot below.
    for (const QPen &pen : {QPen(Qt::white, 3), QPen(Qt::black, 1)}) {
        painter.setPen(pen);
        painter.drawLines(QList{QLine(1, 9, 17, 9), QLine(9, 1, 9, 17)});
    }
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(255, 255, 255, 220));
    painter.drawRoundedRect(QRect(15, 15, 21, 21), 4, 4);
    Pictures::icon(RX_UICTL::shapePicture(kind.number)).paint(&painter, QRect(16, 16, 19, 19));
    // The painter has to let go of the picture before the cursor takes it.
    painter.end();
    return QCursor(picture, 9, 9);
}

void paintLabel(PaneView &view, QPainter &painter, QPointF pointer, const QString &text)
{
    QRectF box(QPointF(), painter.fontMetrics().size(0, text) + QSize(14, 4));
    // Above and to the right of the pointer, then pushed back into the pane. The outer maximum has
    // the last word, so a label that is wider than the pane keeps its beginning visible.
    box.moveBottomLeft(pointer + QPointF(12, -10));
    box.moveLeft(std::max(2.0, std::min(box.left(), view.width() - box.width() - 2)));
    box.moveTop(std::max(2.0, std::min(box.top(), view.height() - box.height() - 2)));
    painter.setPen(Qt::NoPen);
    painter.setBrush(view.palette().highlight());
    painter.drawRoundedRect(box, 4, 4);
    painter.setPen(view.palette().color(QPalette::HighlightedText));
    painter.drawText(box, Qt::AlignCenter, text);
}

// The tool behind the ModelCreate commands. A left press fixes the start and hands the mouse to a
// BaseDrag; after that the button is up, move follows the pointer, and each release fixes a stage.
// The values gather in m_draft, which paint shows in all panes and finish passes on to
// createShape. The global mode says whether the tool is in hand, m_stage how far the shape has
// come.
class ShapeCreation : public PaneTool
{
public:
    void arm(const CreationKind &kind, double pixelRatio);
    void drop(const QString &why = u"形状作成を中止しました"_s);

    bool press(PaneView &view, const PaneMouse &mouse) override;
    bool move(PaneView &view, const PaneMouse &mouse) override;
    bool release(PaneView &view, const PaneMouse &mouse) override;
    // The second of two quick clicks arrives as a double click; while a height or top is being set
    // it must count as a press.
    bool doubleClick(PaneView &view, const PaneMouse &mouse) override { return isShaping() && press(view, mouse); }
    bool escape() override;
    bool isUnderWay() const override { return isShaping(); }
    std::optional<QCursor> cursor(PaneView &, const PaneMouse &) override;
    void paint(PaneView &view, QPainter &painter) override;

private:
    // The order matters: isShaping takes everything after Base for a stage without a held button.
    enum class Stage { Armed, Base, Height, TopRatio };
    class BaseDrag;

    // Not the same as Stage::Armed, which is also the resting state while another tool is in hand.
    static bool isArmed() { return g_MainMode == ModeDragCreate; }
    bool isShaping() const { return m_stage > Stage::Base; }
    std::optional<Vec3> onPlane(PanePoint place, const Vec3 &base) const;
    std::optional<Vec3> pointSeen(QPointF position) const;
    void trackBase(const PaneMouse &mouse);
    void endBase(bool moved);
    void trackHeight(const Ray &ray);
    void trackTopRatio(const Ray &ray);
    void show(const QString &label, const QString &status);
    void finish();
    void giveUp();
    static QString tooSmall();

    ShapeDraft m_draft;
    Stage m_stage = Stage::Armed;
    int m_pane = -1;
    // Kept with its ray, because trackBase places the start anew whenever the plane of the base
    // changes.
    PanePoint m_pressed;
    std::optional<Vec3> m_seenAtPress;
    QCursor m_cursor;
    QPointF m_pointer;
    QString m_label; // beside the pointer
};

// Carries the mouse from the press to the release of the base. Both flags stay set once they are,
// so a drag that returns to its start still counts as one.
class ShapeCreation::BaseDrag : public PaneDrag
{
public:
    explicit BaseDrag(ShapeCreation &tool) : m_tool(tool) {}
    void move(const PaneMouse &mouse) override
    {
        m_moved = m_moved || mouse.isMoving();
        m_meant = m_meant || mouse.hasLeftPress();
        // The shape may have been dropped by a mode change while the button is still down; what is
        // left of the drag then does nothing.
        if (m_moved && m_tool.m_stage == Stage::Base)
            m_tool.trackBase(mouse);
    }
    void release(const PaneMouse &mouse) override
    {
        // The place of the release counts as the last movement. Without a meant drag the end then
        // goes back onto the start, and endBase finds no extent to build on.
        move(mouse);
        if (!m_meant) // however much a slip measures in the house
            m_tool.m_draft.end = m_tool.m_draft.start;
        if (m_tool.m_stage == Stage::Base)
            m_tool.endBase(m_moved);
    }
    void cancel() override { m_tool.drop(); }

private:
    ShapeCreation &m_tool;
    bool m_moved = false, m_meant = false;
};

void ShapeCreation::arm(const CreationKind &kind, double pixelRatio)
{
    // This signal is also connected to drop, so an unfinished shape goes before its kind is
    // exchanged.
    emit events().cancelViewInputModes();
    // Only the address is kept, so the kinds have to outlive the tool.
    m_draft.kind = &kind;
    m_cursor = drawingCursor(kind, pixelRatio);
    // Set before the mode, since the handler of modeChanged reads it to place the check marks.
    g_DragCreateKind = kind.number;
    RX_UICTL::ChangeMode(ModeDragCreate);
    RX_MAIN::ShowCommandGuide(kind.guide);
}

/// What was dragged so far goes; the tool stays armed.
void ShapeCreation::drop(const QString &why)
{
    // The stage is reset before the redraw, so paint finds nothing to draw. A second call changes
    // nothing and leaves the status text alone.
    if (std::exchange(m_stage, Stage::Armed) != Stage::Armed)
        show({}, why);
}

// Puts the tool itself away, not only the shape under way. The message is chosen after BackToTool,
// because it depends on the tool that is in hand then.
void ShapeCreation::giveUp()
{
    drop();
    RX_UICTL::BackToTool();
    RX_UICTL::ShowStatusMessage(RX_UICTL::ToolInHand() == ModeSelect ? u"形状作成を終了し、選択に戻りました"_s
                                                                     : u"形状作成を終了しました"_s);
}

QString ShapeCreation::tooSmall()
{
    const QString text = u"大きさがないため、形状は作成されませんでした。"_s;
    // With a grid, a short drag can snap back to its starting point; so the step is named as what
    // has to be exceeded.
    if (snapStep() <= 0)
        return text;
    return text +
           u"グリッド吸着の間隔（%1 %2）より大きくドラッグしてください"_s.arg(lengthText(snapStep()), unitName());
}

void ShapeCreation::finish()
{
    // The copy and the reset come before createShape, so a drop that it may set off finds nothing
    // under way. The mode is then set again, and the tool stays armed for the next shape whether
    // or not this one was made.
    const ShapeDraft draft = m_draft;
    m_stage = Stage::Armed;
    const bool made = MDL_MAIN::createShape(draft);
    RX_UICTL::ChangeMode(ModeDragCreate);
    if (made)
        RX_MAIN::ShowCommandGuide(draft.kind->guide);
    else
        RX_UICTL::ShowStatusMessage(tooSmall());
    RX_MAIN::RedrawAllPanes();
}

void ShapeCreation::show(const QString &label, const QString &status)
{
    m_label = label;
    RX_UICTL::ShowStatusHint(status);
    RX_MAIN::RedrawAllPanes();
}

/// On that through the base point.
std::optional<Vec3> ShapeCreation::onPlane(PanePoint place, const Vec3 &base) const
{
    // The axis at right angles to the drawing plane. Only the perspective needs the ray cut with
    // the plane; elsewhere the pane's own point already has the other two coordinates.
    const int across = paneAxes(m_draft.plane).across;
    if (m_draft.inPerspective && Qmi_LinePlaneIntersect(place.ray, base, across, place.point) != 0)
        return {};
    // Set exactly and then left out of the snapping, so the point stays on the plane even if the
    // base is off the grid.
    place.point[across] = base[across];
    return RX_MAIN::SnapToGrid(place.point, RX_MAIN::Snap::ButAxis, across);
}

/// In the perspective, what lies lower than the plane.
std::optional<Vec3> ShapeCreation::pointSeen(QPointF position) const
{
    const auto hit = m_draft.inPerspective ? touchedAt(m_pane, position) : std::nullopt;
    return hit ? std::optional(hit->point) : std::nullopt;
}

bool ShapeCreation::press(PaneView &view, const PaneMouse &mouse)
{
    // In the drawing pane a press does nothing yet, since the release fixes the stage. A left
    // press in another pane finishes the shape with the values reached so far, and the middle
    // button is passed on.
    if (isShaping()) {
        if (mouse.button == Qt::LeftButton && view.pane() != m_pane)
            finish();
        return mouse.button != Qt::MiddleButton;
    }
    if (!isArmed() || mouse.button != Qt::LeftButton)
        return false;
    m_pane = view.pane();
    const bool inPerspective = m_pane == PanePerspective;
    // Only the kind is carried over; heights and ratio of the last shape go back to their
    // defaults. Outside the perspective the pane's number is the plane. Inside, PersAxis 0 gives
    // plane 2, 1 gives 0 and 2 gives 1.
    m_draft = {
        .kind = m_draft.kind, .plane = inPerspective ? (PersAxis + 2) % 3 : m_pane, .inPerspective = inPerspective};
    m_pressed = under(m_pane, mouse.position);
    const auto start = onPlane(m_pressed, MDL_MAIN::basePoint());
    if (!start) {
        RX_UICTL::ShowStatusMessage(u"視線方向が水平に近いため、パース図では新規形状作成できません。"_s);
        // The press counts as handled although nothing starts.
        return true;
    }
    // Needs the pane and the perspective flag of the new draft, so it can't move up.
    m_seenAtPress = pointSeen(mouse.position);
    m_draft.start = m_draft.end = *start;
    m_stage = Stage::Base;
    show({}, u"始点位置（%1 , %2 , %3)"_s.arg(lengthText(start->x), lengthText(start->y), lengthText(start->z)));
    view.startDrag(std::make_unique<BaseDrag>(*this));
    return true;
}

void ShapeCreation::trackBase(const PaneMouse &mouse)
{
    const bool square = mouse.modifiers & Qt::ShiftModifier, inPlan = m_draft.plane == PaneTop;
    const PanePoint pointer = under(m_pane, mouse.position);
    // Puts both ends on the plane through the given base, from the same two mouse positions. If
    // either ray misses the plane, the draft keeps its last good values.
    const auto lay = [&](const Vec3 &base) {
        const auto start = onPlane(m_pressed, base), end = onPlane(pointer, base);
        if (!start || !end) // above the horizon
            return false;
        m_draft.start = *start;
        m_draft.end = square ? MDL_MAIN::ConstrainToSquare(m_draft.plane, *start, *end) : *end;
        return true;
    };
    Vec3 base = MDL_MAIN::basePoint();
    if (!lay(base))
        return;
    // In the perspective the points really seen under the pointer are taken; where nothing was
    // met, and in the other panes, the points on the plane stand in.
    const Vec3 from = m_seenAtPress.value_or(m_draft.start), to = pointSeen(mouse.position).value_or(m_draft.end);
    const bool isWall = m_draft.kind->shape() == ShapeKind::Wall;
    if (inPlan && std::exchange(base.z, footBetween({from.x, from.y, base.z}, {to.x, to.y, base.z}, isWall)) != base.z)
        lay(base);
    if (inPlan && isWall && m_draft.hasBase() && (m_draft.inPerspective || g_BaseDir.z > 0))
        m_draft.wallHeight = wallHeightBetween(m_draft.start, m_draft.end);
    m_pointer = mouse.position;
    show(m_draft.sides(), m_draft.measures());
}

void ShapeCreation::endBase(bool moved)
{
    // A base either leads on to the height or is already enough for the shape. Without one, a
    // drag, or a click while a shape is selected, keeps the tool armed; a plain click with nothing
    // selected puts it away.
    if (m_draft.hasBase() && m_draft.needsHeight()) {
        m_stage = Stage::Height;
        // Called at once with the last pointer position, so the label shows a height before the
        // mouse moves again.
        trackHeight(under(m_pane, m_pointer).ray);
    } else if (m_draft.hasBase()) {
        finish();
    } else if (moved || EditSelection.SelectedShape >= 0) { // a slip of the hand between two shapes
        drop(tooSmall());
    } else {
        giveUp();
    }
}

void ShapeCreation::trackHeight(const Ray &ray)
{
    const int across = paneAxes(m_draft.plane).across;
    // The height is read where the pointer's ray meets this line, which rises from the end corner
    // at right angles to the plane. If they don't meet, the last height stays.
    Ray upwards{m_draft.end};
    upwards.direction[across] = 1;
    Vec3 top;
    if (Qmi_LineLineIntersect(ray, upwards, top) != 0)
        return;
    // Negative when pulled below the base; only the label drops the sign. The top is snapped and
    // not the height, so over a base off the grid the height needn't be a multiple of the step.
    m_draft.draggedHeight = RX_MAIN::SnapToGrid(top, RX_MAIN::Snap::OnlyAxis, across)[across] - m_draft.end[across];
    const QString text = u"高さ "_s + lengthText(std::abs(m_draft.draggedHeight)) + unitName();
    show(text, text);
}

void ShapeCreation::trackTopRatio(const Ray &ray)
{
    const int across = paneAxes(m_draft.plane).across;
    Vec3 middle = (m_draft.start + m_draft.end) / 2.0, pointed;
    middle[across] += m_draft.draggedHeight;
    const bool met = Qmi_LinePlaneIntersect(ray, middle, across, pointed) == 0;
    // Half the base's diagonal stands for 100 percent: with a diagonal of 1000, a pointer 300 from
    // the middle of the top gives 0.6. A ray that misses the plane of the top counts as 1.
    const double ratio = met ? 2 * glm::distance(pointed, middle) / glm::distance(m_draft.start, m_draft.end) : 1;
    // With the grid on it goes down to steps of 5 percent: 0.63 becomes 0.6, and anything under
    // 0.05 becomes 0. The top is never larger than the base.
    m_draft.topRatio = std::min(1.0, snapStep() > 0 ? std::floor(ratio * 20) / 20 : ratio);
    const QString text = u"上面比率 %1%"_s.arg(numberText(m_draft.topRatio * 100, 2));
    show(text, text);
}

bool ShapeCreation::move(PaneView &view, const PaneMouse &mouse)
{
    // The other panes show the shape, but only the one where it was begun steers it.
    if (!isShaping() || view.pane() != m_pane)
        return false;
    m_pointer = mouse.position;
    const Ray ray = under(m_pane, mouse.position).ray;
    if (m_stage == Stage::Height)
        trackHeight(ray);
    else
        trackTopRatio(ray);
    return true;
}

bool ShapeCreation::release(PaneView &, const PaneMouse &mouse)
{
    if (!isShaping() || mouse.button == Qt::MiddleButton)
        return false;
    // A button other than left or middle abandons the shape. After a height of 0 there is no top
    // to size, so even a kind with a top ratio goes straight to finish.
    if (mouse.button != Qt::LeftButton) {
        drop();
    } else if (m_stage == Stage::Height && m_draft.kind->hasTopRatio && m_draft.draggedHeight != 0) {
        m_stage = Stage::TopRatio;
        show(u"上面比率 100.00%"_s, u"上面比率 100.00%"_s);
    } else {
        finish();
    }
    return true;
}

bool ShapeCreation::escape()
{
    if (!isArmed())
        return false;
    // While a height or top is being set, the first Escape drops the shape and the next one puts
    // the tool away.
    if (isShaping())
        drop();
    else
        giveUp();
    return true;
}

std::optional<QCursor> ShapeCreation::cursor(PaneView &, const PaneMouse &)
{
    return isArmed() ? std::optional(m_cursor) : std::nullopt;
}

/// Every pane shows the body that would be made now.
void ShapeCreation::paint(PaneView &view, QPainter &painter)
{
    // The press leaves the label empty, so nothing is drawn until the base has been tracked for
    // the first time.
    if (m_stage == Stage::Armed || m_label.isEmpty())
        return;
    const std::vector<Vec3> base = m_draft.outline(false), top = m_draft.outline(true);
    QList<QLineF> lines;
    QPolygonF ground;
    const auto addLine = [&](const Vec3 &from, const Vec3 &to) {
        // A line with one end behind the eye is left out whole, as is one whose ends fall on the
        // same spot.
        if (const auto a = inPane(view.pane(), from), b = inPane(view.pane(), to); a && b && a != b)
            lines.append({*a, *b});
    };
    for (size_t i = 0; i < base.size(); ++i) {
        const size_t next = (i + 1) % base.size();
        addLine(base[i], base[next]);
        addLine(top[i], top[next]);
        // Outlines with more than 8 corners get an upright at every third only: 24 corners give 8
        // lines.
        if (base.size() <= 8 || i % 3 == 0)
            addLine(base[i], top[i]);
        if (const auto corner = inPane(view.pane(), base[i]))
            ground.append(*corner);
    }
    QColor accent = view.palette().color(QPalette::Highlight);
    painter.setRenderHint(QPainter::Antialiasing);
    for (const QPen &pen : {QPen(QColor(255, 255, 255, 170), 3.5), QPen(accent, 1.5)}) {
        painter.setPen(pen);
        painter.drawLines(lines);
    }
    accent.setAlpha(46);
    painter.setPen(Qt::NoPen);
    painter.setBrush(accent);
    // Filled only when all corners have a place in the pane; without some of them the area would
    // have a wrong outline.
    if (size_t(ground.size()) == base.size())
        painter.drawPolygon(ground);
    // m_pointer is in the coordinates of the drawing pane and means nothing in the others.
    if (view.pane() == m_pane)
        paintLabel(view, painter, m_pointer, m_label);
}

void connectCreation(Actions &actions, MainWindow &window)
{
    auto owned = std::make_unique<ShapeCreation>();
    // Taken before the ownership moves on; the handlers below keep this pointer and rely on the
    // window holding the tool.
    ShapeCreation *tool = owned.get();
    addPaneTool(window, PaneTool::Creation, std::move(owned));
    // The handler keeps a reference to the kind in the list itself, which arm then stores in the
    // draft.
    for (const CreationKind &kind : creationKinds())
        actions.on({"ModelCreate", kind.command}, [=, &kind, &window] { tool->arm(kind, window.devicePixelRatioF()); });

    QObject::connect(&events(), &ProgramEvents::modeChanged, &window, [=, &actions](MainMode former) {
        if (g_MainMode != ModeDragCreate)
            tool->drop();
        // True only on entering or leaving the drawing mode; a change from one kind to another
        // leaves the handles as they are.
        if ((former == ModeDragCreate) != (g_MainMode == ModeDragCreate)) { // every drag draws: handles would be dead
            Qmi_SetHandleSW(g_MainMode != ModeDragCreate);
            RX_MAIN::RedrawAllPanes();
        }
        // Runs on each mode change, so the check mark also moves when only the kind is new.
        for (const CreationKind &kind : creationKinds())
            actions.check({"ModelCreate", kind.command},
                          g_MainMode == ModeDragCreate && kind.number == g_DragCreateKind);
    });
    for (const auto event : {&ProgramEvents::cancelViewInputModes, &ProgramEvents::documentReplaced})
        QObject::connect(&events(), event, &window, [tool] { tool->drop(); });
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    // Base and defaults are loaded before the commands are connected, since the first press
    // already reads the base point.
    MDL_MAIN::LoadAllocateBase();
    MDL_MAIN::LoadCreationDefaults();
    connectCreation(actions, window);
});

} // namespace
