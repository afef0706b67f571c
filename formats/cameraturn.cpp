/*
 * Finds out how a PNG or WebP picture has to be turned, and turns it. `cameraTurn` lets `chunk`
 * fetch the Exif data, `orientation` take the number from it, and a table translate that for Qt;
 * `turned` then applies the result. Offsets and lengths from the file are checked against the
 * bytes at hand, and what can't be read ends as no turn.
 */
#include "formats/cameraturn.h"

#include <QImage>
#include <QTransform>
#include <QtEndian>

namespace
{
/// The chunk's content; empty when the file has none. Both formats are a line of chunks behind a mark.
QByteArray chunk(QIODevice &file, QByteArrayView name, int mark, bool lengthFirst)
{
    // However long a chunk claims to be, no more than 1 MiB is read.
    constexpr qint64 Longest = 1 << 20;
    constexpr int Sum = 4; // behind each chunk of a PNG file
    file.seek(mark);
    for (QByteArray head; (head = file.read(8)).size() == 8;) {
        // PNG has the length before the name, WebP behind it and in the other byte order.
        const qint64 length =
            lengthFirst ? qFromBigEndian<quint32>(head.constData()) : qFromLittleEndian<quint32>(head.constData() + 4);
        if (QByteArrayView(head).sliced(lengthFirst ? 4 : 0, 4) == name)
            return file.read(std::min(length, Longest));
        // WebP fills odd chunks up: a length of 5 skips 6 bytes. `next` always lies ahead, so the
        // loop comes to an end.
        const qint64 next = file.pos() + length + (lengthFirst ? Sum : length % 2);
        if (next > file.size() || !file.seek(next))
            break;
    }
    return {};
}

/// The field "Orientation", from 1 to 8; 1 when there is none.
int orientation(QByteArrayView exif)
{
    // Offsets count from behind this mark of six bytes, which may be absent.
    if (exif.startsWith("Exif"))
        exif = exif.sliced(std::min<qsizetype>(6, exif.size()));
    const bool little = exif.startsWith("II");
    // Gives 0 for a number that doesn't lie wholly within the data.
    const auto number = [&]<class Number>(qint64 at, Number) -> Number {
        if (at < 0 || at + qint64(sizeof(Number)) > exif.size())
            return 0;
        return little ? qFromLittleEndian<Number>(exif.data() + at) : qFromBigEndian<Number>(exif.data() + at);
    };
    constexpr int Entry = 12, Orientation = 0x0112;
    const qint64 table = number(4, quint32());
    // With the table at 8, the first entry is at 10 and its value at 18.
    for (int i = 0, count = number(table, quint16()); i < count; ++i)
        if (const qint64 entry = table + 2 + i * Entry; number(entry, quint16()) == Orientation)
            return number(entry + 8, quint16());
    return 1;
}
} // namespace

QImageIOHandler::Transformations cameraTurn(QIODevice &file)
{
    using Handler = QImageIOHandler;
    const qint64 start = file.pos();
    const QByteArray mark = file.peek(12);
    const bool png = mark.startsWith("\x89PNG"), webp = mark.startsWith("RIFF") && mark.endsWith("WEBP");
    // A sequential device can't seek to the chunks or back again.
    if ((!png && !webp) || file.isSequential())
        return Handler::TransformationNone;
    const int noted = orientation(png ? chunk(file, "eXIf", 8, true) : chunk(file, "EXIF", 12, false));
    // Whoever reads the picture next finds the file where it was.
    file.seek(start);
    // In the order of Exif's values: 6 stands at index 5, a quarter turn clockwise.
    constexpr Handler::Transformation turns[] = {
        Handler::TransformationNone,
        Handler::TransformationMirror,
        Handler::TransformationRotate180,
        Handler::TransformationFlip,
        Handler::TransformationFlipAndRotate90,
        Handler::TransformationRotate90,
        Handler::TransformationMirrorAndRotate90,
        Handler::TransformationRotate270,
    };
    return noted >= 1 && noted <= 8 ? turns[noted - 1] : Handler::TransformationNone;
}

// Mirrors first and rotates afterwards, as Qt's flags mean it: `TransformationRotate270` is both
// mirrorings, which make 180 degrees, and then 90.
QImage turned(QImage picture, QImageIOHandler::Transformations turn)
{
    if (turn & (QImageIOHandler::TransformationMirror | QImageIOHandler::TransformationFlip))
        picture = std::move(picture).mirrored(turn & QImageIOHandler::TransformationMirror,
                                              turn & QImageIOHandler::TransformationFlip);
    return turn & QImageIOHandler::TransformationRotate90 ? picture.transformed(QTransform().rotate(90)) : picture;
}
