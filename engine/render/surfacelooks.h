#pragma once
// How the surfaces of a scene look where a ray meets them: colour and texture, and how the display modes and
// draw types of the parts change them. All colours are amounts of light (tones.h).

#include "engine/render/sight.h"
#include "engine/render/texturepicture.h"

namespace engine
{

/// The display modes that change surfaces.
struct SurfaceModes {
    bool textures = true;
    bool white = false;             // all materials white
    bool lightAllTextures = false;  // also those that show their own brightness
    bool translucentHidden = false; // hidden levels are seen through
    bool operator==(const SurfaceModes &) const = default;
};

struct Material {
    glm::vec3 colour{0, 0, 0}, darkColour{0, 0, 0}, specular{0, 0, 0}, emission{0, 0, 0};
    float opacity = 1, mirror = 0, gloss = 0.3f;
    bool lit = true; // false: shows `colour` as it is
    float refraction = 1;
};
Material materialOf(const ColorRecord &colour);
/// Grey, glowing or inverted, whatever its colours and texture.
void drawAs(int partsDrawType, Material &material);

struct SurfacePoint {
    glm::vec3 normal{0, 0, 1}; // smooth, of the side that the ray sees
    glm::vec3 plane{0, 0, 1};  // of the flat triangle, of the side that the ray sees
    Material material;
    int texture = -1;
};

class SurfaceLooks
{
public:
    SurfaceLooks(const RayScene &rays, const SceneData &scene, const SurfaceModes &modes);

    /// What all points of a triangle share. Neighbouring rays mostly meet the same one.
    class Facet
    {
        friend SurfaceLooks;
        int part = -1, shape = -1, triangle = -1;
        const DrawMesh::Vertex *corners[3] = {};
        const Material *colour = nullptr;
        glm::vec3 plane{0, 0, 0}; // a unit vector, or none for a triangle without area
        float density = 0;        // share of the texture's picture on a square millimetre
        int texture = -1;
        bool flat = true;
    };

    /// False where nothing is drawn, as on a face that is not drawn from behind. `pixel` is the width in mm that a
    /// pixel of the picture covers there. `last` is kept by the caller from one hit to the next.
    bool at(const RayHit &hit, const glm::vec3 &direction, float pixel, Facet &last, SurfacePoint &surface) const;
    /// How much light a surface keeps back, for shadows.
    float shade(const RayHit &hit) const;
    bool hasSeeThrough() const { return m_seeThrough; }
    /// Whether no colour or texture lets more or less light through than in the other.
    bool shadesLike(const SurfaceLooks &other) const;
    /// The share of the light around a shape that comes back from it or passes through it.
    glm::vec3 bounce(const RayHit &hit) const;
    const TexturePicture *picture(int texture) const;

private:
    struct Texture {
        std::shared_ptr<const TexturePicture> picture;
        Material material;
        bool once = false; // stuck on, not repeated
    };
    struct Look {
        const Material *colour = nullptr;
        int texture = -1;
        glm::vec3 bounce{0, 0, 0}, glow{0, 0, 0}; // the second is part of the first
    };
    struct Shape {
        Look whole;
        std::vector<Look> faces; // empty: none looks otherwise
        bool seeThrough = false;
    };
    void readTextures(const SceneData &scene);
    void findDarkLamps(const SceneData &scene);
    Shape shapeOf(const RayShape &shape) const;
    Look lookOf(const SurfaceLook &look) const;
    const Material &colour(int index) const;
    const Shape &shapeAt(const RayHit &hit) const { return m_shapes[m_rays.parts[hit.part].model][hit.shape]; }
    Facet facetAt(const RayHit &hit) const;
    const Look &lookAt(const RayHit &hit) const;
    void cover(Material &material, int texture, glm::vec2 place, float blur) const;

    const RayScene &m_rays;
    const SurfaceModes m_modes;
    std::vector<Material> m_colours;
    std::vector<Texture> m_textures;
    std::vector<std::vector<Shape>> m_shapes; // by model
    std::vector<bool> m_dark;                 // by part of `m_rays`: it belongs to a lamp that is off
    bool m_seeThrough = false;
};

} // namespace engine
