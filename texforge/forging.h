#pragma once
// From a photograph to a texture or a background.

#include <QImage>
#include <QPolygonF>
#include <optional>

namespace texforge
{

struct Treatment {
    /// What is cut out, clockwise from the upper left, in parts of the photograph's sides. It is pulled straight, so a
    /// floor may be photographed at a slant.
    QPolygonF corners{{{0, 0}, {1, 0}, {1, 1}, {0, 1}}};
    int quarterTurns = 0; // clockwise
    int brightness = 0;   // -100 to 100
};

/// Whether the corners go clockwise round an area without dents.
bool isConvex(const QPolygonF &corners);
/// The pixels that the cut-out has in the photograph, after turning.
QSize naturalSize(const QSize &photo, const Treatment &treatment);
/// Both sides the nearest power of two, up to `longest`.
QSize textureSize(const QSize &natural, int longest);
QImage treated(const QImage &photo, const Treatment &treatment, const QSize &size);

/// The millimetres of one tile that the file carries, if any.
std::optional<QSizeF> realSizeOf(const QString &path);
/// Keeps the material block of `source`. A bitmap or photograph stays one; other files are texture files. Without a
/// real size, a texture that had one is laid once. What is clear in the picture stays so. The old file stays whole on a
/// failure. `natural` has the proportions in which the picture is laid without a real size.
bool saveTexture(const QString &path, QImage picture, std::optional<QSizeF> realSize, const QString &source,
                 const QSize &natural);
/// In the format that its ending tells; clear parts become white where it knows none.
bool savePicture(const QString &path, const QImage &picture);

} // namespace texforge
