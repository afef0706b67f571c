#pragma once
// All that a shape's dialog edits, as one value that is read from a shape and written to one.

#include "engine/shapes.h"

#include <variant>

struct PolyhedronValues : PolygonParameter {
    bool reversed = false; // against the faces as they were read
    bool operator==(const PolyhedronValues &) const = default;
};

/// A box has none. A sweep's path is in the shape's own coordinates here, so that it goes with any placement.
using KindValues =
    std::variant<std::monostate, PolyhedronValues, SphereParameter, CylinderParameter, PoleParameter, RingParameter,
                 RevolveParameter, PullParameter, SweepParameter, WallParameter, RoofParameter>;

struct ShapeValues {
    QString name;
    Placement placement;
    KindValues parameters;
    bool operator==(const ShapeValues &) const = default;
};

/// A shape of the current engine, with the values that it has there.
class EditedShape
{
public:
    EditedShape(int model, int shape);

    const int model, shape;
    ShapeKind kind() const { return ShapeKind(Qmi_GetShapeType(model, shape)); }
    const ShapeValues &values() const { return m_values; }

    /// Only what differs is written, so that an unchanged shape keeps its surface.
    void write(const ShapeValues &values);
    /// After the shape's handles were dragged.
    void readPlacement();

private:
    ShapeValues m_values;
};

/// From a shape's own coordinates into its part's; it can be inverted even for a flattened shape.
glm::dmat4 shapeMatrix(Placement placement);
