#pragma once
// The model from its four sides and from above, all at one scale, for laying out a printed page. No command prints
// such a page.

#include <QPointF>
#include <QSize>
#include <QString>
#include <array>

struct PrintThumbnailSet {
    struct Picture {
        QSize pixels, millimetres;
        QPointF origin; // where the picture shows the scene's origin, from its upper left corner
        QString path;
    };
    double scale = 0;                // pixels for a millimetre
    std::array<Picture, 5> pictures; // from +X, from -X, from +Y, from -Y, from above
};

namespace RX_UICTL
{
/// Of this level, with hidden levels in this display mode; -1 takes the present ones. The pictures become files in the
/// folder; without a folder they are only measured. False, with an empty set, when there is nothing to draw or a file
/// cannot be written. The views stay as they are.
bool RenderPrintThumbnails(const QString &folder, int currentPart, int displayMode, PrintThumbnailSet &set);
} // namespace RX_UICTL
