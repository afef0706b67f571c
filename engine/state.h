#pragma once
// What an engine holds, for the engine's own sources.

#include "engine/drawstate.h"
#include "engine/history.h"
#include "engine/motionstate.h"
#include "engine/selectionstate.h"
#include "engine/sessionstate.h"
#include "engine/viewstate.h"

struct Engine::State {
    SceneData scene;
    History history{scene};
    SessionState session;     // search paths, messages, setting items, units: session.cpp
    SelectionState selection; // current part, placement layer, handles, copy buffers: scene.cpp
    ViewState view;           // display modes, grid, sections, panes' sizes: views.cpp
    MotionState motion;       // clock, running motions, walker: motion.cpp
    DrawState draw;           // draw areas and what is kept for drawing and picking: the renderer
};

/// The state of the calling thread's current engine.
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
template <class F> void editDocument(F &&change)
{
    Engine::State &s = state();
    auto value = std::make_shared<DocumentData>(*s.scene.document);
    change(*value);
    s.history.setDocument(std::move(value));
}
