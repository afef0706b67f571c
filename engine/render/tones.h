#pragma once
// Between colours as people give them (sRGB) and amounts of light, which are what can be added and weakened.

#include "engine/basics.h"

#include <QColor>
#include <QRgb>
#include <array>

float lightOf(float colour);
QRgb colourOf(const glm::vec3 &light); // opaque

inline const std::array<float, 256> &lightTable()
{
    static const std::array<float, 256> table = [] {
        std::array<float, 256> t;
        for (int i = 0; i < 256; ++i)
            t[i] = lightOf(i / 255.0f);
        return t;
    }();
    return table;
}
inline glm::vec3 lightOf(QRgb c)
{
    const auto &table = lightTable();
    return {table[qRed(c)], table[qGreen(c)], table[qBlue(c)]};
}
inline glm::vec3 lightOf(const Color3 &c) { return {lightOf(float(c.r)), lightOf(float(c.g)), lightOf(float(c.b))}; }

/// Brings any amount of light into what a screen can show: bright places run softly into white.
inline glm::vec3 exposed(const glm::vec3 &light)
{
    constexpr float knee = 0.6f;
    const glm::vec3 over = glm::max(light - knee, glm::vec3(0));
    return glm::min(light, glm::vec3(knee)) + (1 - knee) * over / (over + (1 - knee));
}
/// The light that shows as this colour after exposure.
inline glm::vec3 unexposed(const glm::vec3 &colour)
{
    constexpr float knee = 0.6f;
    const glm::vec3 over = glm::clamp(colour - knee, glm::vec3(0), glm::vec3(1 - knee - 0.002f));
    return glm::min(colour, glm::vec3(knee)) + (1 - knee) * over / (1 - knee - over);
}
