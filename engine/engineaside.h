#pragma once
#include "engine/session.h"

/// While it lives, the thread works with a copy of its engine, for a picture, a file or a question that needs another
/// camera, level or display: whatever is set or changed there never reaches the engine itself. The copy costs nothing
/// and has no windows.
class EngineAside
{
public:
    EngineAside();
    ~EngineAside();
    EngineAside(const EngineAside &) = delete;
    EngineAside &operator=(const EngineAside &) = delete;

    /// Whether the calling thread works with a copy.
    static bool isOpen();

private:
    Engine &m_original = *Engine::current();
    Engine m_copy;
    const EngineScope m_scope{m_copy};
};
