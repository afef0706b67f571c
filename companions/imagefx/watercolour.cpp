// Watercolour: the picture is simplified to washes, which then behave as pigment in water does. It runs a little over
// its borders, gathers at them, lies unevenly, and settles in the tooth of the paper.

#include "companions/imagefx/canvas.h"
#include "companions/imagefx/imagefx.h"

using namespace imagefx;

namespace
{
/// Each spot takes the commonest tone around it. Tones that are nearly as common have a say, so that borders are soft.
QImage washes(const QImage &picture, int radius)
{
    constexpr int Tones = 16;
    const Source source(picture);
    return paintRows(picture.size(), [&](int y, QRgb *row) {
        glm::ivec4 sums[Tones] = {}; // red, green, blue, count
        const auto count = [&](int x, int line, int sign) {
            const QRgb pixel = source.pixel(x, line);
            sums[qGray(pixel) * Tones / 256] += sign * glm::ivec4(qRed(pixel), qGreen(pixel), qBlue(pixel), 1);
        };
        std::vector<int> reach; // of the round brush, in each of its lines
        for (int line = -radius; line <= radius; ++line) {
            reach.push_back(int(std::sqrt(radius * (radius + 1) - line * line)));
            for (int x = -reach.back(); x <= reach.back(); ++x)
                count(x, y + line, 1);
        }
        for (int x = 0; x < picture.width(); ++x) {
            glm::vec4 mixed(0);
            for (const glm::ivec4 &sum : sums)
                mixed += glm::vec4(sum) * float(sum.w * sum.w * sum.w);
            row[x] = pixelOf(Colour(mixed) / (255 * mixed.w));
            for (int line = -radius; line <= radius; ++line) {
                count(x - reach[line + radius], y + line, -1);
                count(x + reach[line + radius] + 1, y + line, 1);
            }
        }
    });
}

/// A colour with more (above 1) or less of its pigment.
Colour withDensity(const Colour &colour, float density) { return colour * (1.f - (1.f - colour) * (density - 1)); }
} // namespace

QImage QMIL_WaterColorPaint(const QImage &picture, int radius)
{
    if (picture.isNull())
        return {};
    radius = std::clamp(radius, 1, 6);
    const float wet = float(radius) / 6;
    const Paper paper(picture.size());
    // Washes hold no detail, so a small picture serves for them.
    const QImage small = picture.width() > 1200 ? picture.scaledToWidth(1200, Qt::SmoothTransformation) : picture;
    const float scale = float(small.width()) / float(picture.width());
    const Source original(picture), wash(washes(small, std::max(1, qRound(float(radius) * paper.unit * scale))));

    const Source painted(paintPixels(small.size(), [&](int x, int y) {
        const glm::vec2 at = paper.place(x, y) / scale;
        const glm::vec2 run =
            glm::vec2(noise(at.x / 17, at.y / 17, 4), noise(at.x / 17, at.y / 17, 5)) * (0.4f + 1.8f * wet) +
            glm::vec2(noise(at.x / 4, at.y / 4, 6), noise(at.x / 4, at.y / 4, 7)) * (0.2f + 0.6f * wet);
        const glm::vec2 from = glm::vec2(x, y) + run * paper.unit * scale;
        const float cloud = 0.6f * noise(at.x / 150, at.y / 95, 8) + 0.3f * noise(at.x / 47, at.y / 35, 9) +
                            0.13f * noise(at.x / 15, at.y / 13, 10);
        // Where a second layer has dried, it has left a rim.
        const float layer = cloud > 0.12f ? 0.08f + 0.16f * std::exp((0.12f - cloud) * 35) : 0;
        const float rim = std::min(wash.edge(qRound(from.x), qRound(from.y), 1) * 1.6f, 0.55f);
        const Colour colour = glm::mix(saturated(wash.between(from.x, from.y), 1.2f), Colour(1), 0.08f + 0.12f * wet);
        return pixelOf(withDensity(colour, 1 + (0.45f + 0.55f * wet) * (0.6f * cloud + layer + rim)));
    }));

    const int reach = std::max(1, qRound(0.7f * paper.unit));
    return paintPixels(picture.size(), [&](int x, int y) {
        const glm::vec2 at = paper.place(x, y), inSmall = (glm::vec2(x, y) + 0.5f) * scale - 0.5f;
        Colour colour = painted.between(inSmall.x, inSmall.y);
        // A fine brush brings back the dark lines that the washes have swallowed: frames, rails, outlines.
        const Colour sharp = original.at(x, y);
        const float lost = lightness(wash.at(qRound(inSmall.x), qRound(inSmall.y))) - lightness(sharp);
        colour = glm::mix(colour, sharp, glm::smoothstep(0.05f, 0.3f, lost) * (0.85f - 0.3f * wet));
        const float tooth = Paper::tooth(at), inside = paper.inside(at) + 0.04f * tooth;
        colour =
            withDensity(colour, 1 + (0.08f + 0.08f * wet) * tooth + 0.4f * (1 - glm::smoothstep(0.6f, 0.8f, inside)));
        // The sketch shines through, and keeps white walls apart.
        const float sketch = glm::smoothstep(0.05f, 0.3f, original.edge(x, y, reach));
        colour *= 1 - sketch * (0.2f - 0.06f * wet) * (1 + 0.5f * tooth);
        return pixelOf(paper.colour * glm::mix(Colour(1), colour, glm::smoothstep(0.56f, 0.62f, inside)) *
                       (1 + 0.012f * tooth));
    });
}
