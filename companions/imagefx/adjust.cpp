// The filters that keep a picture what it is: lines over it, other tones, two eyes in one.

#include "companions/imagefx/canvas.h"
#include "companions/imagefx/imagefx.h"

#include <QPainter>

using namespace imagefx;

QImage QMIL_DrawLineArrange(const QImage &picture, std::span<const QLineF> lines, QRgb colour, int thickness)
{
    QImage result = picture.convertToFormat(QImage::Format_RGB32);
    if (result.isNull())
        return result;
    const double half = result.width() / 2.0;
    const QTransform toPixels(half, 0, 0, -half, half, result.height() / 2.0);
    QPainter painter(&result);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(colour), std::max((thickness + 1) * result.width() / 1000.0, 1.0)));
    for (const QLineF &line : lines)
        painter.drawLine(toPixels.map(line));
    painter.end();
    return result;
}

QImage QMIL_ContrastBrightness(const QImage &picture, int contrast, int brightness)
{
    int table[256];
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
        Colour colour = mode == MonochromeAnaglyph ? Colour(lightness(rightEye.at(x, y))) : rightEye.at(x, y);
        colour.r = mode == ColourAnaglyph      ? seen.r
                   : mode == OptimisedAnaglyph ? 0.7f * seen.g + 0.3f * seen.b
                                               : lightness(seen);
        return pixelOf(colour);
    });
}
