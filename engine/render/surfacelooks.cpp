#include "engine/render/surfacelooks.h"

#include "engine/render/tones.h"

#include <unordered_map>

namespace
{
constexpr float Translucence = 0.35f;
}

SurfaceLooks::SurfaceLooks(const RayScene &scene, const SurfaceModes &modes) : m_scene(scene), m_modes(modes)
{
    const SceneData &data = scene.scene;
    for (int i = 0; i < std::max(1, data.colors.size()); ++i) {
        const ColorData *value = data.colors.get(i);
        const ColorRecord c = value ? value->record : ColorRecord{};
        m_colours.push_back({lightOf(c.base), lightOf(c.dark), lightOf(c.specular), lightOf(c.emission),
                             std::clamp(float(c.opacity), 0.0f, 1.0f), std::clamp(float(c.mirror), 0.0f, 1.0f),
                             std::clamp(float(c.highlight), 0.0f, 1.0f)});
    }
    for (int i = 0; i < data.textures.size(); ++i) {
        Texture &texture = m_textures.emplace_back();
        const TextureData *t = data.textures.get(i);
        if (!t)
            continue;
        texture.blackIsTransparent = t->mapping.flags & 2;
        texture.lit = (t->mapping.flags & 1) || modes.lightAllTextures;
        texture.once = texture.blackIsTransparent && (t->mapping.flags & 4);
        texture.picture = texturePicture(t->picture, texture.blackIsTransparent);
        texture.specular = lightOf(t->specular);
        texture.emission = lightOf(t->emission);
        texture.gloss = std::clamp(float(t->highlight), 0.0f, 1.0f);
        texture.opacity = t->surface.mode ? std::clamp(float(t->surface.opacity), 0.0f, 1.0f) : 1;
        texture.mirror = t->surface.mode == 2 ? std::clamp(float(t->surface.mirror), 0.0f, 1.0f) : 0;
    }

    std::unordered_map<int, Part> byPart;
    const auto lookOf = [&](auto &&self, int index) -> Part {
        const PartData *part = data.parts.get(index);
        if (!part)
            return {};
        if (const auto known = byPart.find(index); known != byPart.end())
            return known->second;
        Part look = part->parent >= 0 && part->parent != index ? self(self, part->parent) : Part{};
        if (const auto type = modes.drawTypes.find(index); type != modes.drawTypes.end() && type->second != 0)
            look.type = type->second;
        if (part->environmentMap >= 0)
            look.reflection = part->environmentMap;
        return byPart[index] = look;
    };
    std::unordered_map<const RayModel *, std::shared_ptr<const std::vector<Shape>>> byModel;
    for (const RayPart &part : scene.parts) {
        Part &look = m_parts.emplace_back(lookOf(lookOf, part.part));
        look.translucent = look.type == Translucent || (part.hiddenLevel && modes.translucentHidden);
        auto &shapes = byModel[part.shapes.get()];
        if (!shapes) {
            auto list = std::make_shared<std::vector<Shape>>();
            for (const RayShape &rayShape : part.shapes->shapes) {
                Shape &shape = list->emplace_back();
                const auto seeThrough = [&](int texture) {
                    return texture >= 0 && texture < int(m_textures.size()) && (m_textures[texture].opacity < 1 || m_textures[texture].blackIsTransparent);
                };
                shape.colour = rayShape.data->color;
                shape.texture = rayShape.data->texture.texture;
                shape.seeThrough = colour(shape.colour).opacity < 1 || seeThrough(shape.texture);
                if (!rayShape.data->faceTextures.empty())
                    shape.faceTextures.assign(rayShape.mesh->faces.size(), -1);
                for (const auto &[face, use] : rayShape.data->faceTextures)
                    if (face >= 0 && face < int(shape.faceTextures.size())) {
                        shape.faceTextures[face] = use.texture;
                        shape.seeThrough |= seeThrough(use.texture);
                    }
            }
            shapes = std::move(list);
        }
        m_shapes.push_back(shapes);
    }
}

const SurfaceLooks::Colour &SurfaceLooks::colour(int index) const
{
    return m_colours[index > 0 && index < int(m_colours.size()) ? index : 0];
}

const TexturePicture *SurfaceLooks::picture(int texture) const
{
    return texture >= 0 && texture < int(m_textures.size()) ? m_textures[texture].picture.get() : nullptr;
}

const SurfaceLooks::Texture *SurfaceLooks::texture(const Shape &shape, const RayShape &rayShape, int triangle) const
{
    if (!m_modes.textures || m_modes.white)
        return nullptr;
    int index = shape.texture;
    if (!shape.faceTextures.empty())
        if (const int own = shape.faceTextures[(*rayShape.faces)[triangle]]; own >= 0)
            index = own;
    return picture(index) ? &m_textures[index] : nullptr;
}

bool SurfaceLooks::at(const RayHit &hit, const glm::vec3 &direction, float pixel, Surface3D &surface) const
{
    const RayPart &part = m_scene.parts[hit.part];
    const RayShape &rayShape = part.shapes->shapes[hit.shape];
    const Part &look = m_parts[hit.part];
    const Shape &shape = (*m_shapes[hit.part])[hit.shape];
    const DrawMesh &mesh = *rayShape.mesh;

    surface.plane = glm::normalize(part.normalsToScene * hit.normal);
    const bool behind = glm::dot(surface.plane, direction) > 0;
    if (mesh.hideBackFaces && behind != rayShape.mirrored)
        return false;
    if (behind)
        surface.plane = -surface.plane;

    const quint32 *corners = &mesh.triangles[size_t(hit.triangle) * 3];
    const DrawMesh::Vertex &a = mesh.vertices[corners[0]], &b = mesh.vertices[corners[1]], &c = mesh.vertices[corners[2]];
    const float w = 1 - hit.u - hit.v;
    const auto normalOf = [](const DrawMesh::Vertex &vertex) { return glm::vec3(vertex.normal[0], vertex.normal[1], vertex.normal[2]); };
    const glm::vec3 normal = part.normalsToScene * (rayShape.normalsToModel * (normalOf(a) * w + normalOf(b) * hit.u + normalOf(c) * hit.v));
    const float length = glm::length(normal);
    surface.normal = length > 0 ? normal / length : surface.plane;
    if (glm::dot(surface.normal, surface.plane) < 0)
        surface.normal = -surface.normal;

    const Colour &own = colour(look.type > 0 ? look.type : shape.colour);
    surface.colour = own.base;
    surface.darkColour = own.dark;
    surface.specular = own.specular;
    surface.emission = own.emission;
    surface.opacity = own.opacity;
    surface.mirror = own.mirror;
    surface.gloss = own.gloss;
    surface.lit = true;
    surface.reflection = look.reflection;

    if (const Texture *t = look.type > 0 ? nullptr : texture(shape, rayShape, hit.triangle)) {
        const auto place = [](const DrawMesh::Vertex &vertex) { return glm::vec2(vertex.texture[0], vertex.texture[1]); };
        const auto point = [&](const DrawMesh::Vertex &vertex) {
            return glm::vec3(part.toScene * glm::dvec4(glm::vec3(rayShape.toModel * glm::vec4(vertex.position[0], vertex.position[1], vertex.position[2], 1)), 0));
        };
        const glm::vec2 at = place(a) * w + place(b) * hit.u + place(c) * hit.v;
        const glm::vec2 ab = place(b) - place(a), ac = place(c) - place(a);
        const float inPicture = std::abs(ab.x * ac.y - ab.y * ac.x);
        const float inScene = glm::length(glm::cross(point(b) - point(a), point(c) - point(a)));
        const float slope = std::max(0.1f, std::abs(glm::dot(surface.plane, direction)));
        const float blur = inScene > 0 ? std::sqrt(inPicture / inScene / slope) * pixel : 0;
        glm::vec4 shown = t->picture->at(at, blur);
        if (t->once && (at.x < 0 || at.x > 1 || at.y < 0 || at.y > 1))
            shown = glm::vec4(0);
        // `shown` is already weakened by its cover.
        const float beneath = 1 - shown.a;
        surface.colour = glm::vec3(shown) + surface.colour * beneath;
        surface.darkColour = glm::vec3(shown) + surface.darkColour * beneath;
        surface.specular = glm::mix(surface.specular, t->specular, shown.a);
        surface.emission = glm::mix(surface.emission, t->emission, shown.a);
        surface.opacity = glm::mix(surface.opacity, t->opacity, shown.a);
        surface.mirror = glm::mix(surface.mirror, t->mirror, shown.a);
        surface.gloss = glm::mix(surface.gloss, t->gloss, shown.a);
        surface.lit = t->lit || shown.a < 0.5f;
    }
    if (m_modes.white) {
        surface.colour = surface.darkColour = glm::vec3(0.85f);
        surface.emission = glm::vec3(0);
        surface.mirror = 0;
        surface.lit = true;
    }
    switch (look.type) {
    case Grey:
        surface.colour = surface.darkColour = glm::vec3(0.3f);
        surface.emission = glm::vec3(0);
        break;
    case Glowing:
        surface.emission += surface.colour * 0.6f + 0.1f;
        break;
    case Inverted:
        surface.colour = 1.0f - surface.colour;
        surface.darkColour = 1.0f - surface.darkColour;
        break;
    default:
        break;
    }
    if (look.translucent)
        surface.opacity *= Translucence;
    return surface.opacity > 0 || surface.mirror > 0;
}

float SurfaceLooks::shade(const RayHit &hit) const
{
    const Part &look = m_parts[hit.part];
    const Shape &shape = (*m_shapes[hit.part])[hit.shape];
    if (look.type <= WireFrame)
        return 0;
    if (!shape.seeThrough)
        return 1;
    const RayShape &rayShape = m_scene.parts[hit.part].shapes->shapes[hit.shape];
    const float own = colour(shape.colour).opacity;
    const Texture *t = texture(shape, rayShape, hit.triangle);
    if (!t)
        return own;
    if (!t->blackIsTransparent)
        return t->opacity;
    const quint32 *corners = &rayShape.mesh->triangles[size_t(hit.triangle) * 3];
    glm::vec2 at(0);
    const float weights[] = {1 - hit.u - hit.v, hit.u, hit.v};
    for (int i = 0; i < 3; ++i)
        at += weights[i] * glm::vec2(rayShape.mesh->vertices[corners[i]].texture[0], rayShape.mesh->vertices[corners[i]].texture[1]);
    if (t->once && (at.x < 0 || at.x > 1 || at.y < 0 || at.y > 1))
        return own;
    const float cover = t->picture->at(at, 0).a;
    return own + (t->opacity - own) * cover;
}
