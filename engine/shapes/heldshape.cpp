/*
 * Holds on to a shape by its id, so that the handle finds it again after deletions or moves have
 * changed its number within the model.
 */
#include "engine/heldshape.h"

#include "engine/geometry/wallpieces.h"
#include "engine/shapes/shapeedit.h"

using namespace engine;

HeldShape::HeldShape(int model, int shape) : m_model(model), m_number(shape)
{
    if (const ShapeData *held = shapeOf(model, shape))
        m_id = held->id;
}

HeldShape::operator int() const
{
    const ModelData *model = m_id ? scene().models.get(m_model) : nullptr;
    if (!model)
        return -1;
    // The remembered number is searched for anew only when another shape, or none, now stands
    // there.
    if (const ShapeData *last = shapeOf(m_model, m_number); !last || last->id != m_id)
        m_number = numberOf(*model, m_id);
    return m_number;
}

bool HeldShape::operator==(const HeldShape &other) const
{
    if (m_id == other.m_id)
        return true;
    const int now = *this;
    return m_model == other.m_model && now >= 0 && now == int(other);
}
