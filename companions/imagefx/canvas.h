#pragma once
// What the filters share: colours as numbers from 0 to 1, noise, and the sheet of paper.

#include <QImage>
#include <algorithm>
#include <cmath>
#include <glm/glm.hpp>

#pragma push_macro("emit") // Qt's keyword is a function's name there
#undef emit
#include <tbb/parallel_for.h>
#pragma pop_macro("emit")

namespace imagefx
{
using Colour = glm::vec3;

inline Colour colourOf(QRgb pixel) { return Colour(qRed(pixel), qGreen(pixel), qBlue(pixel)) * (1 / 255.f); }
inline QRgb pixelOf(const Colour &colour)
{
    const auto byte = [](float value) { return int(std::clamp(value, 0.f, 1.f) * 255 + 0.5f); };
    return qRgb(byte(colour.r), byte(colour.g), byte(colour.b));
}
inline float lightness(const Colour &colour) { return 0.3f * colour.r + 0.59f * colour.g + 0.11f * colour.b; }
inline Colour saturated(const Colour &colour, float factor)
{
    return glm::clamp(glm::mix(Colour(lightness(colour)), colour, factor), 0.f, 1.f);
}

/// From 0 to 1, the same for the same place.
inline float chance(int x, int y, int seed)
{
    quint32 bits = quint32(x) * 0x9e3779b1u ^ quint32(y) * 0x85ebca77u ^ quint32(seed) * 0xc2b2ae3du;
    bits = (bits ^ bits >> 15) * 0x2c1b3c6du;
    bits = (bits ^ bits >> 13) * 0x297a2d39u;
    return float(int(bits >> 8)) * (1.f / (1 << 24));
}

/// From -1 to 1, with soft hills about 1 apart.
inline float noise(float x, float y, int seed)
{
    const int column = int(x) - (x < 0), row = int(y) - (y < 0);
    const auto eased = [](float share) { return share * share * (3 - 2 * share); };
    const float across = eased(x - float(column));
    const auto along = [&](int line) {
        return glm::mix(chance(column, line, seed), chance(column + 1, line, seed), across);
    };
    return 2 * glm::mix(along(row), along(row + 1), eased(y - float(row))) - 1;
}

/// A picture to read from, also between its pixels and beyond its edge.
class Source
{
public:
    explicit Source(const QImage &picture)
        : m_picture(picture.convertToFormat(QImage::Format_RGB32)),
          m_pixels(reinterpret_cast<const QRgb *>(m_picture.constBits())), m_width(picture.width()),
          m_height(picture.height())
    {
    }
    QRgb pixel(int x, int y) const
    {
        return m_pixels[qsizetype(std::clamp(y, 0, m_height - 1)) * m_width + std::clamp(x, 0, m_width - 1)];
    }
    Colour at(int x, int y) const { return colourOf(pixel(x, y)); }
    Colour between(float x, float y) const
    {
        const int column = int(x), row = int(y);
        const float across = std::max(x - float(column), 0.f), down = std::max(y - float(row), 0.f);
        return glm::mix(glm::mix(at(column, row), at(column + 1, row), across),
                        glm::mix(at(column, row + 1), at(column + 1, row + 1), across), down);
    }
    /// How much the colour changes across the place.
    float edge(int x, int y, int reach) const
    {
        return glm::length(at(x + reach, y) - at(x - reach, y)) + glm::length(at(x, y + reach) - at(x, y - reach));
    }

private:
    QImage m_picture;
    const QRgb *m_pixels;
    int m_width, m_height;
};

/// A new picture, row by row on all cores.
template <class Row> QImage paintRows(QSize size, const Row &row)
{
    QImage picture(size, QImage::Format_RGB32);
    if (auto *pixels = reinterpret_cast<QRgb *>(picture.bits()))
        tbb::parallel_for(0, size.height(), [&](int y) { row(y, pixels + qsizetype(y) * size.width()); });
    return picture;
}
template <class Pixel> QImage paintPixels(QSize size, const Pixel &pixel)
{
    return paintRows(size, [&](int y, QRgb *row) {
        for (int x = 0; x < size.width(); ++x)
            row[x] = pixel(x, y);
    });
}

/// Warm drawing paper. Places are in thousandths of its width.
struct Paper {
    explicit Paper(QSize pixels)
        : unit(std::max(float(pixels.width()) / 1000, 0.6f)), size(glm::vec2(pixels.width(), pixels.height()) / unit),
          margin(0.035f * std::min(size.x, size.y))
    {
    }
    glm::vec2 place(int x, int y) const { return glm::vec2(x, y) / unit; }
    static float tooth(glm::vec2 at) { return noise(0.55f * at.x + 0.3f * at.y, 0.55f * at.y - 0.3f * at.x, 1); }
    /// Nobody paints up to the edge: 0 there, 1 and more inside an uneven margin.
    float inside(glm::vec2 at) const
    {
        const float way = std::min({at.x, at.y, size.x - at.x, size.y - at.y}) / margin;
        return way > 2 ? way : way + 0.2f * noise(at.x / 45, at.y / 45, 2) + 0.08f * noise(at.x / 8, at.y / 8, 3);
    }

    const Colour colour{0.992f, 0.982f, 0.955f};
    const float unit; ///< in pixels
    const glm::vec2 size;
    const float margin;
};
} // namespace imagefx
