#include "main/shapes/shapevalues.h"

#include "engine/materials.h"
#include "engine/placement.h"
#include "main/core/dividedwall.h"

namespace
{

SweepPath carriedPath(SweepPath path, const glm::dmat4 &matrix)
{
    for (PathPoint &point : path)
        point.point = transformed(matrix, point.point);
    return path;
}

template <class Values, class Parameter = Values> Values read(int (*get)(int, int, Parameter &), int model, int shape)
{
    Values values;
    get(model, shape, values);
    return values;
}

KindValues readParameters(int model, int shape, const Placement &placement)
{
    switch (ShapeKind(Qmi_GetShapeType(model, shape))) {
    case ShapeKind::Polyhedron:
    case ShapeKind::Plugin:
        return read<PolyhedronValues>(Qmi_GetPolygonParameter, model, shape);
    case ShapeKind::Sphere:
        return read<SphereParameter>(Qmi_GetSphereParameter, model, shape);
    case ShapeKind::Cylinder:
        return read<CylinderParameter>(Qmi_GetCylinderParameter, model, shape);
    case ShapeKind::Pole:
        return read<PoleParameter>(Qmi_GetPoleParameter, model, shape);
    case ShapeKind::Ring:
        return read<RingParameter>(Qmi_GetRingParameter, model, shape);
    case ShapeKind::Revolve:
        return read<RevolveParameter>(Qmi_GetRevolveParameter, model, shape);
    case ShapeKind::Pull:
        return read<PullParameter>(Qmi_GetPullParameter, model, shape);
    case ShapeKind::Wall:
        return read<WallParameter>(Qmi_GetWallParameter, model, shape);
    case ShapeKind::Roof:
        return read<RoofParameter>(Qmi_GetRoofParameter, model, shape);
    case ShapeKind::Sweep: {
        auto sweep = read<SweepParameter>(Qmi_GetSweepParameter, model, shape);
        sweep.path = carriedPath(sweep.path, glm::inverse(shapeMatrix(placement)));
        return sweep;
    }
    case ShapeKind::Box:
        break;
    }
    return {};
}

struct ParameterWriter {
    int model, shape;
    const Placement &placement;
    const KindValues &former;

    void operator()(std::monostate) {}
    void operator()(const SphereParameter &p) { Qmi_SetSphereParameter(model, shape, p); }
    void operator()(const CylinderParameter &p) { Qmi_SetCylinderParameter(model, shape, p); }
    void operator()(const PoleParameter &p) { Qmi_SetPoleParameter(model, shape, p); }
    void operator()(const RingParameter &p) { Qmi_SetRingParameter(model, shape, p); }
    void operator()(const RevolveParameter &p) { Qmi_SetRevolveParameter(model, shape, p); }
    void operator()(const PullParameter &p) { Qmi_SetPullParameter(model, shape, p); }
    void operator()(const WallParameter &p) { Qmi_SetWallParameter(model, shape, p); }
    void operator()(const RoofParameter &p) { Qmi_SetRoofParameter(model, shape, p); }
    void operator()(const SweepParameter &p)
    {
        Qmi_SetSweepParameter(model, shape, {p.closed, carriedPath(p.path, shapeMatrix(placement)), p.section});
    }
    void operator()(const PolyhedronValues &p)
    {
        Qmi_SetPolygonParameter(model, shape, p);
        if (p.reversed != std::get<PolyhedronValues>(former).reversed) {
            Qmi_ReversPolygonFace(model, shape);
            Qmi_CalcShapeTexture(model, shape);
        }
    }
};

} // namespace

EditedShape::EditedShape(int model, int named)
    : model(model), shape(withAllPieces({SceneObject::Shape(model, named)}).back().shape)
{
    m_values.name = Qmi_GetShapeName(model, shape);
    readPlacement();
    m_values.parameters = readParameters(model, shape, m_values.placement);
    if (const auto wall = dividedWall(SceneObject::Shape(model, shape)); wall && !wall->openings.empty())
        readOpenings(*wall, named);
}

void EditedShape::readOpenings(const WholeWall &wall, int piece)
{
    m_otherOpenings = wall.openings;
    const auto place = std::ranges::find(wall.pieces, piece) - wall.pieces.begin();
    const auto own = m_otherOpenings.begin() + std::min(place, std::ssize(m_otherOpenings) - 1);
    WallParameter &parameter = std::get<WallParameter>(m_values.parameters);
    parameter.opening = own->sill > 0 ? WindowOpening : DoorOpening;
    parameter.openingLeft = own->left;
    parameter.openingWidth = own->right - own->left;
    parameter.openingSill = own->sill;
    parameter.openingHeight = own->head - own->sill;
    m_otherOpenings.erase(own);
}

void EditedShape::writeOpenings(const WallParameter &parameter) const
{
    const SceneObject object = SceneObject::Shape(model, shape);
    for (const SceneObject &piece : withAllPieces({object})) {
        auto its = read<WallParameter>(Qmi_GetWallParameter, model, piece.shape);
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
    readPlacement();
    const SceneObject object = SceneObject::Shape(model, shape);
    if (values.name != m_values.name)
        for (const SceneObject &piece : withAllPieces({object}))
            Qmi_SetShapeName(model, piece.shape, values.name);
    object.setPlacement(values.placement);
    if (values.parameters != m_values.parameters && !m_otherOpenings.empty())
        writeOpenings(std::get<WallParameter>(values.parameters));
    else if (values.parameters != m_values.parameters)
        std::visit(ParameterWriter{model, shape, values.placement, m_values.parameters}, values.parameters);
    m_values = values;
}

void EditedShape::readPlacement() { m_values.placement = SceneObject::Shape(model, shape).placement(); }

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
