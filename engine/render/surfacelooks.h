#pragma once
// How the surfaces of a scene look where a ray meets them: colour and texture, and how the display modes and
// draw types of the parts change them.

#include "engine/render/rayscene.h"
#include "engine/render/texturepicture.h"

/// The display modes that change surfaces, and the draw types of parts.
struct SurfaceModes {
    bool textures = true;
    bool white = false;              // all materials white
    bool lightAllTextures = false;   // also those that show their own brightness
    bool translucentHidden = false;  // hidden levels are seen through
    std::map<int, int> drawTypes;    // by part
};

/// Where a ray met something.
struct RayHit {
    int part = -1; // place in RayScene::parts
    int shape = -1, triangle = -1;
    float u = 0, v = 0;
    glm::vec3 normal{0, 0, 0}; // of the triangle in its model, any length
};

struct Surface3D {
    glm::vec3 normal{0, 0, 1}; // smooth, of the side that the ray sees
    glm::vec3 plane{0, 0, 1};  // of the flat triangle, of the side that the ray sees
    glm::vec3 colour{0, 0, 0}, darkColour{0, 0, 0}, specular{0, 0, 0}, emission{0, 0, 0};
    float opacity = 1, mirror = 0, gloss = 0.3f;
    bool lit = true; // false: shows `colour` as it is
    int reflection = -1; // texture that it mirrors instead of its surroundings
};

class SurfaceLooks
{
public:
    SurfaceLooks(const RayScene &scene, const SurfaceModes &modes);

    /// False where nothing is drawn, as on a face that is not drawn from behind. `pixel` is the width in mm that a
    /// pixel of the picture covers there.
    bool at(const RayHit &hit, const glm::vec3 &direction, float pixel, Surface3D &surface) const;
    /// How much light a surface keeps back, for shadows.
    float shade(const RayHit &hit) const;
    /// Whether the surfaces of a part are drawn as lines only, or not at all.
    bool isWire(int part) const { return m_parts[part].type == WireFrame; }
    bool isLeftOut(int part) const { return m_parts[part].type == LeftOut; }
    const TexturePicture *picture(int texture) const;

    enum DrawType { Own = -1, Translucent = -2, Grey = -3, Glowing = -4, Inverted = -5, WireFrame = -6, LeftOut = -7 };

private:
    struct Colour {
        glm::vec3 base, dark, specular, emission;
        float opacity, mirror, gloss;
    };
    struct Texture {
        std::shared_ptr<const TexturePicture> picture;
        glm::vec3 specular, emission;
        float opacity, mirror, gloss;
        bool lit, blackIsTransparent, once;
    };
    struct Part {
        int type = Own; // above 0: the colour of this index
        int reflection = -1;
        bool translucent = false;
    };
    struct Shape {
        int colour = 0;
        int texture = -1;
        std::vector<int> faceTextures; // empty: no face has one of its own
        bool seeThrough = false;
    };
    const Colour &colour(int index) const;
    const Texture *texture(const Shape &shape, const RayShape &rayShape, int triangle) const;

    const RayScene &m_scene;
    SurfaceModes m_modes;
    std::vector<Colour> m_colours;
    std::vector<Texture> m_textures;
    std::vector<Part> m_parts;
    std::vector<std::shared_ptr<const std::vector<Shape>>> m_shapes; // by place in RayScene::parts
};
