#pragma once
// The lights that are on, and how much of their light falls on a place of a part.

#include "engine/lights/lightmath.h"
#include "engine/render/lamproom.h"

#include <atomic>

namespace engine
{

struct Illumination {
    glm::vec3 ambient{0, 0, 0};                     // from all around
    glm::vec3 diffuse{0, 0, 0}, highlight{0, 0, 0}; // of lights that cast no shadow
    glm::vec3 sun{0, 0, 0}, sunHighlight{0, 0, 0};  // of light 0
    // Of lamps whose light something may stop: what comes straight from them, and what their room gives back.
    glm::vec3 lamps{0, 0, 0}, lampHighlight{0, 0, 0}, rooms{0, 0, 0};
    quint32 lampsAsked = 0; // equal where these are sums over the same lamps, and so are shares of them
};

/// A parallel light.
struct FarLight {
    glm::vec3 toLight, light, ambient;
    bool isSun;
    glm::vec3 sentDown() const { return ambient + light * std::max(toLight.z, 0.0f); }
};
/// In amounts of light. The sun is light 0, whoever has set it: nothing of it shines through the ground.
FarLight farLightOf(const LightRecord &record, bool isSun);

struct LightModes {
    SpotFallOff spots;
    int library = 1;          // that the pane asked for; the rim of spot lights goes by it
    bool followLayers = true; // as in Qmi_SetPartsLightStatus
    bool operator==(const LightModes &) const = default;
};

class Lighting
{
public:
    /// A point or spot light.
    struct Lamp {
        glm::vec3 place, direction, light, ambient;
        glm::vec3 weakening;              // constant, linear, quadratic
        float range;                      // mm; farther away its light cannot be seen
        float cosFull = -2, cosNone = -2; // where a spot light begins to fade and ends
        bool castsShadows = false;
        int part = -1;                        // that holds it
        RayScene::Branch fixture;             // the same, which must not keep its light in
        std::shared_ptr<const LampRoom> room; // where that part is; a light of the scene itself has none
        bool isStopped() const { return castsShadows || room; }
        /// A light of the sky, though it has a place.
        bool isAfar() const { return weakening[1] + weakening[2] == 0 && glm::length(place) > 100'000; }
        /// The more light 0 sends down, the less of a lamp is seen. By night that is all of it, whatever else the user
        /// has set up to shine from afar.
        void fadeIn(const glm::vec3 &daylight);
    };
    struct LampLight {
        int lamp = -1;
        glm::vec3 direct{1e-9f}, around{1e-9f}; // never 0, so that shares can be told
    };
    using Four = float __attribute__((vector_size(16))); // a house may have a hundred lamps
    /// What arrives at a point if nothing stands between. `direct` and `around` are by colour component.
    struct LampsAtPoint {
        struct FourLights {
            Four direct[3], around[3]; // 0 of those that may not reach the point
            const int *lamps;
        };
        LampLight all, reaching;
        std::vector<FourLights> lights;
    };

    /// Takes over the rooms of lamps from `sameHouse`, if there is one: finding them takes longer than all else.
    Lighting(const RayScene &rays, const SurfaceLooks &looks, const SceneData &scene, const LightModes &modes,
             const Lighting *sameHouse);

    /// `gloss` 0 to 1 makes highlights smaller and brighter.
    Illumination at(int part, const glm::vec3 &point, const glm::vec3 &normal, const glm::vec3 &toEye,
                    float gloss) const;
    /// Illumination::lamps and Illumination::rooms, lamp by lamp.
    void listLamps(int part, const glm::vec3 &point, const glm::vec3 &normal, LampsAtPoint &found) const;

    /// What the sky and the sun send down to a part, at most 1: by it one sees what lies around the plot.
    glm::vec3 daylight(int part) const;
    /// Nothing when light 0 is off, below the horizon or no parallel light.
    const std::optional<glm::vec3> &toSun() const { return m_toSun; }
    const Lamp &lamp(int number) const { return m_lamps[number]; }
    bool hasStoppedLamps() const { return std::ranges::any_of(m_lamps, &Lamp::isStopped); }

private:
    struct FourLamps {
        Four position[3], direction[3], light[3], ambient[3];
        Four constant{1, 1, 1, 1}, linear, quadratic, squareRange;
        Four cosFull{-2, -2, -2, -2}, cosNone{-2, -2, -2, -2};
        int numbers[4], count = 0;
        const LampRoom *rooms[4];
        quint32 marks = 0; // of these numbers
    };
    /// How four lamps stand to a point.
    struct FourRays {
        Four x, y, z;            // unit vectors to them
        Four weakened, strength; // by the distance; by the rim of a spot light too, and 0 from behind
        Four slope;
    };
    /// The lights that reach some parts.
    struct Group {
        glm::vec3 ambient{0, 0, 0};
        std::vector<FarLight> far;
        std::vector<FourLamps> plain, stopped;
    };
    /// The lamps of rooms that may reach each cube of the scene, found when the first ray comes there.
    class Grid
    {
    public:
        using Lamps = std::vector<FourLamps>;
        explicit Grid(const std::vector<Lamp> &lamps, const std::vector<int> &numbers);
        ~Grid();
        const Lamps &at(const glm::vec3 &point) const { return m_cells.empty() ? m_all : cellAt(point); }

    private:
        const Lamps &cellAt(const glm::vec3 &point) const;
        const Lamps *find(const glm::vec3 &corner) const;

        const std::vector<Lamp> &m_lamps;
        const std::vector<int> m_numbers;
        Lamps m_all; // for what lies outside the grid
        glm::vec3 m_origin{0, 0, 0};
        glm::ivec3 m_size{0, 0, 0};
        mutable std::vector<std::atomic<const Lamps *>> m_cells;
    };
    static void addLamp(const std::vector<Lamp> &lamps, int number, std::vector<FourLamps> &all);
    bool shine(const FourLamps &lamps, const glm::vec3 &point, const glm::vec3 &normal, FourRays &rays) const;
    Illumination lampsAt(const std::vector<FourLamps> &all, const glm::vec3 &point, const glm::vec3 &normal,
                         const glm::vec3 &mirrored, float root) const;

    const bool m_cone; // spot lights fade between two cones, not from their axis on
    const float m_exponent;
    std::vector<Lamp> m_lamps;
    std::vector<Group> m_groups;
    std::vector<int> m_groupOf; // by place in RayScene::parts
    std::optional<Grid> m_nearby;
    std::optional<glm::vec3> m_toSun;
};

/// A light of any kind in amounts of light.
Lighting::Lamp lampOf(const LightRecord &record, const LightModes &modes);

} // namespace engine
