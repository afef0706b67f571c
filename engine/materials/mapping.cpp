// Textures on shapes, faces and parts, and how they lie there (geometry/texturing.h).

#include "engine/materials.h"

#include "engine/geometry/faces.h"
#include "engine/geometry/texturing.h"
#include "engine/materials/looks.h"
#include "engine/scene/tree.h"
#include "engine/shapes/shapeedit.h"

using namespace engine;

namespace
{
bool exists(int texture) { return scene().textures.get(texture); }
int result(bool done) { return done ? 0 : -1; }

bool isHeld(const ShapeData &shape) { return holdsCoordinates(shape) && !shape.texture.coordinates->released; }

const ShapeData *withFace(int model, int shape, int face)
{
    const ShapeData *value = shapeOf(model, shape);
    return value && face >= 0 && face < faceCount(*value->body) ? value : nullptr;
}

void changeCoordinates(TextureUse &use, auto &&change)
{
    auto value = std::make_shared<TextureCoordinates>(*use.coordinates);
    change(*value);
    use.coordinates = std::move(value);
}

void putOn(TextureUse &use, int texture)
{
    use.texture = texture;
    if (!use.coordinates)
        use.coordinates = coordinatesFor(texture);
    else if (use.coordinates->held && !use.coordinates->released)
        changeCoordinates(use, [](TextureCoordinates &coordinates) { coordinates.released = true; });
}

void resize(TextureMapping &mapping, double across, double up)
{
    const bool sizes = mapping.method >= ByRealSize;
    mapping.a = sizes ? mapping.a / across : mapping.a * across;
    mapping.b = sizes ? mapping.b / up : mapping.b * up;
}

void resize(TextureUse &use, double across, double up)
{
    if (!use.coordinates)
        use.coordinates = coordinatesFor(use.texture);
    changeCoordinates(use, [&](TextureCoordinates &coordinates) {
        if (coordinates.held)
            coordinates.factor = {coordinates.factor.x * across, coordinates.factor.y * up};
        else
            resize(coordinates.mapping, across, up);
    });
    edit(&SceneData::textures, use.texture, [&](TextureData &texture) { resize(texture.mapping, across, up); });
}

/// Anew from the texture's mapping, in the sizes that the shape has on the level where it is.
void calculate(TextureUse &use, int texture, int model, const ShapeData &shape)
{
    const std::vector<int> &users = state().history.cache().users(model);
    const int level = state().selection.currentPart;
    const int part = std::ranges::count(users, level) || users.empty() ? level : users.front();
    use.coordinates = coordinatesFor(texture);
    if (const Vec3 stretch = stretchAlong(scene(), part, shape.placement.rotation); stretch != Vec3(1))
        changeCoordinates(use, [&](TextureCoordinates &coordinates) { coordinates.stretch = stretch; });
}

void putOnFace(int model, const ShapeData &shape, TextureUse &use, int texture)
{
    if (!use.coordinates && holdsCoordinates(shape))
        use.coordinates = shape.texture.coordinates;
    if (!use.coordinates)
        calculate(use, texture, model, shape);
    putOn(use, texture);
}

bool areFactors(double across, double up) { return across > 0 && up > 0 && std::isfinite(across + up); }

/// Its lines run across, as in pictures of wood and boards: it changes far more from top to bottom.
bool hasGrain(const Picture &picture)
{
    constexpr int Side = 64, Clearly = 5;
    const QImage small = picture.image().scaled(Side, Side, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    const auto grey = [&](int x, int y) { return qGray(small.pixel(x, y)); };
    double across = 0, down = 0;
    for (int y = 1; y < small.height(); ++y)
        for (int x = 1; x < small.width(); ++x) {
            across += std::pow(grey(x, y) - grey(x - 1, y), 2);
            down += std::pow(grey(x, y) - grey(x, y - 1), 2);
        }
    return down > Clearly * across;
}
} // namespace

Ref<TextureCoordinates> engine::coordinatesFor(int texture)
{
    const TextureData *value = scene().textures.get(texture);
    if (!value)
        return nullptr;
    auto coordinates = std::make_shared<TextureCoordinates>();
    coordinates->mapping = value->mapping;
    coordinates->offset = value->offset;
    return coordinates;
}

int engine::grainTurn(const ShapeData &shape, const TextureData &texture)
{
    const Box3 &box = shape.body->surface().box;
    const Vec3 size = glm::abs((box.max - box.min) * shape.placement.scale);
    const bool isUpright = size.z > std::max(size.x, size.y) && shape.body->kind != ShapeKind::Wall;
    return isUpright && texture.picture && hasGrain(*texture.picture) ? 90 : 0;
}

void engine::refitCoordinates(ShapeData &shape)
{
    const auto refit = [&](TextureUse &use) {
        if (!use.coordinates || !use.coordinates->held)
            return;
        const SurfaceMesh &mesh = *shape.body->surface().mesh;
        const std::vector<Vec2> &own = use.coordinates->own.empty() ? mesh.textureCoordinates : use.coordinates->own;
        if (own.size() != mesh.corners.size())
            use.coordinates = coordinatesFor(use.texture);
    };
    refit(shape.texture);
    for (auto &[face, use] : shape.faceLooks)
        refit(use);
}

void engine::removeTexture(ShapeData &shape, int face)
{
    const int color = shape.faceLooks[face].color;
    if (color >= 0)
        shape.faceLooks[face] = {{}, color};
    else
        shape.faceLooks.erase(face);
}

void engine::takeLooks(ShapeData &shape, const ShapeData &from)
{
    shape.color = from.color;
    shape.texture = from.texture;
    shape.faceLooks = from.faceLooks;
    refitCoordinates(shape);
}

// --- Who shows which texture

int Qmi_GetShapeTexture(int model, int shape)
{
    const ShapeData *value = shapeOf(model, shape);
    return value && exists(value->texture.texture) ? value->texture.texture : -1;
}

int Qmi_SetShapeTexture(int model, int shape, int texture)
{
    return result(exists(texture) && editShape(model, shape, [&](ShapeData &value) { putOn(value.texture, texture); }));
}

int Qmi_RemoveShapeTexture(int model, int shape)
{
    const ShapeData *old = shapeOf(model, shape);
    if (old && old->texture.texture >= 0)
        editShape(model, shape, [](ShapeData &value) { value.texture.texture = -1; });
    return result(old);
}

int Qmi_GetPrimitiveTexture(int model, int shape, int face)
{
    const ShapeData *value = shapeOf(model, shape);
    if (!value)
        return -1;
    const auto found = value->faceLooks.find(face);
    return found != value->faceLooks.end() && exists(found->second.texture) ? found->second.texture : -1;
}

int Qmi_SetPrimitiveTexture(int model, int shape, int face, int texture)
{
    if (!withFace(model, shape, face) || !exists(texture))
        return -1;
    return result(
        editShape(model, shape, [&](ShapeData &value) { putOnFace(model, value, value.faceLooks[face], texture); }));
}

int Qmi_RemovePrimitiveTexture(int model, int shape, int face)
{
    const ShapeData *old = shapeOf(model, shape);
    if (old && old->faceLooks.contains(face))
        editShape(model, shape, [&](ShapeData &value) { removeTexture(value, face); });
    return result(old);
}

SurfaceLook Qmi_GetFaceLook(int model, int shape, int face)
{
    const ShapeData *value = shapeOf(model, shape);
    SurfaceLook look = value ? value->lookOn(face, exists) : SurfaceLook();
    look.color = scene().colors.get(look.color) ? look.color : 0;
    return look;
}

int Qmi_SetFaceLook(int model, int shape, int face, const SurfaceLook &look)
{
    if (!withFace(model, shape, face) || !scene().colors.get(look.color))
        return -1;
    return result(editShape(model, shape, [&](ShapeData &value) {
        FaceLook &own = value.faceLooks[face];
        own.color = look.color;
        exists(look.texture) ? putOnFace(model, value, own, look.texture) : void(static_cast<TextureUse &>(own) = {});
    }));
}

int Qmi_KeepFaceLook(int model, int shape, int face)
{
    if (!withFace(model, shape, face) || Qmi_GetFaceOpacity(model, shape, face) < 1)
        return -1;
    return result(editShape(model, shape, [&](ShapeData &value) {
        const auto own = value.faceLooks.find(face);
        value.solidLooks[face] = own != value.faceLooks.end() ? own->second : FaceLook();
    }));
}

int Qmi_GiveBackFaceLook(int model, int shape, int face)
{
    const ShapeData *old = shapeOf(model, shape);
    if (!old || !old->solidLooks.contains(face))
        return -1;
    return result(editShape(model, shape, [&](ShapeData &value) {
        const FaceLook look = value.solidLooks.extract(face).mapped();
        value.faceLooks.erase(face);
        if (look != FaceLook())
            value.faceLooks[face] = look;
        refitCoordinates(value);
    }));
}

double Qmi_GetFaceOpacity(int model, int shape, int face)
{
    const auto [color, texture] = Qmi_GetFaceLook(model, shape, face);
    return texture >= 0 ? scene().textures.get(texture)->surface.opacity : scene().colors.get(color)->record.opacity;
}

int Qmi_RemoveFaceLooks(int model, int shape)
{
    const ShapeData *old = shapeOf(model, shape);
    const int count = old ? int(old->faceLooks.size()) : 0;
    if (count > 0)
        editShape(model, shape, [](ShapeData &value) {
            value.faceLooks.clear();
            value.solidLooks.clear();
        });
    return count;
}

int Qmi_SetPartsTexture(int part, int texture)
{
    if (!scene().parts.get(part) || !exists(texture))
        return -1;
    for (const int model : modelsWithin(scene(), part))
        editShapes(model, anyShape, [&](ShapeData &shape) { putOn(shape.texture, texture); });
    return 0;
}

int Qmi_RemovePartsTexture(int part)
{
    for (const int model : modelsWithin(scene(), part))
        editShapes(
            model, [](const ShapeData &shape) { return shape.texture.texture >= 0; },
            [](ShapeData &shape) { shape.texture.texture = -1; });
    return Qmi_CheckPartsIndex(part);
}

int Qmi_GetTexture(int model, int shape, int place)
{
    return place == -1 ? Qmi_GetShapeTexture(model, shape) : Qmi_GetPrimitiveTexture(model, shape, place);
}

int Qmi_PartsTexCopy(int source, int target)
{
    if (!scene().parts.get(source) || !scene().parts.get(target))
        return -1;
    std::map<QString, std::deque<Ref<ShapeData>>> partners;
    if (const ModelData *model = scene().models.get(Qmi_GetPartsModelIndex(source)))
        for (const Ref<ShapeData> &shape : model->shapes)
            partners[shape->name].push_back(shape);
    editShapes(
        Qmi_GetPartsModelIndex(target), [&](const ShapeData &shape) { return !partners[shape.name].empty(); },
        [&](ShapeData &shape) {
            takeLooks(shape, *partners[shape.name].front());
            partners[shape.name].pop_front();
        });
    return 0;
}

// --- Coordinates

int Qmi_GetGrainTurn(int model, int shape, int texture)
{
    const ShapeData *value = shapeOf(model, shape);
    return value && exists(texture) ? grainTurn(*value, *scene().textures.get(texture)) : 0;
}

int Qmi_CalcShapeTexture(int model, int shape)
{
    const ShapeData *old = shapeOf(model, shape);
    if (old && !isHeld(*old) && exists(old->texture.texture))
        editShape(model, shape,
                  [&](ShapeData &value) { calculate(value.texture, value.texture.texture, model, value); });
    return result(old);
}

int Qmi_CalcPrimitiveTexture(int model, int shape, int face)
{
    if (!withFace(model, shape, face))
        return -1;
    if (const int texture = Qmi_GetPrimitiveTexture(model, shape, face); texture >= 0)
        editShape(model, shape, [&](ShapeData &value) { calculate(value.faceLooks[face], texture, model, value); });
    return 0;
}

int Qmi_CalcPartsTexture(int part)
{
    if (!scene().parts.get(part))
        return -1;
    // Lengths are those after the part's size but before its rotation.
    const PartData &whole = *scene().parts.get(part);
    const glm::dmat4 sized = placementMatrix(
        {.scale = part == 0 ? Vec3(1)
                            : whole.placement.scale * stretchAlong(scene(), whole.parent, whole.placement.rotation)});
    const Box3 extent = state().history.cache().box(part, sized).value_or(Box3());
    std::set<int> done;
    std::map<int, glm::dmat4> matrices;
    for (const int below : subtree(scene(), part)) {
        const PartData &value = *scene().parts.get(below);
        const glm::dmat4 matrix = below == part ? sized : matrices[value.parent] * placementMatrix(value.placement);
        matrices[below] = matrix;
        if (!done.insert(value.model).second)
            continue;
        editShapes(
            value.model, [](const ShapeData &shape) { return exists(shape.texture.texture) && !isHeld(shape); },
            [&](ShapeData &shape) {
                const glm::dmat4 inPart = placementMatrix({shape.placement.position, shape.placement.rotation});
                shape.texture.coordinates = coordinatesFor(shape.texture.texture);
                changeCoordinates(shape.texture,
                                  [&](TextureCoordinates &how) { how.part = {matrix * inPart, extent}; });
            });
    }
    return 0;
}

bool Qmi_ChkShapeHoldTCoord(int model, int shape)
{
    const ShapeData *value = shapeOf(model, shape);
    return value && isHeld(*value);
}

int Qmi_SetShapeHoldTCoord(int model, int shape)
{
    if (Qmi_ChkShapeHoldTCoord(model, shape))
        return 0;
    return result(editShape(model, shape, [](ShapeData &value) {
        if (holdsCoordinates(value)) {
            changeCoordinates(value.texture, [](TextureCoordinates &coordinates) { coordinates.released = false; });
            return;
        }
        ShapeData bare = value; // faces that lose their own texture later need the shape's coordinates
        bare.faceLooks.clear();
        auto held = std::make_shared<TextureCoordinates>();
        held->held = true;
        held->own = textureCoordinates(bare);
        value.texture.coordinates = std::move(held);
    }));
}

int Qmi_ResizeShapeTexture(int model, int shape, double across, double up)
{
    if (Qmi_GetShapeTexture(model, shape) < 0 || !areFactors(across, up))
        return -1;
    return result(editShape(model, shape, [&](ShapeData &value) { resize(value.texture, across, up); }));
}

int Qmi_ResizePrimitiveTexture(int model, int shape, int face, double across, double up)
{
    if (Qmi_GetPrimitiveTexture(model, shape, face) < 0 || !areFactors(across, up))
        return -1;
    return result(editShape(model, shape, [&](ShapeData &value) { resize(value.faceLooks[face], across, up); }));
}
