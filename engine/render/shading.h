#pragma once
// What a line of sight sees: through glass, in mirrors, and how the lights light it.

#include "engine/render/tracer.h"

namespace engine
{

/// All that is known of a line of sight without asking its neighbours. Its main surface is the one that makes most
/// of its colour; only this gets soft shadows.
struct Sample {
    glm::vec3 light{0, 0, 0}; // all but the following three
    // Of the main surface, if nothing keeps surroundings, sun and lamps from it.
    glm::vec3 soft{0, 0, 0}, sun{0, 0, 0}, lamps{0, 0, 0}, rooms{0, 0, 0};
    float through = 0; // share of the background
    float depth = Infinite;
    quint32 signature = 0; // of all surfaces met
    float width = 0;       // mm that a pixel covers on the main surface; 0: there is none
    int part = -1;
    quint32 lampsAsked = 0; // Illumination::lampsAsked
    glm::vec3 point{0, 0, 0}, normal{0, 0, 0};
};

/// Whether the main surfaces of two neighbours go on into each other, and what arrives there means the same. Another
/// piece has to lie in the same plane: a skirting board stands a little before its wall.
inline bool areJoined(const Sample &a, const Sample &b)
{
    const float apart = a.signature == b.signature ? 2 : 0.5f;
    return a.width > 0 && b.width > 0 && a.lampsAsked == b.lampsAsked && glm::dot(a.normal, b.normal) > 0.9f &&
           std::abs(glm::dot(a.normal + b.normal, b.point - a.point)) < apart * a.width;
}

/// How much of the light arrives at a main surface.
struct Arrival {
    glm::vec3 around{1, 1, 1};
    float sun = 1;
    // So much of so much; not every pixel tries every lamp. The fourth value is what their rooms give back.
    glm::vec4 lamps{0, 0, 0, 0}, lampsTried{0, 0, 0, 0};

    Arrival &operator+=(const Arrival &other)
    {
        return *this = {around + other.around, sun + other.sun, lamps + other.lamps, lampsTried + other.lampsTried};
    }
    Arrival operator/(int count) const
    {
        const float share = 1 / float(count);
        return {around * share, sun * share, lamps * share, lampsTried * share};
    }
};

/// The pixels of a picture before they have colours, row after row. The lists may be longer.
struct SampleGrid {
    enum Join : uchar {
        Right = 1, // the neighbours that show the same surface
        Below = 2,
        Short = 4,      // the surface is only a few pixels high here
        AlongBoard = 8, // and at the right neighbour, too
        Nothing = 16,   // the background alone
    };
    QSize size;
    std::vector<Sample> samples;
    std::vector<Arrival> arrivals;
    std::vector<QRgb> colours;
    std::vector<uchar> joins;
};

class Shading
{
public:
    static constexpr int Directions = 64; // that neighbours share between them

    Shading(const LitScene &scene, const TraceOrder &order);

    /// Looks through up to sixteen places of the picture.
    void look(std::span<const glm::vec2> places, Sample *samples) const;
    /// Sends rays to the sun, to lamps and into the surroundings for up to sixteen samples. Any sixteen directions with
    /// consecutive numbers, and all of them together, are spread evenly.
    void explore(std::span<const Sample *const> samples, int direction, Arrival *const *arrivals) const;
    /// Hard shadows that need no neighbours: sends a ray to the middle of the sun for each sample whose bit is set.
    void findSun(const Sample *samples, unsigned lanes, Arrival *arrivals) const;
    bool explores() const { return m_shadows || m_corners || m_lampsStopped; }
    bool triesLamps() const { return m_lampsStopped; }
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
    enum Neighbours { Share, None };
    void tryLamps(std::span<const Sample *const> samples, int direction, Arrival *const *arrivals,
                  Neighbours neighbours = Share) const;
    /// To the samples, of surfaces that aren't their main ones.
    void addLamplight(const std::vector<std::pair<int, Sample>> &surfaces, Sample *samples) const;
    /// What arrives of the light of lamps, straight and from their rooms.
    static glm::vec3 lamplight(const Sample &sample, const Arrival &arrival);
    float sunShare(float sunny) const { return 1 - m_sunTaken * (1 - sunny); }
    float skyShare(float sunny) const { return 1 - m_skyTaken * (1 - sunny); }

    const RayScene &m_scene;
    const SurfaceLooks &m_looks;
    const Lighting &m_lighting;
    const TraceOrder &m_order;
    const PixelRays m_pixels;
    const bool m_shadows, m_lampsStopped, m_corners;
    const float m_sunTaken, m_skyTaken, m_lampsTaken; // by a shadow
    const glm::vec3 m_sky;
    glm::vec3 m_toSun[Directions], m_around[Directions], m_onLamp[Directions];
};

} // namespace engine
