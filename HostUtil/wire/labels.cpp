/*
 * Turns numbers into the wording of dimension texts, and works out the fonts, anchors and boxes of
 * texts. Text width is computed from the count of encoded bytes, so no font is ever asked.
 * `GetLabelBox` takes that width, lets `labelCorner` find the upper left corner from the anchor,
 * and spans the box from there.
 */
#include "HostUtil/wire/labels.h"

#include "HostUtil/cad/geometry.h"
#include "platform/codepage.h"

using namespace Qt::StringLiterals;

namespace
{
constexpr int Medium = 500;
constexpr quint8 Japanese = 128, Antialiased = 4, FixedPitch = 1;
} // namespace

QString FormatGroupedInteger(qint64 value)
{
    // Commas go in from the right, so the places further left stay valid: 1234567 becomes 1234,567
    // and then 1,234,567.
    QString digits = QString::number(value);
    for (qsizetype place = digits.size() - 3; place > 0; place -= 3)
        digits.insert(place, u',');
    return digits;
}

QString FormatInteger(qint64 value, bool grouping)
{
    if (!grouping)
        return QString::number(value);
    // The sign is taken off first, as it would count as a digit: -123 would become -,123.
    return value < 0 ? u'-' + FormatGroupedInteger(-value) : FormatGroupedInteger(value);
}

QString FormatDimensionValue(double value, int decimals, bool grouping, bool keepZeros)
{
    // A fraction that rounds up to a whole is carried: 1.96 with one decimal gives 1 and 10
    // tenths, hence 2 and 0.
    qint64 whole = cad::truncated(std::abs(value)), fraction = 0;
    if (decimals >= 1 && decimals <= 7) {
        const int one = int(std::lround(std::pow(10, decimals)));
        fraction = cad::truncated(std::fmod(std::abs(value), 1) * one + 0.5);
        whole += fraction / one;
        fraction %= one;
    }
    QString text = (value < 0 ? u"-"_s : QString()) + FormatInteger(whole, grouping);
    if (fraction != 0) {
        // Zeros on the left keep the fraction's place: 5 hundredths are 05, not 5.
        text += u'.' + QString::number(fraction).rightJustified(decimals, u'0');
        while (!keepZeros && text.endsWith(u'0'))
            text.chop(1);
    }
    return text;
}

WireFont usualCaptionFont()
{
    return {
        .height = -12, .weight = Medium, .charSet = Japanese, .quality = Antialiased, .faceName = u"ＭＳ Ｐゴシック"_s};
}

WireFont CreateLabelFont(const std::optional<WireFont> &model, double height, const WirePoint &direction)
{
    // Size, angles, precision, quality and pitch are overwritten whatever the model says. Angles
    // are tenths of a degree: the direction (0, 1) gives -900.
    WireFont font = model.value_or(WireFont{.weight = Medium, .charSet = Japanese, .faceName = u"ＭＳ ゴシック"_s});
    font.height = cad::truncated(height);
    font.width = 0;
    // The sign is turned because the drawing's y runs upwards.
    font.escapement = font.orientation = cad::truncated(-10 * CMath::RadToDeg(std::atan2(direction.y, direction.x)));
    font.outPrecision = font.clipPrecision = 0;
    font.quality = Antialiased;
    font.pitchAndFamily = FixedPitch;
    return font;
}

WireFont CreateScaledFont(WireFont font, double factor)
{
    if (factor != 0)
        font.height = cad::truncated(factor * font.height);
    return font;
}

double labelWidth(const QString &text, double height) { return double(toCp932(text).size()) * height / 2; }

WirePoint anchorShares(int alignment)
{
    // The whole bit wins if both are set.
    const auto share = [&](int whole, int half) { return alignment & whole ? 1 : alignment & half ? 0.5 : 0; };
    return {share(AnchorRight, AnchorCentre), share(AnchorBottom, AnchorMiddle)};
}

WirePoint labelCorner(const WireDimensionText &text, double width, double height)
{
    const WirePoint shares = anchorShares(text.alignment);
    // A centred, middle text of 40 by 10 starts 20 back along its direction and 5 up.
    return shares.y * height * text.up - shares.x * width * text.direction;
}

WireExtent GetLabelBox(const WireDimensionText &text, double textSize)
{
    WireExtent box;
    if (text.text.isEmpty() || text.sizeFactor == 0)
        return box;
    const double height = text.sizeFactor * textSize, width = labelWidth(text.text, height);
    const WirePoint corner = text.position + labelCorner(text, width, height);
    // All four corners are needed because the text may be turned.
    for (const double along : {0.0, width})
        for (const double down : {0.0, height})
            box.add(corner + along * text.direction - down * text.up);
    return box;
}

double ConvertMetricLength(double value, int unit, double paperPerDot, double drawingPerPaper)
{
    // Two dots at 0.1 paper units each and 50 drawing units per paper unit give 2.4 * 0.1 * 50 =
    // 12.
    if (unit == WireUnitDots)
        return (value + 0.4) * paperPerDot * drawingPerPaper;
    return unit == WireUnitPaper ? value * drawingPerPaper : value;
}
