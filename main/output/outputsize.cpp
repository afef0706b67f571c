/*
 * Works out how many pixels an arranged picture gets. The setters and the presets change width and
 * height, and CalcPixels turns these, or the paper with its margins and resolution, into the final
 * size within the limits.
 */
#include "main/output/outputsize.h"

#include <cmath>

using namespace Qt::StringLiterals;

static int rounded(double value) { return int(std::nearbyint(value)); }
static int limited(int side) { return std::clamp(side, OutputSize::MinPixelSize, OutputSize::MaxPixelSize); }

/// The largest picture of these proportions.
static QSize largest(QSize shape)
{
    // A pane of 640 × 480 gives a factor of 4.6875 and so 3000 × 2250.
    const double factor = double(OutputSize::MaxPixelSize) / std::max(shape.width(), shape.height());
    return {rounded(shape.width() * factor), rounded(shape.height() * factor)};
}

QStringList OutputSize::SizeOptionString() { return u"用紙サイズで指定/ピクセル数で指定"_s.split(u'/'); }
QStringList OutputSize::SheetSizeString() { return u"Ａ２/Ｂ３/Ａ３/Ｂ４/Ａ４/Ｂ５/Ａ５"_s.split(u'/'); }
QStringList OutputSize::DPIString() { return u"標準/低品位/高品位/数値指定..."_s.split(u'/'); }
QStringList OutputSize::SizeByPixelString()
{
    return u"縦横比固定で最大サイズ/パース図と同じ/パース図の50%/パース図の25%/最大（3000x3000）/"
           "大（1024×768）/中（800×600）/小（640×480）/数値指定..."_s.split(u'/');
}

void OutputSize::setWidth(int pixels)
{
    // Typed values are not limited here; CalcPixels does that.
    width = pixels;
    if (FixedAspectRatio)
        height = rounded(double(pixels) * PersHeight / PersWidth);
}

void OutputSize::setHeight(int pixels)
{
    height = pixels;
    if (FixedAspectRatio)
        width = rounded(double(pixels) * PersWidth / PersHeight);
}

void OutputSize::ChangeSizeByPixel()
{
    const auto ofPane = [this](double share) { return QSize(rounded(PersWidth * share), rounded(PersHeight * share)); };
    // The order is that of SizeByPixelString, as SizeByPixel is the index. The last entry keeps
    // the typed size.
    const QSize presets[] = {largest(ofPane(1)), ofPane(1),  ofPane(0.5), ofPane(0.25),   {MaxPixelSize, MaxPixelSize},
                             {1024, 768},        {800, 600}, {640, 480},  {width, height}};
    const QSize size = presets[SizeByPixel];
    width = limited(size.width());
    height = limited(size.height());
    // The first four presets derive from the pane and keep its proportions; the others are free of
    // them. Typed sizes leave the flag as it is.
    if (SizeByPixel != TypedPixels)
        FixedAspectRatio = SizeByPixel < 4;
}

QSize OutputSize::sheetMM() const
{
    constexpr QSize PaperSizeTable[] = {{594, 420}, {515, 364}, {420, 297}, {364, 257},
                                        {297, 210}, {257, 182}, {210, 148}};
    return Orientation == Portrait ? PaperSizeTable[SheetSize].transposed() : PaperSizeTable[SheetSize];
}

QSize OutputSize::CalcPixels() const
{
    QSize size(width, height);
    // A4 upright without margins at 125 dpi gives 1033 × 1462.
    if (SizeOption != ByPixels)
        size = {rounded((sheetMM().width() - MarginMM[0] - MarginMM[1]) * DPI / 25.4),
                rounded((sheetMM().height() - MarginMM[2] - MarginMM[3]) * DPI / 25.4)};
    // Both sides shrink together. The limits below alone would cut only the longer one and distort
    // the picture.
    if (std::max(size.width(), size.height()) > MaxPixelSize)
        size = largest(size);
    return {limited(size.width()), limited(size.height())};
}
