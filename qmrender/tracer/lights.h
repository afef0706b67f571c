#pragma once
// What the lights of a design mean for true light. Their numbers are strengths for the panes, not physics: the
// ambient shares and the lights that neither weaken nor cast shadows stand for the sky.

#include "engine/render/lighting.h"
#include "qmrender/tracer/stage.h"

#include <map>

namespace qmrender
{

class Lights
{
public:
    struct Lamp : engine::Lighting::Lamp {
        bool inHouse = false; // part of it: walls keep its light in even when it casts no shadows
        float seen = 1;       // how often it turned out to reach what the picture shows
        float weakened(float distance) const;
        /// The share of its light that a spot light sends against this direction.
        float beam(const glm::vec3 &toLamp) const;
    };
    struct Choice {
        int lamp = -1;
        float chance = 0;
    };

    explicit Lights(const std::vector<engine::LightData> &lights);

    glm::vec3 sky(const glm::vec3 &direction) const;
    /// The light that a pane gives to every surface with this normal, wherever it lies.
    glm::vec3 everywhere(const glm::vec3 &normal) const;
    /// A lamp, the likelier the more it gives to the surface.
    Choice chooseLamp(const Surface &surface, float random) const;

    std::vector<engine::FarLight> suns;
    std::vector<Lamp> lamps;

private:
    std::vector<engine::FarLight> m_fills;
    glm::vec3 m_ambient{0}, m_sky{0};
};

/// The panes of glass through which the sky comes in. Rays that are aimed at them find it far more often.
class Windows
{
public:
    /// How much light came through a mesh's triangle.
    using Tally = std::map<std::pair<int, int>, float>;

    Windows() = default;
    Windows(const Stage &stage, const Tally &tally);

    bool isEmpty() const { return m_triangles.empty(); }
    glm::vec3 choosePoint(float which, glm::vec2 where) const;
    /// How densely chosen points lie in this direction, for each unit of solid angle.
    float density(const Panes &crossed, const glm::vec3 &direction) const;

private:
    struct Triangle {
        std::pair<int, int> name;
        std::array<glm::vec3, 3> corners;
        glm::vec3 area; // along its normal
        float chance, chanceUpToHere;
    };
    std::vector<Triangle> m_triangles; // in the order of their names
};

} // namespace qmrender
