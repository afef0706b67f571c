// Coloured pencil and stipple.

#include "companions/imagefx/canvas.h"
#include "companions/imagefx/imagefx.h"

using namespace imagefx;

namespace
{
/// Halfway to the nearest of so many steps: the hand knows few degrees of pressure, but a sky should show no bands.
float inSteps(float darkness, int tones) { return (darkness + std::round(darkness * float(tones)) / float(tones)) / 2; }

/// Hatching in one direction, from 0 between the strokes to 1 on them.
float hatching(glm::vec2 at, glm::vec2 direction, float spacing, float width, int seed)
{
    const float along = glm::dot(at, direction);
    float across = (at.y * direction.x - at.x * direction.y) / spacing;
    across += 0.9f * noise(along / 55, across / 5, seed); // no hand draws parallels
    const float stroke = std::floor(across);
    // Pressure runs from 0.24 to 1. The stroke number is whole, so noise reads a single row for
    // each stroke, and the chance offset shifts the stroke along that row.
    const float pressure = 0.62f + 0.38f * noise(along / 22 + 9 * chance(int(stroke), 0, seed), stroke, seed + 1);
    const float aside = std::abs(across - stroke - 0.5f) * spacing;
    // Full pressure up to a fifth of the width from the middle, then a soft edge that reaches 0
    // halfway to the next stroke at the latest; otherwise a jump would show where floor changes
    // strokes. smoothstep needs its first edge below its second, so the width must not exceed the
    // spacing.
    return pressure * (1 - glm::smoothstep(0.2f * width, std::min(0.5f * width + 0.8f, spacing / 2), aside));
}

QImage pencil(const QImage &picture, const LineDrawing &drawing, int width)
{
    const Paper paper(picture.size());
    const Source source(picture);
    const float strength = float(drawing.strength) / 100, grain = float(drawing.grain) / 100;
    // Spacing is in thousandths here, so the least 2.5 pixels are divided by the unit: at 600
    // pixels wide the unit is 0.6 and the least spacing about 4.17.
    const float spacing = std::max(float(drawing.spacing), 2.5f / paper.unit), wide = float(width);
    const int reach = std::max(1, qRound(0.8f * paper.unit));
    return paintPixels(picture.size(), [&](int x, int y) {
        const glm::vec2 at = paper.place(x, y);
        const Colour colour = saturated(source.at(x, y), 1.25f);
        const float darkness = inSteps(1 - lightness(colour), drawing.tones);
        // Light places are hatched once, darker ones again across that.
        float strokes = 0.85f * hatching(at, {0.64f, -0.77f}, spacing, wide, 20) +
                        0.5f * hatching(at, {0.8f, -0.6f}, 1.3f * spacing, wide, 22);
        // The third layer starts from 0 at this limit, so no border shows where it sets in.
        if (darkness > 0.3f)
            strokes += glm::smoothstep(0.3f, 0.65f, darkness) * 0.6f * hatching(at, {0.87f, 0.5f}, spacing, wide, 24);
        const float tooth = Paper::tooth(at * 1.5f), inside = paper.inside(at);
        // With strength 0 the pigment is an even 0.9 apart from the grain, and no stroke shows;
        // with 100 it is 0.2 in the gaps and rises with the strokes.
        float pigment = glm::mix(0.9f, 0.2f + 1.15f * strokes, strength) * (1 + 0.55f * grain * tooth);
        // Strokes run further into the margin than the gaps do: at inside 0.5 a gap gets nothing,
        // while strokes of 1.4 make it 1.1 and keep about 0.84 of their pigment.
        pigment *= glm::smoothstep(0.5f, 1.3f, inside + 0.6f * (strokes - 0.4f));
        // The floor catches what would fall below 0: a channel of 0.1 at pigment 1.2 comes to
        // -0.08 and becomes 0.06.
        Colour drawn = glm::max(1.f - (1.f - colour) * std::min(pigment, 1.2f), 0.06f);

        const float contour = glm::smoothstep(0.07f, 0.5f, source.edge(x, y, reach)) *
                              (0.3f + 0.06f * float(drawing.line)) * (0.85f + 0.3f * tooth) *
                              glm::smoothstep(0.3f, 0.9f, inside);
        drawn *= glm::mix(Colour(1), 0.15f + 0.35f * colour, std::min(contour, 1.f));
        return pixelOf(paper.colour * drawn * (1 + 0.015f * grain * tooth));
    });
}

struct Dot {
    glm::vec2 centre;
    float radius;
    Colour colour;
};

/// Dots of pure colours that only the eye mixes. They are larger where it is dark, and smaller along edges.
QImage stipple(const QImage &picture, const LineDrawing &drawing)
{
    constexpr int Layers = 3, Band = 64;
    const Paper paper(picture.size());
    const Source source(picture);
    const float strength = float(drawing.strength) / 100, grain = float(drawing.grain) / 100;
    const float cell = std::max(float(drawing.spacing) * paper.unit, 2.5f);
    const int reach = std::max(1, qRound(0.8f * paper.unit));

    // Gives the same dot whenever the same three numbers come in, so each band can work out its
    // dots alone.
    const auto dotOf = [&](int column, int row, int layer) {
        const auto luck = [&](int which) { return chance(column, row, 8 * layer + which); };
        const glm::vec2 centre = (glm::vec2(column, row) + glm::vec2(luck(0), luck(1)) - 0.33f * float(layer)) * cell;
        const int x = int(centre.x), y = int(centre.y);
        const Colour colour = saturated(source.at(x, y), 1.3f), tint = Colour(luck(2), luck(3), luck(4)) - 0.5f;
        const float darkness = inSteps(1 - lightness(colour), drawing.tones);
        const float fine = 1 - 0.35f * std::min(source.edge(x, y, int(cell / 2)), 1.f);
        // The limit varies from 0.4 to 1.3, so dots thin out towards the margin instead of
        // stopping at a line.
        const bool set = paper.inside(centre / paper.unit) > 0.4f + 0.9f * luck(5);
        // The radius is at most 0.57 of a cell, which the range of rows below relies on. The
        // colour may leave 0 to 1 here; pixelOf clamps it after mixing.
        return Dot{centre, set ? cell * (0.27f + 0.2f * darkness + 0.1f * luck(6)) * fine : 0,
                   colour + strength * (0.2f * tint + 0.2f * (luck(7) - 0.6f))};
    };

    QImage result = paintPixels(picture.size(), [&](int x, int y) {
        const glm::vec2 at = paper.place(x, y);
        const float inside = glm::smoothstep(0.7f, 1.5f, paper.inside(at));
        const float contour = 0.08f * float(drawing.line) * glm::smoothstep(0.1f, 0.5f, source.edge(x, y, reach));
        const Colour ground = glm::mix(Colour(1), source.at(x, y) * (1 - contour),
                                       inside * std::min(0.75f - 0.5f * strength + contour, 1.f));
        return pixelOf(paper.colour * ground * (1 + 0.03f * grain * Paper::tooth(at)));
    });
    // Taken once before the threads start, since bits() may detach the picture.
    auto *pixels = reinterpret_cast<QRgb *>(result.bits());
    const int width = result.width(), height = result.height();
    // Writes only the rows from top to bottom, so bands running at once never touch the same
    // pixel. With radius 3, cover is 0.5 at distance 3 and 0 at 3.5.
    const auto stamp = [&](const Dot &dot, int top, int bottom) {
        const glm::ivec2 from(dot.centre - dot.radius), to(dot.centre + dot.radius + 1.f);
        for (int y = std::max(from.y, top); y <= std::min(to.y, bottom); ++y)
            for (int x = std::max(from.x, 0); x <= std::min(to.x, width - 1); ++x)
                if (const float cover = dot.radius + 0.5f - glm::distance(glm::vec2(x, y), dot.centre); cover > 0) {
                    QRgb &pixel = pixels[qsizetype(y) * width + x];
                    pixel = pixelOf(glm::mix(colourOf(pixel), dot.colour, 0.88f * std::min(cover, 1.f)));
                }
    };
    // Every band sets all dots that reach into it, in the same order as its neighbours do.
    tbb::parallel_for(0, (height + Band - 1) / Band, [&](int band) {
        // A centre lies between 0.66 of a cell before row * cell and one cell after it, and the
        // soft dot reaches less than 0.8 of a cell further, so two more rows on either side are
        // enough. Dots cover at most 0.88, so the order of overlapping ones shows.
        const int top = band * Band, bottom = std::min(top + Band, height) - 1;
        for (int layer = 0; layer < Layers; ++layer)
            for (int row = int(float(top) / cell) - 2; row <= int(float(bottom) / cell) + 2; ++row)
                for (int column = 0; column <= int(float(width) / cell) + 1; ++column)
                    if (const Dot dot = dotOf(column, row, layer); dot.radius > 0)
                        stamp(dot, top, bottom);
    });
    return result;
}
} // namespace

QImage QMIL_LineDrawing(const QImage &picture, const LineDrawing &drawing, int width)
{
    if (picture.isNull())
        return {};
    // At least 2 tones keep inSteps from dividing by 0.
    const LineDrawing sound{std::clamp(drawing.tones, 2, 8), std::clamp(drawing.spacing, 1, 100),
                            std::clamp(drawing.line, 1, 9), std::clamp(drawing.strength, 0, 100),
                            std::clamp(drawing.grain, 0, 100)};
    // The cap serves hatching: width 10 with spacing 4 would make both edges of its smoothstep 2.
    return width > 0 ? pencil(picture, sound, std::min(width, sound.spacing)) : stipple(picture, sound);
}
