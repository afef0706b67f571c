#include "main/core/changes.h"

#include "engine/data/merge.h"
#include "engine/engineaside.h"
#include "engine/session.h"
#include "main/core/undoinfo.h"
#include "main/foundation/state.h"

using namespace engine;

namespace
{
std::shared_ptr<const SceneData> saved;
std::vector<const UnfinishedWork *> unfinished; // the last one that has begun holds the open step
bool atRest = false;

bool hasBegun(const UnfinishedWork *work) { return work->hasBegun(); }

/// What was undone may come back as an equal copy.
template <class T> bool sameTable(const Table<T> &a, const Table<T> &b)
{
    if (a.isSame(b))
        return true;
    for (int index = 0, end = std::max(a.size(), b.size()); index < end; ++index)
        if (!same(a.ref(index), b.ref(index)))
            return false;
    return true;
}

/// Changes `now` as `from` was changed to `to`.
template <class T> void carryOver(Table<T> &now, const Table<T> &from, const Table<T> &to)
{
    if (from.isSame(to))
        return;
    for (int index = 0, end = std::max(from.size(), to.size()); index < end; ++index)
        if (from.get(index) != to.get(index))
            now.set(index, merged(now.ref(index), from.ref(index), to.ref(index)));
}

/// So that the design is the saved one again as soon as the user has undone his own changes.
std::shared_ptr<const SceneData> changedAlike(const SceneData &design, const SceneData &from, const SceneData &to)
{
    auto changed = std::make_shared<SceneData>(design);
    const auto carry = [&](auto... tables) { (carryOver((*changed).*tables, from.*tables, to.*tables), ...); };
    carry(&SceneData::parts, &SceneData::models, &SceneData::attributes, &SceneData::colors, &SceneData::textures,
          &SceneData::lights, &SceneData::viewpoints, &SceneData::leads);
    changed->document = merged(design.document, from.document, to.document);
    return changed;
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
    return sameTable(a.parts, b.parts) && sameTable(a.models, b.models) && sameTable(a.attributes, b.attributes) &&
           sameTable(a.colors, b.colors) && sameTable(a.textures, b.textures) && sameTable(a.lights, b.lights) &&
           sameTable(a.viewpoints, b.viewpoints) && sameTable(a.leads, b.leads) && sameSwitches(a, b) &&
           sameBackground(*a.document, *b.document);
}

void markDocumentSaved()
{
    if (EngineAside::isOpen()) // what happens to a copy is nothing to the design
        return;
    saved = Qmi_Snapshot();
    g_SceneModified = false;
}

bool isDocumentModified()
{
    std::optional<DesignAtRest> withWork; // of which the panes may show nothing yet
    if (!atRest && hasUnfinishedWork())
        withWork.emplace();
    return g_SceneModified || (saved && !sameDesign(*saved, *Qmi_Snapshot()));
}

DesignAtRest::DesignAtRest()
{
    if (std::exchange(atRest, true))
        return;
    const auto work = std::find_if(unfinished.rbegin(), unfinished.rend(), &hasBegun);
    m_aside.emplace(work == unfinished.rend() ? nullptr : (*work)->m_putAtRest);
}

DesignAtRest::~DesignAtRest()
{
    if (m_aside)
        atRest = false;
}

UnfinishedWork::UnfinishedWork(std::function<bool()> hasBegun, std::function<void()> putAtRest)
    : m_hasBegun(std::move(hasBegun)), m_putAtRest(std::move(putAtRest))
{
    unfinished.push_back(this);
}

UnfinishedWork::~UnfinishedWork() { std::erase(unfinished, this); }

bool hasUnfinishedWork() { return std::ranges::any_of(unfinished, &hasBegun); }

NoChange::NoChange() : m_wasModified(isDocumentModified()), m_before(Qmi_Snapshot()) { g_UndoInfo.EnterNoRecording(); }

NoChange::~NoChange()
{
    g_UndoInfo.ExitNoRecording();
    if (!m_wasModified)
        markDocumentSaved();
    else if (saved && !EngineAside::isOpen())
        saved = changedAlike(*saved, *m_before, *Qmi_Snapshot());
}
