/*
 * Turns the content of a file into an upright picture in sRGB, or just into its size and depth.
 * Pixels come through `read`, which opens the device, refuses what is cut short, and goes either
 * to the HEIF module or to `Reader`. `Reader` sets the smaller size before decoding, tries the
 * line-by-line way for large PNG files and turns the result where Qt does not. Large pictures that
 * are decoded whole by Qt wait for each other in `Room`, across all threads.
 */
#include "formats/picturefile.h"

#include "formats/cameraturn.h"
#include "formats/filekinds.h"
#include "formats/heif/heifreader.h"
#include "formats/pnglines.h"
#include "platform/bitmaphead.h"
#include "platform/largememory.h"
#include "platform/modules.h"

#include <QBuffer>
#include <QColorSpace>
#include <QFile>
#include <QFileInfo>
#include <QImageReader>
#include <mutex>

using namespace Qt::StringLiterals;

namespace
{
constexpr int LargestPicture = 1024; // MiB; the usual limit refuses the photos of today's cameras

/// Unpacked; nothing where the size is unknown.
quint64 bytesOf(const QSize &size) { return size.isEmpty() ? 0 : quint64(size.width()) * quint64(size.height()) * 4; }

// The line is at 134,217,728 bytes: 8000 by 4000 pixels take 128,000,000 and stay below, 8000 by
// 6000 take 192,000,000.
bool isLarge(const QSize &size) { return bytesOf(size) > 128 << 20; }

/// For the pixels of a picture. Eight large ones at once would fill the memory, so one waits for the other.
class Room
{
public:
    explicit Room(const QSize &size)
    {
        if (isLarge(size))
            m_turn.lock();
        // Measured after the turn has come, so a large picture does not count on memory that
        // another one is just filling. The lock lasts as long as the object, which is why the
        // caller keeps it while reading.
        m_found = isMemoryFree(2 * bytesOf(size)); // turning it and changing its colours take a copy
    }
    bool isFound() const { return m_found; }

private:
    static inline std::mutex mutex;
    std::unique_lock<std::mutex> m_turn{mutex, std::defer_lock};
    bool m_found;
};

// The first four bytes are the length of the box, the next four its type. Peeking leaves the place
// in the file as it was.
bool isHeif(QIODevice &file) { return file.peek(8).endsWith("ftyp"); }

/// Pixels only where they are asked for.
QSize readHeif(QIODevice &file, QImage *picture, const QSize &enough = {})
{
    QSize size;
    // Without the module the size stays empty and the picture null, as for a file that holds none.
    if (const auto read = functionOf<decltype(::readHeif)>(u"heifreader"_s, "readHeif"))
        read(file.readAll(), size, picture, enough);
    return size;
}

/// Qt's reader, which turns what it can.
class Reader : public QImageReader
{
public:
    explicit Reader(QIODevice &file) : QImageReader(&file)
    {
        // The limit belongs to the whole program, so it is set once.
        static const bool limited = (setAllocationLimit(LargestPicture), true);
        Q_UNUSED(limited);
        setDecideFormatFromContent(true);
        setAutoTransform(true);
        // Looked up only when Qt reports no turn; otherwise the picture would be turned twice.
        m_own = transformation() ? QImageIOHandler::Transformations() : cameraTurn(file);
    }

    QSize uprightSize() const
    {
        // Qt tells the size as stored. The bit for a quarter turn is set in all four ways that
        // swap the sides, so one test finds them.
        const QSize pixels = size();
        return (transformation() | m_own) & QImageIOHandler::TransformationRotate90 ? pixels.transposed() : pixels;
    }

    QImage upright(const QSize &within)
    {
        // Scaling happens before turning, so the box is laid down like the stored pixels: 64 by 48
        // that stand as 48 by 64, within 30 by 32, are scaled within 32 by 30 to 32 by 24 and end
        // as 24 by 32.
        const QSize full = size(), room = uprightSize() == full ? within : within.transposed();
        // Only what sticks out of the box is made smaller. A strip of 10000 by 3 within 100 by 100
        // would get a height of 0, so a side keeps at least one pixel.
        if (full.isValid() && !within.isEmpty() && full.boundedTo(room) != full)
            setScaledSize(full.scaled(room, Qt::KeepAspectRatio).expandedTo({1, 1}));
        QImage picture = isLarge(full) && scaledSize().isValid() && format() == "png" ? smallerPng() : QImage();
        // Also the way out for PNG files that `readSmallerPng` gives back as null.
        if (picture.isNull())
            if (const Room room(full); room.isFound())
                picture = read();
        return turned(picture, m_own);
    }

private:
    QImage smallerPng()
    {
        // Qt has already read the head to tell size and format. The other reader starts from the
        // first byte, and Qt must find its place again in case it has to read after all.
        const qint64 place = device()->pos(); // where Qt goes on
        device()->seek(0);
        const QImage picture = readSmallerPng(*device(), scaledSize());
        device()->seek(place);
        return picture;
    }

    QImageIOHandler::Transformations m_own;
};

/// Phones save more colours than screens show; unconverted they look pale.
QImage inScreenColors(QImage picture)
{
    if (const QColorSpace space = picture.colorSpace();
        space.isValid() && space.primaries() != QColorSpace::Primaries::SRgb)
        picture.convertToColorSpace(QColorSpace::SRgb);
    return picture;
}

QImage read(QIODevice &file, const QSize &within = {})
{
    if (!file.open(QIODevice::ReadOnly) || isCutShort(file))
        return {};
    if (!isHeif(file))
        return inScreenColors(Reader(file).upright(within));
    QImage picture;
    readHeif(file, &picture, within);
    // The module may hand over more pixels than asked for, as a small copy need only be large
    // enough.
    if (!within.isEmpty() && picture.size().boundedTo(within) != picture.size())
        picture = picture.scaled(within, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    return inScreenColors(picture);
}

/// Qt does not tell it of WebP.
bool isClearWebp(QByteArrayView start)
{
    // The data of the first chunk starts at byte 20. In VP8L one signature byte and twice 14 bits
    // of size come first, so the bit for cover is 0x10 of byte 24.
    constexpr int Flags = 20, ClearFlag = 0x10, Lossless = 24, ClearBit = 0x10;
    return start.size() > Lossless && start.startsWith("RIFF") &&
           ((start.sliced(12).startsWith("VP8X") && start[Flags] & ClearFlag) ||
            (start.sliced(12).startsWith("VP8L") && start[Lossless] & ClearBit));
}
} // namespace

QImage decodePicture(const QByteArray &file, const QSize &within)
{
    QBuffer buffer;
    buffer.setData(file);
    return read(buffer, within);
}

QImage readPicture(const QString &path) { return readPicture(path, {}); }

QImage readPicture(const QString &path, const QSize &within)
{
    QFile file(path);
    return read(file, within);
}

PictureFacts pictureFacts(QIODevice &file)
{
    // The file has to be open already, unlike for `read`, which opens it.
    if (isHeif(file))
        return {readHeif(file, nullptr), 24};
    // Taken before the reader moves on in the file.
    const QByteArray start = file.peek(32);
    const Reader reader(file);
    const QImage::Format format = reader.imageFormat();
    const bool indexed =
        reader.format() == "gif" || format == QImage::Format_Indexed8 || format == QImage::Format_Grayscale8;
    return {reader.uprightSize(), indexed ? 8 : format == QImage::Format_ARGB32 || isClearWebp(start) ? 32 : 24};
}

bool canReadPictures(QLatin1StringView ending)
{
    static const QList<QByteArray> known = QImageReader::supportedImageFormats();
    const bool av1 = ending == "avif"_L1;
    // These two depend on the decoders of the module, so Qt's list is not asked about them.
    if (!av1 && ending != "heic"_L1)
        return known.contains(QByteArray(ending.data(), ending.size()));
    const auto has = functionOf<decltype(hasHeifDecoder)>(u"heifreader"_s, "hasHeifDecoder");
    return has && has(av1);
}

QString unreadablePicture(const QString &path)
{
    const QString refusal = u"「%1」は画像として読み込めません。"_s.arg(QFileInfo(path).fileName());
    const QString missing = missingReader(path);
    return missing.isEmpty() ? refusal : refusal + u'\n' + missing;
}
