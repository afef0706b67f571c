#pragma once
// The land around the plot. A sky of the library says that it ends at the horizon, and in which colour the land below
// it lies. What looks below the horizon then meets that land instead of more sky, and far away it fades into the haze.
// It is part of the background, so nothing can click, measure or cover it.

#include "engine/data/scenedata.h"

namespace engine
{

struct PixelRays;

struct Land {
    glm::vec3 light{0, 0, 0}, sunlight{0, 0, 0}; // that it sends to the eye; the second is missing in shadows
    glm::vec3 toSun{0, 0, 1};
    float height = 0; // mm, in the coordinates of the views
    bool operator==(const Land &) const = default;
};

/// Lit by the lights that are on and shine everywhere; the first one is light 0. Nothing below other pictures.
std::optional<Land> landBelow(const Ref<Picture> &sky, const std::vector<LightData> &lights, double height);

/// Where the house keeps the sun from the land, as soft as it is far away. The same from every side, so it is reckoned
/// once for a scene.
class LandShadow
{
public:
    static constexpr int Together = 16;
    /// Tells which of the places get sun, one bit for each.
    using SunTest = std::function<unsigned(std::span<const glm::vec3> places, const glm::vec3 &toSun)>;

    LandShadow(const Land &land, const Box3 &things, const SunTest &sunny);
    /// 1 in full sun.
    float sunAt(const glm::vec2 &place) const;

private:
    static constexpr int Size = 256;
    glm::vec2 m_low{0, 0}, m_cell{1, 1};
    std::vector<float> m_sun;
};

/// The sky down to the horizon and the land below it, for the pixels of one picture.
class Landscape
{
public:
    /// `sky` in any size; all must outlive this. The picture shows the share `across` of it, which begins at `from`.
    Landscape(const Land &land, const LandShadow &shadow, const QImage &sky, const PixelRays &rays, QSize size,
              double from = 0, double across = 1);
    QRgb at(int x, int y) const;

private:
    const Land &m_land;
    const LandShadow &m_shadow;
    const QImage &m_sky;
    const float m_from, m_across;
    const PixelRays &m_rays;
    const QSize m_size;
};

} // namespace engine
