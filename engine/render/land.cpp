/*
 * Paints the ground outside the house and the sky above it, pixel by pixel. landBelow sums the
 * lights into two colours, one that a shadow takes away and one that it leaves. LandShadow asks a
 * ray test about a grid of ground points and blurs the answers, and Landscape::at combines both
 * where a pixel's ray meets the ground. The Land must be complete before its shadow is made,
 * because its height and sun direction decide where the grid lies.
 */
#include "engine/render/land.h"

#include "engine/render/lighting.h"
#include "engine/render/parallel.h"
#include "engine/render/tones.h"
#include "engine/render/tracer.h"

namespace engine
{

namespace
{
constexpr float HazeReach = 120'000; // mm at which two thirds of the land have become haze
constexpr float SkyHeight = 0.6f;    // of the picture's height, when the horizon lies in its middle: clouds are high up

float chance(int x, int y)
{
    // Hashing whole cell numbers gives a place the same value in every picture. The 24 bits kept
    // fit a float exactly, so the result runs from -1 to just below 1.
    quint32 h = quint32(x) * 0x8da6b343u ^ quint32(y) * 0xd8163841u;
    h = (h ^ h >> 15) * 0x2c1b3c6du;
    return float((h ^ h >> 12) >> 8) / float(1 << 24) * 2 - 1;
}

/// From -1 to 1, over cells of this size.
float patches(const glm::vec2 &place, float cell)
{
    // Rounding down, not towards zero, keeps cells equally wide across the origin: -0.5 belongs to
    // cell -1. The curve t is flat at both ends, so no creases show between cells.
    const glm::vec2 at = place / cell, low = glm::floor(at), f = at - low, t = f * f * (3.0f - 2.0f * f);
    const int x = int(low.x), y = int(low.y);
    return glm::mix(glm::mix(chance(x, y), chance(x + 1, y), t.x),
                    glm::mix(chance(x, y + 1), chance(x + 1, y + 1), t.x), t.y);
}
} // namespace

std::optional<Land> landBelow(const Ref<Picture> &sky, const std::vector<LightData> &lights, double height)
{
    const std::optional<QRgb> colour = sky ? sky->land() : std::nullopt;
    if (!colour)
        return {};
    Land land{.height = float(height)};
    const glm::vec3 grass = lightOf(*colour);
    for (size_t i = 0; i < lights.size(); ++i)
        if (const LightData &one = lights[i]; one.on && one.part < 0 && one.record.kind == LightKind::Parallel) {
            // The ambient part is taken out here and added to `light` below, even for the sun, so
            // that it remains in shadows.
            const FarLight far = farLightOf(withDirection(one.record), i == 0);
            (far.isSun ? land.sunlight : land.light) += grass * (far.sentDown() - far.ambient);
            land.light += grass * far.ambient;
            if (far.isSun)
                land.toSun = far.toLight;
        }
    return land;
}

LandShadow::LandShadow(const Land &land, const Box3 &things, const SunTest &sunny)
{
    constexpr float Longest = 40'000; // mm; in the evening the rest is too pale to be missed
    // With the sun this low, m_sun stays empty and sunAt answers 1 everywhere. It also keeps the
    // division by toSun.z sound.
    if (land.toSun.z <= 0.01f)
        return;
    const float height = std::max(float(things.max.z) - land.height, 0.0f);
    // Where the shadow of the highest point falls: with toSun (0.6, 0, 0.8) and a height of 8000
    // mm it lies 6000 mm towards negative x.
    glm::vec2 way = -glm::vec2(land.toSun) / land.toSun.z * height;
    way *= std::min(1.0f, Longest / std::max(glm::length(way), 1.0f));
    const glm::vec2 low(things.min), high(things.max), margin = (high - low) * 0.05f + 500.0f;
    m_low = glm::min(low, low + way) - margin;
    m_cell = (glm::max(high, high + way) + margin - m_low) / float(Size);

    std::vector<float> hard(Size * Size, 1);
    tbb::parallel_for(0, Size, [&](int y) {
        const FastFloats fast;
        for (int x = 0; x < Size; x += Together) {
            glm::vec3 places[Together];
            for (int i = 0; i < Together; ++i)
                places[i] = glm::vec3(m_low + (glm::vec2(x + i, y) + 0.5f) * m_cell, land.height);
            const unsigned lit = sunny(places, land.toSun);
            for (int i = 0; i < Together; ++i)
                hard[y * Size + x + i] = float(lit >> i & 1);
        }
    });
    constexpr int Soft = 2; // cells
    m_sun = hard;
    // Averages five cells along the rows, then along the columns: one dark cell among lit ones
    // becomes a square of 5 by 5 cells at 0.96.
    for (const int step : {1, Size}) {
        for (int i = Soft * step; i < Size * Size - Soft * step; ++i) {
            float sum = 0;
            for (int aside = -Soft; aside <= Soft; ++aside)
                sum += hard[i + aside * step];
            m_sun[i] = sum / (2 * Soft + 1);
        }
        // The second pass must read the finished first one, not values that it is changing itself.
        hard = m_sun;
    }
}

float LandShadow::sunAt(const glm::vec2 &place) const
{
    const glm::vec2 at = (place - m_low) / m_cell - 0.5f;
    // The negated form also sends NaN to full sun. Stopping before Size - 1 keeps the neighbours
    // at +1 and +Size inside the grid.
    if (m_sun.empty() || !(at.x >= 0 && at.y >= 0 && at.x < Size - 1 && at.y < Size - 1))
        return 1;
    const int cell = int(at.y) * Size + int(at.x);
    const glm::vec2 f = glm::fract(at);
    return glm::mix(glm::mix(m_sun[cell], m_sun[cell + 1], f.x),
                    glm::mix(m_sun[cell + Size], m_sun[cell + Size + 1], f.x), f.y);
}

Landscape::Landscape(const Land &land, const LandShadow &shadow, const QImage &sky, const PixelRays &rays, QSize size,
                     double from, double across)
    : m_land(land), m_shadow(shadow), m_sky(sky), m_from(float(from)), m_across(float(across)), m_rays(rays),
      m_size(size)
{
}

QRgb Landscape::at(int x, int y) const
{
    const glm::vec2 pixel(float(x) + 0.5f, float(y) + 0.5f);
    const glm::vec3 direction = m_rays.directionAt(pixel.x, pixel.y), eye = m_rays.originAt(pixel.x, pixel.y);
    const auto skyAt = [&](float share) {
        const glm::vec2 last(m_sky.width() - 1, m_sky.height() - 1);
        const glm::vec2 place = glm::clamp(glm::vec2(m_from + pixel.x / float(m_size.width()) * m_across, share) * last,
                                           glm::vec2(0), last);
        const int column = int(place.x), next = std::min(column + 1, m_sky.width() - 1), row = int(place.y);
        const auto mixedIn = [&](int line) {
            const auto *pixels = reinterpret_cast<const QRgb *>(m_sky.constScanLine(line));
            return mixed(pixels[column], pixels[next], quint32(256 * glm::fract(place.x)));
        };
        return mixed(mixedIn(row), mixedIn(std::min(row + 1, m_sky.height() - 1)), quint32(256 * glm::fract(place.y)));
    };
    if (direction.z >= 0 || eye.z <= m_land.height) {
        // The picture begins at the horizon, which may lie below this one.
        const float height = float(m_size.height()), fall = m_rays.directionY.z;
        // Goes along the column to where direction.z becomes 0: at row 100 with z 0.2 and a fall
        // of -0.001 that is row 300. In a picture 800 high the share is then 1 - 200 / 480, about
        // 0.58.
        const float horizon = fall < 0 ? pixel.y - direction.z / fall : height;
        return skyAt(1 - (horizon - pixel.y) / std::max(SkyHeight * height, horizon));
    }
    const float way = (m_land.height - eye.z) / direction.z;
    const glm::vec2 place = glm::vec2(eye + direction * way);
    // `way` counts lengths of `direction`, which need not be 1, so the distance in mm needs the
    // factor.
    const float far = way * glm::length(direction), haze = 1 - std::exp(-far / HazeReach);
    const float grown = 1 + 0.05f * patches(place, 7000) + 0.04f * patches(place, 1100) * std::exp(-far / 30'000);
    const glm::vec3 light = exposed((m_land.light + m_land.sunlight * m_shadow.sunAt(place)) * grown);
    // Mixed as light, before it becomes a screen colour. The haze is the sky's lowest row in the
    // same column, so distant land meets the sky without a seam.
    return colourOf(glm::mix(light, lightOf(skyAt(1)), haze));
}

} // namespace engine
