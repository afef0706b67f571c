#include "main/materials/dressing.h"

#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/materials/textures.h"

static void collectShapes(int part, std::vector<MaterialTarget> &shapes)
{
    const int model = Qmi_GetPartsModelIndex(part);
    for (int shape = 0, count = model < 0 ? 0 : Qmi_GetShapeNum(model); shape < count; ++shape)
        shapes.push_back(MaterialTarget::Shape(model, shape));
    for (int i = 0, count = Qmi_GetChildPartsNum(part); i < count; ++i)
        collectShapes(Qmi_GetChildPartsIndex(part, i), shapes);
}

std::vector<MaterialTarget> shapesOf(const MaterialTarget &target)
{
    if (!target.isPart())
        return {target};
    std::vector<MaterialTarget> shapes;
    collectShapes(target.part, shapes);
    return shapes;
}

/// What the shape wears goes onto its other faces.
static void bareFace(const MaterialTarget &target)
{
    const auto [part, model, shape, face] = target;
    const int worn = Qmi_GetShapeTexture(model, shape);
    for (int other = 0; worn >= 0 && other < Qmi_GetPrimitiveListNum(model, shape); ++other)
        if (other != face && Qmi_GetPrimitiveTexture(model, shape, other) < 0)
            applyTexture(MaterialTarget::Face(model, shape, other), worn);
    Qmi_RemoveShapeTexture(model, shape);
    Qmi_RemovePrimitiveTexture(model, shape, face);
}

bool applyColor(const MaterialTarget &target, int color)
{
    const auto [part, model, shape, face] = target;
    if (target.isFace()) {
        if (Qmi_SetShapeColor(model, shape, color) < 0)
            return false;
        bareFace(target);
        return true;
    }
    if ((target.isPart() ? Qmi_SetPartsColor(part, color) : Qmi_SetShapeColor(model, shape, color)) < 0)
        return false;
    removeTexture(target);
    return true;
}

bool applyTexture(const MaterialTarget &target, int texture)
{
    const auto [part, model, shape, face] = target;
    if (target.isFace())
        return Qmi_SetPrimitiveTexture(model, shape, face, texture) >= 0 &&
               Qmi_CalcPrimitiveTexture(model, shape, face) >= 0;
    if ((target.isPart() ? Qmi_SetPartsTexture(part, texture) : Qmi_SetShapeTexture(model, shape, texture)) < 0)
        return false;
    if (target.isPart()) {
        RemovePrimitiveTextureFromParts(part);
        return Qmi_CalcPartsTexture(part) >= 0;
    }
    RemovePrimitiveTexture(model, shape);
    return Qmi_CalcShapeTexture(model, shape) >= 0;
}

void removeTexture(const MaterialTarget &target)
{
    if (target.isFace()) {
        Qmi_GetPrimitiveTexture(target.model, target.shape, target.face) >= 0
            ? void(Qmi_RemovePrimitiveTexture(target.model, target.shape, target.face))
            : bareFace(target);
    } else if (target.isPart()) {
        RemovePrimitiveTextureFromParts(target.part);
        Qmi_RemovePartsTexture(target.part);
    } else {
        RemovePrimitiveTexture(target.model, target.shape);
        Qmi_RemoveShapeTexture(target.model, target.shape);
    }
}

int RemovePrimitiveTexture(int model, int shape)
{
    int removed = 0;
    for (int face = 0, count = Qmi_GetPrimitiveListNum(model, shape); face < count; ++face)
        if (Qmi_GetPrimitiveTexture(model, shape, face) >= 0)
            removed += Qmi_RemovePrimitiveTexture(model, shape, face) >= 0;
    return removed;
}

void RemovePrimitiveTextureFromParts(int part)
{
    for (const MaterialTarget &shape : shapesOf(MaterialTarget::Part(part)))
        RemovePrimitiveTexture(shape.model, shape.shape);
}

WornMaterial wornMaterial(const MaterialTarget &target)
{
    const std::vector<MaterialTarget> shapes = shapesOf(target);
    if (shapes.empty())
        return {};
    const auto [part, model, shape, face] = shapes.front();
    WornMaterial worn;
    worn.color = std::max(0, Qmi_GetShapeColor(model, shape));
    worn.texture = Qmi_GetTexture(model, shape, face);
    if (worn.texture < 0)
        worn.texture = Qmi_GetShapeTexture(model, shape);
    Qmi_GetTextureFilename(worn.texture, worn.file);
    return worn;
}
