// The colours of the scene and who wears them.

#include "engine/materials.h"

#include "engine/data/links.h"
#include "engine/scene/tree.h"
#include "engine/shapes/shapeedit.h"

using namespace engine;

static bool wears(const ShapeData &shape, int color)
{
    bool found = false;
    visitLinks(shape, [&](Link kind, int index) { found = found || (kind == Link::Color && index == color); });
    return found;
}

static void dye(ShapeData &shape, int color)
{
    shape.color = color;
    shape.solidLooks.clear();
    for (auto &[face, look] : shape.faceLooks)
        look.color = -1;
    std::erase_if(shape.faceLooks, [](const auto &face) { return face.second.texture < 0; });
}

int Qmi_CreateColor() { return create(&SceneData::colors); }

int Qmi_DelColor(int color)
{
    if (color <= 0 || !scene().colors.get(color))
        return -1;
    for (int model = scene().models.next(0); model >= 0; model = scene().models.next(model + 1))
        editShapes(
            model, [&](const ShapeData &shape) { return wears(shape, color); },
            [&](ShapeData &shape) {
                visitLinks(shape,
                           [&](Link kind, int &index) { index = kind == Link::Color && index == color ? 0 : index; });
            });
    if (scene().document->currentColor == color)
        Qmi_SetCurrentColor(0);
    erase(&SceneData::colors, color);
    return 0;
}

int Qmi_GetColor(int color, ColorRecord &record, QString &name)
{
    const ColorData *value = scene().colors.get(color);
    if (!value)
        return -1;
    record = value->record;
    name = value->name;
    return 0;
}

int Qmi_SetColor(int color, const ColorRecord &record, const QString &name)
{
    const auto change = [&](ColorData &value) {
        value.record = record;
        value.name = name;
    };
    return edit(&SceneData::colors, color, change) ? 0 : -1;
}

int Qmi_GetTopColorIndex(QString &name) { return Qmi_GetNextColorIndex(-1, name); }

int Qmi_GetNextColorIndex(int color, QString &name)
{
    const int next = color < scene().colors.size() ? scene().colors.next(std::max(color + 1, 0)) : -1;
    if (next >= 0)
        name = scene().colors.get(next)->name;
    return next;
}

int Qmi_GetMaxColorNum() { return 32768; }

bool Qmi_GetColorUsed(int color) { return Qmi_GetColorUsedNumEx(color, 1) > 0; }

int Qmi_GetColorUsedNumEx(int color, int)
{
    const SceneData &now = scene();
    if (!now.colors.get(color))
        return 0;
    int uses = 0;
    for (int model = now.models.next(0); model >= 0; model = now.models.next(model + 1))
        for (const Ref<ShapeData> &shape : now.models.get(model)->shapes)
            uses += wears(*shape, color);
    return uses;
}

int Qmi_SetCurrentColor(int color)
{
    if (!scene().colors.get(color))
        return -1;
    if (scene().document->currentColor != color)
        editDocument([&](DocumentData &document) { document.currentColor = color; });
    return 0;
}

int Qmi_GetShapeColor(int model, int shape)
{
    const ShapeData *value = shapeOf(model, shape);
    return value && scene().colors.get(value->color) ? value->color : -1;
}

int Qmi_SetShapeColor(int model, int shape, int color)
{
    return scene().colors.get(color) && editShape(model, shape, [&](ShapeData &value) { dye(value, color); }) ? 0 : -1;
}

int Qmi_SetPartsColor(int part, int color)
{
    if (!scene().parts.get(part) || !scene().colors.get(color))
        return -1;
    for (const int model : modelsWithin(scene(), part))
        editShapes(
            model, [&](const ShapeData &shape) { return shape.color != color || !shape.faceLooks.empty(); },
            [&](ShapeData &shape) { dye(shape, color); });
    return 0;
}
