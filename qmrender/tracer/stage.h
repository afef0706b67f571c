#pragma once
// The surfaces of a scene file, ready for rays. Directions are unit vectors, colours amounts of light.

#include "engine/files/renderfile.h"
#include "engine/render/embree.h"
#include "engine/render/surfacelooks.h"

namespace qmrender
{

constexpr float Endless = 1e18f;

struct Hit {
    int mesh = -1, triangle = 0;
    float distance = Endless, u = 0, v = 0;
    explicit operator bool() const { return mesh >= 0; }
};

struct Surface {
    glm::vec3 point, normal, plane; // on the side that the ray sees; the point lies just above it
    float lift = 0;                 // by so many mm
    engine::Material material;
    bool outside = true, takesShadows = true;
};

/// The glass and thin cloth that a ray went through, in no order.
struct Panes {
    Hit hits[8];
    int count = 0;
    bool anyBefore(float distance) const
    {
        return std::any_of(hits, hits + count, [&](const Hit &hit) { return hit.distance < distance; });
    }
};

class Stage
{
public:
    /// The meshes must outlive it. Throws std::bad_alloc when they are too large.
    explicit Stage(const engine::RenderScene &scene);

    /// The next surface of any kind.
    Hit first(const glm::vec3 &origin, const glm::vec3 &direction, float near, float far) const;
    /// The same as the eye sees it: of faces in one plane the smaller one. `beneath` gets an opaque one of the others.
    Hit seen(const glm::vec3 &origin, const glm::vec3 &direction, float near, float far, Hit &beneath) const;
    /// Where light that travels this way is stopped; what is partly clear stops it by chance.
    Hit stop(const glm::vec3 &origin, const glm::vec3 &direction, quint32 chance, Panes &panes) const;
    /// The share of light that gets so far. `throughThings`: only the house itself stops it.
    float passing(const glm::vec3 &origin, const glm::vec3 &direction, float distance, Panes &panes,
                  bool throughThings = false) const;

    /// `width` in mm is the area over which a texture is averaged.
    Surface surface(const Hit &hit, const glm::vec3 &direction, float width) const;
    std::array<glm::vec3, 3> corners(const Hit &hit) const;

private:
    struct Look {
        engine::Material material;
        std::shared_ptr<const engine::TexturePicture> picture;
        float opacityBeneath = 1;
        int drawnAs = 0;
        bool cutOut = false, once = false;
        bool isOpaque() const { return material.opacity >= 1 && (!cutOut || opacityBeneath >= 1); }
    };
    const Look &lookAt(const Hit &hit) const { return m_looks[m_meshes[hit.mesh].material]; }
    glm::vec4 textureAt(const Hit &hit, float blur) const;
    float cover(const Hit &hit, Panes &panes) const;

    const std::vector<engine::RenderMesh> &m_meshes;
    std::vector<Look> m_looks;
    std::shared_ptr<RTCSceneTy> m_tree;
};

} // namespace qmrender
