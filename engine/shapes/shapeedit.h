#pragma once
// Short ways to read and change one shape of a model.

#include "engine/core/state.h"

namespace engine
{

/// Null when model or shape does not exist.
inline const ShapeData *shapeOf(int model, int shape)
{
    const ModelData *value = scene().models.get(model);
    return value && shape >= 0 && shape < int(value->shapes.size()) ? value->shapes[size_t(shape)].get() : nullptr;
}

/// False, and no change, when the shape does not exist.
template <class F> bool editShape(int model, int shape, F &&change)
{
    const ShapeData *old = shapeOf(model, shape);
    if (!old)
        return false;
    auto value = std::make_shared<ShapeData>(*old);
    change(*value);
    return edit(&SceneData::models, model, [&](ModelData &m) { m.shapes[size_t(shape)] = std::move(value); });
}

/// Changes those shapes of a model for which `wanted` holds, with one new value of the model.
template <class P, class F> void editShapes(int model, P &&wanted, F &&change)
{
    const ModelData *old = scene().models.get(model);
    if (!old || std::none_of(old->shapes.begin(), old->shapes.end(), [&](const auto &shape) { return wanted(*shape); }))
        return;
    edit(&SceneData::models, model, [&](ModelData &changed) {
        for (Ref<ShapeData> &shape : changed.shapes)
            if (wanted(*shape)) {
                auto value = std::make_shared<ShapeData>(*shape);
                change(*value);
                shape = std::move(value);
            }
    });
}
inline bool anyShape(const ShapeData &) { return true; }

/// A shape of the kind with its start values, for the end of a model.
Ref<ShapeData> makeShape(ShapeKind kind);
/// The parameters as a body keeps them, from those whose path lies in the part's coordinates.
SweepParameter relativeSweep(SweepParameter sweep, const Placement &placement);
/// Gives the shape another body. Texture coordinates that no longer fit are computed anew.
bool setBody(int model, int shape, Ref<ShapeBody> body);
/// Gives a polyhedron another mesh, made sound first. It holds the texture coordinates that the mesh brings along.
void setMesh(ShapeData &shape, SurfaceMesh mesh);

/// The polygons of one face, or of all with -1, after the matrix, still facing outwards; with the texture
/// coordinates of a shape that has any.
SurfaceMesh placedSurface(const ShapeData &shape, const glm::dmat4 &matrix, int face = -1);

} // namespace engine
