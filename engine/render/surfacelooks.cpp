/*
 * Works out once what material the surfaces of a scene wear, and then answers for single ray hits
 * what is seen, how much light is kept back and how much is returned. The constructor fills tables
 * of colours, textures and shapes by model, each step looking things up in the ones before. A
 * query goes from the hit to its part, the model's shape and its face, and ends at a colour with
 * perhaps a texture laid over it. Queries leave the object unchanged; what neighbouring hits share
 * lives in a Facet that the caller keeps. The RayScene is held by reference and must outlive the
 * object.
 */
#include "engine/render/surfacelooks.h"

#include "engine/render/parallel.h"
#include "engine/render/tones.h"

namespace engine
{

namespace
{
// With two faces met from the front and two from behind, (0.75 * 0.96)² = 0.52 of the light behind
// still comes through.
constexpr float Translucence = 0.25f, BackTranslucence = 0.04f; // roof and ceiling are four faces deep
constexpr glm::vec3 ModelWhite(0.7f);                           // looks white, and leaves room for light and shadow

enum MappingFlag { Lit = 1, BlackIsTransparent = 2, Sticker = 4 };

constexpr auto normalOf = [](const DrawMesh::Vertex &v) { return glm::vec3(v.normal[0], v.normal[1], v.normal[2]); };
constexpr auto placeOf = [](const DrawMesh::Vertex &v) { return glm::vec2(v.texture[0], v.texture[1]); };

// Limits a value to 0..1. Written so that a NaN also gives 0, as it fails the comparison.
float share(double value) { return value > 0 ? std::min(float(value), 1.0f) : 0; }

// Leaves both colours black, because they come from the picture, point by point, in cover().
Material surfaceOf(const TextureData &texture, bool alwaysLit)
{
    Material material;
    material.specular = lightOf(texture.specular);
    material.emission = lightOf(texture.emission);
    material.gloss = share(texture.highlight);
    material.opacity = share(texture.surface.opacity);
    material.mirror = share(texture.surface.mirror);
    material.refraction = float(texture.surface.refraction);
    material.lit = (texture.mapping.flags & Lit) || alwaysLit;
    return material;
}

/// Rays go straight through glass, so that what is seen behind it can be picked there. Its refraction shows as the
/// share of light that its surface throws back, most of all at a flat angle.
float glassMirror(float refraction, float cosine)
{
    // For a refraction of 1.5 the ratio is 0.2: head-on 0.04 of the light is thrown back, at a
    // cosine of 0 it is 0.04 + 0.4 = 0.44. The fifth power keeps the rise close to the flat
    // angles.
    const float ratio = (refraction - 1) / (refraction + 1), headOn = ratio * ratio;
    const float flat = 1 - std::min(cosine, 1.0f), square = flat * flat;
    return share(headOn + square * square * flat * ratio * 2);
}
} // namespace

Material materialOf(const ColorRecord &c)
{
    // Filled by position, so the order has to follow the fields of Material.
    return {lightOf(c.base),    lightOf(c.dark), lightOf(c.specular), lightOf(c.emission),
            share(c.opacity),   share(c.mirror), share(c.highlight),  true,
            float(c.refraction)};
}

void drawAs(int partsDrawType, Material &material)
{
    // A draw type that is none of these three leaves the material as it is, so callers need not
    // ask first.
    if (partsDrawType == DrawnGrey) {
        material.colour = material.darkColour = glm::vec3(0.3f);
        material.emission = glm::vec3(0);
    } else if (partsDrawType == DrawnGlowing) {
        material.emission += material.colour * 0.6f + 0.1f;
    } else if (partsDrawType == DrawnInverted) {
        // Inverted as a stored colour and not as an amount of light, hence the way there and back.
        material.colour = lightOf(~colourOf(material.colour));
        material.darkColour = lightOf(~colourOf(material.darkColour));
    }
}

// The order counts. Looks keep pointers into m_colours, which therefore must not grow once the
// first shape is made, and shapes ask which textures have a picture, so readTextures() comes
// before them.
SurfaceLooks::SurfaceLooks(const RayScene &rays, const SceneData &scene, const SurfaceModes &modes)
    : m_rays(rays), m_modes(modes), m_shapes(rays.models.size())
{
    // Entry 0 exists even in a scene without colours. It stands in for gaps in the list and for
    // numbers out of range, see colour().
    m_colours.push_back(materialOf(scene.colors.get(0) ? scene.colors.get(0)->record : ColorRecord{}));
    for (int i = 1; i < scene.colors.size(); ++i)
        m_colours.push_back(scene.colors.get(i) ? materialOf(scene.colors.get(i)->record) : m_colours[0]);
    if (modes.textures)
        readTextures(scene);
    for (const RayPart &part : rays.parts) {
        std::vector<Shape> &shapes = m_shapes[part.model];
        // Parts that share a model share its shapes. The first part adds them; for the next one
        // the loop starts at the end and adds nothing.
        for (size_t i = shapes.size(); i < part.shapes->shapes.size(); ++i)
            m_seeThrough |= shapes.emplace_back(shapeOf(part.shapes->shapes[i])).seeThrough;
    }
    findDarkLamps(scene);
}

void SurfaceLooks::findDarkLamps(const SceneData &scene)
{
    // The size is stored negative so that of two lamps with the same first part the larger sorts
    // first. A lamp of parts 10 to 19 has the key (10, -10), one of 10 to 12 within it (10, -3);
    // filled in this order, the inner lamp has the last word on its own parts.
    std::map<std::pair<int, int>, bool> lamps; // by first part and size: a lamp within a lamp comes behind it
    for (int i = scene.lights.next(0); i >= 0; i = scene.lights.next(i + 1))
        if (const LightData &light = *scene.lights.get(i); light.part >= 0)
            if (const RayScene::Branch fixture = m_rays.branch(light.part); fixture.first < fixture.end)
                lamps[{fixture.first, fixture.first - fixture.end}] = !light.on;
    m_dark.resize(m_rays.parts.size());
    for (const auto &[place, dark] : lamps)
        std::fill_n(m_dark.begin() + place.first, -place.second, dark);
}

void SurfaceLooks::readTextures(const SceneData &scene)
{
    m_textures.resize(scene.textures.size());
    // Pictures of equal content and equal use of black count once, so that copies do not weigh on
    // the side length that all textures have to share.
    std::map<std::pair<QByteArray, bool>, const Picture *> different;
    for (int i = scene.textures.next(0); i >= 0; i = scene.textures.next(i + 1))
        if (const TextureData &data = *scene.textures.get(i); data.picture)
            different[{data.picture->digest, data.mapping.flags & BlackIsTransparent}] = data.picture.get();
    std::vector<const Picture *> pictures;
    for (const auto &[key, picture] : different)
        pictures.push_back(picture);
    std::vector<QSize> sizes(pictures.size());
    tbb::parallel_for(size_t(0), sizes.size(), [&](size_t i) { sizes[i] = pictures[i]->size(); });
    const int side = largestTextureSide(sizes);
    // Each run writes only its own entry of the list sized above, so no lock is needed. Gaps in
    // the scene's textures stay entries without a picture, which picture() reports as null.
    tbb::parallel_for(0, scene.textures.size(), [&](int i) {
        if (const TextureData *data = scene.textures.get(i)) {
            const bool cutOut = data->mapping.flags & BlackIsTransparent;
            m_textures[i] = {texturePicture(data->picture, cutOut, side), surfaceOf(*data, m_modes.lightAllTextures),
                             cutOut && (data->mapping.flags & Sticker)};
        }
    });
}

SurfaceLooks::Shape SurfaceLooks::shapeOf(const RayShape &rayShape) const
{
    const ShapeData &data = *rayShape.data;
    // Handed to lookOn() so that it can pass over textures without a picture. isSeeThrough() and
    // cover() use the texture number of a look unchecked and rely on that.
    const auto isThere = [this](int texture) { return picture(texture) != nullptr; };
    const auto isSeeThrough = [this](const Look &look) {
        // Holes in a picture need no test: they show the colour beneath, and a blend of two
        // opacities of 1 is 1 again.
        return look.colour->opacity < 1 || (look.texture >= 0 && m_textures[look.texture].material.opacity < 1);
    };
    Shape shape;
    shape.whole = lookOf(data.lookOn(-1, isThere));
    shape.seeThrough = isSeeThrough(shape.whole);
    const int faces = int(rayShape.mesh->faces.size());
    for (const auto &[face, own] : data.faceLooks)
        if (face >= 0 && face < faces) {
            // Only the first face with a look of its own makes the list, filled with the look of
            // the whole; later calls find the size right and change nothing. Faces outside the
            // mesh are ignored.
            shape.faces.resize(faces, shape.whole);
            shape.faces[face] = lookOf(data.lookOn(face, isThere));
            shape.seeThrough |= isSeeThrough(shape.faces[face]);
        }
    return shape;
}

SurfaceLooks::Look SurfaceLooks::lookOf(const SurfaceLook &worn) const
{
    Look look{&colour(worn.color), worn.texture};
    Material mean = *look.colour;
    // A blur of 1 spans the whole side of the picture, which gives its mean colour. The middle is
    // chosen because a sticker covers nothing outside 0..1.
    if (look.texture >= 0)
        cover(mean, look.texture, {0.5f, 0.5f}, 1);
    look.glow = mean.emission * mean.opacity;
    // The part that is not opaque lets light pass unchanged. At an opacity of 0.25 and a bounced
    // colour of 0.4 this is 0.75 + 0.25 * 0.4 = 0.85, plus the glow.
    look.bounce = glm::mix(glm::vec3(1), bounced(m_modes.white ? ModelWhite : mean.colour), mean.opacity) + look.glow;
    return look;
}

const Material &SurfaceLooks::colour(int index) const
{
    return m_colours[index > 0 && index < int(m_colours.size()) ? index : 0];
}

const TexturePicture *SurfaceLooks::picture(int texture) const
{
    // With textures switched off the list is empty, so each number gives null and the shapes are
    // made with colours alone.
    return texture >= 0 && texture < int(m_textures.size()) ? m_textures[texture].picture.get() : nullptr;
}

const SurfaceLooks::Look &SurfaceLooks::lookAt(const RayHit &hit) const
{
    const Shape &shape = shapeAt(hit);
    // Looks are kept by face, hits tell the triangle; the shape's own list leads from one to the
    // other.
    return shape.faces.empty() ? shape.whole
                               : shape.faces[(*m_rays.parts[hit.part].shapes->shapes[hit.shape].faces)[hit.triangle]];
}

/// Puts a texture over the colour beneath.
void SurfaceLooks::cover(Material &material, int index, glm::vec2 place, float blur) const
{
    const Texture &texture = m_textures[index];
    if (texture.once && (place.x < 0 || place.x > 1 || place.y < 0 || place.y > 1))
        return;
    const glm::vec4 shown = texture.picture->at(place, blur);
    Material over = texture.material;
    over.colour = over.darkColour = glm::vec3(shown);
    if (shown.a < 1) {
        // With a picture half transparent at this point, on glass of opacity 0.2 and itself
        // opaque, the opacity becomes 0.6. Of what is seen there the picture makes up 0.5 * 1 /
        // 0.6 = 0.83, and all other values are mixed by that share, not by 0.5.
        const float opacity = glm::mix(material.opacity, over.opacity, shown.a);
        const float part = opacity > 0 ? shown.a * over.opacity / opacity : 0; // what cannot be seen tints nothing
        over = {glm::mix(material.colour, over.colour, part),
                glm::mix(material.darkColour, over.darkColour, part),
                glm::mix(material.specular, over.specular, part),
                glm::mix(material.emission, over.emission, part),
                opacity,
                glm::mix(material.mirror, over.mirror, part),
                glm::mix(material.gloss, over.gloss, part),
                over.lit || part < 0.5f,
                glm::mix(material.refraction, over.refraction, part)};
    }
    material = over;
}

// Part, shape and triangle are set before anything can fail, so that a triangle without area is
// remembered too. Its colour stays null, by which at() knows that there is nothing to draw.
SurfaceLooks::Facet SurfaceLooks::facetAt(const RayHit &hit) const
{
    const RayPart &part = m_rays.parts[hit.part];
    const DrawMesh &mesh = *part.shapes->shapes[hit.shape].mesh;
    Facet facet;
    facet.part = hit.part;
    facet.shape = hit.shape;
    facet.triangle = hit.triangle;
    const glm::vec3 plane = part.normalsToScene * hit.normal;
    const float area = glm::length(plane);
    if (!(area > 0))
        return facet;
    facet.plane = plane / area;
    for (size_t i = 0; i < 3; ++i)
        facet.corners[i] = &mesh.vertices[mesh.triangles[size_t(hit.triangle) * 3 + i]];
    const DrawMesh::Vertex &a = *facet.corners[0], &b = *facet.corners[1], &c = *facet.corners[2];
    facet.flat = normalOf(a) == normalOf(b) && normalOf(a) == normalOf(c);
    const Look &look = lookAt(hit);
    // A positive draw type is the number of a colour that replaces the shape's own and takes its
    // texture away.
    facet.colour = part.drawType > 0 ? &colour(part.drawType) : look.colour;
    facet.texture = part.drawType > 0 ? -1 : look.texture;
    const glm::vec2 toB = placeOf(b) - placeOf(a), toC = placeOf(c) - placeOf(a);
    // The cross product is twice the triangle's area on the picture, so `area` has to be twice its
    // area in the scene. A picture spread once over 100 x 100 mm gives 1 / 10000.
    facet.density = std::abs(toB.x * toC.y - toB.y * toC.x) / area;
    return facet;
}

bool SurfaceLooks::at(const RayHit &hit, const glm::vec3 &direction, float pixel, Facet &last,
                      SurfacePoint &surface) const
{
    // A new Facet holds -1 and matches no hit. Only these numbers are compared, so a Facet must
    // not be carried over to another SurfaceLooks: its pointers lead into the old one.
    if (hit.triangle != last.triangle || hit.shape != last.shape || hit.part != last.part)
        last = facetAt(hit);
    const RayPart &part = m_rays.parts[hit.part];
    const RayShape &rayShape = part.shapes->shapes[hit.shape];
    const float slope = glm::dot(last.plane, direction);
    // Mirroring turns the triangles' sense round, so a mirrored shape is met from behind when the
    // slope says front.
    const bool isFromBehind = (slope > 0) != rayShape.mirrored;
    if (!last.colour || (rayShape.mesh->hideBackFaces && isFromBehind))
        return false;
    const auto between = [&](auto valueOf) {
        return valueOf(*last.corners[0]) * (1 - hit.u - hit.v) + valueOf(*last.corners[1]) * hit.u +
               valueOf(*last.corners[2]) * hit.v;
    };

    surface.normal = surface.plane = slope > 0 ? -last.plane : last.plane;
    if (!last.flat) {
        const glm::vec3 normal = part.normalsToScene * (rayShape.normalsToModel * between(normalOf));
        // Corner normals that cancel out leave the plane's normal in place. Otherwise the smooth
        // one is turned to the plane's side, the one the ray sees.
        if (const float length = glm::length(normal); length > 0)
            surface.normal = normal * ((glm::dot(normal, surface.plane) < 0 ? -1 : 1) / length);
    }

    Material &material = surface.material;
    const bool isBare = isFromBehind && isBareWithin(*rayShape.data) && !shapeAt(hit).seeThrough && part.drawType <= 0;
    material = isBare ? *shapeAt(hit).whole.colour : *last.colour;
    surface.texture = isBare ? -1 : last.texture;
    if (surface.texture >= 0) {
        // The share of the picture's side under one pixel: a density of 1 / 10000 and a pixel of 2
        // mm give 0.02 head-on. The limit of 0.05 keeps flat angles from blurring more than about
        // 4.5 times that.
        const float blur = std::sqrt(last.density / std::max(0.05f, std::abs(slope))) * pixel;
        cover(material, surface.texture, between(placeOf), blur);
    }
    // Done before drawAs(), so that a part drawn as glowing glows even in a lamp that is off.
    // Being lit makes a texture that shows its own brightness take the light of the room instead.
    if (m_dark[hit.part]) {
        material.emission = glm::vec3(0);
        material.lit = true;
    }
    if (material.refraction > 1 && material.opacity < 1)
        material.mirror =
            std::max(material.mirror, glassMirror(material.refraction, std::abs(glm::dot(surface.normal, direction))));
    // Only the opacity survives, so windows stay windows; mirror and gloss go back to their
    // defaults. Draw types come afterwards and still show on white.
    if (m_modes.white)
        material = {ModelWhite, ModelWhite, {}, {}, material.opacity};
    drawAs(part.drawType, material);
    if (part.drawType == DrawnTranslucent || (part.hiddenLevel && m_modes.translucentHidden)) {
        // Of a ceiling the side of the room counts, also seen from above.
        const float up = rayShape.mirrored ? -last.plane.z : last.plane.z;
        // On a hidden level, faces within about 8 degrees of level go by where they face, not by
        // the ray: upward ones are nearly invisible, downward ones get the stronger share from
        // both sides.
        const bool isBack = part.hiddenLevel && std::abs(up) > 0.99f ? up > 0 : isFromBehind;
        material.opacity *= isBack ? BackTranslucence : Translucence;
    }
    return material.opacity > 0;
}

float SurfaceLooks::shade(const RayHit &hit) const
{
    // Spares the texture lookup for shapes that are opaque all over. Draw types and hidden levels
    // play no part in shadows.
    if (!shapeAt(hit).seeThrough)
        return 1;
    const Look &look = lookAt(hit);
    Material material = *look.colour;
    if (look.texture >= 0)
        cover(material, look.texture, texturePlace(*m_rays.parts[hit.part].shapes->shapes[hit.shape].mesh, hit), 0);
    return material.opacity;
}

bool SurfaceLooks::shadesLike(const SurfaceLooks &other) const
{
    const auto sameColour = [](const Material &a, const Material &b) { return a.opacity == b.opacity; };
    const auto sameTexture = [](const Texture &a, const Texture &b) {
        // Pictures are compared by address, so equal ones held twice count as different.
        return a.picture == b.picture && a.material.opacity == b.material.opacity && a.once == b.once;
    };
    return m_modes == other.m_modes && std::ranges::equal(m_colours, other.m_colours, sameColour) &&
           std::ranges::equal(m_textures, other.m_textures, sameTexture);
}

glm::vec3 SurfaceLooks::bounce(const RayHit &hit) const
{
    if (m_rays.parts[hit.part].drawType == DrawnTranslucent)
        return glm::vec3(1);
    const Look &look = lookAt(hit);
    // The glow was added into the bounce by lookOf(), so for a lamp that is off it can be taken
    // out again without a second table.
    return m_dark[hit.part] ? look.bounce - look.glow : look.bounce;
}

} // namespace engine
