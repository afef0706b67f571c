#pragma once
// The lights that are on, and how much of their light falls on a place of a part.

#include "engine/render/rayscene.h"

/// How spot lights fall off towards the rim (Qmi_SetForceFallOff and its like).
struct SpotFallOff {
    bool on = true;
    bool byCone = true; // between two cones; else by a power of the cosine
    double power = 12, conePower = 0.5, inner = 0.5, outer = 1.1;
};

struct Illumination {
    glm::vec3 ambient{0, 0, 0};                  // from all around, kept out of corners only
    glm::vec3 diffuse{0, 0, 0}, highlight{0, 0, 0}; // of lights that cast no shadow
    glm::vec3 sun{0, 0, 0}, sunHighlight{0, 0, 0};  // of the one that does
};

class Lighting
{
public:
    Lighting(const RayScene &scene, const SpotFallOff &spots, bool partLightsActive);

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
        float spotAngle = 30; // degrees
        float cosFull = 1, cosNone = 0;
        int owner = -1;
    };
    float fallOff(const Lamp &lamp, float cosine) const;
    bool reaches(const RayScene &scene, int place, const Lamp &lamp, bool partLightsActive) const;

    SpotFallOff m_spots;
    std::vector<Lamp> m_lamps;
    std::vector<std::vector<int>> m_byPart; // by place in RayScene::parts
    bool m_hasSun = false;
    glm::vec3 m_toSun{0, 0, 1};
};
