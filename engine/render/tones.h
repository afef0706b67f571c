#pragma once
// Between colours as people give them (sRGB) and amounts of light, which are what can be added and weakened.

#include "engine/basics.h"

#include <QRgb>
#include <array>
#include <bit>
#include <emmintrin.h>

namespace engine
{

constexpr int LightSteps = 1 << 13;
extern const std::array<float, 256> lightOfLevel;
extern const std::array<uchar, LightSteps + 1> levelOfLight;

float lightOf(float colour);
inline glm::vec3 lightOf(const Color3 &c) { return {lightOf(float(c.r)), lightOf(float(c.g)), lightOf(float(c.b))}; }
inline glm::vec3 lightOf(QRgb c) { return {lightOfLevel[qRed(c)], lightOfLevel[qGreen(c)], lightOfLevel[qBlue(c)]}; }

/// Opaque.
inline QRgb colourOf(const glm::vec3 &light)
{
    // Without branches, and what is not a number is black.
    const __m128 shown =
        _mm_min_ps(_mm_max_ps(_mm_setr_ps(light.r, light.g, light.b, 0), _mm_setzero_ps()), _mm_set1_ps(1));
    const auto steps = std::bit_cast<std::array<int, 4>>(_mm_cvttps_epi32(shown * float(LightSteps) + 0.5f));
    return qRgb(levelOfLight[steps[0]], levelOfLight[steps[1]], levelOfLight[steps[2]]);
}

/// From light that is premultiplied with its cover to a pixel that is.
inline QRgb pixelOf(const glm::vec4 &light)
{
    if (light.a > 0.998f)
        return colourOf(light);
    const QRgb own = light.a > 0 ? colourOf(glm::vec3(light) / light.a) : 0;
    return qPremultiply((own & 0xffffff) | QRgb(light.a * 255 + 0.5f) << 24);
}

/// `share` of the second colour in 256ths.
inline QRgb mixed(QRgb a, QRgb b, quint32 share)
{
    constexpr quint32 Pairs = 0x00ff00ff;
    const quint32 low = ((a & Pairs) * (256 - share) + (b & Pairs) * share + 0x00800080) >> 8;
    const quint32 high = (a >> 8 & Pairs) * (256 - share) + (b >> 8 & Pairs) * share + 0x00800080;
    return (low & Pairs) | (high & ~Pairs);
}

constexpr float Knee = 0.6f; // light up to here is shown as it is

/// Takes the largest and the smallest of three amounts along the curve. The third keeps its place between them, and so
/// the light its hue.
template <class Curve> glm::vec3 keepingHue(const glm::vec3 &light, Curve curve)
{
    const float most = std::max({light.r, light.g, light.b});
    if (!(most > Knee))
        return light;
    const float least = std::min({light.r, light.g, light.b}), low = curve(least);
    return low + (light - least) * ((curve(most) - low) / std::max(most - least, 1e-6f));
}

/// Brings any amount of light into what a screen can show: bright places run softly into white.
inline glm::vec3 exposed(const glm::vec3 &light)
{
    return keepingHue(light, [](float amount) {
        const float over = std::max(amount - Knee, 0.0f);
        return std::min(amount, Knee) + (1 - Knee) * over / (over + (1 - Knee));
    });
}
/// The light that shows as this colour after exposure.
inline glm::vec3 unexposed(const glm::vec3 &colour)
{
    return keepingHue(colour, [](float amount) {
        const float over = std::clamp(amount - Knee, 0.0f, 1 - Knee - 0.002f);
        return std::min(amount, Knee) + (1 - Knee) * over / (1 - Knee - over);
    });
}

/// What a surface of this colour gives back of the light around it, being in the shade of its neighbour itself.
inline glm::vec3 bounced(const glm::vec3 &colour) { return colour * 0.58f; }

/// The fourth root of the sharpness of a highlight, for a gloss from 0 to 1.
inline float highlightRoot(float gloss) { return 1.5f + 3.5f * gloss * gloss; }
/// A highlight at this cosine between the light and the mirrored line of sight; nearly cosine ^ sharpness.
template <class T> T highlightAt(T cosine, float root)
{
    T value = 1 - (1 - cosine) * (root * root * root * root / 4);
    value = value > 0 ? value * value : 0;
    return value * value;
}

} // namespace engine
