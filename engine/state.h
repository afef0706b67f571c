#pragma once
// What an engine holds, for the engine's own sources.

#include "engine/drawstate.h"
#include "engine/history.h"
#include "engine/materialstate.h"
#include "engine/motionstate.h"
#include "engine/selectionstate.h"
#include "engine/sessionstate.h"
#include "engine/viewstate.h"

struct Engine::State {
    State();

    SceneData scene = newScene();
    History history{scene, [this] { dropLostPointers(); }};
    SessionState session;     // search paths, messages, setting items, units: session.cpp
    SelectionState selection; // current part, placement layer, handles, copy buffers: scene.cpp
    ViewState view;           // display modes, grid, sections, panes' sizes: views.cpp
    MaterialState materials;  // backups, originals, the open style: materials/
    MotionState motion;       // clock, running motions, walker: motion.cpp
    DrawState draw;           // draw areas and what is kept for drawing and picking: the renderer

    /// What points to parts, shapes or lights that are gone points nowhere afterwards.
    void dropLostPointers();
    /// Takes another scene, new or from a file, in the place of this one. Settings and display modes stay.
    void open(SceneData scene);
};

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
