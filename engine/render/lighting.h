#pragma once
// The lights that are on, and how much of their light falls on a place of a part.

#include "engine/lights/lightmath.h"
#include "engine/render/rayscene.h"

namespace engine
{

struct Illumination {
    glm::vec3 ambient{0, 0, 0};                     // from all around
    glm::vec3 diffuse{0, 0, 0}, highlight{0, 0, 0}; // of lights that cast no shadow
    glm::vec3 sun{0, 0, 0}, sunHighlight{0, 0, 0};  // of the one that does
};

struct LightModes {
    SpotFallOff spots;
    int library = 1;          // that the pane asked for; the rim of spot lights goes by it
    bool followLayers = true; // as in Qmi_SetPartsLightStatus
    bool operator==(const LightModes &) const = default;
};

class Lighting
{
public:
    Lighting(const RayScene &rays, const SceneData &scene, const LightModes &modes);

    /// `gloss` 0 to 1 makes highlights smaller and brighter.
    Illumination at(int part, const glm::vec3 &point, const glm::vec3 &normal, const glm::vec3 &toEye,
                    float gloss) const;

    /// Nothing when no light casts shadows.
    const std::optional<glm::vec3> &toSun() const { return m_toSun; }

private:
    using Four = float __attribute__((vector_size(16))); // a house may have a hundred lamps
    struct FourLamps {
        Four position[3], direction[3], light[3], ambient[3];
        Four constant{1, 1, 1, 1}, linear, quadratic;
        Four cosFull{-2, -2, -2, -2}, cosNone{-2, -2, -2, -2}; // where a spot light begins to fade and ends
    };
    struct FarLight {
        glm::vec3 toLight, light;
        bool sun;
    };
    /// The lights that reach some parts.
    struct Group {
        glm::vec3 ambient{0, 0, 0};
        std::vector<FarLight> far;
        std::vector<FourLamps> lamps;
        int lampCount = 0;
    };
    void add(Group &group, const LightRecord &light, bool sun) const;
    void addLamps(Illumination &sum, const Group &group, const glm::vec3 &point, const glm::vec3 &normal,
                  const glm::vec3 &mirrored, float root) const;

    const LightModes m_modes;
    std::vector<Group> m_groups;
    std::vector<int> m_groupOf; // by place in RayScene::parts
    std::optional<glm::vec3> m_toSun;
};

} // namespace engine
