/*
 * Builds scene data directly, without a running engine. Each method stores one new entry under the
 * next free index and returns that index, or hangs a shape on a part that exists already. Parts,
 * colours and textures therefore have to be made before the shapes that refer to them. Stored
 * entries are replaced by changed copies rather than altered in place.
 */
#pragma once
// Small scenes made by hand.

#include "engine/scenedata.h"

#include <QImage>

class TestScene
{
public:
    SceneData data;

    TestScene()
    {
        // Part 0 is the root on which the others hang by default, which is why the counter for
        // parts starts at 1. The grey below becomes colour 0.
        data.parts.set(0, std::make_shared<PartData>());
        data.document = std::make_shared<DocumentData>();
        colour({0.8, 0.8, 0.8});
    }
    int part(int parent = 0, const Placement &placement = {})
    {
        PartData part;
        part.parent = parent;
        part.placement = placement;
        const int index = m_parts++;
        data.parts.set(index, std::make_shared<PartData>(part));
        // The link is kept on both sides: the new part names its parent, and a copy of the parent
        // with one more child takes its place. The parent must exist already.
        PartData above = *data.parts.get(parent);
        above.children.push_back(index);
        data.parts.set(parent, std::make_shared<PartData>(above));
        return index;
    }
    // Returns the index for use in shapes. The dark colour is the same as the base.
    int colour(const Color3 &base, double opacity = 1, double mirror = 0)
    {
        ColorData colour;
        colour.record.base = colour.record.dark = base;
        colour.record.opacity = opacity;
        colour.record.mirror = mirror;
        data.colors.set(m_colours, std::make_shared<ColorData>(colour));
        return m_colours++;
    }
    /// A texture with tiles of this size in mm.
    int texture(const QImage &image, double width, double height)
    {
        // The picture is held as the bytes of a PNG file, so the image is encoded in memory first.
        QByteArray file;
        QBuffer buffer(&file);
        buffer.open(QIODevice::WriteOnly);
        image.save(&buffer, "PNG");
        TextureData texture;
        texture.picture = std::make_shared<Picture>(QStringLiteral("test.png"), file);
        texture.mapping.method = 7;
        texture.mapping.a = width;
        texture.mapping.b = height;
        data.textures.set(m_textures, std::make_shared<TextureData>(texture));
        return m_textures++;
    }
    void shape(int part, ShapeKind kind, const ShapeParameters &parameters, const Placement &placement, int colour, int texture = -1)
    {
        ShapeData shape;
        shape.body = std::make_shared<ShapeBody>(kind, parameters);
        shape.placement = placement;
        shape.color = colour;
        if (texture >= 0) {
            TextureCoordinates coordinates;
            // The shape gets its own copy of the mapping as it is now; the texture must already be
            // stored.
            coordinates.mapping = data.textures.get(texture)->mapping;
            shape.texture = {texture, std::make_shared<TextureCoordinates>(coordinates)};
        }
        PartData owner = *data.parts.get(part);
        ModelData model;
        // The first shape of a part creates its model and notes the index in the part; later ones
        // are added to a copy of that model.
        if (owner.model >= 0) {
            model = *data.models.get(owner.model);
        } else {
            owner.model = m_models++;
            data.parts.set(part, std::make_shared<PartData>(owner));
        }
        model.shapes.push_back(std::make_shared<ShapeData>(shape));
        data.models.set(owner.model, std::make_shared<ModelData>(model));
    }
    /// A box with its lower left front corner at `at`.
    void box(int part, const Vec3 &at, const Vec3 &size, int colour, int texture = -1)
    {
        // A box body is centred in x and y but stands on its underside, so only these two are
        // shifted by half: a size of 100, 200, 50 at the origin is placed at 50, 100, 0.
        shape(part, ShapeKind::Box, BoxBody{}, {at + Vec3(size.x / 2, size.y / 2, 0), {0, 0, 0}, size}, colour, texture);
    }
    // The light is switched on at once; an owner of -1 means that it belongs to no part.
    int light(const LightRecord &record, int owner = -1)
    {
        LightData light;
        light.record = record;
        light.on = true;
        light.part = owner;
        data.lights.set(m_lights, std::make_shared<LightData>(light));
        return m_lights++;
    }
    /// The lights that a new scene has.
    void dayLight()
    {
        // The first two lights are set by elevation and azimuth, in degrees, and the third is a
        // point light with a location.
        light({.diffuse = {0.6, 0.6, 0.6}, .ambient = {}, .direction = {}, .location = {}, .ambientRatio = 0.5, .elevation = 35, .azimuth = -65});
        light({.diffuse = {0.4, 0.4, 0.4}, .ambient = {}, .direction = {}, .location = {}, .ambientRatio = 0.07, .elevation = -65, .azimuth = 150});
        light({.diffuse = {0.12, 0.12, 0.12}, .ambient = {}, .direction = {}, .location = {315000, -66000, 298700}, .ambientRatio = 0.05, .kind = LightKind::Point});
    }

private:
    int m_parts = 1, m_models = 0, m_colours = 0, m_textures = 0, m_lights = 0;
};
