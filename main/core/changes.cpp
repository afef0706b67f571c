#include "main/core/changes.h"

#include "engine/data/scenedata.h"
#include "engine/engineaside.h"
#include "engine/session.h"
#include "main/core/undoinfo.h"
#include "main/foundation/state.h"

using namespace engine;

namespace
{
std::shared_ptr<const SceneData> saved;
std::vector<const UnfinishedWork *> unfinished; // the last one holds the open step
bool atRest = false;

template <class T> bool same(const Table<T> &a, const Table<T> &b)
{
    if (a.isSame(b))
        return true;
    for (int index = 0, end = std::max(a.size(), b.size()); index < end; ++index)
        if (a.get(index) != b.get(index))
            return false;
    return true;
}

/// Locks, and what the user has hidden. Parts that are gone may leave theirs behind.
bool sameSwitches(const SceneData &a, const SceneData &b)
{
    if (a.switches.isSame(b.switches))
        return true;
    const auto of = [](const SceneData &scene, int part) {
        const PartSwitches *switches = scene.switches.get(part);
        return switches ? *switches : PartSwitches();
    };
    for (int part = a.parts.next(0); part >= 0; part = a.parts.next(part + 1))
        if (const PartSwitches first = of(a, part), second = of(b, part);
            (first.display != 0) != (second.display != 0) || !std::ranges::equal(first.locks, second.locks))
            return false;
    return true;
}

bool sameBackground(const DocumentData &a, const DocumentData &b)
{
    return a.background == b.background && a.backPicture == b.backPicture &&
           a.backColors[PanePerspective] == b.backColors[PanePerspective];
}
} // namespace

bool sameDesign(const SceneData &a, const SceneData &b)
{
    return same(a.parts, b.parts) && same(a.models, b.models) && same(a.attributes, b.attributes) &&
           same(a.colors, b.colors) && same(a.textures, b.textures) && same(a.lights, b.lights) &&
           same(a.viewpoints, b.viewpoints) && same(a.leads, b.leads) && sameSwitches(a, b) &&
           sameBackground(*a.document, *b.document);
}

void markDocumentSaved()
{
    if (EngineAside::isOpen()) // what happens to a copy is nothing to the design
        return;
    saved = Qmi_Snapshot();
    g_SceneModified = false;
}

bool isDocumentModified() { return g_SceneModified || (saved && !sameDesign(*saved, *Qmi_Snapshot())); }

DesignAtRest::DesignAtRest()
{
    if (!std::exchange(atRest, true))
        m_aside.emplace(unfinished.empty() ? nullptr : unfinished.back()->m_putAtRest);
}

DesignAtRest::~DesignAtRest()
{
    if (m_aside)
        atRest = false;
}

UnfinishedWork::UnfinishedWork(std::function<void()> putAtRest) : m_putAtRest(std::move(putAtRest))
{
    unfinished.push_back(this);
}

UnfinishedWork::~UnfinishedWork() { std::erase(unfinished, this); }

NoChange::NoChange() : m_wasModified(isDocumentModified()) { g_UndoInfo.EnterNoRecording(); }

NoChange::~NoChange()
{
    g_UndoInfo.ExitNoRecording();
    if (!m_wasModified)
        markDocumentSaved();
}
