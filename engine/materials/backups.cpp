// Backups of the looks of a shape or a tree of parts, for dialogs that try textures and may be cancelled.

#include "engine/materials.h"

#include "engine/data/links.h"
#include "engine/materials/looks.h"
#include "engine/scene/tree.h"
#include "engine/shapes/shapeedit.h"

using namespace engine;

namespace
{
void add(LooksBackup &backup, int model, const Ref<ShapeData> &shape)
{
    backup.shapes.emplace_back(model, shape);
    visitLinks(*shape, [&](Link kind, int index) {
        if (kind == Link::Texture && backup.scene->textures.get(index))
            backup.textures.insert(index);
    });
}

/// Uses the backup up. Negative when there is none or all its shapes are gone.
int restore(LooksBackup &kept, bool back)
{
    const LooksBackup backup = std::exchange(kept, {});
    std::map<int, std::map<quint64, Ref<ShapeData>>> byModel;
    for (const auto &[model, shape] : backup.shapes)
        byModel[model][shape->id] = shape;
    bool found = backup.part >= 0 && scene().parts.get(backup.part);
    History &history = state().history;
    for (auto &[model, shapes] : byModel) {
        const auto wanted = [&, &shapes = shapes](const ShapeData &shape) {
            found = found || shapes.contains(shape.id);
            return back && shapes.contains(shape.id);
        };
        editShapes(model, wanted, [&, &shapes = shapes](ShapeData &shape) {
            takeLooks(shape, *shapes[shape.id]);
            shape.solidLooks = shapes[shape.id]->solidLooks;
            visitLinks(shape, [&](Link kind, int index) {
                if (kind != Link::Color || scene().colors.get(index))
                    return;
                if (const Ref<ColorData> &gone = backup.scene->colors.ref(index))
                    history.set(&SceneData::colors, index, gone);
            });
        });
    }
    if (found && back)
        for (const int texture : backup.textures)
            if (const Ref<TextureData> &value = backup.scene->textures.ref(texture);
                value != scene().textures.ref(texture))
                history.set(&SceneData::textures, texture, value);
    return found ? 0 : -1;
}
} // namespace

int Qmi_BackupShape(int model, int shape)
{
    if (!shapeOf(model, shape))
        return -1;
    LooksBackup &backup = state().materials.shapeBackup = {};
    backup.scene = Qmi_Snapshot();
    add(backup, model, scene().models.get(model)->shapes[size_t(shape)]);
    return 0;
}

int Qmi_BackupParts(int part)
{
    if (!scene().parts.get(part))
        return -1;
    LooksBackup &backup = state().materials.partsBackup = {};
    backup.scene = Qmi_Snapshot();
    backup.part = part;
    for (const int model : modelsWithin(scene(), part))
        for (const Ref<ShapeData> &shape : scene().models.get(model)->shapes)
            add(backup, model, shape);
    return 0;
}

int Qmi_RestoreShape(bool back) { return restore(state().materials.shapeBackup, back); }
int Qmi_RestoreParts(bool back) { return restore(state().materials.partsBackup, back); }
