#include "main/shapes/shapevalues.h"

#include "engine/materials.h"
#include "engine/placement.h"
#include "main/core/dividedwall.h"

EditedShape::EditedShape(int model, int named)
    : model(model), shape(withAllPieces({SceneObject::Shape(model, named)}).back().shape)
{
    m_values.name = Qmi_GetShapeName(model, shape);
    readPlacement();
    Qmi_GetShapeParameters(model, shape, m_values.parameters);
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
    object.setPlacement(values.placement);
    readPlacement();
    if (values.parameters != m_values.parameters && !m_otherOpenings.empty())
        writeOpenings(std::get<WallParameter>(values.parameters));
    else if (values.parameters != m_values.parameters)
        Qmi_SetShapeParameters(model, shape, values.parameters);
    if (values.turnedInsideOut != m_values.turnedInsideOut) {
        Qmi_ReversPolygonFace(model, shape);
        Qmi_CalcShapeTexture(model, shape);
    }
    m_values = values;
}

void EditedShape::readPlacement() { m_values.place(SceneObject::Shape(model, shape).placement()); }

void ShapeValues::place(const Placement &to)
{
    if (auto *sweep = std::get_if<SweepParameter>(&parameters))
        sweep->path = afterResize(std::move(sweep->path), placement.scale, to.scale);
    placement = to;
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
