#pragma once
// Pictures as scenes keep them.

#include "formats/picturefile.h"

class MaterialBlock;

/// On a wall of a house, a texture with more pixels a side looks the same.
constexpr int LongestTextureSide = 2048;
/// No pane and no picture shows more of a texture or background.
constexpr int LongestShownSide = 4096;
/// The picture's file, or another of a format that every machine reads.
QByteArray commonPicture(const QByteArray &file);
/// A texture's file as scenes keep it. A large photograph becomes a JPEG, of which twenty are no burden. Large
/// drawings, and what has to stay `exact` because its black stands for holes, become a PNG.
QByteArray lightPicture(const QByteArray &file, bool exact = false);

/// The exact black of a texture may stand for holes. Makes what is clear so, and nothing else; only what is half clear
/// needs an alpha channel after that. False when nothing is clear.
bool makeHolesBlack(QImage &picture);
/// Shows the colour through exact black, which stands for the holes of some textures, and through what is half clear.
/// 32 bits.
QImage withHolesIn(QImage picture, QRgb colour);

/// An uncompressed bitmap file of 24 bits.
QByteArray bitmapFile(const QImage &picture);
/// The same for a texture: of 32 bits where it has an alpha channel.
QByteArray textureBitmap(const QImage &picture);

/// The length of the bitmap at the beginning of the bytes, which may go on behind it. 0 when there is none.
qint64 leadingBitmap(QByteArrayView bytes);

/// In pixels, with the proportions that a photograph had before it was made a texture; empty for other files.
QSize originalSize(const QString &path);
/// Notes it in the block of a texture whose picture has other proportions.
void keepOriginalSize(MaterialBlock &block, const QSize &size);
