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

static void removeFaceLooks(const MaterialTarget &target)
{
    for (const MaterialTarget &shape : shapesOf(target))
        Qmi_RemoveFaceLooks(shape.model, shape.shape);
}

bool applyColor(const MaterialTarget &target, int color)
{
    const auto [part, model, shape, face] = target;
    if (target.isFace())
        return Qmi_SetFaceLook(model, shape, face, {color}) >= 0;
    if ((target.isPart() ? Qmi_SetPartsColor(part, color) : Qmi_SetShapeColor(model, shape, color)) < 0)
        return false;
    removeTexture(target);
    return true;
}

void dressLike(const MaterialTarget &surface, std::span<const MaterialTarget> faces)
{
    const SurfaceLook look = Qmi_GetFaceLook(surface.model, surface.shape, surface.face);
    for (const auto &[part, model, shape, face] : faces) {
        Qmi_SetFaceLook(model, shape, face, look);
        Qmi_CalcPrimitiveTexture(model, shape, face);
    }
}

static bool isClearOn(const MaterialTarget &surface)
{
    return Qmi_GetFaceOpacity(surface.model, surface.shape, surface.face) < 1;
}

Glass::Glass(const MaterialTarget &surface, const DressedAlong &along)
    : m_surface(surface), m_through(along.through), m_look(Qmi_GetFaceLook(surface.model, surface.shape, surface.face)),
      m_wasClear(m_through && isClearOn(surface)), m_isClear(m_wasClear)
{
}

void Glass::follow()
{
    const bool isClear = m_through && isClearOn(m_surface), wasClear = std::exchange(m_isClear, isClear);
    if (m_faces.empty() && (isClear || m_wasClear))
        for (const MaterialTarget &face : m_through())
            if (face != m_surface)
                m_faces.push_back({face, Qmi_GetFaceLook(face.model, face.shape, face.face)});
    for (const auto &[target, look] : m_faces) {
        const auto [part, model, shape, face] = target;
        if (isClear || (m_wasClear && look == m_look))
            dressLike(m_surface, {&target, 1});
        else if (wasClear) {
            Qmi_SetFaceLook(model, shape, face, look);
            Qmi_CalcPrimitiveTexture(model, shape, face);
        }
    }
}

bool applyTexture(const MaterialTarget &target, int texture)
{
    const auto [part, model, shape, face] = target;
    if (target.isFace())
        return Qmi_SetPrimitiveTexture(model, shape, face, texture) >= 0 &&
               Qmi_CalcPrimitiveTexture(model, shape, face) >= 0;
    if ((target.isPart() ? Qmi_SetPartsTexture(part, texture) : Qmi_SetShapeTexture(model, shape, texture)) < 0)
        return false;
    removeFaceLooks(target);
    return (target.isPart() ? Qmi_CalcPartsTexture(part) : Qmi_CalcShapeTexture(model, shape)) >= 0;
}

void removeTexture(const MaterialTarget &target)
{
    const auto [part, model, shape, face] = target;
    if (target.isFace()) {
        Qmi_GetPrimitiveTexture(model, shape, face) >= 0
            ? Qmi_RemovePrimitiveTexture(model, shape, face)
            : Qmi_SetFaceLook(model, shape, face, {Qmi_GetFaceLook(model, shape, face).color});
        return;
    }
    removeFaceLooks(target);
    target.isPart() ? Qmi_RemovePartsTexture(part) : Qmi_RemoveShapeTexture(model, shape);
}

WornMaterial wornMaterial(const MaterialTarget &target)
{
    const std::vector<MaterialTarget> shapes = shapesOf(target);
    if (shapes.empty())
        return {};
    const auto [part, model, shape, face] = shapes.front();
    const SurfaceLook look = Qmi_GetFaceLook(model, shape, face);
    WornMaterial worn{look.color, look.texture, {}};
    Qmi_GetTextureFilename(worn.texture, worn.file);
    return worn;
}
