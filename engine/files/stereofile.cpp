// The Multi-Picture Format: two JPEG files in a row, of which the first holds an index of both.

#include "engine/pictures.h"
#include "engine/views.h"
#include "platform/files.h"

#include <QBuffer>
#include <QPainter>
#include <QtEndian>

namespace
{
// The value is narrowed to `Number` before its bytes are swapped, so whatever exceeds that type is
// cut off.
template <class Number> QByteArray big(qint64 value)
{
    const Number swapped = qToBigEndian(Number(value));
    return {reinterpret_cast<const char *>(&swapped), sizeof swapped};
}

enum FieldType { Text = 2, Short = 3, Long = 4, Bytes = 7, SignedRatio = 10 };
// The value is held as finished big-endian bytes, and addDirectory() derives the count of units
// from their length.
struct Field {
    int tag;
    FieldType type;
    QByteArray value;
};
Field number(int tag, qint64 value) { return {tag, Long, big<quint32>(value)}; }

/// Appends a TIFF directory with its long values; with `more` another one follows at once.
void addDirectory(QByteArray &tiff, const std::vector<Field> &fields, bool more)
{
    // Offsets count from the start of `tiff`, so it must begin with the TIFF head. Three fields
    // right after the 8 bytes of the head give 8 + 2 + 36 + 4 = 50, where the first long value
    // goes.
    const qsizetype end = tiff.size() + 2 + 12 * std::ssize(fields) + 4;
    QByteArray values;
    tiff += big<quint16>(std::ssize(fields));
    for (const auto &[tag, type, value] : fields) {
        const int unit = type == Short ? 2 : type == Long ? 4 : type == SignedRatio ? 8 : 1;
        tiff += big<quint16>(tag) + big<quint16>(type) + big<quint32>(value.size() / unit);
        tiff += value.size() <= 4 ? value.leftJustified(4, 0) : big<quint32>(end + values.size());
        // Padding to an even length keeps the next value at an even offset: 5 bytes take up 6.
        if (value.size() > 4)
            values += value.leftJustified((value.size() + 1) / 2 * 2, 0);
    }
    // The next directory is expected right behind the long values, so nothing may be appended
    // between the two calls.
    tiff += big<quint32>(more ? end + values.size() : 0) + values;
}
QByteArray tiffHead() { return {"MM\0*\0\0\0\x08", 8}; }
QByteArray segment(int marker, const QByteArray &content)
{
    // The length counts its own two bytes but not the marker. Its 16 bits leave room for 65533
    // bytes of content.
    return big<quint16>(marker) + big<quint16>(content.size() + 2) + content;
}

/// Without its start and its JFIF segment, whose place Exif takes.
QByteArray jpegBody(const QImage &picture, int quality)
{
    QBuffer file;
    // A null picture cannot be saved; the caller takes the empty result for failure.
    if (!picture.save(&file, "JPEG", quality))
        return {};
    const QByteArray body = file.data().mid(2);
    // A segment's length does not count its marker: where it says 16, 18 bytes are dropped.
    return body.startsWith("\xff\xe0") ? body.mid(2 + qFromBigEndian<quint16>(body.constData() + 2)) : body;
}

QImage fittedThumbnail(const QImage &picture)
{
    QImage thumbnail(160, 120, QImage::Format_RGB32);
    thumbnail.fill(Qt::black);
    // A picture of 1600 x 900 becomes 160 x 90 and keeps black bars of 15 lines above and below.
    const QImage small = picture.scaled(thumbnail.size(), Qt::KeepAspectRatio, Qt::SmoothTransformation);
    // The painter is a temporary, so painting has ended before the thumbnail is returned.
    QPainter(&thumbnail).drawImage((160 - small.width()) / 2, (120 - small.height()) / 2, small);
    return thumbnail;
}

/// The start of a picture up to its index.
QByteArray exifHead(const StereoFile &file, const QImage &picture, const QString &thumbnailPath)
{
    const QImage given = thumbnailPath.isEmpty() ? QImage() : readPicture(thumbnailPath);
    const QByteArray thumbnail = "\xff\xd8" + jpegBody(fittedThumbnail(given.isNull() ? picture : given), 80);
    QByteArray tiff = tiffHead();
    addDirectory(tiff,
                 {{0x10f, Text, file.maker.toLatin1().left(255) + '\0'},
                  {0x110, Text, file.product.toLatin1().left(255) + '\0'},
                  {0x131, Text, file.product.toLatin1().left(255) + '\0'}},
                 true);
    // The values of the second directory fit into their fields, so these 42 bytes are its whole
    // length and the thumbnail starts right behind them.
    constexpr int ThreeFields = 2 + 3 * 12 + 4, JpegCompression = 6;
    addDirectory(tiff,
                 {{0x103, Short, big<quint16>(JpegCompression)},
                  number(0x201, tiff.size() + ThreeFields),
                  number(0x202, thumbnail.size())},
                 false);
    return "\xff\xd8" + segment(0xffe1, QByteArray("Exif\0\0", 6) + tiff + thumbnail);
}

/// `entries` are those of the index, which only the first picture has.
QByteArray multiPictureSegment(int viewpoint, const QByteArray &entries = {})
{
    const Field version{0xb000, Bytes, "0100"};
    const QByteArray unknown(8, '\xff');
    QByteArray tiff = tiffHead();
    // The index directory points on to the one with the attributes, which the second picture has
    // alone.
    if (!entries.isEmpty())
        addDirectory(tiff, {version, number(0xb001, 2), {0xb002, Bytes, entries}}, true);
    addDirectory(tiff, {version, number(0xb101, viewpoint), number(0xb204, 1), {0xb205, SignedRatio, unknown}}, false);
    return segment(0xffe2, QByteArray("MPF\0", 4) + tiff);
}
} // namespace

int Qmi_ConvertToMPFStereo(const QString &path, const StereoFile &pictures)
{
    const QImage left = readPicture(pictures.left), right = readPicture(pictures.right);
    const QByteArray leftBody = jpegBody(left, pictures.quality), rightBody = jpegBody(right, pictures.quality);
    if (leftBody.isEmpty() || rightBody.isEmpty())
        return -1;
    const QByteArray head = exifHead(pictures, left, pictures.leftThumbnail);
    const QByteArray second = exifHead(pictures, right, pictures.rightThumbnail) + multiPictureSegment(2) + rightBody;

    constexpr quint32 Disparity = 0x020002, Representative = 0x20000000;
    const auto entry = [](quint32 kind, qsizetype size, qsizetype place) -> QByteArray {
        return big<quint32>(kind) + big<quint32>(size) + big<quint32>(place) + big<quint32>(0);
    };
    // The index states the size of the first picture, which includes the index itself. Zero bytes
    // stand in for the two entries of 16 bytes, as the segment's length does not depend on what
    // they hold.
    const qsizetype firstSize = head.size() + multiPictureSegment(1, QByteArray(32, 0)).size() + leftBody.size();
    // Skips the marker (2 bytes), the length (2) and the name "MPF\0" (4).
    const qsizetype origin = head.size() + 8; // places count from the TIFF head of the index
    // With a head of 1000 bytes, an index of 152 and a body of 5000, the first picture ends at
    // 6152. Counted from 1008, the second one lies at 5144.
    const QByteArray index = multiPictureSegment(1, entry(Disparity | Representative, firstSize, 0) +
                                                        entry(Disparity, second.size(), firstSize - origin));
    return replaceFile(path, head + index + leftBody + second) == WriteResult::Done ? 0 : -1;
}
