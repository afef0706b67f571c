/*
 * Turns the stored values of a product into display text and breaks long text into rows. Sizes and
 * power figures drop the parts that are missing and join the rest, so a separator never stands
 * beside a gap. Rows are built by measuring off as much as fits, then giving characters back until
 * the break is allowed. The functions keep no state between calls apart from compiled patterns, so
 * they can be called in any order.
 */
#include "proppane/texts.h"

#include <QRegularExpression>
#include <cmath>

using namespace Qt::StringLiterals;

namespace proppane
{
namespace
{

bool isDigit(QChar c) { return c >= u'0' && c <= u'9'; }

// Joins each name with its value and skips empty values; if none is given the result is empty.
QString sizes(std::initializer_list<std::pair<QString, QString>> namesAndValues)
{
    QStringList given;
    for (const auto &[name, value] : namesAndValues)
        if (!value.isEmpty())
            given += name + value;
    return given.join(u'×');
}

QString orWatts(const QString &unit) { return unit.isEmpty() ? u"W"_s : unit; }

} // namespace

QString FormatPrice(const QString &price, const QString &unit)
{
    // This also holds for an empty price, which therefore gives no text even when there is a unit.
    if (std::ranges::all_of(price, [](QChar c) { return c == u'0'; }))
        return {};
    QString text = price;
    // Commas go in from the right, so the places still to come do not shift: "1234567" gets one at
    // 4, then at 1. A single other character, such as a decimal point, turns the grouping off.
    if (std::ranges::all_of(price, isDigit))
        for (qsizetype at = price.size() - 3; at > 0; at -= 3)
            text.insert(at, u',');
    // A given unit is appended even to words without digits; only the "円" that stands in for it
    // depends on one.
    return text + (unit.isEmpty() && std::ranges::any_of(price, isDigit) ? u"円"_s : unit);
}

QString FormatNumberText(double value, const QString &unit)
{
    int decimals = 0;
    // Shifts the value by tens until it is whole within a millionth: 120.5 becomes 1205 after one
    // step and gets one decimal. 1.23456 stops at three and is rounded to 1.235.
    for (double shifted = value; decimals < 3 && std::abs(shifted - std::round(shifted)) >= 1e-6; shifted *= 10)
        ++decimals;
    return QString::number(value, 'f', decimals) + unit;
}

QString SizeText(const QString &width, const QString &depth, const QString &height)
{
    return sizes({{u"W"_s, width}, {u"D"_s, depth}, {u"H"_s, height}});
}

QString MakeSizeFromBox(const Vec3 &extent)
{
    // Halves round up, and anything below 0.5 becomes empty so that SizeText leaves it out.
    const auto whole = [](double length) {
        return length >= 0.5 ? QString::number(std::floor(length + 0.5), 'f', 0) : QString();
    };
    return SizeText(whole(extent.x), whole(extent.y), whole(extent.z));
}

QString PictureSizeText(const QString &width, const QString &thickness, const QString &length)
{
    return sizes({{u"厚さ"_s, thickness}, {u"縦"_s, length}, {u"横"_s, width}});
}

QString MappingText(const TextureFileMapping &mapping)
{
    // Cuts the fraction off, unlike the sizes of a part: 2.9 is written as 2.
    const auto whole = [](double value) { return QString::number(std::trunc(value), 'f', 0); };
    return (mapping.realSize ? u"(サイズ:%1×%2mm)"_s : u"(反復回数:%1×%2)"_s)
        .arg(whole(mapping.width), whole(mapping.height));
}

QString PowerText(const PartsDetailRecord &record)
{
    // The order here is the order in the text, and all four values share one unit.
    const std::pair<double, QString> values[] = {{record.PowerNormal, {}},
                                                 {record.PowerSummer, u"(夏)"_s},
                                                 {record.PowerWinter, u"(冬)"_s},
                                                 {record.PowerStandby, u"(待機)"_s}};
    QStringList given;
    for (const auto &[value, when] : values)
        if (value != 0)
            given += FormatNumberText(value, orWatts(record.PowerUnit)) + when;
    return given.join(u',');
}

QString GenerationText(const PartsDetailRecord &record)
{
    return record.Generation != 0 ? FormatNumberText(record.Generation, orWatts(record.GenerationUnit)) : QString();
}

QString joined(const QString &first, const QString &second) { return first.isEmpty() ? second : first + u' ' + second; }

QString cutToLength(const QString &text, int length)
{
    qsizetype end = 0;
    for (; end < text.size(); ++end) {
        const QChar c = text[end];
        const bool narrow = c.unicode() < 0x80 || (c >= u'｡' && c <= u'ﾟ');
        // The first half of a surrogate pair pays for both, and the second costs nothing. The cut
        // can therefore not fall between them.
        length -= c.isLowSurrogate() ? 0 : narrow ? 1 : 2;
        if (length < 0)
            break;
    }
    return text.left(end);
}

QStringList WrapRows(const QString &text, int length)
{
    constexpr int MostRows = 9;
    constexpr QStringView NeverFirst = u"、。，．・！？）」』】ー々";
    // Needs another character before the word, so a row that is one long word does not match and
    // is cut in the middle instead of being emptied.
    static const QRegularExpression brokenWord(u"(?<=[^0-9A-Za-z])[0-9A-Za-z]+$"_s);
    QStringList rows;
    for (QString line : QString(text).remove(u'\r').split(u'\n')) {
        // The body runs once even for an empty line, which gives the empty row between two line
        // feeds.
        do {
            if (rows.size() == MostRows)
                return rows;
            QString row = cutToLength(line, length);
            // At the end of the line the null character stands for the next one; it is no letter,
            // so nothing is taken back.
            if (const QChar next = line.size() > row.size() ? line[row.size()] : QChar();
                next.unicode() < 128 && next.isLetterOrNumber())
                row.remove(brokenWord);
            // Each character taken off opens the next row instead: before "。", "木の机です" gives up
            // "す". One character has to stay, or the line would not get shorter.
            while (row.size() > 1 && row.size() < line.size() && NeverFirst.contains(line[row.size()]))
                row.chop(1);
            rows += row;
            line.remove(0, row.size());
        } while (!line.isEmpty());
    }
    return rows;
}

QString widenKatakana(const QString &text)
{
    static const QRegularExpression narrow(u"[｡-ﾟ]+"_s);
    QString wide;
    qsizetype end = 0;
    for (const QRegularExpressionMatch &run : narrow.globalMatch(text)) {
        // A run is normalized as a whole so that a mark can join the letter before it. The text
        // between runs is copied as it is, because this form would also change characters such as
        // letters of full width.
        wide += text.mid(end, run.capturedStart() - end) + run.captured().normalized(QString::NormalizationForm_KC);
        end = run.capturedEnd();
    }
    // Marks that found nothing to join stand by themselves.
    return wide.replace(u'\u3099', u'゛').replace(u'\u309A', u'゜') + text.mid(end);
}

} // namespace proppane
