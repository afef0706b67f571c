#include "HostUtil/cad/styles.h"

namespace
{
constexpr QRgb drawingColors[] = {0x000000, 0xFF0000, 0x808000, 0x00FF00, 0x008080, 0x0000FF, 0xFF00FF, 0x000000,
                                  0x808080, 0x800000, 0x808000, 0x008000, 0x008080, 0x000080, 0x800080, 0x000000};
constexpr QRgb opaque = 0xFF000000;
constexpr quint8 foreground = 7;

/// The first name of each style is the one that is written.
constexpr std::pair<QStringView, int> lineTypes[] = {
    {u"CONTINUOUS", 0}, {u"DASHED", 1}, {u"DOT", 2},    {u"DASHDOT", 3}, {u"DIVIDE", 4},
    {u"HIDDEN", 1},     {u"CENTER", 3}, {u"BORDER", 4}, {u"PHANTOM", 4}, {u"DASHDOTDOT", 4}};
} // namespace

quint8 DxfColorFromRgb(QRgb rgb)
{
    if ((rgb & RGB_MASK) == RGB_MASK)
        return foreground;
    const auto distance = [rgb](QRgb to) {
        return qAbs(qRed(rgb) - qRed(to)) + qAbs(qGreen(rgb) - qGreen(to)) + qAbs(qBlue(rgb) - qBlue(to));
    };
    const auto nearest = std::ranges::min_element(drawingColors, {}, distance) - drawingColors;
    return nearest == 0 ? foreground : quint8(nearest);
}

QRgb DrawingColor(quint8 number)
{
    return number < std::size(drawingColors) ? opaque | drawingColors[number] : IndexedColor(number);
}

QRgb IndexedColor(quint8 number)
{
    constexpr QRgb named[] = {0xFFFFFF, 0xFF0000, 0xFFFF00, 0x00FF00, 0x00FFFF,
                              0x0000FF, 0xFF00FF, 0xFFFFFF, 0x808080, 0xC0C0C0};
    constexpr int greys[] = {51, 91, 132, 173, 214, 255};
    constexpr int brightness[] = {255, 204, 153, 127, 76};
    if (number < 10)
        return opaque | named[number];
    if (number >= 250)
        return qRgb(greys[number - 250], greys[number - 250], greys[number - 250]);
    // 24 hues, each in five steps of brightness, each of them full and pale.
    return QColor::fromHsv((number / 10 - 1) * 15, number % 2 ? 128 : 255, brightness[number % 10 / 2]).rgb();
}

QString DxfLineTypeName(int style) { return lineTypes[style >= 0 && style <= 4 ? style : 0].first.toString(); }

int LineTypeToPenStyle(const QString &name)
{
    for (const auto &[known, style] : lineTypes) {
        if (name == known)
            return style;
    }
    return 0;
}
