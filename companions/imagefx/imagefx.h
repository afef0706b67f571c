#pragma once
// Filters for finished pictures. They work on any thread, use all cores, and give the same result every time.
// Sizes count in thousandths of the picture's width, so an effect looks alike on a postcard and on a poster.
// A null picture gives a null picture.

#include <QImage>
#include <QLineF>
#include <span>

/// The left and right edge are x = -1 and 1; y has the same scale and runs upwards from the middle.
/// Thickness 0, 1, 2 is 1, 2, 3 thousandths wide, and at least a pixel. Crowded lines are drawn faintly.
QImage QMIL_DrawLineArrange(const QImage &picture, std::span<const QLineF> lines, QRgb colour, int thickness);
/// Contrast -64 to 64 halves to doubles the distance from middle grey; brightness is added. 0, 0 changes nothing.
QImage QMIL_ContrastBrightness(const QImage &picture, int contrast, int brightness);

struct LineDrawing {
    int tones;    ///< steps of darkness, 2 to 8
    int spacing;  ///< of dots or strokes
    int line;     ///< 1 to 9: how firmly contours are traced
    int strength; ///< 0 to 100
    int grain;    ///< of the paper, 0 to 100
};
/// Stipple with width 0, else coloured pencil with strokes of that width.
QImage QMIL_LineDrawing(const QImage &picture, const LineDrawing &drawing, int width);
/// Watercolour; the radius from 1 to 6 is that of the brush.
QImage QMIL_WaterColorPaint(const QImage &picture, int radius);

enum AnaglyphKind { MonochromeAnaglyph = 1, ColourAnaglyph = 2, HalfColourAnaglyph = 3, OptimisedAnaglyph = 4 };
/// For red and blue glasses. Null when the sizes differ or there is no such mode.
QImage QMIL_ComposeAnaglyph(const QImage &right, const QImage &left, int mode);
