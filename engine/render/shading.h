#pragma once
// What a line of sight sees: through glass, in mirrors, and how the lights light it.

#include "engine/render/tracer.h"

namespace engine
{

/// All that is known of a line of sight without asking its neighbours. Its main surface is the one that makes most
/// of its colour; only this gets soft shadows.
struct Sample {
    glm::vec3 light{0, 0, 0};              // all but the following two
    glm::vec3 soft{0, 0, 0}, sun{0, 0, 0}; // of the main surface, if nothing keeps surroundings and sun from it
    float through = 0;                     // share of the background
    float depth = Infinite;
    quint32 signature = 0; // of all surfaces met
    float width = 0;       // mm that a pixel covers on the main surface; 0: there is none
    glm::vec3 point{0, 0, 0}, normal{0, 0, 0};
};

/// How much of the light arrives at a main surface.
struct Arrival {
    glm::vec3 around{1, 1, 1};
    float sun = 1;
};

class Shading
{
public:
    static constexpr int Directions = 64; // that neighbours share between them

    Shading(const RayScene &scene, const SurfaceLooks &looks, const Lighting &lighting, const TraceOrder &order);

    /// Looks through up to sixteen places of the picture.
    void look(std::span<const glm::vec2> places, Sample *samples) const;
    /// Sends one ray to the sun and one into the surroundings for up to sixteen samples. Any sixteen directions with
    /// consecutive numbers, and all of them together, are spread evenly.
    void explore(std::span<const Sample *const> samples, int direction, Arrival *const *arrivals) const;
    bool explores() const { return m_shadows || m_corners; }
    /// Premultiplied with its cover, and exposed.
    glm::vec4 colour(const Sample &sample, const Arrival &arrival) const;

private:
    struct Path {
        float weight = 1;
        float travelled = 0;
    };
    void follow(RayBundle &rays, Path *paths, Sample *samples, int reflections) const;
    void lookAtOverlays(RayBundle &rays, Sample *samples) const;
    void addSight(RayBundle &rays, std::span<const glm::vec2> places) const;
    void dropShaded(RayBundle &rays, float threshold) const;
    float sunShare(float sunny) const { return 1 - m_sunTaken * (1 - sunny); }
    float skyShare(float sunny) const { return 1 - m_skyTaken * (1 - sunny); }

    const RayScene &m_scene;
    const SurfaceLooks &m_looks;
    const Lighting &m_lighting;
    const TraceOrder &m_order;
    const PixelRays m_pixels;
    const bool m_shadows, m_corners;
    const float m_sunTaken, m_skyTaken; // by a shadow
    const glm::vec3 m_sky;
    glm::vec3 m_toSun[Directions], m_around[Directions];
};

} // namespace engine
