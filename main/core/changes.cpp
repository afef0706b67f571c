#include "main/core/changes.h"

#include "engine/data/scenedata.h"
#include "engine/session.h"
#include "main/core/undoinfo.h"
#include "main/foundation/state.h"

using namespace engine;

namespace
{
std::shared_ptr<const SceneData> saved;

template <class T> bool same(const Table<T> &a, const Table<T> &b, auto &&equal)
{
    if (a.isSame(b))
        return true;
    for (int index = 0, end = std::max(a.size(), b.size()); index < end; ++index)
        if (a.get(index) != b.get(index) && !equal(a.get(index), b.get(index)))
            return false;
    return true;
}

template <class T> bool same(const Table<T> &a, const Table<T> &b)
{
    return same(a, b, [](const T *, const T *) { return false; });
}

bool sameLocks(const PartSwitches *a, const PartSwitches *b)
{
    static const PartSwitches unlocked;
    return std::ranges::equal((a ? a : &unlocked)->locks, (b ? b : &unlocked)->locks);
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
           same(a.viewpoints, b.viewpoints) && same(a.leads, b.leads) && same(a.switches, b.switches, sameLocks) &&
           sameBackground(*a.document, *b.document);
}

void markDocumentSaved()
{
    saved = Qmi_Snapshot();
    g_SceneModified = false;
}

bool isDocumentModified() { return g_SceneModified || (saved && !sameDesign(*saved, *Qmi_Snapshot())); }

NoChange::NoChange() : m_wasModified(isDocumentModified()) { g_UndoInfo.EnterNoRecording(); }

NoChange::~NoChange()
{
    g_UndoInfo.ExitNoRecording();
    if (!m_wasModified)
        markDocumentSaved();
}
