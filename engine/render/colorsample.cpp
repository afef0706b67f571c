// A ball in one colour, always under the same light.

#include "engine/colorsample.h"

#include "engine/core/state.h"
#include "engine/render/surfacelooks.h"
#include "engine/render/tones.h"

using namespace engine;

namespace
{
/// What a mirror shows: a bright sky over a darker floor.
glm::vec3 surroundings(const glm::vec3 &direction)
{
    // The horizon is soft: half sky at y 0, all floor below -0.05. The floor gets brighter
    // downwards, the sky darker upwards.
    const float sky = glm::smoothstep(-0.05f, 0.05f, direction.y);
    return glm::mix(glm::vec3(0.2f, 0.19f, 0.18f) * (1 - direction.y),
                    glm::vec3(0.85f, 0.9f, 1) * (1 - 0.4f * direction.y), sky);
}

glm::vec3 ballAt(const Material &material, const glm::vec3 &normal, const glm::vec3 &behind)
{
    // The eye looks along -z, and y points up. The highlight lies where the mirrored ray points to
    // the light at the upper left.
    const glm::vec3 toLight = glm::normalize(glm::vec3(-0.5f, 0.6f, 0.7f)), mirrored = glm::reflect({0, 0, -1}, normal);
    const float root = highlightRoot(material.gloss);
    const glm::vec3 shine = material.specular * (2 * root * highlightAt(glm::dot(mirrored, toLight), root));
    const glm::vec3 own = material.darkColour * (0.36f + 0.1f * normal.y) + material.emission + shine +
                          material.colour * (0.8f * std::max(glm::dot(normal, toLight), 0.0f));
    // `behind` comes from a finished pixel, so only the ball's own light goes through `exposed`
    // before mixing.
    const glm::vec3 seen = glm::mix(behind, exposed(own), material.opacity);
    // The mirror covers what shines through as well, but at opacity 0 the ball vanishes with its
    // highlight.
    return material.opacity > 0 ? glm::mix(seen, exposed(surroundings(mirrored) + shine), material.mirror) : behind;
}
} // namespace

QImage Qmi_DrawColorSample(const ColorRecord &color, const QSize &size, const QColor &background)
{
    return drawColorSample(color, size, background, Qmi_GetCheckerMode());
}

QImage drawColorSample(const ColorRecord &color, const QSize &size, const QColor &background, bool checker)
{
    QImage image(size, QImage::Format_RGB32);
    const Material material = materialOf(color);
    // At least 1, as `x / square` would divide by zero in pictures under 8 pixels.
    const int side = std::min(image.width(), image.height()), square = std::max(side / 8, 1);
    const float radius = 0.44f * float(side);
    for (int y = 0; y < image.height(); ++y) {
        auto *row = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            row[x] = !checker                        ? background.rgb()
                     : (x / square + y / square) % 2 ? qRgb(150, 150, 150)
                                                     : qRgb(245, 245, 245);
            // The pixel's centre in radii of the ball, y upwards: in a picture of 100 x 100 the
            // radius is 44, and x 50 gives 1 / 88.
            const glm::vec2 place = glm::vec2(2 * x + 1 - image.width(), image.height() - 2 * y - 1) / (2 * radius);
            // The edge fades over one pixel, with 0.5 on the circle itself.
            const float cover = std::min((1 - glm::length(place)) * radius + 0.5f, 1.0f);
            if (cover <= 0)
                continue;
            // A pixel on the edge may have its centre just outside the circle; without the 0 its
            // root would be NaN.
            const glm::vec3 normal =
                glm::normalize(glm::vec3(place, std::sqrt(std::max(0.0f, 1 - glm::dot(place, place)))));
            const glm::vec3 behind = lightOf(row[x]);
            row[x] = colourOf(glm::mix(behind, ballAt(material, normal, behind), cover));
        }
    }
    return image;
}

bool Qmi_GetCheckerMode() { return state().draw.checker; }
void Qmi_SetCheckerMode(bool on) { state().draw.checker = on; }
