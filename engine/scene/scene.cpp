/*
 * Walks and edits the part tree by part number, and also copies parts, names them and counts the
 * users of a model. Reads go straight to the scene as it stands, while changes run through the
 * edit helpers or the tree functions that take the history. The tree is kept twice, as a parent
 * number in the part and as an ordered list of children in the parent, so a move has to change
 * both. Part 0 is the top, which can be neither deleted nor moved.
 */
#include "engine/scene.h"

#include "engine/copies.h"
#include "engine/core/state.h"
#include "engine/scene/tree.h"

using namespace engine;

// --- Tree

int Qmi_GetChildPartsNum(int part)
{
    const PartData *value = scene().parts.get(part);
    return value ? int(value->children.size()) : 0;
}

int Qmi_GetChildPartsIndex(int part, int i)
{
    const PartData *value = scene().parts.get(part);
    return value && i >= 0 && i < int(value->children.size()) ? value->children[size_t(i)] : -1;
}

int Qmi_GetParentPartsIndex(int part)
{
    const PartData *value = scene().parts.get(part);
    return value ? value->parent : -1;
}

int Qmi_GetTopPartsIndex() { return scene().parts.get(0) ? 0 : -1; }

int Qmi_GetNextPartsIndex(int part)
{
    const SceneData &now = scene();
    const PartData *value = now.parts.get(part);
    if (value && !value->children.empty())
        return value->children.front();
    // Climbs until some ancestor has a later sibling. If 0 holds 1 and 4, and 1 holds 2 and 3,
    // then from 3 the next place is 2, past the end, so the walk goes up to 1, whose next place 1
    // gives 4. From 4 it reaches the top and ends with -1.
    for (; value && value->parent >= 0; part = value->parent, value = now.parts.get(part)) {
        const auto &siblings = now.parts.get(value->parent)->children;
        const size_t next = size_t(state().history.cache().place(part)) + 1;
        if (next < siblings.size())
            return siblings[next];
    }
    return -1;
}

int Qmi_GetPartsNum()
{
    int count = 0;
    // Numbers may have gaps after deletions, so the parts are counted one by one instead of taking
    // the size.
    for (int part = scene().parts.next(0); part >= 0; part = scene().parts.next(part + 1))
        ++count;
    return count;
}

int Qmi_GetLastPartsIndex()
{
    int part = scene().parts.size() - 1;
    while (part >= 0 && !scene().parts.get(part))
        --part;
    return part;
}

int Qmi_CheckPartsIndex(int part) { return scene().parts.get(part) ? 0 : -1; }

int Qmi_CreateChildParts(int parent) { return addPart(state().history, parent); }

int Qmi_DeleteParts(int part)
{
    if (part <= 0 || !scene().parts.get(part))
        return -1;
    removeTree(state().history, part);
    state().dropLostPointers();
    return 0;
}

int Qmi_MoveParts(int part, int newParent)
{
    // A part cannot go below itself or its own descendants, as that would close a ring with no way
    // up to the top.
    if (part <= 0 || !scene().parts.get(part) || !scene().parts.get(newParent) || isWithin(scene(), newParent, part))
        return -1;
    // Taking the part out before appending it also serves a move to the same parent: of the
    // children 1, 2, 3, moving 1 gives 2, 3, 1.
    edit(&SceneData::parts, scene().parts.get(part)->parent,
         [&](PartData &parent) { std::erase(parent.children, part); });
    edit(&SceneData::parts, newParent, [&](PartData &parent) { parent.children.push_back(part); });
    if (scene().parts.get(part)->parent != newParent)
        edit(&SceneData::parts, part, [&](PartData &moved) { moved.parent = newParent; });
    return 0;
}

// --- Copies

int Qmi_CopyParts(int part, int)
{
    if (part <= 0 || !scene().parts.get(part))
        return -1;
    // The scene is copied first, so that copyTree reads a fixed source while it adds parts to the
    // live one.
    const SceneData source = scene();
    return copyTree(state().history, source, part, source.parts.get(part)->parent);
}

int Qmi_CopyPartsToBuffer(int part, bool link) { return Qmi_CopyPartsToBufferFrom(scene(), part, link); }

int Qmi_CopyPartsToBufferFrom(const SceneData &earlier, int part, bool link)
{
    if (part <= 0 || !earlier.parts.get(part))
        return -1;
    state().copies.parts = {excerpt(earlier, {&part, 1}), part, link};
    return 0;
}

int Qmi_PastePartsFromBuffer(int target)
{
    // The buffer is left filled, so the same part can be pasted again; the link choice stored with
    // it takes effect only here.
    const CopyBuffers::Parts &copied = state().copies.parts;
    if (!copied.scene)
        return -1;
    return copyTree(state().history, *copied.scene, copied.part, target,
                    copied.link ? Copies::LinkModels : Copies::Own);
}

std::shared_ptr<const SceneData> Qmi_Excerpt(std::span<const int> parts) { return excerpt(scene(), parts); }

int Qmi_CopyPartsFrom(const SceneData &earlier, int part, int target)
{
    return copyTree(state().history, earlier, part, target);
}

bool Qmi_CheckPartsBuffer() { return state().copies.parts.scene != nullptr; }

// --- Names and models

QString Qmi_GetPartsName(int part)
{
    const PartData *value = scene().parts.get(part);
    return value ? value->name : QString();
}

int Qmi_SetPartsName(int part, const QString &name)
{
    return editPart(part, [&](PartData &value) { value.name = name; });
}

int Qmi_GetParentPartsNum(int model) { return int(state().history.cache().users(model).size()); }

int Qmi_IsTopParts(int part)
{
    const PartData *value = scene().parts.get(part);
    const PartData *parent = value ? scene().parts.get(value->parent) : nullptr;
    if (!parent || value->parent == 0 || parent->layer)
        return 0;
    // With the parent's workId at 5, flags of 8 give 1 and flags of 4 give 0; a workId of -1 gives
    // 1 whatever the flags are.
    return parent->workId != -1 && !(parent->workFlags & 8) ? 0 : 1;
}
