#include "engine/pictures.h"

#include "engine/packed.h"

#include <QBuffer>
#include <span>
#include <zstd.h>

namespace
{
constexpr qsizetype LightEnough = 1'800'000; // bytes

QByteArray encoded(const QImage &picture, const char *format, int quality)
{
    QBuffer file;
    picture.save(&file, format, quality);
    return file.data();
}

bool isCommon(const QByteArray &file)
{
    return std::ranges::any_of(std::initializer_list<QByteArrayView>{"BM", "\xff\xd8", "\x89PNG", "GIF8"},
                               [&](QByteArrayView mark) { return file.startsWith(mark); });
}

/// Drawings pack well without loss.
bool isDrawing(const QByteArray &file)
{
    QByteArray packed(qsizetype(ZSTD_compressBound(file.size())), Qt::Uninitialized);
    return ZSTD_compress(packed.data(), packed.size(), file.constData(), file.size(), 1) <= size_t(LightEnough);
}
} // namespace

QByteArray commonPicture(const QByteArray &file)
{
    if (isCommon(file))
        return file;
    const QImage picture = decodePicture(file);
    return picture.isNull() ? file : encoded(picture, picture.hasAlphaChannel() ? "PNG" : "JPEG", 90);
}

QByteArray lightPicture(const QByteArray &file, bool exact)
{
    const qint64 bitmap = leadingBitmap(file); // without the material data behind it
    if ((bitmap > 0 ? bitmap : file.size()) <= LightEnough && isCommon(file))
        return file;
    const QImage picture = decodePicture(file, exact ? QSize() : QSize(LongestTextureSide, LongestTextureSide));
    if (picture.isNull())
        return file;
    if (exact || picture.hasAlphaChannel() || isDrawing(file)) {
        constexpr int Quickly = 85;
        return encoded(picture, "PNG", Quickly);
    }
    QByteArray light;
    for (int quality = 90; quality >= 50 && (light.isEmpty() || light.size() > LightEnough); quality -= 10)
        light = encoded(picture, "JPEG", quality);
    return light;
}

bool makeHolesBlack(QImage &picture)
{
    picture.convertTo(QImage::Format_ARGB32);
    bool holes = false;
    for (QRgb &pixel :
         std::span(reinterpret_cast<QRgb *>(picture.bits()), size_t(picture.width()) * picture.height())) {
        const int cover = qAlpha(pixel);
        const auto onWhite = [cover](int level) { return 255 - (255 - level) * cover / 255; };
        const bool hole = cover < 128;
        const QRgb shown = qRgb(onWhite(qRed(pixel)), onWhite(qGreen(pixel)), onWhite(qBlue(pixel)));
        pixel = hole ? qRgb(0, 0, 0) : std::max(shown, qRgb(0, 0, 1));
        holes |= hole;
    }
    return holes;
}

QImage withHolesIn(QImage picture, QRgb colour)
{
    picture.convertTo(QImage::Format_ARGB32);
    std::ranges::replace(std::span(reinterpret_cast<QRgb *>(picture.bits()), picture.sizeInBytes() / sizeof(QRgb)),
                         qRgb(0, 0, 0), colour);
    return picture;
}

QByteArray bitmapFile(const QImage &picture)
{
    const QImage pixels = picture.convertToFormat(QImage::Format_RGB888);
    const int line = (pixels.width() * 3 + 3) / 4 * 4;
    constexpr int Header = 54;
    PackedWriter file;
    file.bytes.reserve(Header + qsizetype(line) * pixels.height());
    file.bytes = "BM";
    for (int value : {Header + line * pixels.height(), 0, Header, 40, pixels.width(), pixels.height(), 1 | 24 << 16, 0,
                      line * pixels.height(), 2835, 2835, 0, 0})
        file.int32(value);
    for (int y = pixels.height() - 1; y >= 0; --y) {
        const uchar *from = pixels.constScanLine(y);
        const qsizetype start = file.bytes.size();
        file.bytes.resize(start + line, '\0');
        char *to = file.bytes.data() + start;
        for (int x = 0; x < pixels.width(); ++x, from += 3, to += 3)
            to[0] = char(from[2]), to[1] = char(from[1]), to[2] = char(from[0]);
        std::fill(to, file.bytes.data() + start + line, '\0');
    }
    return file.bytes;
}

qint64 leadingBitmap(QByteArrayView bytes)
{
    constexpr int Header = 26;
    if (bytes.size() < Header || !bytes.startsWith("BM"))
        return 0;
    const qint64 length = qFromLittleEndian<quint32>(bytes.data() + 2);
    return length >= Header ? length : 0;
}
