/*
 * Computes pictures point by point. A table line is read into a Recipe of colours and settings, a
 * pattern function turns that into a Painter, which gives the colour at a place in the tile, and
 * paint() asks it once for each pixel. Randomness comes from chance(), a hash of whole numbers, so
 * the same line gives the same picture in every run. Cell numbers are wrapped at the edge of the
 * tile, which lets its opposite edges meet. The Painters of the patterns keep a reference to their
 * Recipe, so it must live until paint() returns.
 */
#include "library/patterns.h"

#include <QColor>
#include <glm/gtc/constants.hpp>

using namespace Qt::StringLiterals;

namespace workshop
{
namespace
{
using Tone = glm::vec3;
using Place = glm::vec2; // in the tile, 0 to 1, from the top left
using Painter = std::function<Tone(Place)>;
constexpr float Turn = glm::two_pi<float>();

// The remainder in C++ keeps the sign of `i`, hence the second one: -1 of 4 gives -1, then 3, the
// last cell. `count` must be above 0.
int wrapped(int i, int count) { return (i % count + count) % count; }
float chance(int x, int y, int seed = 0)
{
    // Scrambles the three numbers into 32 bits. The upper 24 of them, which a float holds exactly,
    // are divided by 2^23 and shifted, so results run from -1 to just below 1. paintSky() relies
    // on 1 not being reached.
    quint32 h = quint32(x) * 0x8da6b343u ^ quint32(y) * 0xd8163841u ^ quint32(seed + 1) * 0xcb1ab31fu;
    h = (h ^ h >> 15) * 0x2c1b3c6du;
    h = (h ^ h >> 12) * 0x297a2d39u;
    return float(h >> 8) / 8388608.0f - 1;
}
/// From -1 to 1, with so many cells across and down the tile; each octave adds finer ones.
float noise(Place p, int across, int down, int octaves = 1, int seed = 0)
{
    // `floor` and not a cast, because places may be negative, as in paintSky(). `t` eases in and
    // out, so the slope is 0 at the border of a cell and no crease shows there.
    const Place q = p * Place(across, down), cell = glm::floor(q), f = q - cell, t = f * f * (3.0f - 2.0f * f);
    const int x = wrapped(int(cell.x), across), y = wrapped(int(cell.y), down);
    // The neighbour of the last cell is the first one, so the value at the right edge of the tile
    // runs into that at the left.
    const int right = x + 1 < across ? x + 1 : 0, below = y + 1 < down ? y + 1 : 0;
    const float value = glm::mix(glm::mix(chance(x, y, seed), chance(right, y, seed), t.x),
                                 glm::mix(chance(x, below, seed), chance(right, below, seed), t.x), t.y);
    // Each further octave doubles both counts, which keeps them whole, and takes another seed.
    // With four octaves the weights are 0.62, 0.34, 0.19 and 0.17.
    return octaves > 1 ? 0.62f * value + 0.55f * noise(p, 2 * across, 2 * down, octaves - 1, seed + 7) : value;
}
/// From -0.6 to 0.6, for one of so many pieces across and down the tile. It differs from all neighbours, and many are
/// as light or dark as any: no piece and no group of them catches the eye again in the next tile.
float shadeOf(int x, int y, int across, int down)
{
    // The mean of the piece and its eight neighbours is taken off its own value: 0.5 among a mean
    // of 0.1 gives 0.4, and 0.9 among -0.2 is cut from 1.1 to 0.6.
    float around = 0;
    for (int i = 0; i < 9; ++i)
        around += chance(wrapped(x + i % 3 - 1, across), wrapped(y + i / 3 - 1, down));
    return glm::clamp(chance(wrapped(x, across), wrapped(y, down)) - around / 9, -0.6f, 0.6f);
}
/// 1 where the distance is below 0, with a soft edge.
float inside(float distance, float edge) { return 1 - glm::smoothstep(-edge, edge, distance); }
// The distance to the nearest whole number, 0 to 0.5: 2.3 gives 0.3 and 2.8 gives 0.2. Where a
// place is scaled so that joints fall on whole numbers, this is the distance to the joint.
float toWhole(float x) { return std::abs(x - std::round(x)); }

/// Colours and settings of a line.
struct Recipe {
    Recipe(const Line &source, int colourWord) : line(source)
    {
        // Splitting gives at least one part even for an empty word, so `tones` is not left empty
        // and tone() has a last colour to fall back on.
        for (const QString &name : source.word(colourWord).split(u',')) {
            const QColor colour(u'#' + name);
            if (!colour.isValid())
                source.fail(u"no colour: "_s + name);
            tones.emplace_back(colour.redF(), colour.greenF(), colour.blueF());
        }
    }
    // Past the end the last colour is repeated: a line with two colours has its joints, tone(2),
    // in the second.
    Tone tone(size_t i) const { return tones[std::min(i, tones.size() - 1)]; }
    float operator()(QStringView key, float missing) const
    {
        // The default stands in only for an absent key. One that is there but is no number counts
        // as 0.
        return line.has(key) ? line.option(key).toFloat() : missing;
    }
    int count(QStringView key, int missing) const { return int((*this)(key, float(missing))); }

    const Line &line;
    std::vector<Tone> tones;
};

QImage paint(const QSize &size, const Painter &painter)
{
    QImage picture(size, QImage::Format_RGB32);
    for (int y = 0; y < size.height(); ++y) {
        auto *row = reinterpret_cast<QRgb *>(picture.scanLine(y));
        for (int x = 0; x < size.width(); ++x) {
            // Pixels are sampled at their middle, so a place lies strictly between 0 and 1, and
            // int(p.x * n) stays below a whole n.
            const Place place = (Place(x, y) + 0.5f) / Place(size.width(), size.height());
            // Painters may overshoot on either side, so the value is clamped before it becomes a
            // byte. Adding 0.5 rounds: 0.5 gives 127.5, then 128.
            const glm::ivec3 level(glm::clamp(painter(place), 0.0f, 1.0f) * 255.0f + 0.5f);
            row[x] = qRgb(level.r, level.g, level.b);
        }
    }
    return picture;
}

/// Grain along X; each board has another.
Tone grain(Place p, Tone light, Tone dark, int board, int rings = 22)
{
    const float ring =
        glm::fract(p.y * float(rings) + 1.7f * noise(p, 2, 5, 2, board) + 0.12f * noise(p, 9, 40, 1, board));
    // Within a ring the dark share climbs slowly from 0.35 to 0.9 and drops within the last tenth,
    // like late wood before the next spring.
    const float late = glm::smoothstep(0.35f, 0.9f, ring) * (1 - glm::smoothstep(0.9f, 1.0f, ring));
    return glm::mix(light, dark,
                    0.3f + 0.36f * late + 0.24f * noise(p, 6, 170, 1, board + 1) +
                        0.2f * noise(p, 2, 11, 1, board + 2));
}
// A factor of brightness between 0.91 and 1.09, from threads along X, threads along Y and a fine
// grain.
float threads(Place p) { return 1 + 0.03f * (noise(p, 16, 128) + noise(p, 128, 16, 1, 1) + noise(p, 128, 128, 1, 2)); }

Painter plain(const Recipe &r)
{
    return [&r, cells = r.count(u"cells", 16), rough = r(u"rough", 0.02f)](Place p) {
        return glm::mix(r.tone(0), r.tone(1), 0.5f + 0.4f * noise(p, cells, cells, 4)) *
               (1 + rough * (noise(p, 200, 200, 1, 3) + 0.7f * noise(p, 70, 70, 1, 4)));
    };
}
Painter weave(const Recipe &r)
{
    // 128 threads have 128 / 10 = 12 cells along their length, which draws them out. `n` must be
    // at least 10, or that count would be 0 and wrapped() would divide by it.
    return [&r, n = r.count(u"n", 128)](Place p) {
        return glm::mix(r.tone(0), r.tone(1),
                        0.5f + 0.3f * (noise(p, n / 10, n) + noise(p, n, n / 10, 1, 1) + noise(p, n, n, 1, 2)));
    };
}
Painter wood(const Recipe &r)
{
    return [&r, rings = r.count(u"rings", 22)](Place p) { return grain(p, r.tone(0), r.tone(1), 0, rings); };
}
/// Boards in rows; a single one in each has no ends.
Painter planks(const Recipe &r)
{
    // `wide` is the size of the tile in units of 1440. Grain and joints are measured with it, so
    // they keep their real size when a tile of 720 shows half as much.
    return [&r, rows = r.count(u"rows", 12), boards = r.count(u"boards", 2), variety = r(u"variety", 0.06f),
            gap = r(u"gap", 0.3f), upright = r.count(u"upright", 0), wide = r.line.word(2).toFloat() / 1440](Place p) {
        if (upright)
            p = {p.y, p.x};
        const int row = int(p.y * float(rows));
        // Shifts the rows against each other. With 12 rows and 2 boards, row 1 moves by 5/12 of
        // the tile, or 0.83 of a board, and row 3 by 3/12, or half a board.
        const float along = (p.x + float(row * 5 % rows) / float(rows)) * float(boards);
        const int board = wrapped(int(along), boards);
        // Distances to the long and the short side, as shares of the tile. The small addition
        // makes the joints at the ends finer; with a single board the 1 keeps them away
        // altogether.
        const float side = toWhole(p.y * float(rows)) / float(rows),
                    end = boards > 1 ? toWhole(along) / float(boards) + 0.0003f : 1;
        const float joint = inside(std::min(side, end) * wide - 0.001f, 0.0012f);
        const Place inBoard = Place(glm::fract(along) / float(boards), p.y) * wide;
        // grain() uses the given number and the next two as seeds, so the numbers of the boards
        // are 3 apart.
        return grain(inBoard, r.tone(0), r.tone(1), (row * boards + board) * 3, 46) *
               (1 + variety * shadeOf(board, row, boards, rows)) * (1 - gap * joint);
    };
}
Painter herringbone(const Recipe &r)
{
    return [&r](Place p) {
        constexpr int Long = 5; // widths of a board
        // The tile is turned by 45 degrees and measured in widths of a board. A step of one tile
        // changes x - y by 0 or 20, so `step`, which repeats after 10, is the same on both sides
        // of the edge.
        const Place q = Place(p.x + p.y, p.y - p.x) * float(2 * Long);
        const int x = int(std::floor(q.x)), y = int(std::floor(q.y)), step = wrapped(x - y, 2 * Long);
        const bool level = step < Long;
        const Place in = glm::fract(q),
                    board = level ? Place(float(step) + in.x, in.y) : Place(float(2 * Long - step) - 1 + in.y, in.x);
        // The cell where the board begins, so that its cells share one number. Cell (3, 1) has
        // step 2 and lies level, so its board begins at (1, 1); cell (7, 1) has step 6 and stands
        // upright, from (7, -2). Wrapping sum and difference at 20 gives the part beyond the edge
        // of the tile the same number.
        const int a = level ? x - step : x, b = level ? y : y - (2 * Long - 1 - step);
        const int id = wrapped(a + b, 4 * Long) * 40 + wrapped(a - b, 4 * Long);
        const float edge = std::min({board.x, Long - board.x, board.y, 1 - board.y});
        return grain(board * Place(0.1f, 0.09f), r.tone(0), r.tone(1), id, 46) * (1 + 0.07f * chance(id, 1)) *
               (1 - 0.3f * inside(edge - 0.02f, 0.03f));
    };
}
/// Blocks of strips, turned from one to the next: parquet, basketwork.
Painter basket(const Recipe &r)
{
    return [&r, n = r(u"n", 4), strips = r(u"strips", 5), bow = r(u"bow", 0)](Place p) {
        // Every other block swaps its axes. `n` must be even, or two blocks turned alike would
        // meet at the edge of the tile.
        const Place cell = glm::floor(p * n), q = int(cell.x + cell.y) % 2 ? Place(p.y, p.x) : p;
        // The strip plus 100 for each block. Numbers stay distinct while n * strips is at most
        // 100; the defaults give 20.
        const int id = int(q.y * n * strips) + 100 * int(cell.x + n * cell.y);
        return grain(q, r.tone(0), r.tone(1), id, 40) * (1 + 0.05f * chance(id, 2)) *
               (1 - 0.25f * inside(toWhole(q.y * n * strips) - 0.04f, 0.05f)) *
               (1 - bow * (1 - std::sqrt(2 * toWhole(q.x * n))));
    };
}
/// Veins of a few slants, which all wander, cross and fade, so that no shape catches the eye again in the next tile.
Tone veined(Place p, Tone ground, Tone vein, int seed)
{
    float share = 0.06f * (1 + noise(p, 4, 4, 5, seed));
    for (const auto &[slant, strength, sharp] :
         {std::tuple(Place(1, 2), 0.55f, 70.0f), {Place(2, 1), 0.4f, 90.0f}, {Place(3, 2), 0.3f, 60.0f}}) {
        seed += 20;
        // The slants are whole numbers, so the product changes by a whole number from edge to edge
        // and the vein goes on in the next tile. The noise bends its course.
        const float off = toWhole(glm::dot(slant, p) + 0.36f * noise(p, 3, 3, 5, seed));
        const float there = glm::smoothstep(-0.5f, 0.4f, noise(p, 4, 3, 2, seed + 13));
        // Each vein is a thin core with a wide, faint halo, and `there` lets it fade out in
        // places.
        share += there * strength * (0.75f * std::exp(-off * sharp) + 0.25f * std::exp(-off * 12));
    }
    return glm::mix(ground, vein, share);
}
Painter marble(const Recipe &r)
{
    return [&r](Place p) { return veined(p, r.tone(0), r.tone(1), 0); };
}
/// Colours: two between which the pieces vary, and the joint.
Painter tiles(const Recipe &r)
{
    return [&r, n = Place(r(u"columns", 4), r(u"rows", r(u"columns", 4))), stagger = r(u"stagger", 0),
            joint = r(u"joint", 0.003f), rough = r(u"rough", 0.015f), lap = r(u"lap", 0),
            checker = r.count(u"checker", 0), veins = r.count(u"veins", 0), ties = r(u"ties", 0)](Place p) {
        const int row = int(p.y * n.y);
        // A row is shifted by `stagger` of a piece against the one above. The bond carries on into
        // the next tile if stagger * rows is whole: 0.5 fits 4 rows, but not 3.
        const float x = p.x * n.x + stagger * float(row), y = p.y * n.y;
        const int column = wrapped(int(x), int(n.x));
        Tone tone = veins ? veined(p, r.tone(0), r.tone(1), row * 9 + column)
                          : glm::mix(r.tone(0), r.tone(1),
                                     checker ? float((row + column) % 2)
                                             : 0.5f + 0.5f * shadeOf(column, row, int(n.x), int(n.y)));
        tone *= 1 + rough * (1.5f * noise(p, 12, 12, 3, row + column) + noise(p, 220, 220));
        // Shingles and the like: dark just below the course above, lighter towards the lower edge.
        // A `lap` of 0.3 gives 0.7 at the top and about 1.07 at the bottom.
        tone *= 1 + lap * (0.25f * glm::fract(y) - std::exp(-9 * glm::fract(y)));
        if (ties > 0) { // the holes that the formwork leaves in concrete, lit from above
            const Place grid(ties, 2 * n.y), hole = (glm::fract(p * grid) - 0.5f) / grid;
            const float inner = inside(glm::length(hole) - 0.008f, 0.001f);
            // `hole.y` grows downwards, so the upper part of a hole is darkest, about 0.52 of the
            // tone, and the lower part reaches about 0.88. The second term is a faint bright rim.
            tone *=
                1 - inner * (0.3f - 22 * hole.y) + 0.07f * inside(std::abs(glm::length(hole) - 0.01f) - 0.001f, 0.001f);
        }
        // A single column has no upright joints. `edge` is a share of the tile, so a joint is
        // twice `joint` wide in all.
        const float edge = std::min(n.x > 1 ? toWhole(x) / n.x : 1, toWhole(y) / n.y);
        return glm::mix(tone * (1 - 0.06f * inside(edge - 2 * joint, joint)), r.tone(2), inside(edge - joint, 0.0015f));
    };
}
/// Gravel, flagstones, chips in cement. Colours as for tiles; `n` is even.
Painter stones(const Recipe &r)
{
    return [&r, n = r.count(u"n", 20), joint = r(u"joint", 0.06f), dome = r(u"dome", 0),
            rough = r(u"rough", 0.04f)](Place p) {
        struct Stone {
            int x, y;
            Place way;   // to its middle
            float power; // a point belongs to the stone that has the least there
        };
        const Place q = p * float(n);
        std::array<Stone, 25> around;
        for (int i = 0; i < 25; ++i) {
            const int x = int(q.x) + i % 5 - 2, y = int(q.y) + i / 5 - 2, a = wrapped(x, n), b = wrapped(y, n);
            // Odd rows are shifted by half a cell before the stones are scattered. That is why `n`
            // is even: the last row and the first, which meet at the edge, must differ.
            const Place way = Place(x, y) + Place(0.25f + 0.5f * float(b % 2), 0.5f) +
                              0.4f * Place(chance(a, b), chance(a, b, 1)) - q;
            around[i] = {x, y, way, glm::dot(way, way) - 0.14f * chance(a, b, 3)};
        }
        const Stone own = *std::ranges::min_element(around, {}, &Stone::power);
        float edge = 9;
        // The border between two stones is where their powers are equal, and this quotient is
        // twice the distance to it, in cells. The least one belongs to the nearest joint. The
        // stone itself is left out, since the distance to itself is 0.
        for (const Stone &other : around)
            if (other.power > own.power)
                edge = std::min(edge, (other.power - own.power) / glm::distance(other.way, own.way));
        const Tone tone = glm::mix(r.tone(0), r.tone(1), 0.5f + 0.5f * shadeOf(own.x, own.y, n, n)) *
                          (1 - dome * glm::dot(own.way, own.way));
        return glm::mix(tone, r.tone(2), inside(edge - joint, float(n) / 300)) * (1 + rough * noise(p, 30, 30, 3));
    };
}
/// Eight mats with borders, laid so that four corners never meet; a room of six or of four and a half takes the first
/// rows and columns. Without borders four half mats, turned by turns.
Painter tatami(const Recipe &r)
{
    return [&r, bordered = r.tones.size() > 2](Place p) {
        bool turned = (p.x < 0.5f) != (p.y < 0.5f);
        float first = 0, length = 0.5f; // of the mats along the way of their threads
        if (bordered) {
            // With borders the tile is two mats wide and as high. Above and below the middle half
            // lie two level mats each; in the middle half two level ones lie between two upright
            // ones, and those four begin at 0.5, hence `first`.
            const bool middle = std::abs(p.y - 0.5f) < 0.25f;
            turned = middle && std::abs(p.x - 0.5f) > 0.25f;
            first = middle ? 0.5f : 0;
            length = 1;
            p *= 2.0f;
        }
        const Place q = turned ? Place(p.y, p.x) : p;
        // `edge` is the distance to the long side, `end` that to the short one. Cloth covers the
        // long sides only.
        const float edge = toWhole(q.y * 2) / 2, end = toWhole((q.x - first) / length) * length;
        if (bordered && edge < 0.016f)
            return r.tone(2) * threads(p) * (1 - 0.3f * inside(edge - 0.001f, 0.001f));
        return glm::mix(r.tone(0), r.tone(1), 0.4f + 0.35f * noise(q, 256, 6) + 0.2f * noise(q, 5, 3)) *
               (turned ? 0.88f : 0.97f) * (1 + 0.04f * std::cos(q.y * Turn * 96)) *
               (1 - 0.3f * inside(std::min(edge, end) - 0.001f, 0.0015f));
    };
}
/// Standing seams and corrugated sheets.
Painter ribs(const Recipe &r)
{
    return [&r, n = r(u"n", 8), width = r(u"width", 0.1f)](Place p) {
        // Measured from the middle of the rib in its widths. One flank gets lighter and the other
        // darker by up to 0.3; with the default width the effect is gone at the border of the
        // cell.
        const float x = (glm::fract(p.x * n) - 0.5f) / width;
        return r.tone(0) * (1 - 0.7f * x * std::exp(-x * x) + 0.02f * noise(p, 24, 2, 2));
    };
}
Painter roofTiles(const Recipe &r)
{
    return [&r](Place p) {
        constexpr int Count = 6;
        // The cosine curves the lower edges of the courses. It makes `y` negative at the very top,
        // so the row is found with `floor`: row -1 is wrapped to the last one by shadeOf().
        const float angle = p.x * Count * Turn, y = p.y * Count - 0.1f * std::cos(angle), down = glm::fract(y);
        const Tone tone =
            glm::mix(r.tone(0), r.tone(1), 0.5f + 0.5f * shadeOf(int(p.x * Count), int(std::floor(y)), Count, Count));
        return tone * (0.95f + 0.17f * std::sin(angle + 0.6f * std::sin(angle)) + 0.15f * down) *
               (1 - 0.55f * std::exp(-8 * down)) * (1 + 0.02f * noise(p, 90, 90));
    };
}
/// A thicket of leaves, or of needles when `width`, the share of their length, is small. Three lie in each cell, and
/// the deeper ones are darker.
Painter thicket(const Recipe &r)
{
    return [&r, n = r.count(u"n", 10), width = r(u"width", 0.45f), patches = r(u"patches", 0)](Place p) {
        const Place q = p * float(n);
        Tone tone = r.tone(0);
        float top = -1;
        for (int i = 0; i < 75; ++i) {
            const int x = int(q.x) + i % 5 - 2, y = int(q.y) + i / 5 % 5 - 2, a = wrapped(x, n), b = wrapped(y, n);
            // Each of the three layers draws from four seeds of its own: 0 to 3, 4 to 7 and 8 to
            // 11. A leaf has its middle in its cell and reaches 0.9 cells from there, so two cells
            // on each side suffice.
            const auto drawn = [&](int seed) { return chance(a, b, seed + i / 25 * 4); };
            const float height = drawn(0), angle = drawn(1) * Turn / 2;
            const Place way = q - Place(x, y) - 0.5f - 0.5f * Place(drawn(2), drawn(3)),
                        along(std::cos(angle), std::sin(angle));
            const float u = glm::dot(way, along) / 0.9f, v = (way.y * along.x - way.x * along.y) / (0.9f * width);
            // A leaf is as wide as 1 - u², so it ends in points at u = -1 and 1. Of the leaves
            // that cover the place the highest one wins, whatever the order of the loop.
            if (height < top || std::abs(u) > 1 || std::abs(v) > 1 - u * u)
                continue;
            top = height;
            tone = glm::mix(r.tone(0), r.tone(1), 0.55f + 0.45f * height) * (v > 0 ? 1.06f : 0.94f);
        }
        return tone * (1 + patches * noise(p, 6, 6, 3));
    };
}

/// A motif tells for a place in its cell, from -½ to ½, how far that is outside the second and the third colour.
using Motif = Place (*)(Place);
float petals(Place c, float size, float count)
{
    // Below 0 inside the flower. The radius swings between 0.55 and 1 times `size`, and taking the
    // absolute cosine of half the angle's multiple lets odd counts of petals close too.
    return glm::length(c) - size * (0.55f + 0.45f * std::abs(std::cos(count / 2 * std::atan2(c.y, c.x))));
}
// Makes the corners of the cell the origin. All four give the same values, so a figure placed
// there is completed by the neighbouring cells.
Place fromCorner(Place c) { return glm::fract(c) - 0.5f; }
// Negative values lie inside a colour. Motifs that return 1 as the second value have no use for
// the third colour.
const std::map<QString, Motif> motifs = {
    {u"stripes"_s, [](Place c) { return Place(std::abs(c.x) - 0.22f, std::abs(std::abs(c.x) - 0.3f) - 0.015f); }},
    {u"check"_s,
     [](Place c) {
         // The smaller distance is inside where either band runs, the larger one only where both
         // cross: there the third colour lies.
         const Place band = glm::abs(c) - 0.25f;
         return Place(std::min(band.x, band.y), std::max(band.x, band.y));
     }},
    {u"lattice"_s, [](Place c) { return Place(std::min(std::abs(c.x), std::abs(c.y)) - 0.12f, 1); }},
    {u"dots"_s, [](Place c) { return Place(glm::length(c) - 0.13f, glm::length(fromCorner(c)) - 0.13f); }},
    {u"flowers"_s,
     [](Place c) {
         // The larger distance cuts a round hole of 0.04 out of the flower, through which the
         // ground shows.
         const float flower = std::max(petals(c, 0.2f, 5), 0.04f - glm::length(c));
         return Place(flower, petals(fromCorner(c), 0.13f, 3));
     }},
    {u"stars"_s,
     [](Place c) {
         const float spike = std::abs(glm::fract(std::atan2(c.x, c.y) / Turn * 5) - 0.5f);
         return Place(glm::length(c) - 0.2f / (1 + 2.6f * spike), glm::length(fromCorner(c)) - 0.035f);
     }},
    {u"damask"_s,
     [](Place c) {
         // Two mirrored wavy lines, which nearly touch at the top and bottom of the cell, 0.015
         // from its middle, and are widest halfway.
         const float ogee = std::abs(std::abs(c.x) - 0.25f - 0.235f * std::cos(c.y * Turn)) - 0.012f;
         const auto rosette = [](Place q) {
             const float leaf = petals(q * Place(1.15f, 0.85f), 0.24f, 8);
             return std::max(leaf, 0.012f - std::abs(leaf + 0.08f));
         };
         return Place(std::min({ogee, rosette(c), rosette(fromCorner(c))}), 1);
     }},
    {u"trellis"_s, [](Place c) { return Place(std::abs(std::abs(c.x) + std::abs(c.y) - 0.5f) - 0.025f, 1); }},
    {u"kilim"_s,
     [](Place c) {
         const Place stepped = glm::floor(glm::abs(c) * 16.0f) / 16.0f;
         const float d = stepped.x + stepped.y;
         return Place(std::min(std::abs(d - 0.31f), std::abs(d - 0.75f)) - 0.09f,
                      std::min(d - 0.09f, std::abs(d - 0.5f) - 0.03f));
     }},
    {u"chevron"_s, [](Place c) { return Place(toWhole(2 * c.y + 2 * std::abs(c.x)) / 3 - 0.06f, 1); }},
    {u"rings"_s,
     [](Place c) {
         return Place(std::min(std::abs(glm::length(c) - 0.5f), std::abs(glm::length(fromCorner(c)) - 0.5f)) - 0.015f,
                      std::min(glm::length(c), glm::length(fromCorner(c))) - 0.04f);
     }},
    {u"waves"_s,
     [](Place c) {
         float far = 0;
         // Later rows overwrite `far`, so the order of the loop decides which fan lies in front.
         // Neighbouring rows are shifted by half a cell.
         for (int row = -2; row <= 4; ++row) // each row of fans covers those behind it
             if (const float d = std::hypot(toWhole(c.x + float(row) / 2), c.y - float(row) / 4); d < 0.5f)
                 far = d;
         return Place(toWhole(far * 8 + 0.15f) / 8 - 0.016f, 1);
     }},
};
Painter printed(const Recipe &r, Motif motif)
{
    return [&r, motif, n = r(u"n", 4)](Place p) {
        const Place outside = motif(glm::fract(p * n) - 0.5f);
        // The soft edge is 1/300 of the tile however many cells there are. The third colour is
        // laid over the second. `n` must be whole for the cells to close at the edge of the tile.
        const float edge = n / 300;
        return glm::mix(glm::mix(r.tone(0), r.tone(1), inside(outside.x, edge)), r.tone(2), inside(outside.y, edge)) *
               (0.5f + 0.5f * threads(p));
    };
}

const std::map<QString, Painter (*)(const Recipe &)> patterns = {{u"plain"_s, plain},
                                                                 {u"weave"_s, weave},
                                                                 {u"wood"_s, wood},
                                                                 {u"planks"_s, planks},
                                                                 {u"basket"_s, basket},
                                                                 {u"marble"_s, marble},
                                                                 {u"tiles"_s, tiles},
                                                                 {u"ribs"_s, ribs},
                                                                 {u"stones"_s, stones},
                                                                 {u"tatami"_s, tatami},
                                                                 {u"thicket"_s, thicket},
                                                                 {u"roofTiles"_s, roofTiles},
                                                                 {u"herringbone"_s, herringbone}};

Tone gradient(const Recipe &r, float share)
{
    // The colours are spread evenly: with three, a share of 0.75 gives 1.5, halfway between the
    // second and the third. At a share of 1 tone() repeats the last colour.
    const float at = share * float(r.tones.size() - 1);
    return glm::mix(r.tone(size_t(at)), r.tone(size_t(at) + 1), glm::fract(at));
}
} // namespace

QImage paintTexture(const Line &texture)
{
    const Recipe recipe(texture, 3);
    const QString &kind = texture.word(1);
    const int size = texture.word(2).toInt();
    const bool fine = !u"plain ribs"_s.contains(kind);
    // Larger tiles get more pixels: `tiles` of 600, 1440 and 2400 give 256, 512 and 1024. Plain
    // surfaces and ribs do with 256 at any size.
    const int pixels = fine && size > 2000 ? 1024 : fine && size > 700 ? 512 : 256;
    // Must come before the lookups below, so that an unknown name is reported with its table line
    // and not as a missing key.
    if (!patterns.contains(kind) && !motifs.contains(kind))
        texture.fail(u"unknown pattern"_s);
    return paint({pixels, pixels},
                 motifs.contains(kind) ? printed(recipe, motifs.at(kind)) : patterns.at(kind)(recipe));
}

QImage paintSky(const Line &sky, const QSize &size)
{
    const Recipe r(sky, 2);
    // A pixel is a star when its chance is above 1 - stars, so 0.01 lights about one in 200. With
    // 0 the test fails for all of them, and the division by `stars` is not reached.
    const float cover = r(u"clouds", 0), stars = r(u"stars", 0);
    const QColor lit(u'#' + sky.option(u"cloud", u"ffffff"_s));
    const Tone cloud(lit.redF(), lit.greenF(), lit.blueF());
    QImage picture = paint(size, [&](Place p) {
        Tone tone = gradient(r, p.y);
        if (const float star = chance(int(p.x * float(size.width())), int(p.y * float(size.height())));
            star > 1 - stars)
            tone += (0.7f - p.y * 0.7f) * (1 - star) / stars;
        if (cover <= 0)
            return tone;
        // The divisor shrinks from 1.25 to just above 0.25 on the way down and stays positive.
        // Places move apart in the noise, so the clouds look smaller.
        const Place overhead = Place(p.x - 0.5f, 1) / (1.25f - p.y) / 8.0f; // clouds shrink towards the horizon
        const float dense = noise(overhead, 64, 110, 5, 2) + cover - 0.62f;
        return glm::mix(tone, cloud * (1 - 0.07f * glm::smoothstep(0.2f, 0.8f, dense)),
                        glm::smoothstep(0.0f, 0.7f, dense) * (1 - glm::smoothstep(0.55f, 0.95f, p.y)));
    });
    if (sky.has(u"land")) // the engine reads it
        picture.setText(u"Land"_s, u'#' + sky.option(u"land"));
    return picture;
}

QImage paintReflection(const Line &reflection)
{
    const Recipe r(reflection, 2);
    const float windows = r(u"windows", 0);
    return paint({256, 128}, [&](Place p) {
        // Five windows around the picture, centred where p.x * 5 is whole, so one of them
        // straddles the left and right edges.
        const float window = inside(toWhole(p.x * 5) - 0.16f, 0.1f) * inside(std::abs(p.y - 0.42f) - 0.25f, 0.12f);
        return glm::mix(gradient(r, p.y), Tone(1), windows * window);
    });
}
} // namespace workshop
