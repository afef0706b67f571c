/*
 * Reads a shape into one set of values, writes back what a dialog changed and restores an earlier
 * state. Openings are shares of the whole wall; the edited one lives in the wall parameters, the
 * rest in m_otherOpenings, and m_place tells where it belongs among them. write() brings changes
 * into the scene and reads the result back through readPlacement(), and putBack() runs write()
 * with the values of a copy. The free functions work from values alone, without the scene.
 */
#include "main/shapes/shapevalues.h"

#include "engine/materials.h"
#include "engine/placement.h"
#include "main/core/dividedwall.h"
#include "main/core/house.h"

#include <numbers>

namespace
{
// A door's hole has sill 0 and leaves openingSill as it was. Tiny differences are dropped so that
// write() does not take rounding for a change of the parameters.
void setOpening(WallParameter &wall, const WallOpening &hole)
{
    const auto set = [](double &value, double to) {
        if (std::abs(to - value) > 1e-9) // else it stays to the last digit
            value = to;
    };
    if (hole.sill > 0)
        set(wall.openingSill, hole.sill);
    set(wall.openingLeft, hole.left);
    set(wall.openingWidth, hole.right - hole.left);
    set(wall.openingHeight, hole.head - hole.sill);
}
} // namespace

EditedShape::EditedShape(int model, int named)
    : model(model), shape(wholeObject(SceneObject::Shape(model, named)).shape)
{
    m_values.name = Qmi_GetShapeName(model, shape);
    // Must precede the parameters: place() would adapt a sweep path already read to the change
    // from the default scale.
    readPlacement();
    Qmi_GetShapeParameters(model, shape, m_values.parameters);
    if (const auto wall = dividedWall(SceneObject::Shape(model, shape)); wall && !wall->openings.empty())
        readOpenings(*wall, named);
}

void EditedShape::readOpenings(const WholeWall &wall, int piece)
{
    m_otherOpenings = wall.openings;
    Placement its;
    Qmi_GetShapeOffset(model, piece, its);
    // The piece's position as a share of the wall's length: 1000 right of the middle of a wall
    // 4000 long gives 0.25 + 0.5 = 0.75.
    const double place = glm::dot(its.position - wall.placement.position, rotationMatrix(wall.placement.rotation)[0]) /
                             wall.placement.scale.x +
                         0.5;
    // Negative inside a hole, else the distance to it: for one from 0.2 to 0.4, place 0.3 gives
    // -0.1 and 0.5 gives 0.1. The list must not be empty, as the constructor makes sure.
    const auto nearest = std::ranges::min_element(m_otherOpenings, {}, [place](const WallOpening &hole) {
        return std::max(hole.left - place, place - hole.right);
    });
    m_place = int(nearest - m_otherOpenings.begin());
    const WallOpening own = m_otherOpenings[m_place];
    WallParameter &parameter = std::get<WallParameter>(m_values.parameters);
    parameter.opening = own.sill > 0 ? WindowOpening : DoorOpening;
    setOpening(parameter, own);
    m_otherOpenings.erase(m_otherOpenings.begin() + m_place);
}

void EditedShape::writeOpenings(const WallParameter &parameter) const
{
    const SceneObject object = SceneObject::Shape(model, shape);
    for (const SceneObject &piece : withAllPieces({object})) {
        WallParameter its;
        Qmi_GetWallParameter(model, piece.shape, its);
        its.closed = parameter.closed;
        its.innerOffset = parameter.innerOffset;
        Qmi_SetWallParameter(model, piece.shape, its);
    }
    std::vector<WallOpening> openings = m_otherOpenings;
    if (parameter.opening != NoOpening && parameter.openingWidth > 0 && parameter.openingHeight > 0)
        openings.push_back(openingOf(parameter));
    setWallOpenings(wholeWall(object.frame(), shape), openings);
}

void EditedShape::write(const ShapeValues &values)
{
    const SceneObject object = SceneObject::Shape(model, shape);
    if (values.name != m_values.name)
        for (const SceneObject &piece : withAllPieces({object}))
            Qmi_SetShapeName(model, piece.shape, values.name);
    object.setPlacement(object.fromReal(values.placement));
    // Resizing may change the openings and a sweep path, so the parameters are compared with what
    // holds after it.
    readPlacement();
    if (values.parameters != m_values.parameters && dividedWall(object))
        writeOpenings(std::get<WallParameter>(values.parameters));
    else if (values.parameters != m_values.parameters)
        Qmi_SetShapeParameters(model, shape, values.parameters);
    // The engine call toggles, so it runs only when the flag differs from the last one written;
    // true and then false turns the faces twice.
    if (values.turnedInsideOut != m_values.turnedInsideOut) {
        Qmi_ReversPolygonFace(model, shape);
        Qmi_CalcShapeTexture(model, shape);
    }
    m_values = values;
    // With others at 0.1 and 0.6, one at 0.4 gets place 1. readPlacement() below picks it out of
    // the whole list by this number.
    if (const WallParameter *own = std::get_if<WallParameter>(&m_values.parameters))
        m_place = int(std::ranges::count_if(m_otherOpenings,
                                            [own](const WallOpening &other) { return other.left < own->openingLeft; }));
    readPlacement();
}

void EditedShape::readPlacement()
{
    const SceneObject object = SceneObject::Shape(model, shape);
    m_values.place(object.realPlacement());
    WallParameter *own = std::get_if<WallParameter>(&m_values.parameters);
    if (!own)
        return;
    std::vector<WallOpening> openings = wholeWall(object.frame(), shape).openings;
    // Only when exactly one more opening than the others is found can m_place tell which is the
    // edited one; otherwise all go to the others.
    if (own->opening != NoOpening && openings.size() == m_otherOpenings.size() + 1) {
        setOpening(*own, openings[m_place]);
        openings.erase(openings.begin() + m_place);
    }
    m_otherOpenings = openings;
}

void EditedShape::putBack(const EditedShape &start)
{
    write(start.m_values);
    // write() combines the edited opening with the present others, which a drag may have changed,
    // so the former full set is written once more.
    if (const WallParameter *own = std::get_if<WallParameter>(&start.m_values.parameters)) {
        std::vector<WallOpening> openings = start.m_otherOpenings;
        if (own->opening != NoOpening)
            openings.push_back(openingOf(*own));
        setWallOpenings(wholeWall(SceneObject::Shape(model, shape).frame(), shape), openings);
    }
    m_values = start.m_values;
    m_otherOpenings = start.m_otherOpenings;
    m_place = start.m_place;
}

Vec3 frameFilledBy(const ShapeParameters &parameters)
{
    // Callers halve this, as the frame is 2 wide: x from -1 to 1 gives 1, from 0 to 1 gives 0.5.
    // The section needs at least one point.
    const auto extents = [](const Section &section) {
        const auto [left, right] = std::ranges::minmax(section, {}, [](const SectionPoint &p) { return p.point.x; });
        const auto [lowest, highest] =
            std::ranges::minmax(section, {}, [](const SectionPoint &p) { return p.point.y; });
        return Vec2{right.point.x - left.point.x, highest.point.y - lowest.point.y};
    };
    if (const auto *pull = std::get_if<PullParameter>(&parameters)) {
        const Vec2 size = extents(pull->section);
        return {size.x / 2, size.y / 2, 1};
    }
    if (const auto *sweep = std::get_if<SweepParameter>(&parameters)) {
        const Vec2 size = extents(sweep->section);
        return {size.x / 2, size.y / 2, 1};
    }
    if (const auto *revolved = std::get_if<RevolveParameter>(&parameters)) {
        double radius = 0;
        for (const SectionPoint &point : revolved->section)
            radius = std::max(radius, std::abs(point.point.x));
        return {radius, radius, extents(revolved->section).y / 2};
    }
    if (const auto *pole = std::get_if<PoleParameter>(&parameters)) {
        Section corners;
        for (int i = 0; i < pole->corners; ++i) {
            const double angle = 2 * std::numbers::pi * i / pole->corners;
            corners.push_back({{std::cos(angle), std::sin(angle)}});
        }
        const Vec2 size = extents(corners);
        return {size.x / 2, size.y / 2, 1};
    }
    return Vec3(1);
}

void ShapeValues::place(const Placement &to)
{
    // Needs the old scale, so it comes before the placement is replaced.
    if (auto *sweep = std::get_if<SweepParameter>(&parameters))
        sweep->path = afterResize(std::move(sweep->path), placement.scale, to.scale);
    placement = to;
}

double usualThickness(const RoofParameter &roof, const Vec3 &size)
{
    // Width 8000, height 3000 and ridge 0: board 150, slope 0.5, level 150 * hypot(4000 / 3000, 1)
    // = 250, result 0.03125. The lower limits of 1 keep flat sizes from dividing by zero.
    const double width = std::max(std::abs(roof.direction ? size.x : size.y), 1.0);
    const double board = std::min(150.0, width / 20); // mm; less on a kennel
    const double slope = (1 - (roof.direction ? roof.ridgeX : roof.ridgeY)) / 2;
    // It counts level, so on a flat slope it is more.
    const double level = board * std::hypot(slope * width / std::max(std::abs(size.z), 1.0), 1);
    return std::min(level / width, slope / 2);
}

WallOpening openingOf(const WallParameter &wall)
{
    const double sill = wall.opening == WindowOpening ? wall.openingSill : 0;
    return {wall.openingLeft, wall.openingLeft + wall.openingWidth, sill, sill + wall.openingHeight};
}

glm::dmat4 shapeMatrix(Placement placement)
{
    for (int axis = 0; axis < 3; ++axis)
        if (placement.scale[axis] == 0)
            placement.scale[axis] = 1;
    return placementMatrix(placement);
}
