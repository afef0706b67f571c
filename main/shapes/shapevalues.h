#pragma once
// All that a shape's dialog edits, as one value that is read from a shape and written to one.

#include "engine/heldshape.h"
#include "engine/shapes.h"
#include "engine/walls.h"

#include <optional>

struct ShapeValues {
    QString name;
    Placement placement;
    ShapeParameters parameters;
    bool turnedInsideOut = false; // a polyhedron, against its faces as they were read
    bool operator==(const ShapeValues &) const = default;
    /// As the engine does it: another size leaves the path of a sweep body where it was put.
    void place(const Placement &to);
};

/// A shape of the current engine, with the values that it has there. A piece of a divided wall gives the whole wall
/// with that piece's opening; `shape` is then the piece that stays whatever becomes of the openings.
class EditedShape
{
public:
    EditedShape(int model, int shape);

    const int model;
    const HeldShape shape;
    ShapeKind kind() const { return ShapeKind(Qmi_GetShapeType(model, shape)); }
    const ShapeValues &values() const { return m_values; }
    /// Those of a divided wall beside the one in the values.
    const std::vector<WallOpening> &otherOpenings() const { return m_otherOpenings; }

    /// Only what differs is written, so that an unchanged shape keeps its surface.
    void write(const ShapeValues &values);
    /// After the shape's handles were dragged. The openings of a wall may have changed with it.
    void readPlacement();
    /// As it was when `start` was copied from this.
    void putBack(const EditedShape &start);

private:
    void readOpenings(const WholeWall &wall, int piece);
    void writeOpenings(const WallParameter &parameter) const;

    ShapeValues m_values;
    std::vector<WallOpening> m_otherOpenings;
    int m_place = 0; // of the one in the values among them, from the left
};

/// The share of its width, depth and height that a body with sides or a section fills or exceeds. A piece of a round
/// body counts as the whole one.
Vec3 frameFilledBy(const ShapeParameters &parameters);

/// Of a gable roof that is a board as thick as rafters with their tiles.
double usualThickness(const RoofParameter &roof, const Vec3 &size);

enum OpeningKind { NoOpening, DoorOpening, WindowOpening };
/// The opening of a wall that has one.
WallOpening openingOf(const WallParameter &wall);

/// From a shape's own coordinates into its part's; it can be inverted even for a flattened shape.
glm::dmat4 shapeMatrix(Placement placement);
