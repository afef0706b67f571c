/*
 * Converts sRGB values to light, and fills the tables that spare pixel loops the powers.
 */
#include "engine/render/tones.h"

namespace engine
{

float lightOf(float colour)
{
    const float c = colour > 0 ? std::min(colour, 1.0f) : 0;
    return c <= 0.04045f ? c / 12.92f : std::pow((c + 0.055f) / 1.055f, 2.4f);
}

const std::array<float, 256> lightOfLevel = [] {
    std::array<float, 256> table;
    for (int i = 0; i < 256; ++i)
        table[i] = lightOf(float(i) / 255);
    return table;
}();

const std::array<uchar, LightSteps + 1> levelOfLight = [] {
    std::array<uchar, LightSteps + 1> table;
    for (int i = 0; i <= LightSteps; ++i) {
        const float l = float(i) / LightSteps;
        // Near black a step is 12.92 * 255 / 8192, about 0.4 of a level, so none is skipped; step
        // 4096 gives 188.
        table[i] = uchar(std::lround(255 * (l <= 0.0031308f ? 12.92f * l : 1.055f * std::pow(l, 1 / 2.4f) - 0.055f)));
    }
    return table;
}();

} // namespace engine
