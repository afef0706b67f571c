// Selecting in the panes. A press takes the nearest object and may drag it at once; further clicks at the same place,
// or the space key, go on to what lies behind it. Shift or Ctrl adds to the selection and takes out of it. Ground,
// floors and rooms are taken by a click where nothing else is; until then a drag there moves the camera. With the
// tools for looking in hand, a click selects too, and only what is selected can be dragged.

#include "engine/files.h"
#include "main/core/camera.h"
#include "main/core/house.h"
#include "main/core/panetool.h"
#include "main/core/placement.h"
#include "main/core/surface.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/grid.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/parts/handledrag.h"
#include "main/parts/moving.h"
#include "main/parts/picking.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"
#include "main/views/cameratool.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace
{

bool isLooking() { return RX_UICTL::ToolInHand() == ModeView; }

/// Under a property window the selection stays, but it can be dragged.
bool isPlacing() { return isSelecting() || inMode(ModePartDialog, ModeShapeDialog, ModeGroupPlacement); }

bool extendsSelection(const PaneMouse &mouse) { return mouse.modifiers & (Qt::ShiftModifier | Qt::ControlModifier); }

bool isSelected(const ObjectHit &hit) { return std::ranges::count(PRT_ALOC::Selected(), hit.object) > 0; }

double sizeOf(const SceneObject &object)
{
    const Box3 box = object.viewBox();
    return glm::distance(box.min, box.max);
}

struct Place {
    int pane = -1;
    QPointF position;
} lastClick;

bool isAtLastClick(int pane, QPointF position)
{
    return lastClick.pane == pane && (lastClick.position - position).manhattanLength() <= 4;
}

/// A selected part in whose frame the pointer is, though it meets only the larger floor there: within the bend of a
/// staircase or between the legs of a table.
std::optional<ObjectHit> selectedAround(const SceneObject &nearest, int pane, QPointF position)
{
    if (pane == PanePerspective || !nearest.isShape())
        return {};
    const int depth = fixedAxis(pane), u = (depth + 1) % 3, v = (depth + 2) % 3;
    const auto area = [&](const Box3 &box) { return (box.max[u] - box.min[u]) * (box.max[v] - box.min[v]); };
    const Vec3 under = rayAt(pane, position).origin;
    for (const SceneObject &object : PRT_ALOC::Selected()) {
        const Box3 box = object.viewBox();
        const auto within = [&](int axis) { return box.min[axis] <= under[axis] && under[axis] <= box.max[axis]; };
        if (!object.isShape() && within(u) && within(v) && area(box) <= area(nearest.viewBox())) {
            Vec3 point = under;
            point[depth] = (box.min[depth] + box.max[depth]) / 2;
            return ObjectHit{object, point};
        }
    }
    return {};
}

/// The selected object under the pointer, if the user means it and not the nearest one: a window also through its
/// wall, but a floor through a chair only where repeated clicks have gone down to it.
std::optional<ObjectHit> meantSelection(const SceneObject &nearest, int pane, QPointF position)
{
    const auto selected = RX_SELECT::FindNear(pane, position, PRT_ALOC::Selected());
    if (!selected)
        return selectedAround(nearest, pane, position);
    const bool meant = selected && (isAtLastClick(pane, position) || sizeOf(selected->object) <= sizeOf(nearest));
    return meant ? selected : std::nullopt;
}

std::optional<HandleHit> handleAt(const PaneView &view, const PaneMouse &mouse)
{
    HandleHit handle;
    if (Qmi_SelectHandle(rayAt(view.pane(), mouse.position), handle) < 0 || handle.kind == HandleBody)
        return {};
    return handle;
}

std::optional<QPointF> inPane(int pane, const Vec3 &point)
{
    QPointF place;
    return Qmi_GetPosInWindow(pane, point, place.rx(), place.ry()) ? std::optional(place) : std::nullopt;
}

void tellOtherTab(int pane, QPointF position)
{
    if (const QString tab = RX_SELECT::TabToSelect(pane, position); !tab.isEmpty())
        RX_UICTL::ShowStatusMessage(
            u"今のタブでは選べません。選ぶには、上のタブを［%1］に切り替えてください"_s.arg(tab));
}

/// A drag leaves what is locked, and what holds things until it is selected; with the tools for looking in hand all
/// that isn't selected, and then only furniture is worth a word.
void tellHowToMove(const SceneObject &object)
{
    if (isLooking() && (object.isShape() || object.isLocked() || !isThing(object)))
        return;
    const QString how = object.isLocked()
                            ? u"「%1」はロックされています。動かすには、［編集］の［ロック］をオフにします"_s
                            : u"「%1」を動かすには、クリックして選んでからドラッグします"_s;
    RX_UICTL::ShowStatusMessage(how.arg(object.name()));
}

/// With a wall the user takes the house.
bool takesHouse(const std::vector<SceneObject> &objects)
{
    return std::ranges::any_of(objects,
                               [](const SceneObject &object) { return isWallShape(object.model, object.shape); });
}

/// What Shift adds or takes out. Of a house, further clicks at the same place also reach what its roof covers.
SceneObject nextToToggle(const std::vector<ObjectHit> &hits, int pane, QPointF position)
{
    const SceneObject &nearest = hits[0].object;
    if (isThing(nearest) || !isAtLastClick(pane, position) || !takesHouse(PRT_ALOC::Selected()))
        return nearest;
    const auto next = std::ranges::find_if(hits, [](const ObjectHit &hit) {
        return !isThing(hit.object) && std::ranges::none_of(PRT_ALOC::Selected(), [&](const SceneObject &selected) {
            return selected == hit.object || (hit.object.isShape() && isPartWithin(hit.object.frame(), selected.part));
        });
    });
    return next != hits.end() ? next->object : nearest;
}

class SelectTool : public PaneTool
{
public:
    bool press(PaneView &view, const PaneMouse &mouse) override;
    bool click(PaneView &view, const PaneMouse &mouse) override;
    bool doubleClick(PaneView &view, const PaneMouse &mouse) override;
    bool move(PaneView &view, const PaneMouse &mouse) override;
    bool key(PaneView &view, const QKeyEvent &key) override;
    bool escape() override;
    std::optional<QCursor> cursor(PaneView &view, const PaneMouse &mouse) override;
    void paint(PaneView &view, QPainter &painter) override;

private:
    void selectNext(int pane, QPointF position);
    void toggle(const SceneObject &object);
    void nudge(const Movement &movement, const Vec3 &direction, bool overFloor, bool held);

    enum class Click {
        Nothing,
        Deselect,
        Next,
        Nearest
    } m_click = Click::Nothing; // what the press leaves to the click
    Place m_pointer;
    std::vector<SceneObject> m_atPress; // selected by or before the last press
    std::optional<Movement> m_nudging;
    Vec3 m_nudged{0, 0, 0};
    int m_nudgeStep = -1;
};

bool SelectTool::press(PaneView &view, const PaneMouse &mouse)
{
    m_click = Click::Nothing;
    const int pane = view.pane();
    if (mouse.button != Qt::LeftButton || !isPlacing())
        return false;
    const auto leaveToCamera = [&](Click click) {
        m_click = click;
        return false;
    };
    m_atPress.clear();
    if (VIW_MAIN::grabsCamera(pane, mouse.position))
        return leaveToCamera(Click::Nearest);
    const auto drag = [&](HandleHit handle, const Vec3 &point) {
        m_atPress = PRT_ALOC::Selected();
        auto started = selectionDrag(pane, mouse, handle, point);
        if (!started) { // over locked things the mouse moves the camera
            if (isSelecting() && !m_atPress.empty())
                tellHowToMove(m_atPress[0]);
            return false;
        }
        view.startDrag(std::move(started));
        return true;
    };
    const auto dragSelected = [&](HandleHit handle, const Vec3 &point) {
        view.expectDrag();
        return drag(handle, point);
    };
    const bool choosesMore =
        isSelecting() && extendsSelection(mouse) && !RX_SELECT::SelectAt(pane, mouse.position).empty();
    if (const auto handle = handleAt(view, mouse); handle && !choosesMore)
        return dragSelected(*handle, {});

    if (!isSelecting()) {
        const auto selected = RX_SELECT::FindNear(pane, mouse.position, PRT_ALOC::Selected());
        return selected && dragSelected({}, selected->point);
    }
    rememberSurface(pane, mouse.position);
    const std::vector<ObjectHit> hits = RX_SELECT::SelectAt(pane, mouse.position);
    if (hits.empty())
        return leaveToCamera(extendsSelection(mouse) ? Click::Nothing : Click::Deselect);
    if (extendsSelection(mouse) && !inMode(ModeView)) {
        toggle(nextToToggle(hits, pane, mouse.position));
        return true;
    }
    if (const auto selected = meantSelection(hits[0].object, pane, mouse.position)) {
        m_click = isAtLastClick(pane, mouse.position) && g_MainMode != ModeGroupSelected ? Click::Next : Click::Nearest;
        return dragSelected({}, selected->point);
    }
    if (isLooking() || !isThing(hits[0].object)) {
        tellHowToMove(hits[0].object);
        return leaveToCamera(Click::Nearest);
    }
    PRT_ALOC::Select({hits[0].object});
    return drag({}, hits[0].point);
}

bool SelectTool::click(PaneView &view, const PaneMouse &mouse)
{
    if (!isSelecting())
        return false;
    if (m_click != Click::Nothing)
        RX_UICTL::ShowStatusMessage({}); // how to drag what is now selected
    if (m_click == Click::Deselect || m_click == Click::Nearest)
        PRT_ALOC::EndAllocation();
    if (m_click == Click::Next || m_click == Click::Nearest)
        selectNext(view.pane(), mouse.position);
    if (m_click == Click::Deselect)
        tellOtherTab(view.pane(), mouse.position);
    m_click = Click::Nothing;
    lastClick = {view.pane(), mouse.position};
    return true;
}

bool SelectTool::doubleClick(PaneView &, const PaneMouse &mouse)
{
    if (mouse.button != Qt::LeftButton || !isSelecting() || extendsSelection(mouse) || PRT_ALOC::Selected().empty())
        return false;
    if (!m_atPress.empty() && std::ranges::all_of(m_atPress, &SceneObject::exists))
        PRT_ALOC::Select(m_atPress); // its first click is not meant to go deeper
    AllocateSelection();
    return true;
}

void SelectTool::selectNext(int pane, QPointF position)
{
    std::vector<ObjectHit> hits = RX_SELECT::SelectAt(pane, position);
    if (hits.empty())
        return;
    // The way leads from floor to floor and from room to room, but never from a thing to the floor or room that holds
    // it.
    if (const auto selected = std::ranges::find_if(hits, isSelected);
        selected != hits.end() && isThing(selected->object))
        std::erase_if(hits, [](const ObjectHit &hit) { return !isThing(hit.object); });
    const size_t next = size_t(std::ranges::find_if(hits, isSelected) - hits.begin()) + 1;
    rememberSurface(pane, position);
    PRT_ALOC::Select({hits[next < hits.size() ? next : 0].object});
    lastClick = {pane, position};
}

void SelectTool::toggle(const SceneObject &object)
{
    std::vector<SceneObject> objects = PRT_ALOC::Selected();
    if (std::erase(objects, object) == 0) {
        // Beside the next chair nobody means the floor, nor the one that a click there took before.
        if (!takesHouse({object}) && !takesHouse(objects)) {
            if (isThing(object))
                std::erase_if(objects, std::not_fn(isThing));
            else if (std::ranges::any_of(objects, isThing))
                return;
        }
        // What lies within a selected part moves with it already.
        std::erase_if(objects, [&](const SceneObject &other) { return isPartWithin(object.frame(), other.part); });
        objects.push_back(object);
    }
    PRT_ALOC::Select(objects);
}

bool SelectTool::move(PaneView &view, const PaneMouse &mouse)
{
    m_pointer = {view.pane(), mouse.position};
    return false;
}

bool SelectTool::key(PaneView &view, const QKeyEvent &key)
{
    if (view.isDragging() || !isPlacing())
        return false;
    if (key.key() == Qt::Key_Space && isSelecting() && m_pointer.pane >= 0) {
        selectNext(m_pointer.pane, m_pointer.position);
        return true;
    }
    static const QHash<int, QPointF> arrows{
        {Qt::Key_Left, {-1, 0}}, {Qt::Key_Right, {1, 0}}, {Qt::Key_Up, {0, -1}}, {Qt::Key_Down, {0, 1}}};
    const Movement movement;
    if (!arrows.contains(key.key()) || movement.isEmpty())
        return false;
    const Box3 box = movement.viewBox();
    const Vec3 direction = arrowDirection(arrows[key.key()], view.pane(), (box.min + box.max) / 2.0);
    nudge(movement, direction, fixedAxis(view.pane()) == 2, key.isAutoRepeat());
    return true;
}

void SelectTool::nudge(const Movement &movement, const Vec3 &direction, bool overFloor, bool held)
{
    // A key that is held makes one step of undo, however far it goes, and counts from where it began.
    if (!held || !m_nudging || Qmi_GetLastOperationID(1) != m_nudgeStep ||
        !std::ranges::equal(m_nudging->objects(), movement.objects())) {
        m_nudging = movement;
        m_nudged = Vec3(0);
        m_nudgeStep = -1;
    }
    m_nudged += direction * (snapStep() > 0 ? snapStep() : 10);
    const int before = Qmi_GetLastOperationID(1);
    m_nudging->begin(u"移動"_s);
    overFloor ? m_nudging->shiftOverFloor(m_nudged) : m_nudging->shift(m_nudged);
    m_nudging->commit();
    if (const int step = Qmi_GetLastOperationID(1); step != before)
        m_nudgeStep = m_nudgeStep > 0 ? Qmi_JoinSteps(m_nudgeStep) : step;
}

bool SelectTool::escape()
{
    if (!isSelecting() || PRT_ALOC::Selected().empty())
        return false;
    PRT_ALOC::EndAllocation();
    return true;
}

std::optional<QCursor> SelectTool::cursor(PaneView &view, const PaneMouse &mouse)
{
    if (!isPlacing())
        return {};
    const auto handle = handleAt(view, mouse);
    if (!handle && isLooking() && !RX_SELECT::FindNear(view.pane(), mouse.position, PRT_ALOC::Selected()))
        return {};
    return !handle ? Qt::ArrowCursor : handle->kind == HandleMove ? Qt::SizeAllCursor : Qt::PointingHandCursor;
}

/// The engine frames a single object; here each of several gets its box, in the same colour.
void SelectTool::paint(PaneView &view, QPainter &painter)
{
    if (EditSelection.InstanceSource < 0)
        return;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(0xf2, 0x7a, 0x1a), 2));
    for (const SceneObject &object : PRT_ALOC::Selected()) {
        const auto corners = object.corners();
        for (int corner = 0; corner < 8; ++corner)
            for (const int bit : {1, 2, 4}) {
                const auto a = inPane(view.pane(), corners[corner]), b = inPane(view.pane(), corners[corner | bit]);
                if (!(corner & bit) && a && b)
                    painter.drawLine(*a, *b);
            }
    }
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    lastClick = {};
    QObject::connect(&events(), &ProgramEvents::selectionChanged, &window, [] { lastClick = {}; });
    addPaneTool(window, PaneTool::Selection, std::make_unique<SelectTool>());
});

} // namespace

void selectUnderPointer(int pane, QPointF position)
{
    const std::vector<ObjectHit> hits = RX_SELECT::SelectAt(pane, position);
    if (hits.empty() && !RX_SELECT::TabToSelect(pane, position).isEmpty())
        PRT_ALOC::EndAllocation();
    if (hits.empty())
        return;
    rememberSurface(pane, position);
    const bool isMeant = meantSelection(hits[0].object, pane, position).has_value();
    PRT_ALOC::Select(isMeant ? PRT_ALOC::Selected() : std::vector{hits[0].object});
}

Vec3 arrowDirection(QPointF arrow, int pane, const Vec3 &from)
{
    Vec3 best(0);
    double bestLikeness = 0;
    for (int axis = 0; axis < 3; ++axis)
        for (const int sign : {1, -1}) {
            Vec3 direction(0);
            direction[axis] = sign;
            const auto a = inPane(pane, from), b = inPane(pane, from + direction);
            if (axis == fixedAxis(pane) || !a || !b || *a == *b)
                continue;
            const double likeness = QPointF::dotProduct(*b - *a, arrow) / QLineF(*a, *b).length();
            if (likeness > bestLikeness) {
                best = direction;
                bestLikeness = likeness;
            }
        }
    return best;
}
