// The filters that keep a picture what it is: lines over it, other tones, two eyes in one.

#include "companions/imagefx/canvas.h"
#include "companions/imagefx/imagefx.h"

#include <QPainter>

using namespace imagefx;

QImage QMIL_DrawLineArrange(const QImage &picture, std::span<const QLineF> lines, QRgb colour, int thickness)
{
    QImage ink(picture.size(), QImage::Format_RGB32);
    if (ink.isNull())
        return {};
    ink.fill(Qt::black);
    // Coordinates have 0, 0 in the middle and y upwards, with half the width as the unit both
    // ways: in 800 × 600 the point (1, 0.5) falls on 800, 100. Thickness 1 gives a pen of 1.6
    // there; no pen is thinner than 1.
    const double half = ink.width() / 2.0, width = std::max((thickness + 1) * ink.width() / 1000.0, 1.0);
    const QTransform toPixels(half, 0, 0, -half, half, ink.height() / 2.0);
    QPainter painter(&ink);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Qt::white, width));
    for (const QLineF &line : lines)
        painter.drawLine(toPixels.map(line));
    painter.end();

    // Where lines crowd, as in the leaves of a tree, they would make a blot: there they turn faint.
    const QSize cells = (ink.size() / (6 + 5 * width)).expandedTo({1, 1});
    // A pixel of crowd is the average ink of one cell, about 14 pixels wide for a pen of 1.6.
    const glm::vec2 scale = glm::vec2(cells.width(), cells.height()) / glm::vec2(ink.width(), ink.height());
    const Source ground(picture), drawn(ink), crowd(ink.scaled(cells, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    return paintPixels(picture.size(), [&](int x, int y) {
        const float cover = drawn.at(x, y).r;
        // Pixels without ink are copied, not mixed.
        if (cover == 0)
            return ground.pixel(x, y);
        // The halves lead from pixel centres to cell centres. Up to 0.22 of ink in a cell the
        // lines keep their full strength; from 0.55 on, 0.15 of it.
        const glm::vec2 cell = (glm::vec2(x, y) + 0.5f) * scale - 0.5f;
        const float faint = 0.85f * glm::smoothstep(0.22f, 0.55f, crowd.between(cell.x, cell.y).r);
        return pixelOf(glm::mix(ground.at(x, y), colourOf(colour), cover * (1 - faint)));
    });
}

QImage QMIL_ContrastBrightness(const QImage &picture, int contrast, int brightness)
{
    int table[256];
    // Contrast 64 doubles the distance from 128, -64 halves it; brightness is added after. With 64
    // and 10, 150 becomes 22 × 2 + 128 + 10 = 182.
    for (int value = 0; value < 256; ++value)
        table[value] = qRound(std::clamp((value - 128) * std::exp2(contrast / 64.0) + 128 + brightness, 0.0, 255.0));
    const Source source(picture);
    return paintPixels(picture.size(), [&](int x, int y) {
        const QRgb pixel = source.pixel(x, y);
        return qRgb(table[qRed(pixel)], table[qGreen(pixel)], table[qBlue(pixel)]);
    });
}

QImage QMIL_ComposeAnaglyph(const QImage &right, const QImage &left, int mode)
{
    if (right.size() != left.size() || mode < MonochromeAnaglyph || mode > OptimisedAnaglyph)
        return {};
    const Source rightEye(right), leftEye(left);
    return paintPixels(right.size(), [&](int x, int y) {
        const Colour seen = leftEye.at(x, y);
        // Green and blue come from the right eye, red from the left. The optimised mode mixes that
        // red from the left eye's green and blue and leaves its own red out.
        Colour colour = mode == MonochromeAnaglyph ? Colour(lightness(rightEye.at(x, y))) : rightEye.at(x, y);
        colour.r = mode == ColourAnaglyph      ? seen.r
                   : mode == OptimisedAnaglyph ? 0.7f * seen.g + 0.3f * seen.b
                                               : lightness(seen);
        return pixelOf(colour);
    });
}
