#pragma once
// Pictures in any format, told by their content and not by their ending.

#include <QByteArray>
#include <QImage>

/// Null when the bytes are no picture. Photos stand upright as their camera noted.
QImage decodePicture(const QByteArray &file);
QImage readPicture(const QString &path);

/// On a wall of a house, a texture with more pixels a side looks the same.
constexpr int LongestTextureSide = 2048;
/// A texture's file as scenes keep it. A large photograph becomes a JPEG, of which twenty are no burden. Large
/// drawings, and what has to stay `exact` because its black stands for holes, become a PNG.
QByteArray lightPicture(const QByteArray &file, bool exact = false);

/// In the place of exact black, which stands for the holes of some textures. 32 bits.
QImage withHolesIn(QImage picture, QRgb colour);

/// An uncompressed bitmap file of 24 bits.
QByteArray bitmapFile(const QImage &picture);

/// The length of the bitmap at the beginning of the bytes, which may go on behind it. 0 when there is none.
qint64 leadingBitmap(QByteArrayView bytes);
