#pragma once
// Short ways to read and change one shape of a model.

#include "engine/state.h"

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

/// A shape of the kind with its start values, for the end of a model.
Ref<ShapeData> makeShape(ShapeKind kind);
/// Gives the shape another body. Texture coordinates that no longer fit are computed anew.
bool setBody(int model, int shape, Ref<ShapeBody> body);
