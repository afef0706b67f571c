#pragma once
// What an engine holds, for the engine's own sources.

#include "engine/core/history.h"
#include "engine/core/sessionstate.h"
#include "engine/materials/materialstate.h"
#include "engine/motion/motionstate.h"
#include "engine/render/drawstate.h"
#include "engine/scene/copybuffers.h"
#include "engine/scene/selectionstate.h"
#include "engine/views/viewstate.h"

struct Engine::State {
    State();

    SceneData scene = engine::newScene();
    engine::History history{scene, [this] { dropLostPointers(); }};
    engine::SessionState session;     // search paths, messages, setting items, units: core/session.cpp
    engine::SelectionState selection; // current part, placement layer, handles: scene/
    engine::CopyBuffers copies;       // outlast the scene: scene/
    engine::ViewState view;           // display modes, grid, sections, panes' sizes: views/
    engine::MaterialState materials;  // backups, originals, the open style: materials/
    engine::MotionState motion;       // clock, running motions, walker: motion/
    engine::DrawState draw;           // draw areas and what is kept for drawing and picking: render/

    /// What points to parts, shapes or lights that are gone points nowhere afterwards.
    void dropLostPointers();
    /// Takes another scene, new or from a file, in the place of this one. Settings and display modes stay.
    void open(SceneData scene);
};

namespace engine
{

/// The state of the calling thread's current engine; without an engine that of an empty one that no one sees.
Engine::State &state();
inline const SceneData &scene() { return state().scene; }

/// Changes one value of the scene through the history. False, and no change, when the index names nothing.
template <class T, class F> bool edit(Table<T> SceneData::*table, int index, F &&change)
{
    Engine::State &s = state();
    const T *old = (s.scene.*table).get(index);
    if (!old)
        return false;
    auto value = std::make_shared<T>(*old);
    change(*value);
    s.history.set(table, index, Ref<T>(std::move(value)));
    return true;
}
/// The same for a part, with the result of a `Qmi_` function.
int editPart(int part, auto &&change) { return edit(&SceneData::parts, part, change) ? 0 : -1; }
/// Adds a value to the scene and gives its index, -1 when the table is full.
template <class T> int create(Table<T> SceneData::*table, T value = {})
{
    return state().history.add(table, Ref<T>(std::make_shared<T>(std::move(value))));
}
/// Takes a value out of the scene.
template <class T> void erase(Table<T> SceneData::*table, int index) { state().history.set(table, index, Ref<T>()); }
/// Changes made while it lives belong to no record.
class Unrecorded
{
public:
    Unrecorded() : m_history(state().history), m_enabled(m_history.enabled()) { m_history.enable(false); }
    ~Unrecorded() { m_history.enable(m_enabled); }
    Unrecorded(const Unrecorded &) = delete;
    Unrecorded &operator=(const Unrecorded &) = delete;

private:
    History &m_history;
    const bool m_enabled;
};
template <class F> void editDocument(F &&change)
{
    Engine::State &s = state();
    auto value = std::make_shared<DocumentData>(*s.scene.document);
    change(*value);
    s.history.setDocument(std::move(value));
}

} // namespace engine
