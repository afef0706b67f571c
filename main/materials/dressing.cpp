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
    : m_surface(surface), m_beside(along.beside), m_through(along.through),
      m_look(Qmi_GetFaceLook(surface.model, surface.shape, surface.face)), m_wasClear(m_through && isClearOn(surface))
{
}

void Glass::follow()
{
    const bool isClear = m_through && isClearOn(m_surface);
    if (m_faces.empty() && (isClear || m_wasClear))
        m_faces = m_through();
    std::erase(m_faces, m_surface);
    if (isClear && !m_wasClear) {
        const auto [part, model, shape, face] = m_surface;
        const SurfaceLook now = Qmi_GetFaceLook(model, shape, face);
        Qmi_SetFaceLook(model, shape, face, m_look);
        Qmi_KeepFaceLook(model, shape, face);
        Qmi_SetFaceLook(model, shape, face, now);
    }
    const auto isOneGlass = [this](const MaterialTarget &target) { // also when their colour has just become solid
        return isClearOn(target) || Qmi_GetFaceLook(target.model, target.shape, target.face) ==
                                        Qmi_GetFaceLook(m_surface.model, m_surface.shape, m_surface.face);
    };
    for (const MaterialTarget &target : m_faces) {
        const auto [part, model, shape, face] = target;
        if (isClear)
            Qmi_KeepFaceLook(model, shape, face);
        if (isClear || (isOneGlass(target) && Qmi_GiveBackFaceLook(model, shape, face) < 0))
            dressLike(m_surface, {&target, 1});
    }
}

std::vector<MaterialTarget> Glass::beside() const
{
    std::vector<MaterialTarget> alike = m_beside;
    if (m_through && isClearOn(m_surface))
        std::erase_if(alike, [this](const MaterialTarget &face) { return std::ranges::count(m_faces, face) == 0; });
    return alike;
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
