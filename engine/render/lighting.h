#pragma once
// The lights that are on, and how much of their light falls on a place of a part.

#include "engine/lights/lightmath.h"
#include "engine/render/rayscene.h"

struct Illumination {
    glm::vec3 ambient{0, 0, 0};                  // from all around, kept out of corners only
    glm::vec3 diffuse{0, 0, 0}, highlight{0, 0, 0}; // of lights that cast no shadow
    glm::vec3 sun{0, 0, 0}, sunHighlight{0, 0, 0};  // of the one that does
};

class Lighting
{
public:
    /// `library` is the graphics library that the pane asked for; the rim of spot lights goes by it.
    Lighting(const RayScene &scene, const SpotFallOff &spots, int library, bool followLayers);

    /// `gloss` 0 to 1 makes highlights smaller and brighter; below 0 there are none.
    Illumination at(int part, const glm::vec3 &point, const glm::vec3 &normal, const glm::vec3 &toEye, float gloss) const;

    bool hasSun() const { return m_hasSun; }
    glm::vec3 toSun() const { return m_toSun; }

private:
    struct Lamp {
        LightKind kind = LightKind::Parallel;
        bool sun = false;
        glm::vec3 position{0, 0, 0}, direction{0, 0, -1}; // in which it shines
        glm::vec3 light{0, 0, 0}, ambient{0, 0, 0};
        Attenuation attenuation;
        float cosFull = 1, cosNone = 0; // of the angles where a spot light begins to fade and ends
        float exponent = 0;
        int owner = -1;
    };
    static bool reaches(const RayScene &scene, int place, const Lamp &lamp, bool followLayers);

    std::vector<Lamp> m_lamps;
    std::vector<std::vector<int>> m_byPart; // by place in RayScene::parts
    bool m_hasSun = false;
    glm::vec3 m_toSun{0, 0, 1};
};
