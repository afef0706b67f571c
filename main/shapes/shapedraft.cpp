/*
 * Turns a drag into a shape: from two points, a pane and a height it works out outlines and texts
 * for display, and in the end builds the shape in the scene. The geometry is computed in two
 * dimensions, along the axes that paneAxes gives for the draft's plane, and the height is added
 * across them. Creation sets rotation and size first, then the position, then the parameters of
 * the kind, all within one undo record.
 */
#include "main/shapes/shapedraft.h"

#include "controls/lengths.h"
#include "controls/numberedit.h"
#include "engine/scene.h"
#include "main/core/placement.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/grid.h"
#include "main/foundation/state.h"
#include "main/parts/moving.h"
#include "main/parts/wallopenings.h"
#include "main/shapes/creationsettings.h"

#include <cmath>
#include <numbers>

using namespace Qt::StringLiterals;

namespace
{

// In millimetres, for the sides as well as for the height.
constexpr double SmallestSize = 0.1;
constexpr double SquareMetresPerTsubo = 3.3;

bool isWall(const ShapeDraft &draft) { return draft.kind->shape() == ShapeKind::Wall; }
// Compares the number, since shape() answers Box for a slab and for a plain box alike.
bool isSlab(const ShapeDraft &draft) { return draft.kind->number == CreationKind::Slab; }

/// The way from start to end along the two axes of the plane.
glm::dvec2 wayOf(const ShapeDraft &draft)
{
    const PaneAxes axes = paneAxes(draft.plane);
    const Vec3 way = draft.end - draft.start;
    return {way[axes.first], way[axes.second]};
}

// height() applies the side of the plane to this. Under HeightRule, sides of 3000 and 1000 give
// 3000 as the longer, 1000 as the shorter and 2000 as the mean.
double usualHeight(const ShapeDraft &draft)
{
    const ShapeCreationDefaults &defaults = g_CreationDefaults;
    if (isWall(draft))
        return draft.wallHeight.value_or(defaults.WallDefaultHeight);
    if (isSlab(draft))
        return defaults.FloorDefaultHeight;
    const glm::dvec2 sides = glm::abs(wayOf(draft));
    switch (defaults.ModelDefaultHeightSW) {
    case HeightRule::Fixed:
        return defaults.ModelDefaultHeight;
    case HeightRule::AsWalls:
        return defaults.WallDefaultHeight;
    case HeightRule::LongerSide:
        return std::max(sides.x, sides.y);
    case HeightRule::ShorterSide:
        return std::min(sides.x, sides.y);
    case HeightRule::MeanOfSides:
        break;
    }
    return (sides.x + sides.y) / 2;
}

Vec3 receiverOrigin()
{
    Vec3 origin(0);
    Qmi_TransferPoints({&origin, 1}, MDL_MAIN::GetAllocateParts(), asLevel(EditSelection.CurrentParts));
    return origin;
}

/// Size and rotation that lay a shape's own base into the plane.
Placement posture(const ShapeDraft &draft)
{
    glm::dvec2 way = wayOf(draft);
    if (draft.plane == PaneSide) // there a shape's width runs upwards
        std::swap(way.x, way.y);
    // A wall's way is its length: (3000, 4000) becomes a wall 5000 long, turned by about 53°.
    // Other kinds take the two sides and aren't turned within the plane.
    const glm::dvec2 base =
        isWall(draft) ? glm::dvec2(glm::length(way), g_CreationDefaults.WallDefaultThickness) : glm::abs(way);
    const double angle = isWall(draft) ? glm::degrees(std::atan2(way.y, way.x)) : 0;
    // The scale takes the height without its sign, so the rotation must carry the side: on plane 2
    // a height of -500 gives a size of 500 and 180 as the first angle.
    const bool positive = draft.height() > 0;
    const Vec3 rotations[] = {
        {positive ? -90 : 90, -angle, 0}, {positive ? 90 : -90, angle - 90, 90}, {positive ? 0 : 180, 0, angle}};
    return {.rotation = rotations[draft.plane], .scale = {base, std::abs(draft.height())}};
}

// The offset is written twice. The first has no position yet and serves to measure the box that
// the turned shape fills, wherever its own origin lies. The second brings the centre of that box
// to the centre of the draft, converted from the views' level to the part.
void place(const ShapeDraft &draft, int part, int model, int shape)
{
    Placement placement = posture(draft);
    Box3 box;
    Qmi_SetShapeOffset(model, shape, placement);
    Qmi_GetShapeBoundary(model, shape, BoxFrame::Parent, box);
    Vec3 middle = (draft.start + draft.end) / 2.0;
    middle[paneAxes(draft.plane).across] += draft.height() / 2;
    placement.position = middle - (box.min + box.max) / 2.0;
    Qmi_SetShapeOffset(model, shape, placementIn(placement, asLevel(EditSelection.CurrentParts), part));
}

void setParameters(const ShapeDraft &draft, int model, int shape)
{
    const ShapeKind kind = draft.kind->shape();
    if (kind == ShapeKind::Cylinder) {
        Qmi_SetCylinderParameter(model, shape, {.topRatio = draft.topRatio});
    } else if (kind == ShapeKind::Pole) {
        Qmi_SetPoleParameter(model, shape, {.topRatio = draft.topRatio});
    } else if (kind == ShapeKind::Roof && draft.inPerspective) {
        const Vec3 size = posture(draft).scale; // the same pitch on all four sides
        // 6000 × 4000 gives ridgeX 1 - 4000/6000 = 0.33, a ridge of 2000, and ridgeY 0; a square
        // gives 0 for both, a point. hasBase() in createShape keeps the divisors from being zero.
        Qmi_SetRoofParameter(
            model, shape, {.ridgeX = std::max(0.0, 1 - size.y / size.x), .ridgeY = std::max(0.0, 1 - size.x / size.y)});
    }
}

} // namespace

std::span<const CreationKind> creationKinds()
{
    // Static, so that the span stays valid after the return.
    static constexpr CreationKind kinds[] = {
        {0, CreationKind::Slab, "FloorDrag"},
        {1, int(ShapeKind::Wall), "WallDrag"},
        {2, int(ShapeKind::Roof), "RoofDrag"},
        {3, int(ShapeKind::Sphere), "SphereDrag", 24},
        {4, int(ShapeKind::Box), "CubeDrag"},
        {5, int(ShapeKind::Cylinder), "CylinderDrag", 24, true},
        {6, int(ShapeKind::Pole), "PoleDrag", 8, true},
        {7, int(ShapeKind::Ring), "RingDrag", 24},
        {8, int(ShapeKind::Revolve), "RevolveDrag", 24},
        {9, int(ShapeKind::Pull), "PullDrag"},
        {10, int(ShapeKind::Sweep), "SweepDrag"},
    };
    return kinds;
}

// The pane must be 0, 1 or 2; the perspective has no entry.
PaneAxes paneAxes(int pane)
{
    static constexpr PaneAxes axes[] = {{0, 2, 1}, {1, 2, 0}, {0, 1, 2}};
    return axes[pane];
}

// A wall may run exactly along an axis, so its length counts: a way of (3000, 0) is enough for it,
// while other kinds need both sides.
bool ShapeDraft::hasBase() const
{
    const glm::dvec2 sides = glm::abs(wayOf(*this));
    return (isWall(*this) ? glm::length(sides) : std::min(sides.x, sides.y)) >= SmallestSize;
}

bool ShapeDraft::needsHeight() const
{
    const bool *byDefault = g_CreationDefaults.UseDefaultOnPerse;
    return inPerspective && !(isWall(*this) && byDefault[0]) && !(isSlab(*this) && byDefault[1]);
}

// In the perspective a default height is taken as it is; in an orthographic pane g_BaseDir of the
// axis across decides the side.
double ShapeDraft::height() const
{
    if (needsHeight())
        return draggedHeight;
    return usualHeight(*this) * (inPerspective ? 1 : g_BaseDir[paneAxes(plane).across]);
}

std::vector<Vec3> ShapeDraft::outline(bool top) const
{
    const glm::dvec2 half = wayOf(*this) / 2.0;
    std::vector<glm::dvec2> corners = {-half, {-half.x, half.y}, half, {half.x, -half.y}};
    // A wall without length has no direction to normalize; until it has one, the plain rectangle
    // stands for it.
    if (isWall(*this) && hasBase()) {
        const glm::dvec2 side =
            glm::normalize(glm::dvec2(half.y, -half.x)) * (g_CreationDefaults.WallDefaultThickness / 2);
        corners = {side - half, -side - half, half - side, half + side};
    } else if (kind->corners) {
        corners.clear();
        // An ellipse within the dragged rectangle: 24 corners stand 15° apart in angle, 8 stand
        // 45° apart.
        for (int i = 0; i < kind->corners; ++i) {
            const double angle = 2 * std::numbers::pi * i / kind->corners;
            corners.push_back(half * glm::dvec2(std::cos(angle), std::sin(angle)));
        }
    }
    const PaneAxes axes = paneAxes(plane);
    std::vector<Vec3> points;
    for (const glm::dvec2 &corner : corners) {
        Vec3 &point = points.emplace_back((start + end) / 2.0);
        // The top draws in towards the middle: with a ratio of 0.5, a corner 200 away from it
        // comes to 100.
        point[axes.first] += corner.x * (top ? topRatio : 1);
        point[axes.second] += corner.y * (top ? topRatio : 1);
        point[axes.across] += top ? height() : 0;
    }
    return points;
}

QString ShapeDraft::measures() const
{
    const PaneAxes axes = paneAxes(plane);
    const glm::dvec2 sides = glm::abs(wayOf(*this));
    // From square millimetres: 3000 × 4000 makes 12 m², about 3.6 tsubo.
    const double area = sides.x * sides.y / 1e6;
    const auto name = [](int axis) { return QString(QChar(u'X' + axis)); };
    const auto length = [](double millimetres) { return lengthText(millimetres) + unitName(); };
    return u"座標%1･%2=(%3, %4)：距離%5×%6：面積%7㎡(約%8坪)：対角線約%9"_s.arg(
        name(axes.first), name(axes.second), lengthText(end[axes.first]), lengthText(end[axes.second]), length(sides.x),
        length(sides.y), numberText(area, unitDecimals()), numberText(area / SquareMetresPerTsubo, unitDecimals()),
        length(glm::length(sides)));
}

QString ShapeDraft::sides() const
{
    const glm::dvec2 sides = glm::abs(wayOf(*this));
    if (isWall(*this))
        return lengthText(glm::length(sides)) + u' ' + unitName();
    return u"%1 × %2 %3"_s.arg(lengthText(sides.x), lengthText(sides.y), unitName());
}

// Each axis keeps its direction, and a way of exactly 0 counts as negative: from (0, 0), the ends
// (300, -120) and (300, 0) both become (300, -300).
Vec3 MDL_MAIN::ConstrainToSquare(int pane, const Vec3 &start, Vec3 end)
{
    const PaneAxes axes = paneAxes(pane);
    const Vec3 way = end - start;
    const double side = std::max(std::abs(way[axes.first]), std::abs(way[axes.second]));
    for (int axis : {axes.first, axes.second})
        end[axis] = start[axis] + (way[axis] <= 0 ? -side : side);
    return end;
}

Vec3 MDL_MAIN::basePoint() { return g_BasePlane + receiverOrigin(); }

bool MDL_MAIN::createShape(const ShapeDraft &draft)
{
    const int part = GetAllocateParts();
    // The refusals come before the allocation ends and the undo record opens, so a refused draft
    // changes nothing.
    if (!draft.hasBase() || std::abs(draft.height()) < SmallestSize || part < 0)
        return false;
    PRT_ALOC::EndAllocation();
    UndoRecord record(QME_UNDO_CREATE_SHAPE, u"形状作成"_s);
    // Stands before the first change to the scene; settle() follows the last one.
    WallOpenings walls;
    int model = Qmi_GetPartsModelIndex(part);
    if (model < 0) {
        model = Qmi_CreateModel();
        Qmi_AddModel(part, model);
    }
    const int shape = Qmi_CreateShape(model, draft.kind->shape());
    if (isSlab(draft))
        Qmi_SetShapeName(model, shape, u"床／天井"_s);
    place(draft, part, model, shape);
    setParameters(draft, model, shape);
    walls.settle();
    record.keep();
    emit events().sceneChanged();
    PRT_ALOC::SelectShape(model, shape);
    return true;
}
