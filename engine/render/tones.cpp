#include "engine/render/tones.h"

float lightOf(float colour)
{
    const float c = std::clamp(colour, 0.0f, 1.0f);
    return c <= 0.04045f ? c / 12.92f : std::pow((c + 0.055f) / 1.055f, 2.4f);
}

QRgb colourOf(const glm::vec3 &light)
{
    constexpr int Steps = 1 << 14;
    static const std::array<uchar, Steps + 1> table = [] {
        std::array<uchar, Steps + 1> t;
        for (int i = 0; i <= Steps; ++i) {
            const float l = float(i) / Steps;
            t[i] = uchar(std::lround(255 * (l <= 0.0031308f ? 12.92f * l : 1.055f * std::pow(l, 1 / 2.4f) - 0.055f)));
        }
        return t;
    }();
    const auto level = [](float l) { return table[l > 0 ? int(std::min(l, 1.0f) * Steps + 0.5f) : 0]; };
    return qRgb(level(light.r), level(light.g), level(light.b));
}
