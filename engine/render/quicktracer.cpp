/*
 * Paints a picture tile by tile from a coarse survey of the same view. For each bundle of
 * neighbouring pixels the shading finds the surfaces, arrivals blended from the survey replace
 * most rays to the lights, and pixels where the blend can't settle the sun are marked in a bit
 * mask and traced to it. Tasks only read the tracer and the survey, and their tiles don't overlap,
 * so writing colours and depths needs no lock.
 */
#include "engine/render/quicktracer.h"

#include "engine/render/parallel.h"
#include "engine/render/tones.h"

namespace engine
{

namespace
{
// Tile is a multiple of Block, so bundles are cut short only at the rim of the picture. Block *
// Block places must fit into RayBundle::Size and into the bits of the unsure mask.
constexpr int Block = 4, Tile = 32; // pixels across a bundle of rays, and across a task

class QuickTracer
{
public:
    // m_toSurvey divides by m_width, which must therefore stay declared before it.
    QuickTracer(const LitScene &scene, const TraceOrder &order, const SampleGrid &survey, TracedPicture &picture)
        : m_shading(scene, order), m_survey(survey), m_width(order.size.width()),
          m_toSurvey(float(survey.size.width()) / float(m_width),
                     float(survey.size.height()) / float(order.size.height())),
          m_last(survey.size.width() - 1, survey.size.height() - 1),
          m_pixels(reinterpret_cast<QRgb *>(picture.image.bits())), m_depth(picture.depth.data())
    {
    }

    void draw(const QRect &tile) const
    {
        Sample samples[RayBundle::Size];
        for (int top = tile.top(); top <= tile.bottom(); top += Block)
            for (int left = tile.left(); left <= tile.right(); left += Block) {
                glm::vec2 places[RayBundle::Size];
                size_t count = 0;
                for (int y = top; y < top + Block && y <= tile.bottom(); ++y)
                    for (int x = left; x < left + Block && x <= tile.right(); ++x)
                        places[count++] = glm::vec2(x, y) + 0.5f;
                draw({places, count}, samples);
            }
    }

private:
    void draw(std::span<const glm::vec2> places, Sample *samples) const
    {
        Arrival arrivals[RayBundle::Size];
        unsigned unsure = 0;
        m_shading.look(places, samples);
        for (size_t i = 0; i < places.size() && m_shading.explores(); ++i)
            if (samples[i].width > 0 && !lookUp(samples[i], places[i], arrivals[i]))
                unsure |= 1u << i;
        m_shading.findSun(samples, unsure, arrivals);
        // Places are pixel centres, so cutting off the fraction gives the pixel back: 7.5 is
        // column 7.
        for (size_t i = 0; i < places.size(); ++i) {
            const int pixel = int(places[i].y) * m_width + int(places[i].x);
            m_pixels[pixel] = pixelOf(m_shading.colour(samples[i], arrivals[i]));
            m_depth[pixel] = samples[i].depth;
        }
    }

    /// Mixes what the four nearest pixels of the survey found, as far as they show the sample's surface. False when
    /// that leaves open whether the sun arrives.
    bool lookUp(const Sample &sample, glm::vec2 place, Arrival &arrival) const
    {
        constexpr float Sure = 0.002f, Stranger = 0.001f;
        // Survey values belong to pixel centres, hence the half. With 800 pixels on a survey of
        // 200, place 10.5 becomes 10.5 * 0.25 - 0.5 = 2.125: cell 2, and 0.125 of the way to cell
        // 3.
        place = glm::clamp(place * m_toSurvey - 0.5f, glm::vec2(0), glm::vec2(m_last));
        const glm::ivec2 cell(place);
        const glm::vec2 within = place - glm::vec2(cell);
        const int first = cell.y * (m_last.x + 1) + cell.x;
        // The steps are 0 in the last column and row, so no corner lies outside the survey.
        const int right = cell.x < m_last.x, below = cell.y < m_last.y ? m_last.x + 1 : 0;
        const int corners[] = {first, first + right, first + below, first + below + right};
        float weights[] = {(1 - within.x) * (1 - within.y), within.x * (1 - within.y), (1 - within.x) * within.y,
                           within.x * within.y};
        const bool oneSurface = m_survey.joins[first] == (SampleGrid::Right | SampleGrid::Below) &&
                                (m_survey.joins[first + right] & SampleGrid::Below) &&
                                areJoined(m_survey.samples[first], sample);
        if (!oneSurface) {
            float sum = 0;
            // Strangers keep a thousandth of their weight, so the sum can't be zero even where no
            // corner fits. A single joined corner of weight 0.1 gets 0.101 against 0.0009 for the
            // rest, about 99 percent.
            for (int i = 0; i < 4; ++i)
                sum += weights[i] =
                    areJoined(m_survey.samples[corners[i]], sample) ? weights[i] + Stranger : weights[i] * Stranger;
            for (float &weight : weights)
                weight /= sum;
        }
        const auto mix = [&](auto value) {
            const auto at = [&](int i) { return m_survey.arrivals[corners[i]].*value * weights[i]; };
            arrival.*value = at(0) + at(1) + at(2) + at(3);
        };
        mix(&Arrival::around);
        mix(&Arrival::sun);
        if (m_shading.triesLamps()) {
            mix(&Arrival::lamps);
            mix(&Arrival::lampsTried);
        }
        // A blend between the two limits may be the rim of a shadow, which would come out smeared
        // without a ray.
        return oneSurface && (arrival.sun < Sure || arrival.sun > 1 - Sure);
    }

    const Shading m_shading;
    const SampleGrid &m_survey;
    const int m_width;
    const glm::vec2 m_toSurvey;
    const glm::ivec2 m_last; // pixel of the survey
    QRgb *const m_pixels;
    float *const m_depth;
};
} // namespace

void traceQuickly(const LitScene &scene, const TraceOrder &order, const SampleGrid &survey, TracedPicture &picture)
{
    // Room comes first, as the tracer takes bare pointers into the buffers.
    if (!picture.makeRoom(order.size))
        return;
    const QuickTracer tracer(scene, order, survey, picture);
    // Rounded up: 100 pixels need 4 tiles, and the last is cut to the 4 pixels that are left.
    const int across = (order.size.width() + Tile - 1) / Tile, down = (order.size.height() + Tile - 1) / Tile;
    tbb::parallel_for(0, across * down, [&](int i) {
        const FastFloats fast;
        tracer.draw(QRect(i % across * Tile, i / across * Tile, Tile, Tile) & QRect({0, 0}, order.size));
    });
}

} // namespace engine
