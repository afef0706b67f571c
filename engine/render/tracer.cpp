#include "engine/render/tracer.h"

#include "engine/placement.h"
#include "engine/render/parallel.h"
#include "engine/render/resampling.h"
#include "engine/render/shading.h"
#include "engine/render/tones.h"
#include "engine/scene/tree.h"
#include "platform/largememory.h"

#include <bitset>
#include <mutex>

namespace engine
{

PixelRays::PixelRays(const Projection &projection, QSize size)
{
    const Vec3 ahead = glm::transpose(glm::dmat3(projection.view)) * Vec3(0, 0, -1);
    const auto at = [&](double x, double y) {
        Ray ray = projection.ray({2 * x / size.width() - 1, 1 - 2 * y / size.height()});
        ray.direction /= glm::dot(ray.direction, ahead);
        return ray;
    };
    const Ray first = at(0, 0), right = at(1, 0), below = at(0, 1);
    origin = first.origin;
    originX = right.origin - first.origin;
    originY = below.origin - first.origin;
    direction = first.direction;
    directionX = right.direction - first.direction;
    directionY = below.direction - first.direction;
    width = glm::length(originY);
    spread = glm::length(directionY);
}

namespace
{
constexpr int StripPixels = 480'000; // drawn at a time, so that a poster needs no more memory than a pane
constexpr int Pattern = 8;           // pixels across after which the directions come again
constexpr int Margin = Pattern;      // rows that a strip shares with its neighbours

/// Which direction a pixel explores: the sun's repeat every four pixels.
int directionAt(int x, int y)
{
    static constexpr int order[] = {0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5};
    const int first = order[y % 4 * 4 + x % 4];
    return first + 16 * ((x / 4 % 2 + y / 4 % 2 * 2 + first) % 4);
}

/// Where in a pixel ray `i` of `count` goes: no two in one row or column.
glm::vec2 placeInPixel(int i, int count)
{
    static constexpr int four[] = {1, 3, 0, 2};
    const int row = count == 4 ? four[i] : (i * (count == 8 ? 3 : 5) + 2) % count;
    return (glm::vec2(i, row) + 0.5f) / float(count);
}

/// Replaces each value of a run by the mean of a whole period around it, which keeps within the run.
template <class T> void share(std::span<Arrival> run, int period, T Arrival::*value, std::vector<T> &sums)
{
    const int count = int(run.size());
    sums.resize(count + 1);
    for (int i = 0; i < count; ++i)
        sums[i + 1] = sums[i] + run[i].*value;
    period = std::min(period, count);
    const float weight = 0.5f / float(period);
    for (int i = 0; i < count; ++i) { // two windows, as an even one has no middle
        const int one = std::clamp(i - period / 2, 0, count - period);
        const int other = std::clamp(i - period / 2 + 1, 0, count - period);
        run[i].*value = (sums[one + period] - sums[one] + sums[other + period] - sums[other]) * weight;
    }
}

void makeRoom(SampleGrid &grid, QSize size)
{
    const size_t pixels = size_t(size.width()) * size.height();
    if (pixels > grid.joins.size()) {
        grid = {};
        resizeLarge(grid.samples, pixels);
        resizeLarge(grid.arrivals, pixels);
        resizeLarge(grid.colours, pixels);
        grid.joins.resize(pixels);
    }
    grid.size = size;
}

/// Rows of the picture from `top` on, with the steps that make them.
class Strip
{
public:
    Strip(const Shading &shading, const TraceOrder &order, int top, SampleGrid &grid, std::stop_token stop = {})
        : m_shading(shading), m_order(order), m_stop(std::move(stop)), m_width(grid.size.width()), m_top(top),
          m_height(grid.size.height()), m_samples(grid.samples.data()), m_arrivals(grid.arrivals.data()),
          m_colours(grid.colours.data()), m_joins(grid.joins.data())
    {
    }

    void survey()
    {
        forTiles([this](const QRect &tile) {
            look(tile);
            explore(tile);
        });
        forRanges(m_height, 8, [this](int from, int to) { join(from, to); });
        if (m_shading.explores()) {
            forRanges(m_width, 16, [this](int from, int to) { shareAlong(from, to, 1, m_height, m_width, Below); });
            if (m_shading.triesLamps())
                forRanges(m_height, 8, [this](int from, int to) { shareAlongBoards(from, to); });
            std::vector<std::vector<std::pair<int, Arrival>>> found(m_height);
            forRanges(m_height, 8, [&](int from, int to) {
                for (int y = from; y < to; ++y)
                    found[y] = shareAcross(y);
            });
            forRanges(m_height, 8, [&](int from, int to) {
                for (int y = from; y < to; ++y)
                    for (const auto &[pixel, arrival] : found[y])
                        m_arrivals[pixel] = arrival;
            });
        }
    }

    /// Columns end at different heights and so leave streaks, which show when a survey is enlarged.
    void evenOutColumns()
    {
        forRanges(m_height, 8, [this](int from, int to) {
            std::vector<glm::vec3> sums;
            forRuns(from, to, m_width, m_width, 1, Right,
                    [&](int, std::span<Arrival> run) { share(run, Pattern, &Arrival::around, sums); });
        });
    }

    void draw(int first, int last, QRgb *pixels, float *depth)
    {
        survey();
        const size_t before = size_t(m_top) * m_width;
        const QRect area(0, first - m_top, m_width, last - first);
        forRanges(m_height, 8, [&](int from, int to) {
            for (int y = from; y < to; ++y)
                for (int i = y * m_width; i < (y + 1) * m_width; ++i) {
                    m_colours[i] =
                        m_samples[i].through < 1 ? pixelOf(m_shading.colour(m_samples[i], m_arrivals[i])) : 0;
                    if (y < area.top() || y > area.bottom())
                        continue;
                    pixels[before + i] = m_colours[i];
                    depth[before + i] = m_samples[i].depth;
                }
        });
        if (m_order.edgeRays > 0)
            smoothEdges(area, pixels + before);
    }

private:
    using enum SampleGrid::Join;
    static constexpr int Tile = 4 * Pattern;
    static constexpr float Striking = 0.1f; // contrast

    template <class F> void forRanges(int count, int grain, F &&work)
    {
        // Small tasks: a stop is noticed at once, and the cores are soon free for a window.
        const auto task = [&](const tbb::blocked_range<int> &range) {
            const FastFloats fast;
            if (!m_stop.stop_requested())
                work(range.begin(), range.end());
        };
        tbb::parallel_for(tbb::blocked_range<int>(0, count, grain), task, tbb::simple_partitioner());
    }
    template <class F> void forTiles(F &&work)
    {
        const int across = (m_width + Tile - 1) / Tile, down = (m_height + Tile - 1) / Tile;
        forRanges(across * down, 1, [&](int from, int to) {
            for (int i = from; i < to; ++i)
                work(QRect(i % across * Tile, i / across * Tile, Tile, Tile) & QRect(0, 0, m_width, m_height));
        });
    }
    /// Calls `work` for up to four by four pixels of the tile that lie `step` apart.
    template <class F> void forBlock(const QRect &tile, int left, int top, int step, F &&work) const
    {
        for (int y = top; y < top + 4 * step && y <= tile.bottom(); y += step)
            for (int x = left; x < left + 4 * step && x <= tile.right(); x += step)
                work(x, y);
    }

    void look(const QRect &tile)
    {
        glm::vec2 places[RayBundle::Size];
        Sample samples[RayBundle::Size];
        for (int top = tile.top(); top <= tile.bottom(); top += 4)
            for (int left = tile.left(); left <= tile.right(); left += 4) {
                size_t count = 0;
                forBlock(tile, left, top, 1, [&](int x, int y) { places[count++] = glm::vec2(x, y + m_top) + 0.5f; });
                m_shading.look({places, count}, samples);
                count = 0;
                forBlock(tile, left, top, 1, [&](int x, int y) { m_samples[y * m_width + x] = samples[count++]; });
            }
    }

    /// Pixels that explore the same direction go together: parallel rays are much quicker.
    void explore(const QRect &tile)
    {
        for (int top = tile.top(); top < tile.top() + Pattern; ++top)
            for (int left = tile.left(); left < tile.left() + Pattern; ++left) {
                const Sample *samples[RayBundle::Size];
                Arrival *arrivals[RayBundle::Size];
                size_t count = 0;
                forBlock(tile, left, top, Pattern, [&](int x, int y) {
                    const int i = y * m_width + x;
                    m_arrivals[i] = {};
                    samples[count] = m_samples + i;
                    arrivals[count] = m_arrivals + i;
                    count += m_samples[i].width > 0;
                });
                if (count > 0 && m_shading.explores())
                    m_shading.explore({samples, count}, directionAt(left, top + m_top), arrivals);
            }
    }

    void join(int from, int to)
    {
        for (int y = from; y < to; ++y)
            for (int x = 0, i = y * m_width; x < m_width; ++x, ++i)
                m_joins[i] =
                    m_samples[i].width == 0
                        ? Nothing
                        : (x + 1 < m_width && areJoined(m_samples[i], m_samples[i + 1]) ? Right : 0) |
                              (y + 1 < m_height && areJoined(m_samples[i], m_samples[i + m_width]) ? Below : 0);
        if (m_shading.explores())
            shareAlong(from, to, m_width, m_width, 1, Right);
    }

    /// Calls `work(first, run)` for the runs of pixels in some rows or columns that show one surface.
    template <class F>
    void forRuns(int from, int to, int lineStride, int length, int stride, SampleGrid::Join join, F &&work)
    {
        std::vector<Arrival> column; // its pixels lie far apart in memory
        for (int line = from; line < to; ++line)
            for (int first = 0, count = 0; first < length; first += count) {
                const int start = line * lineStride + first * stride;
                for (count = 1; m_joins[start + (count - 1) * stride] & join;)
                    ++count;
                if (count == 1)
                    continue;
                std::span run(m_arrivals + start, count);
                if (stride > 1) {
                    column.resize(count);
                    for (int i = 0; i < count; ++i)
                        column[i] = m_arrivals[start + i * stride];
                    run = column;
                }
                work(start, run);
                for (int i = 0; stride > 1 && i < count; ++i)
                    m_arrivals[start + i * stride] = column[i];
            }
    }

    /// Lets the pixels of some rows or columns share what they found, as far as their surface reaches.
    void shareAlong(int from, int to, int lineStride, int length, int stride, SampleGrid::Join join)
    {
        std::vector<glm::vec3> colours;
        std::vector<float> sun;
        std::vector<glm::vec4> lamps;
        forRuns(from, to, lineStride, length, stride, join, [&](int first, std::span<Arrival> run) {
            for (int pass = 0; pass < 2; ++pass) // the second one evens out the steps that the first one leaves
                share(run, Pattern, &Arrival::around, colours);
            share(run, Pattern / 2, &Arrival::sun, sun);
            if (!m_shading.triesLamps())
                return;
            for (size_t i = 0; join == Below && run.size() < 2 * Pattern && i < run.size(); ++i)
                m_joins[first + int(i) * stride] |= Short;
            for (const auto value : {&Arrival::lamps, &Arrival::lampsTried})
                share(run, Pattern / 2, value, lamps);
        });
    }

    /// A skirting board is a few pixels high: its columns are too short to even out the light of lamps, and each would
    /// keep a shade of its own.
    void shareAlongBoards(int from, int to)
    {
        for (int i = from * m_width; i + 1 < to * m_width; ++i)
            if (m_joins[i] & Right && m_joins[i] & m_joins[i + 1] & Short)
                m_joins[i] |= AlongBoard;
        shareAlong(from, to, m_width, m_width, 1, AlongBoard);
    }

    /// Whether each of sixteen pixels from here on shows nothing, or goes on into more than two of its neighbours.
    bool areWellJoined(int first) const
    {
        const auto joins = [&](int i) { return _mm_loadu_si128(reinterpret_cast<const __m128i *>(m_joins + i)); };
        const __m128i one = _mm_set1_epi8(1), own = joins(first);
        const auto below = [&](__m128i pixels) { return _mm_and_si128(_mm_srli_epi16(pixels, 1), one); };
        static_assert(Right == 1 && Below == 2 && Nothing > 4);
        const __m128i joined =
            _mm_add_epi8(_mm_add_epi8(_mm_and_si128(own, one), below(own)),
                         _mm_add_epi8(_mm_and_si128(joins(first - 1), one), below(joins(first - m_width))));
        const __m128i marked = _mm_add_epi8(joined, _mm_and_si128(own, _mm_set1_epi8(Nothing)));
        return _mm_movemask_epi8(_mm_cmpgt_epi8(marked, _mm_set1_epi8(2))) == 0xffff;
    }

    /// The edge of a board may be a pixel or two wide and run askew: its rows and columns are so short that each pixel
    /// would keep what its own few rays found.
    std::vector<std::pair<int, Arrival>> shareAcross(int y) const
    {
        std::vector<std::pair<int, Arrival>> found;
        for (int x = 0, i = y * m_width; x < m_width; ++x, ++i) {
            if (x % 16 == 0 && x > 0 && y > 0 && x + 16 <= m_width && areWellJoined(i)) {
                x += 15;
                i += 15;
                continue;
            }
            const int joined = bool(m_joins[i] & Right) + bool(m_joins[i] & Below) + (x > 0 && m_joins[i - 1] & Right) +
                               (y > 0 && m_joins[i - m_width] & Below);
            if (m_joins[i] == Nothing || joined > 2)
                continue;
            int around[49], count = 0; // listed without a branch: among leaves nobody could foresee it
            for (int v = std::max(y - 3, 0); v <= std::min(y + 3, m_height - 1); ++v)
                for (int u = std::max(x - 3, 0); u <= std::min(x + 3, m_width - 1); ++u) {
                    around[count] = v * m_width + u;
                    count += around[count] != i && areJoined(m_samples[i], m_samples[around[count]]);
                }
            Arrival sum = m_arrivals[i];
            for (int other = 0; other < count; ++other)
                sum += m_arrivals[around[other]];
            found.emplace_back(i, sum / (count + 1));
        }
        return found;
    }

    /// Of four pixels at once: 0 where one doesn't stand out against the other.
    static __m128i contrast(__m128i one, __m128i other)
    {
        constexpr char Unseen = 10; // levels
        const __m128i apart = _mm_or_si128(_mm_subs_epu8(one, other), _mm_subs_epu8(other, one));
        return _mm_subs_epu8(apart, _mm_set1_epi8(Unseen));
    }
    static bool isSeenBeside(QRgb a, QRgb b)
    {
        return _mm_cvtsi128_si32(contrast(_mm_cvtsi32_si128(int(a)), _mm_cvtsi32_si128(int(b)))) != 0;
    }
    /// Whether none of four pixels side by side stands out against its neighbours, as on most surfaces.
    bool arePlain(int x, int y) const
    {
        if (x == 0 || y == 0 || x + 4 >= m_width || y + 1 >= m_height)
            return false;
        const auto colours = [&](int i) { return _mm_loadu_si128(reinterpret_cast<const __m128i *>(m_colours + i)); };
        const int i = y * m_width + x;
        const __m128i own = colours(i);
        const __m128i beside = _mm_or_si128(contrast(own, colours(i - 1)), contrast(own, colours(i + 1)));
        const __m128i over = _mm_or_si128(contrast(own, colours(i - m_width)), contrast(own, colours(i + m_width)));
        return _mm_movemask_epi8(_mm_cmpeq_epi8(_mm_or_si128(beside, over), _mm_setzero_si128())) == 0xffff;
    }

    bool isEdge(int x, int y) const
    {
        constexpr float Bent = 0.985f; // cosine; the folds of a curtain are edges as well
        const int i = y * m_width + x;
        const auto differs = [&](int other, bool joined) {
            const Sample &a = m_samples[i], &b = m_samples[other];
            return isSeenBeside(m_colours[i], m_colours[other]) &&
                   (!joined || a.signature != b.signature || glm::dot(a.normal, b.normal) < Bent);
        };
        return (x > 0 && differs(i - 1, m_joins[i - 1] & Right)) ||
               (x + 1 < m_width && differs(i + 1, m_joins[i] & Right)) ||
               (y > 0 && differs(i - m_width, m_joins[i - m_width] & Below)) ||
               (y + 1 < m_height && differs(i + m_width, m_joins[i] & Below));
    }

    /// What the pixel around an edge found that shows the sample's surface, or else the one most like it.
    struct Alike {
        const Arrival &arrival;
        bool isSame;
    };
    Alike arrivalFor(const Sample &sample, QPoint pixel) const
    {
        int best = pixel.y() * m_width + pixel.x();
        if (sample.width == 0 || areJoined(sample, m_samples[best]))
            return {m_arrivals[best], true};
        constexpr float Joined = 4; // more than all else
        float likeness = -Infinite;
        for (int y = std::max(pixel.y() - 2, 0); y <= std::min(pixel.y() + 2, m_height - 1); ++y)
            for (int x = std::max(pixel.x() - 2, 0); x <= std::min(pixel.x() + 2, m_width - 1); ++x) {
                const Sample &other = m_samples[y * m_width + x];
                const bool joined = areJoined(sample, other), alikeSigned = other.signature == sample.signature;
                if (joined && alikeSigned)
                    return {m_arrivals[y * m_width + x], true};
                const float alike = glm::dot(sample.normal, other.normal) + float(alikeSigned) +
                                    float(other.lampsAsked == sample.lampsAsked) + Joined * float(joined);
                if (alike > likeness) {
                    likeness = alike;
                    best = y * m_width + x;
                }
            }
        return {m_arrivals[best], likeness > Joined};
    }

    /// Whether most neighbours in the square around a pixel show the same surfaces, unlike among leaves.
    bool isCalm(const QPoint &pixel) const
    {
        int joined = 0;
        for (int y = std::max(pixel.y() - 1, 0); y <= std::min(pixel.y() + 1, m_height - 1); ++y)
            for (int x = std::max(pixel.x() - 1, 0); x <= std::min(pixel.x() + 1, m_width - 1); ++x)
                joined += (x <= pixel.x() && m_joins[y * m_width + x] & Right) +
                          (y <= pixel.y() && m_joins[y * m_width + x] & Below);
        return joined >= 5; // of twelve
    }

    /// Whether a surface in the pixel is so thin that hardly a ray through the middle of a pixel around meets it.
    bool isThin(const Sample &sample, const QPoint &pixel) const
    {
        if (sample.width == 0) // the sky
            return false;
        int met = 0;
        for (int y = std::max(pixel.y() - 1, 0); y <= std::min(pixel.y() + 1, m_height - 1); ++y)
            for (int x = std::max(pixel.x() - 1, 0); x <= std::min(pixel.x() + 1, m_width - 1); ++x)
                if (const Sample &other = m_samples[y * m_width + x]; other.signature == sample.signature)
                    if (areJoined(other, sample) && ++met == 2)
                        return false;
        return true;
    }

    /// Pixels of a small tile that get more rays.
    struct Edge {
        static constexpr int Side = 16; // one with a tree takes ten times as long as others
        struct Pixel {
            QPoint place;
            glm::vec4 sum{0}; // of the colours that its rays saw
            int rounds = 0;   // in which it got some
        };
        /// The light of a surface that no ray through the middle of a pixel has met.
        struct Find {
            Sample sample;
            Arrival arrival;
        };
        void add(const QPoint &pixel)
        {
            auto isKnown = known[pixel.y() % Side * Side + pixel.x() % Side];
            if (!isKnown)
                pixels.push_back({pixel});
            isKnown = true;
        }
        bool isDone() const { return done == pixels.size(); }

        QRect area;
        std::bitset<Side * Side> known; // none is added twice, so this ends
        std::vector<Pixel> pixels;
        size_t done = 0;
        std::vector<QPoint> beyond; // where thin things go on in other tiles
        std::vector<Find> finds;
    };

    /// The gap between two drawers is dark, though all pixels around show lit ones.
    const Arrival &lightIn(const Sample &sample, std::vector<Edge::Find> &finds) const
    {
        for (const Edge::Find &find : finds)
            if (find.sample.signature == sample.signature && areJoined(find.sample, sample) &&
                glm::distance(find.sample.point, sample.point) < Pattern * sample.width)
                return find.arrival;
        constexpr int Tries = 8; // spread over sixteen directions
        Arrival one, *to = &one, sum{glm::vec3(0), 0};
        const Sample *const from = &sample;
        for (int direction = 0; direction < Tries; ++direction) {
            m_shading.explore({&from, 1}, 2 * direction, &to);
            sum += one;
        }
        return finds.emplace_back(sample, sum / Tries).arrival;
    }

    /// Gives more rays to the edges in an area, and to all pixels where thin things go on from there.
    void smoothEdges(const QRect &area, QRgb *pixels)
    {
        const int across = (m_width + Edge::Side - 1) / Edge::Side;
        std::vector<Edge> edges(size_t(across) * ((m_height + Edge::Side - 1) / Edge::Side));
        const auto edgeAt = [&](const QPoint &pixel) -> Edge & {
            return edges[pixel.y() / Edge::Side * across + pixel.x() / Edge::Side];
        };
        const int tiles = int(edges.size());
        forRanges(tiles, 1, [&](int from, int to) {
            for (int i = from; i < to; ++i) {
                const QRect tile(i % across * Edge::Side, i / across * Edge::Side, Edge::Side, Edge::Side);
                const QRect own = edges[i].area = tile & area;
                for (int y = own.top(); y <= own.bottom(); ++y)
                    for (int left = own.left(); left <= own.right(); left += 4)
                        for (int x = left; x < left + 4 && x <= own.right() && !arePlain(left, y); ++x)
                            if (isEdge(x, y))
                                edges[i].add({x, y});
            }
        });
        std::vector<Edge *> waiting;
        for (Edge &edge : edges)
            if (!edge.isDone())
                waiting.push_back(&edge);
        while (!m_stop.stop_requested() && !waiting.empty()) {
            forRanges(int(waiting.size()), 1, [&](int from, int to) {
                for (int i = from; i < to; ++i)
                    smoothAll(*waiting[i], pixels);
            });
            std::vector<Edge *> next;
            for (Edge *edge : waiting)
                for (const QPoint &pixel : std::exchange(edge->beyond, {}))
                    if (area.contains(pixel)) {
                        Edge &other = edgeAt(pixel);
                        const bool wasDone = other.isDone();
                        other.add(pixel);
                        if (wasDone && !other.isDone())
                            next.push_back(&other);
                    }
            std::ranges::sort(next); // the light that a tile has found depends on the order of its pixels
            waiting = std::move(next);
        }
    }

    /// A skirting board far away would be a dotted line where only some pixels noticed it, so who finds a thin thing
    /// passes it on.
    void smoothAll(Edge &edge, QRgb *pixels) const
    {
        Edge::Pixel bundle[RayBundle::Size];
        for (size_t count = 0; !edge.isDone(); edge.done += count) {
            count = std::min(edge.pixels.size() - edge.done, size_t(RayBundle::Size / m_order.edgeRays));
            std::copy_n(edge.pixels.begin() + edge.done, count, bundle);
            smooth({bundle, count}, edge, pixels);
        }
    }

    static void passOn(const QPoint &pixel, Edge &edge)
    {
        for (int y = -1; y <= 1; ++y)
            for (int x = -1; x <= 1; ++x)
                if (const QPoint other = pixel + QPoint(x, y); edge.area.contains(other))
                    edge.add(other);
                else
                    edge.beyond.push_back(other);
    }

    /// Sends a round of rays for some pixels of the edge.
    void smooth(std::span<Edge::Pixel> some, Edge &edge, QRgb *pixels) const
    {
        const int rays = m_order.edgeRays;
        glm::vec2 places[RayBundle::Size];
        Sample samples[RayBundle::Size];
        const size_t count = some.size() * rays;
        for (size_t i = 0; i < count; ++i) {
            const Edge::Pixel &pixel = some[i / rays];
            const glm::vec2 place = placeInPixel(int(i % rays), rays) + 0.5f * float(pixel.rounds) / float(rays);
            places[i] = glm::vec2(pixel.place.x(), pixel.place.y() + m_top) + glm::fract(place);
        }
        m_shading.look({places, count}, samples);
        const Sample *sample = samples;
        for (Edge::Pixel &pixel : some) {
            const bool calm = isCalm(pixel.place);
            glm::vec4 colours[RayBundle::Size];
            for (int i = 0; i < rays; ++i) {
                const auto [alike, isSame] = arrivalFor(sample[i], pixel.place);
                const bool alone = !isSame && m_shading.explores() && calm;
                pixel.sum += colours[i] = m_shading.colour(sample[i], alone ? lightIn(sample[i], edge.finds) : alike);
            }
            const glm::vec4 mean = pixel.sum / float(++pixel.rounds * rays);
            const int place = pixel.place.y() * m_width + pixel.place.x();
            pixels[place] = pixelOf(mean);
            const bool changed = pixels[place] != m_colours[place];
            bool thin = false, striking = false;
            for (int i = 0; i < rays && pixel.rounds == 1 && (changed || calm) && !striking; ++i)
                if (isThin(sample[i], pixel.place)) {
                    const glm::vec4 aside = glm::abs(colours[i] - mean);
                    thin = true;
                    striking = calm && std::max({aside.r, aside.g, aside.b, aside.a}) > Striking;
                }
            if (thin && changed) // most rays to its other pixels may miss it
                passOn(pixel.place, edge);
            if (striking) // a few rays hardly tell how much of the pixel it fills
                edge.pixels.push_back(pixel);
            sample += rays;
        }
    }

    const Shading &m_shading;
    const TraceOrder &m_order;
    const std::stop_token m_stop;
    const int m_width, m_top, m_height;
    Sample *m_samples;
    Arrival *m_arrivals;
    QRgb *m_colours;
    uchar *m_joins;
};

/// The memory of the last picture, whoever drew it: getting it anew would take as long as a small one.
class KeptGrid
{
public:
    KeptGrid()
    {
        const std::scoped_lock lock(mutex);
        std::swap(grid, kept);
    }
    ~KeptGrid()
    {
        const std::scoped_lock lock(mutex);
        std::swap(grid, kept);
    }
    SampleGrid grid;

private:
    static inline std::mutex &mutex = *new std::mutex; // workers may outlast main()
    static inline SampleGrid &kept = *new SampleGrid;
};
} // namespace

bool TracedPicture::makeRoom(QSize size)
{
    if (!reuse(image, size, QImage::Format_ARGB32_Premultiplied))
        return false;
    resizeLarge(depth, size_t(size.width()) * size.height());
    return true;
}

bool trace(const LitScene &scene, const TraceOrder &order, TracedPicture &picture, const Progress &progress)
{
    KeptGrid memory;
    SampleGrid &grid = memory.grid;
    if (!picture.makeRoom(order.size))
        return false;
    const int width = order.size.width(), height = order.size.height();
    const Shading shading(scene, order);
    const int strips = int((picture.depth.size() + StripPixels - 1) / StripPixels);
    const int rows = std::max((height + strips - 1) / strips, 8 * Margin);
    makeRoom(grid, {width, std::min(rows + 2 * Margin, height)});
    for (int top = 0; top < height && !progress.isStopped(); top += rows) {
        const int bottom = std::min(top + rows, height), first = std::max(top - Margin, 0);
        makeRoom(grid, {width, std::min(bottom + Margin, height) - first});
        Strip(shading, order, first, grid, progress.stop)
            .draw(top, bottom, reinterpret_cast<QRgb *>(picture.image.bits()), picture.depth.data());
        progress.reached(double(bottom) / height);
    }
    return !progress.isStopped();
}

void survey(const LitScene &scene, const TraceOrder &order, SampleGrid &grid)
{
    makeRoom(grid, order.size);
    const Shading shading(scene, order);
    Strip whole(shading, order, 0, grid);
    whole.survey();
    whole.evenOutColumns();
}

const LandShadow &LitScene::shadowOn(const Land &land) const
{
    std::call_once(m_once, [&] {
        std::optional<Box3> all;
        for (const RayPart &part : rays->parts)
            if (part.shapes->box)
                unite(all, transformed(part.toScene, *part.shapes->box));
        m_shadow.emplace(land, all.value_or(Box3()), [this](std::span<const glm::vec3> places, const glm::vec3 &toSun) {
            RayBundle bundle(*rays, ShownParts | HiddenLevels | AnyGroup);
            for (size_t i = 0; i < places.size(); ++i)
                bundle.add(int(i), places[i], toSun);
            bundle.dropStopped([this](int, const RayHit &hit) { return looks.shade(hit) > 0.5f; });
            unsigned sunny = 0;
            bundle.forEach([&](int i) { sunny |= 1u << i; });
            return sunny;
        });
    });
    return *m_shadow;
}

} // namespace engine
