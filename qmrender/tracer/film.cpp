#include "qmrender/tracer/film.h"

#include "engine/render/parallel.h"
#include "engine/render/tones.h"

using namespace engine;

namespace qmrender
{

namespace
{
constexpr float Blackest = 0.01f;    // is added to a colour before light is divided by it
constexpr float BrightestLight = 12; // of one sample; more would stay as a speck
constexpr float BrightestPlain = 6;  // more is white anyway, and would make its outline jagged
constexpr int Levels = 5, Reach = 2 * ((1 << Levels) - 1);
/// From this width on, opposite teeth of a comb count only together. Their mean lies on a gentle slope of light, such
/// as a ceiling has towards its corners; one by one they would break the slope into blotches.
constexpr int PairedStep = 8;
constexpr int StripPixels = 1'200'000;

constexpr float Unrelated = 8;

/// Nearly exp(-x); 0 from `Unrelated` on.
float fading(float x)
{
    float value = std::max(1 - x / Unrelated, 0.0f);
    value *= value;
    value *= value;
    return value * value;
}
} // namespace

/// Some rows of the film, smoothed by ever wider and thinner combs (an à-trous wavelet filter). Neighbours count as far
/// as they lie on the same surface, and differ in light by no more than the noise explains.
class Film::Strip
{
public:
    Strip(const Film &film, int top, int bottom)
        : m_top(top), m_width(film.m_size.width()), m_height(bottom - top), m_guides(size_t(m_width) * m_height),
          m_lights(m_guides.size()), m_next(m_guides.size())
    {
        forAll([&](int x, int y) { read(film, x, y); });
        forAll([&](int x, int y) { survey(x, y); });
        m_lights.swap(m_next);
        for (int level = 0; level < Levels; ++level) {
            forAll([&](int x, int y) { smooth(x, y, 1 << level); });
            m_lights.swap(m_next);
        }
    }
    glm::vec3 light(int x, int y) const { return m_lights[at(x, y - m_top)].light; }

private:
    struct Guide {
        glm::vec3 normal;
        float depth = 0, slope = 0; // mm, and mm from pixel to pixel
        float tone = 0;             // of the surface's colour
    };
    struct Light {
        glm::vec3 light;
        float variance = 0;
    };
    size_t at(int x, int y) const { return size_t(y) * m_width + x; }
    size_t nearest(int x, int y) const { return at(std::clamp(x, 0, m_width - 1), std::clamp(y, 0, m_height - 1)); }
    void forAll(auto &&work)
    {
        tbb::parallel_for(0, m_height, [&](int y) {
            for (int x = 0; x < m_width; ++x)
                work(x, y);
        });
    }

    void read(const Film &film, int x, int y)
    {
        const Pixel &pixel = film.m_pixels[at(x, y + m_top)];
        const float count = float(std::max(film.m_passes[y + m_top], 1));
        const float covered = std::max(count - pixel.through, 1e-3f);
        const glm::vec3 light = pixel.light / (pixel.colour + Blackest * covered);
        const float mean = brightness(light), spread = std::max(pixel.squares / covered - mean * mean, 0.0f);
        m_guides[at(x, y)] = {pixel.normal / covered, pixel.depth / covered, 0,
                              std::sqrt(brightness(pixel.colour) / covered)};
        // A few samples tell nothing of their spread.
        m_lights[at(x, y)] = {light, (spread + 4 * mean * mean / (count * count)) / covered};
    }

    void survey(int x, int y)
    {
        Guide &guide = m_guides[at(x, y)];
        const auto slope = [&](int dx, int dy) { // the gentler side: the other may be an edge
            const size_t before = nearest(x - dx, y - dy), after = nearest(x + dx, y + dy);
            const float a = std::abs(m_guides[before].depth - guide.depth);
            const float b = std::abs(m_guides[after].depth - guide.depth);
            return before == at(x, y) || after == at(x, y) ? a + b : std::min(a, b);
        };
        guide.slope = slope(1, 0) + slope(0, 1);
        float variance = 0;
        for (int dy = -2; dy <= 2; ++dy)
            for (int dx = -2; dx <= 2; ++dx)
                variance += m_lights[nearest(x + dx, y + dy)].variance;
        m_next[at(x, y)] = {m_lights[at(x, y)].light, std::max(variance / 25, m_lights[at(x, y)].variance)};
    }

    void smooth(int x, int y, int step)
    {
        static constexpr float comb[] = {0.25f, 0.7f, 1, 0.7f, 0.25f};
        const Guide &guide = m_guides[at(x, y)];
        const Light &own = m_lights[at(x, y)];
        if (guide.depth == 0) {
            m_next[at(x, y)] = own;
            return;
        }
        const float perDepth = 1 / (3 * float(step) * guide.slope + 0.01f * guide.depth);
        // A pixel on an edge has a shortened normal, and needs the neighbours of both sides.
        const float whole = std::min(glm::dot(guide.normal, guide.normal), 1.0f);
        const float perTurn = 14 * whole * whole * whole * whole;
        const auto unlikeness = [&](int column, int row) {
            if (column < 0 || column >= m_width || row < 0 || row >= m_height)
                return Unrelated;
            const Guide &other = m_guides[at(column, row)];
            const glm::vec3 turn = other.normal - guide.normal;
            const float gap = (other.depth - guide.depth) * perDepth, tone = other.tone - guide.tone;
            return perTurn * glm::dot(turn, turn) + gap * gap + 20 * tone * tone;
        };
        Light sum = own;
        float weights = 1;
        const auto add = [&](const Light &light, float unlike, float share) {
            const float change = brightness(light.light - own.light);
            const float weight =
                share * fading(unlike + change * change / (6 * (own.variance + light.variance) + 1e-8f));
            sum.light += weight * light.light;
            sum.variance += weight * weight * light.variance;
            weights += weight;
        };
        for (int tooth = 0; tooth < 5 * 5 / 2; ++tooth) { // each with the one opposite
            const int i = tooth % 5, j = tooth / 5, dx = (i - 2) * step, dy = (j - 2) * step;
            const float share = comb[i] * comb[j], one = unlikeness(x + dx, y + dy), other = unlikeness(x - dx, y - dy);
            const Light &a = m_lights[nearest(x + dx, y + dy)], &b = m_lights[nearest(x - dx, y - dy)];
            if (step < PairedStep) {
                add(a, one, share);
                add(b, other, share);
            } else {
                add({(a.light + b.light) / 2.0f, (a.variance + b.variance) / 2}, std::max(one, other), 2 * share);
            }
        }
        // Neighbours share their samples more and more, so the noise falls more slowly than their number says.
        m_next[at(x, y)] = {sum.light / weights, 2.4f * sum.variance / (weights * weights)};
    }

    const int m_top, m_width, m_height;
    std::vector<Guide> m_guides;
    std::vector<Light> m_lights, m_next;
};

Film::Film(QSize size) : m_size(size), m_pixels(size_t(size.width()) * size.height()), m_passes(size.height()) {}

void Film::add(int x, int y, const Sample &sample, glm::vec3 light)
{
    Pixel &pixel = m_pixels[size_t(y) * m_size.width() + x];
    const float covered = 1 - sample.through;
    float strength = brightness(light / (sample.colour + Blackest * covered + 1e-6f));
    if (!std::isfinite(strength + brightness(sample.plain + sample.normal) + sample.depth))
        return;
    if (strength > BrightestLight)
        light *= BrightestLight / std::exchange(strength, BrightestLight);
    pixel.plain += glm::min(sample.plain, BrightestPlain);
    pixel.light += light;
    pixel.colour += sample.colour;
    pixel.normal += sample.normal;
    pixel.depth += sample.depth;
    pixel.through += sample.through;
    pixel.squares += covered * strength * strength;
}

void Film::develop(QImage &background) const
{
    uchar *const bits = background.bits();
    const int width = m_size.width(), height = m_size.height(), rows = std::max(StripPixels / width - 2 * Reach, Reach);
    for (int top = 0; top < height; top += rows) {
        const int bottom = std::min(top + rows, height);
        const Strip strip(*this, std::max(top - Reach, 0), std::min(bottom + Reach, height));
        tbb::parallel_for(top, bottom, [&](int y) {
            auto *row = reinterpret_cast<QRgb *>(bits + y * background.bytesPerLine());
            for (int x = 0; x < width; ++x) {
                const Pixel &pixel = m_pixels[size_t(y) * width + x];
                const float count = float(m_passes[y]), covered = count - pixel.through;
                if (covered < 1e-3f)
                    continue;
                const glm::vec3 light = pixel.plain + strip.light(x, y) * (pixel.colour + Blackest * covered);
                row[x] = colourOf(glm::mix(lightOf(row[x]), exposed(light / covered), covered / count));
            }
        });
    }
}

} // namespace qmrender
