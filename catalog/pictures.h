#pragma once
// Pictures as the catalogue reads and writes them. Their attribute block is the engine's `MaterialBlock`.

#include <QImage>

/// A BMP, GIF or JPEG picture, as its ending says, of at most 4096 × 4096 pixels; null for anything else.
QImage decodePicture(const QByteArray &bytes, const QString &ending);

/// A bitmap file and the attribute block behind its pixels.
struct CDib {
    QImage picture;
    QByteArray attributeBlock = {}; // empty: none

    /// False, and no change, when there is no picture. A block that is not sound is left out.
    bool Load(const QString &path);
    /// A bitmap without its file header, as clipboards hand it over. `warn`: the user is told when it is too large.
    bool LoadPackedDib(const QByteArray &bytes, bool warn = true);
    /// With 24 bits, or with 8 and the palette of `Quantize`.
    bool Save(const QString &path, bool eightBits = false) const;
    /// At most 236 colours that stand for the picture's, by an octree; black is added where there is room.
    QList<QRgb> Quantize() const;
};
