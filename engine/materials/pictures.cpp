#include "engine/pictures.h"

#include "engine/packed.h"

#include <QBuffer>
#include <QPainter>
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
constexpr QRgb Hole = 0xff000000;

std::span<QRgb> pixelsOf(QImage &picture)
{
    return {reinterpret_cast<QRgb *>(picture.bits()), size_t(picture.width()) * size_t(picture.height())};
}

/// Of 24 bits, or of 32 with an alpha channel.
QByteArray bitmapOf(const QImage &pixels)
{
    const int bytes = pixels.depth() / 8, line = (pixels.width() * bytes + 3) / 4 * 4;
    const bool alpha = bytes == 4;
    const int information = alpha ? 108 : 40, header = 14 + information, length = line * pixels.height();
    PackedWriter file;
    file.bytes.reserve(header + qsizetype(line) * pixels.height());
    file.bytes = "BM";
    for (int value : {header + length, 0, header, information, pixels.width(), pixels.height(), 1 | bytes * 8 << 16,
                      alpha ? 3 : 0, length, 2835, 2835, 0, 0})
        file.int32(value);
    if (alpha)
        for (quint32 mask : {0xff0000u, 0xff00u, 0xffu, 0xff000000u, 0x73524742u}) // and the colours of screens
            file.int32(int(mask));
    file.bytes.resize(header, '\0');
    for (int y = pixels.height() - 1; y >= 0; --y) {
        const uchar *from = pixels.constScanLine(y);
        const qsizetype start = file.bytes.size();
        file.bytes.resize(start + line, '\0');
        char *to = file.bytes.data() + start;
        for (int x = 0; x < pixels.width(); ++x, from += bytes, to += bytes) {
            to[0] = char(from[2]), to[1] = char(from[1]), to[2] = char(from[0]);
            if (alpha)
                to[3] = char(from[3]);
        }
    }
    return file.bytes;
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
    constexpr int Clear = 8, Solid = 248; // of 255: paint programs leave traces
    picture.convertTo(QImage::Format_ARGB32);
    bool clear = false, half = false;
    for (QRgb &pixel : pixelsOf(picture)) {
        const int cover = qAlpha(pixel);
        clear |= cover < Solid;
        half |= cover >= Clear && cover < Solid;
        const QRgb seen = std::max(pixel & 0xffffff, 1u);
        pixel = cover < Clear ? Hole : (cover < Solid ? pixel & 0xff000000 : 0xff000000) | seen;
    }
    if (!half)
        picture.convertTo(QImage::Format_RGB32);
    return clear;
}

QImage withHolesIn(QImage picture, QRgb colour)
{
    picture.convertTo(QImage::Format_ARGB32);
    std::ranges::replace(pixelsOf(picture), Hole, 0u);
    if (qAlpha(colour) == 0)
        return picture;
    QImage filled(picture.size(), QImage::Format_RGB32);
    filled.fill(colour);
    QPainter(&filled).drawImage(0, 0, picture);
    return filled;
}

QByteArray bitmapFile(const QImage &picture) { return bitmapOf(picture.convertToFormat(QImage::Format_RGB888)); }

QByteArray textureBitmap(const QImage &picture)
{
    return picture.hasAlphaChannel() ? bitmapOf(picture.convertToFormat(QImage::Format_RGBA8888)) : bitmapFile(picture);
}

qint64 leadingBitmap(QByteArrayView bytes)
{
    constexpr int Header = 26;
    if (bytes.size() < Header || !bytes.startsWith("BM"))
        return 0;
    const qint64 length = qFromLittleEndian<quint32>(bytes.data() + 2);
    return length >= Header ? length : 0;
}
