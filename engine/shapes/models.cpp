/*
 * Creates and names models and links parts to them. The link is a model number kept in the part,
 * and it counts only while that model exists; the way back, from model to parts, is read from the
 * history's cache.
 */
#include "engine/shapes.h"

#include "engine/core/state.h"
#include "engine/scene/tree.h"

using namespace engine;

int Qmi_CreateModel() { return create(&SceneData::models); }

int Qmi_AddModel(int part, int model)
{
    const PartData *value = scene().parts.get(part);
    // A part whose number points to a model that is gone counts as free and may take a new one.
    if (!value || !scene().models.get(model) || (value->model != model && scene().models.get(value->model)))
        return -1;
    // Adding the same model again succeeds without an edit.
    if (value->model != model)
        edit(&SceneData::parts, part, [&](PartData &changed) { changed.model = model; });
    return 0;
}

int Qmi_DivorceModel(int part)
{
    if (Qmi_GetPartsModelIndex(part) < 0)
        return -1;
    edit(&SceneData::parts, part, [&](PartData &changed) { changed.model = -1; });
    return 0;
}

int Qmi_GetPartsModelIndex(int part)
{
    const PartData *value = scene().parts.get(part);
    return value && scene().models.get(value->model) ? value->model : -1;
}

int Qmi_GetModelParentPartsIndex(int model, int n)
{
    const std::vector<int> &users = state().history.cache().users(model);
    return n >= 0 && n < int(users.size()) ? users[size_t(n)] : -1;
}

QString Qmi_GetModelName(int model)
{
    const ModelData *value = scene().models.get(model);
    return value ? value->name : QString();
}

int Qmi_SetModelName(int model, const QString &name)
{
    return edit(&SceneData::models, model, [&](ModelData &value) { value.name = name; }) ? 0 : -1;
}
