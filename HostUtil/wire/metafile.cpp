/*
 * Builds the metafile in memory as a row of little-endian records. The constructor writes the
 * mapping and the drawing modes first, because they govern what is played after them. Each drawing
 * method extends the bounds through `cover` and appends through `record`, which also counts.
 * `bytes` can only then put the header in front, since it states the bounds, the length and the
 * number of records.
 */
#include "HostUtil/wire/metafile.h"

#include "HostUtil/cad/geometry.h"
#include "HostUtil/wire/labels.h"

#include <QPainter>
#include <QtEndian>
#include <bit>

namespace
{
enum Record : quint32 {
    Header = 1,
    Polyline = 4,
    SetWindowExtent = 9,
    SetWindowOrigin = 10,
    SetViewportExtent = 11,
    EndOfFile = 14,
    SetMapMode = 17,
    SetBackgroundMode = 18,
    SetStretchMode = 21,
    SetTextAlign = 22,
    SetTextColour = 24,
    SetTransform = 35,
    SelectObject = 37,
    CreatePen = 38,
    DeleteObject = 40,
    Ellipse = 42,
    StretchBitmap = 81,
    CreateFont = 82,
    TextOut = 84,
};
constexpr qint32 Anisotropic = 8, Transparent = 1, Halftone = 4, TopLeft = 0, SolidPen = 0;
constexpr qint32 CompatibleMode = 1, AdvancedMode = 2; // in the latter, letters follow the transform
constexpr qint32 HollowBrush = qint32(0x80000005), SourceCopy = 0x00CC0020;
constexpr int FirstPen = 1, FirstFont = 3, Objects = 5; // two numbers for each kind, used in turn; 0 is the file's

void append(QByteArray &bytes, std::initializer_list<qint32> numbers)
{
    // The room is added first and then filled from the end backwards by the same length.
    bytes.resize(bytes.size() + 4 * std::ssize(numbers));
    qToLittleEndian<qint32>(numbers.begin(), std::ssize(numbers), bytes.end() - 4 * numbers.size());
}
QByteArray packed(std::initializer_list<qint32> numbers)
{
    QByteArray bytes;
    append(bytes, numbers);
    return bytes;
}
/// Filled up with zeros.
QByteArray utf16(const QString &text, qsizetype units)
{
    // The text must not have more than `units` units, as it is written whole into this room.
    QByteArray bytes(2 * units, 0);
    qToLittleEndian<quint16>(text.utf16(), text.size(), bytes.data());
    return bytes;
}

QByteArray fontRecord(const WireFont &font)
{
    constexpr int NameUnits = 32, WholeLength = 320; // the rest describes the font further, and may be empty
    QByteArray bytes = packed({font.height, font.width, font.escapement, font.orientation, font.weight});
    for (const quint8 byte : {font.italic, font.underline, font.strikeOut, font.charSet, font.outPrecision,
                              font.clipPrecision, font.quality, font.pitchAndFamily})
        bytes += char(byte);
    // The name is cut to 31 units so that a zero still ends it. Numbers, bytes and name take 20 +
    // 8 + 64 = 92 bytes, and zeros fill the rest.
    return (bytes + utf16(font.faceName.left(NameUnits - 1), NameUnits)).leftJustified(WholeLength, 0);
}
} // namespace

Metafile::Metafile(const Mapping &mapping) : m_mapping(mapping)
{
    record(SetMapMode, {Anisotropic});
    record(SetWindowOrigin, {mapping.upperLeft.x(), mapping.upperLeft.y()});
    record(SetWindowExtent, {mapping.logical, mapping.logical});
    // The negative height makes y run upwards while the dots count downwards.
    record(SetViewportExtent, {mapping.dots, -mapping.dots});
    record(SetBackgroundMode, {Transparent});
    record(SetStretchMode, {Halftone});
    record(SetTextAlign, {TopLeft});
    record(SelectObject, {HollowBrush});
}

void Metafile::setSenseOfY(int sense)
{
    // Writes a record only when the sense changes. The six numbers are a matrix of floats, given
    // by their bits, that leaves x alone and multiplies y by the sense.
    if (std::exchange(m_sense, sense) != sense)
        record(SetTransform, {std::bit_cast<qint32>(1.0f), 0, 0, std::bit_cast<qint32>(float(sense)), 0, 0});
}

void Metafile::record(quint32 type, std::initializer_list<qint32> numbers, const QByteArray &rest)
{
    // The length counts the type and itself, 8 bytes, so a record with one number has 12. `rest`
    // must be a multiple of four bytes long, as the format wants of its records.
    append(m_records, {qint32(type), qint32(8 + 4 * std::ssize(numbers) + rest.size())});
    append(m_records, numbers);
    m_records += rest;
    ++m_count;
}

void Metafile::replace(int &current, int first, quint32 type, const QByteArray &description)
{
    // The two numbers of a kind take turns, so pens go 1, 2, 1. The new object is selected before
    // the former is deleted, because an object in use must not be deleted. At first there is no
    // former one, and 0 says so.
    const int former = std::exchange(current, current == first ? first + 1 : first);
    record(type, {current}, description);
    record(SelectObject, {current});
    if (former != 0)
        record(DeleteObject, {former});
}

QRect Metafile::cover(std::initializer_list<QPoint> places)
{
    const double scale = double(m_mapping.dots) / m_mapping.logical;
    // The clamp keeps the rounded value within an int, even for far-off places.
    const auto dots = [&](double logical) { return int(std::lround(std::clamp(logical * scale, -1e9, 1e9))); };
    QRect box;
    // Each place counts as a box of one dot, so both ends belong to the union. With 100 dots for
    // 10000 units and the upper left at (0, 5000), the place (2000, 1000) is dot (20, 40).
    for (const QPoint place : places)
        box |= QRect(dots(double(place.x()) - m_mapping.upperLeft.x()),
                     dots(double(m_mapping.upperLeft.y()) - place.y()), 1, 1);
    m_bounds |= box;
    return box;
}

void Metafile::setPen(int width, WireColour colour)
{
    // The mask leaves the three colour bytes and clears the top one.
    replace(m_pen, FirstPen, CreatePen, packed({SolidPen, width, 0, qint32(colour & 0xFFFFFF)}));
}

void Metafile::line(QPoint from, QPoint to)
{
    const QRect box = cover({from, to});
    record(Polyline, {box.left(), box.top(), box.right(), box.bottom(), 2, from.x(), from.y(), to.x(), to.y()});
}

void Metafile::ellipse(QPoint corner, QPoint opposite)
{
    cover({corner, opposite});
    record(Ellipse, {corner.x(), corner.y(), opposite.x(), opposite.y()});
}

void Metafile::picture(const QImage &image, QPoint lowerLeft, QPoint upperRight)
{
    // The bitmap's description follows 8 bytes of type and length and 18 numbers: 8 + 72 = 80. A
    // number added to the record moves it.
    constexpr qint32 InfoAt = 80, InfoLength = 40, OnePlaneOf24Bits = 24 << 16 | 1;
    QImage rows(image.size(), QImage::Format_BGR888); // padded to four bytes, as a bitmap's are
    rows.fill(Qt::white);
    // The rows of such a bitmap run from the bottom up, hence the mirroring. Painting on white
    // gives transparent parts a colour, as the format used here has no alpha.
    QPainter(&rows).drawImage(rows.rect(), image.mirrored());
    QByteArray pixels(rows.sizeInBytes(), 0);
    // Only the pixels are copied, so the padding at the end of each row stays zero and equal
    // pictures give equal bytes.
    for (int y = 0; y < rows.height(); ++y)
        std::copy_n(rows.constScanLine(y), 3 * rows.width(), pixels.data() + y * rows.bytesPerLine());

    const qint32 length = qint32(pixels.size());
    const QRect box = cover({lowerLeft, upperRight});
    // The target starts at the upper left and its height is negative, because y runs upwards and
    // the picture extends down from there.
    record(StretchBitmap,
           {box.left(), box.top(), box.right(), box.bottom(), lowerLeft.x(), upperRight.y(), 0, 0, rows.width(),
            rows.height(), InfoAt, InfoLength, InfoAt + InfoLength, length, 0, SourceCopy,
            upperRight.x() - lowerLeft.x(), lowerLeft.y() - upperRight.y()},
           packed({InfoLength, rows.width(), rows.height(), OnePlaneOf24Bits, 0, length, 0, 0, 0, 0}) + pixels);
}

void Metafile::text(const QString &line, QPoint corner, const WireFont &font, WireColour colour)
{
    // Programs disagree on which way a text turns while y runs upwards, so it runs downwards for such a text.
    const int sense = font.escapement == 0 ? 1 : -1;
    setSenseOfY(sense);
    WireFont turned = font;
    // The angle is reversed and brought into 0 to 3599: -900 becomes 900.
    turned.escapement = turned.orientation = (3600 - font.escapement % 3600) % 3600;
    // A font is made only if its record differs from the last one, so texts in one font share one
    // object.
    if (const QByteArray wanted = fontRecord(turned); wanted != std::exchange(m_fontRecord, wanted))
        replace(m_font, FirstFont, CreateFont, wanted);
    record(SetTextColour, {qint32(colour & 0xFFFFFF)});

    // Undoes the tenths and the turned sign of `CreateLabelFont`: -900 is 90 degrees again, so
    // `along` points up and `down` to the right. The bounds need all four corners of the turned
    // box.
    const double height = std::abs(font.height), angle = CMath::DegToRad(font.escapement / -10.0);
    const WirePoint along = labelWidth(line, height) * WirePoint(std::cos(angle), std::sin(angle)),
                    down = height * WirePoint(std::sin(angle), -std::cos(angle));
    const auto moved = [&](const WirePoint &by) {
        return QPoint(cad::truncated(corner.x() + by.x), cad::truncated(corner.y() + by.y));
    };
    const QRect box = cover({corner, moved(along), moved(down), moved(along + down)});

    constexpr qint32 LettersAt = 76;
    // Rounded up to an even number of units, so that the steps after the letters start at a
    // multiple of four: 3 letters take 4 units, 8 bytes.
    const QByteArray letters = utf16(line, (line.size() + 1) / 2 * 2);
    QByteArray steps;
    // The step to the next letter is given for each unit, so the line keeps its computed width
    // whichever font is found for it.
    for (const QChar letter : line)
        append(steps, {cad::truncated(labelWidth(letter, height))});
    const float hundredths = float(2540 / m_mapping.dotsPerInch * m_mapping.dots / m_mapping.logical); // of a mm
    // The letters stand after 8 + 17 * 4 = 76 bytes, and the steps right after them. With y
    // downwards the corner's y is negated, which together with the transform leads to the same
    // place.
    record(TextOut,
           {box.left(), box.top(), box.right(), box.bottom(), sense < 0 ? AdvancedMode : CompatibleMode,
            std::bit_cast<qint32>(hundredths), std::bit_cast<qint32>(-hundredths), corner.x(), sense * corner.y(),
            qint32(line.size()), LettersAt, 0, 0, 0, -1, -1, qint32(LettersAt + letters.size())},
           letters + steps);
    // The other drawing methods count on y running upwards.
    setSenseOfY(1);
}

QByteArray Metafile::bytes() const
{
    constexpr qint32 HeaderLength = 108, Signature = 0x464D4520, Version = 0x10000, EndLength = 20;
    constexpr qint32 DeviceWidth = 508, DeviceHeight = 381; // mm: whole inches, so that no rounding changes the scale
    const auto dots = [&](int mm) { return cad::truncated(mm / 25.4 * m_mapping.dotsPerInch + 0.5); };
    const auto hundredths = [&](int dot) { return cad::truncated(std::round(dot * 2540.0 / m_mapping.dotsPerInch)); };
    const QRect &b = m_bounds;
    // The numbers up to the records make up the 108 bytes of the header. The count is 2 more than
    // `m_count`, for the header and the end record, which don't go through `record`.
    return packed({Header, HeaderLength, b.left(), b.top(), b.right(), b.bottom()}) +
           packed({hundredths(b.left()), hundredths(b.top()), hundredths(b.right()), hundredths(b.bottom())}) +
           packed({Signature, Version, qint32(HeaderLength + m_records.size() + EndLength), m_count + 2, Objects}) +
           packed({0, 0, 0}) + // no description, no palette
           packed({dots(DeviceWidth), dots(DeviceHeight), DeviceWidth, DeviceHeight}) +
           packed({0, 0, 0, 1000 * DeviceWidth, 1000 * DeviceHeight}) + m_records +
           packed({EndOfFile, EndLength, 0, 16, EndLength});
}
