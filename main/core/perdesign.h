#pragma once
// What is asked again and again, but changes only with the design.

#include "engine/data/scenedata.h"
#include "engine/session.h"
#include "main/foundation/state.h"

/// A value for the current level, found anew when its parts or shapes are others than at the last call.
template <class Value> class PerDesign
{
public:
    template <class Find> const Value &get(Find find)
    {
        const auto now = Qmi_Snapshot();
        const int level = EditSelection.CurrentParts;
        if (m_level != level || !m_parts.isSame(now->parts) || !m_models.isSame(now->models)) {
            m_value = find();
            m_level = level;
            m_parts = now->parts;
            m_models = now->models;
        }
        return m_value;
    }

private:
    int m_level = -1;
    decltype(engine::SceneData::parts) m_parts; // not the whole design, whose pictures would stay in memory with it
    decltype(engine::SceneData::models) m_models;
    Value m_value;
};
