#include "main/parts/handledrag.h"

#include "controls/lengths.h"
#include "controls/numberedit.h"
#include "engine/angles.h"
#include "engine/shapes.h"
#include "main/core/camera.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/core/wallplan.h"
#include "main/foundation/events.h"
#include "main/foundation/grid.h"
#include "main/foundation/settings.h"
#include "main/foundation/state.h"
#include "main/parts/moving.h"
#include "main/parts/picking.h"
#include "main/uistate/uictl.h"

using namespace Qt::StringLiterals;

int fixedAxis(int pane) { return pane == PaneFront ? 1 : pane == PaneSide ? 0 : pane == PaneTop ? 2 : 2 - PersAxis; }

namespace
{
constexpr double Frame = 300; // of a door or window: so far before or behind its glass the wall may be met

/// Nothing where the ray runs so flat that a pixel would throw the object far away.
std::optional<Vec3> onPlane(const Ray &ray, const Vec3 &point, const Vec3 &normal)
{
    const double steepness = glm::dot(ray.direction, normal);
    const double way = glm::dot(point - ray.origin, normal) / steepness;
    if (std::abs(steepness) < 0.02 || way < 0)
        return {};
    return ray.origin + ray.direction * way;
}

QString lengthsText(const QString &form, const Vec3 &lengths)
{
    return form.arg(lengthText(lengths.x), lengthText(lengths.y), lengthText(lengths.z), unitName());
}

/// A wall goes sideways or along itself, so that it still meets its neighbours however unsteady the hand is, and
/// wherever the grid lies. Who pulls it clearly askew means that.
Vec3 straightWay(const SceneObject &object, const Vec3 &way)
{
    if (!object.isShape() || !isWallShape(object.model, object.shape))
        return way;
    const WallBody wall(wholeWall(object.frame(), object.shape));
    if (!wall.isUpright)
        return way;
    const double along = glm::dot(glm::dvec2(way), wall.along), across = glm::dot(glm::dvec2(way), wall.across);
    if (std::abs(along) < std::abs(across) / 2)
        return {wall.across * across, way.z};
    return std::abs(across) < std::abs(along) / 2 ? Vec3(wall.along * along, way.z) : way;
}

class SelectionDrag : public PaneDrag
{
public:
    SelectionDrag(Movement movement, int pane, const PaneMouse &press, HandleHit handle, const Vec3 &grabbed);

    void move(const PaneMouse &mouse) override;
    void release(const PaneMouse &mouse) override;
    void cancel() override;

private:
    void slide(const Ray &ray, QPointF position);
    std::vector<PickHit> seenBehind(const Ray &ray) const;
    std::optional<PickHit> houseAlong(const Ray &ray) const;
    Vec3 wayInHouse(const PickHit &there) const;
    std::optional<double> wayAlongAxis(const Ray &ray) const;
    void moveAlongAxis(double way);
    void turn(const Ray &ray, const PaneMouse &mouse);
    void showValues() const;
    QString storeyBelow() const;
    void end(const QString &word = {});

    Movement m_movement;
    int m_pane;
    HandleHit m_handle;
    QPointF m_pressed;
    Ray m_pressRay;
    Vec3 m_point;         // that is dragged, or turned about
    Vec3 m_axis{0, 0, 1}; // of the handle
    double m_angleStep = 0;
    bool m_followsHouse = false; // a door or window in the perspective
    Vec3 m_middle{}, m_along{};  // its, at the press
    bool m_begun = false;
};

SelectionDrag::SelectionDrag(Movement movement, int pane, const PaneMouse &press, HandleHit handle, const Vec3 &grabbed)
    : m_movement(std::move(movement)), m_pane(pane), m_handle(handle), m_pressed(press.position),
      m_pressRay(rayAt(pane, press.position)), m_point(grabbed)
{
    if (handle.kind == HandleBody) {
        // The press may have just missed it.
        const auto &[eye, sight] = m_pressRay;
        const double way = glm::dot(grabbed - eye, sight) / glm::dot(sight, sight), far = way * glm::length(sight);
        const auto seen = pane == PanePerspective ? seenBehind(m_pressRay) : std::vector<PickHit>();
        m_movement.letWallsPull(eye + sight * way, !seen.empty() && seen[0].distance < far ? far : 0);
        const SceneObject &first = m_movement.objects()[0];
        m_followsHouse = pane == PanePerspective && fixedAxis(pane) == 2 && !first.isShape() && isFitting(first.part);
        const auto corners = first.corners();
        m_middle = (corners[0] + corners[7]) / 2.0;
        m_along = glm::normalize(corners[1] - corners[0]);
        if (const auto wall = m_followsHouse ? houseAlong(m_pressRay) : std::nullopt;
            wall && glm::distance(wall->point, m_point) < Frame)
            m_point = wall->point;
    }
    HandleInfo info;
    if (handle.kind == HandleBody || Qmi_GetHandleInfo(info) < 0)
        return;
    const int axis = std::abs(handle.number) - 1;
    m_axis = info.axes[axis];
    const auto corners = m_movement.objects()[0].corners();
    m_point = (corners[0] + corners[7]) / 2.0;
    if (handle.kind == HandleTurn)
        m_angleStep = snapStep() > 0 ? Settings::UnitDegree.value().toDouble() : 0;
    else
        m_point += (corners[1 << axis] - corners[0]) * (handle.number > 0 ? 0.5 : -0.5);
}

void SelectionDrag::move(const PaneMouse &mouse)
{
    if (!m_begun) {
        if (!mouse.hasLeftPress())
            return;
        m_begun = true;
        m_movement.begin(u"配置"_s);
        Qmi_SetDragMode(true);
    }
    const Ray ray = rayAt(m_pane, mouse.position);
    if (m_handle.kind == HandleBody)
        slide(ray, mouse.position);
    else if (m_handle.kind == HandleTurn)
        turn(ray, mouse);
    else if (const auto way = wayAlongAxis(ray); way && m_handle.kind == HandleMove)
        moveAlongAxis(*way);
    else if (way)
        m_movement.resize(m_handle.number, m_point + m_axis * *way);
    showValues();
}

void SelectionDrag::slide(const Ray &ray, QPointF position)
{
    const int fixed = fixedAxis(m_pane);
    if (fixed == 2 && m_movement.goWherePointed()) // and back to where it was, however it stood there
        return position == m_pressed ? m_movement.shift(Vec3(0)) : m_movement.shiftTo({m_pane, position});
    if (m_followsHouse) {
        if (const auto there = houseAlong(ray))
            m_movement.shiftOverFloor(wayInHouse(*there), there->point);
        return;
    }
    Vec3 normal(0);
    normal[fixed] = 1;
    const auto from = onPlane(m_pressRay, m_point, normal);
    auto to = onPlane(ray, m_point, normal);
    const SceneObject &first = m_movement.objects()[0];
    const bool isWallItself = first.isShape() && isWallShape(first.model, first.shape);
    if (m_pane == PanePerspective && fixed == 2 && isThing(first) && !isWallItself)
        if (const auto seen = seenBehind(ray);
            !seen.empty() && (!to || glm::dot(*to - seen[0].point, ray.direction) > 0))
            to = Vec3(glm::dvec2(seen[0].point), m_point.z); // nothing goes behind what one sees
    std::optional<Vec3> way;
    if (from && to)
        way = m_movement.snapped(fixed == 2 ? straightWay(first, *to - *from) : *to - *from);
    if (way)
        fixed == 2 ? m_movement.shiftOverFloor(*way, to) : m_movement.shift(*way);
}

/// The things that move are looked through, and so are roofs that are drawn translucent.
std::vector<PickHit> SelectionDrag::seenBehind(const Ray &ray) const
{
    std::vector<PickHit> seen = shownAlong(m_pane, ray, m_movement.objects());
    std::erase_if(seen, [this](const PickHit &hit) { return isGhost(m_pane, hit); });
    return seen;
}

/// The building that one sees there, whatever stands or hangs before it. An opening is as good as the wall around it:
/// the door in hand has left one.
std::optional<PickHit> SelectionDrag::houseAlong(const Ray &ray) const
{
    const std::vector<PickHit> seen = seenBehind(ray);
    const auto isHouse = [](const PickHit &hit) { return RX_SELECT::IsOfBuilding(hit) || fittingOf(hit); };
    const auto building = std::ranges::find_if(seen, isHouse);
    std::optional<PickHit> nearest = building != seen.end() ? std::optional(*building) : std::nullopt;
    for (const WholeWall &wall : wallsWithin(EditSelection.CurrentParts)) {
        if (wall.openings.empty() || liesIn(wall.part, isHiddenLevel))
            continue;
        const WallFrame frame(wall);
        const Vec3 across = glm::normalize(frame.corners()[2] - frame.corners()[0]);
        if (const auto way = frame.wayToOpening(ray); way && (!nearest || *way < nearest->distance))
            nearest = {.part = wall.part,
                       .distance = *way,
                       .point = ray.origin + glm::normalize(ray.direction) * *way,
                       .normal = across};
    }
    return nearest;
}

/// A door or window comes there with the point at which it was taken, and with its middle where it turns to another
/// wall. The grid leads it along a wall, never out of it.
Vec3 SelectionDrag::wayInHouse(const PickHit &there) const
{
    const bool turns = std::abs(glm::dot(there.normal, m_along)) > 0.5;
    const Vec3 way(glm::dvec2(there.point - (turns ? m_middle : m_point)), 0), onGrid = m_movement.snapped(way);
    const Vec3 out(glm::dvec2(there.normal), 0);
    return onGrid + out * glm::dot(way - onGrid, out);
}

std::optional<double> SelectionDrag::wayAlongAxis(const Ray &ray) const
{
    // The plane through the axis that faces the viewer best.
    const Vec3 facing = m_pressRay.direction - m_axis * glm::dot(m_pressRay.direction, m_axis);
    if (glm::length(facing) < 1e-3)
        return {};
    const Vec3 normal = glm::normalize(facing);
    const auto from = onPlane(m_pressRay, m_point, normal), to = onPlane(ray, m_point, normal);
    if (!from || !to)
        return {};
    return glm::dot(*to - *from, m_axis);
}

void SelectionDrag::moveAlongAxis(double way)
{
    const bool alongGrid = std::max({std::abs(m_axis.x), std::abs(m_axis.y), std::abs(m_axis.z)}) > 1 - 1e-9;
    const double step = snapStep();
    const Vec3 shift =
        alongGrid || step == 0 ? m_movement.snapped(m_axis * way) : m_axis * (std::round(way / step) * step);
    if (fixedAxis(m_pane) == 2 && std::abs(m_axis.z) < 1e-9)
        m_movement.shiftOverFloor(shift);
    else
        m_movement.shift(shift);
}

void SelectionDrag::turn(const Ray &ray, const PaneMouse &mouse)
{
    double degrees = mouse.fromPress.x(); // where the circle is seen from its edge: a degree for each pixel
    if (std::abs(glm::dot(m_pressRay.direction, m_axis)) > 0.1) {
        const auto from = onPlane(m_pressRay, m_point, m_axis), to = onPlane(ray, m_point, m_axis);
        if (!from || !to)
            return;
        const Vec3 a = *from - m_point, b = *to - m_point;
        degrees = atan2Degrees(glm::dot(glm::cross(a, b), m_axis), glm::dot(a, b));
    }
    if (m_angleStep > 0)
        degrees = std::round(degrees / m_angleStep) * m_angleStep;
    m_movement.turn(std::abs(m_handle.number) - 1, degrees);
}

void SelectionDrag::showValues() const
{
    if (!m_movement.refusal().isEmpty())
        return RX_UICTL::ShowStatusMessage(m_movement.refusal());
    const SceneObject &object = m_movement.objects()[0];
    const Placement now = object.realPlacement();
    const Box3 box = object.ownBox();
    if (m_handle.kind == HandleTurn)
        RX_UICTL::ShowStatusMessage(u"回転  ＲＸ: %1°  ＲＹ: %2°  ＲＺ: %3°"_s.arg(
            numberText(now.rotation.x, 2), numberText(now.rotation.y, 2), numberText(now.rotation.z, 2)));
    else if (m_handle.kind == HandleResize && m_movement.resizesSection())
        RX_UICTL::ShowStatusMessage(
            u"断面のサイズ  幅: %1  奥行: %2 %3（長さはプロパティの「経路編集」で変えます）"_s.arg(
                lengthText(std::abs(now.scale.x)), lengthText(std::abs(now.scale.y)), unitName()));
    else if (m_handle.kind == HandleResize)
        RX_UICTL::ShowStatusMessage(
            lengthsText(u"サイズ  幅: %1  奥行: %2  高さ: %3 %4"_s, glm::abs(now.scale) * (box.max - box.min)));
    else
        RX_UICTL::ShowStatusMessage(lengthsText(u"位置  Ｘ: %1  Ｙ: %2  Ｚ: %3 %4"_s, object.positionAt(now)));
}

void SelectionDrag::release(const PaneMouse &mouse)
{
    move(mouse);
    if (!m_begun)
        return;
    m_movement.commit();
    end(storeyBelow());
}

void SelectionDrag::cancel()
{
    if (!m_begun)
        return;
    m_movement.cancel();
    end();
}

/// In the plan of the whole house a thing may have come below a floor, where one would look for it in vain.
QString SelectionDrag::storeyBelow() const
{
    const SceneObject &thing = m_movement.objects()[0];
    if (m_pane != PaneTop || thing.isShape() || !isThing(thing) || isStoreyChosen())
        return {};
    const Box3 box = thing.viewBox();
    const auto storey = storeyOf(thing);
    const bool isCovered = workspaceAt((box.min + box.max) / 2.0, {&thing, 1}).floor > box.max.z;
    return storey && isCovered ? u"「%1」は%2にあります"_s.arg(thing.name(), storey->name) : QString();
}

void SelectionDrag::end(const QString &word)
{
    Qmi_SetDragMode(false);
    const QString &refusal = m_movement.refusal();
    RX_UICTL::ShowStatusMessage(refusal.isEmpty() ? word : refusal); // the values would outlast the next undo
    RX_MAIN::RedrawAllPanes();
}

} // namespace

std::unique_ptr<PaneDrag> selectionDrag(int pane, const PaneMouse &press, HandleHit handle, const Vec3 &grabbed)
{
    Movement movement;
    if (movement.isEmpty())
        return nullptr;
    return std::make_unique<SelectionDrag>(std::move(movement), pane, press, handle, grabbed);
}
