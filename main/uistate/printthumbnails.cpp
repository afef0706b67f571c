/*
 * Measures a level of the model from five sides and, when a folder is given, renders each side to
 * a BMP file. One scale is derived from the longest edge of the bounding box; from it and a row of
 * the table of sides follow the size and the origin of each picture. Drawing then sets up a
 * parallel view with the extent of that measured rectangle. The caller's set is filled only after
 * every side has succeeded.
 */
#include "main/uistate/printthumbnails.h"

#include "engine/engineaside.h"
#include "engine/panelook.h"
#include "engine/scene.h"
#include "engine/views.h"
#include "main/foundation/state.h"
#include "main/uistate/uictl.h"

using namespace Qt::StringLiterals;

namespace
{

constexpr double longestPicture = 2000, clearance = 200;

constexpr struct Side {
    double elevation, direction;
    int across, up; // axes of the scene
    bool mirrored;  // the axis across runs to the left
} sides[5] = {
    {0, 0, 1, 2, false}, {0, 180, 1, 2, true}, {0, 90, 0, 2, true}, {0, -90, 0, 2, false}, {90, -90, 0, 1, false}};

PrintThumbnailSet::Picture measured(const Box3 &box, const Side &side, double scale)
{
    const Vec3 size = box.max - box.min;
    const QSize millimetres = QSizeF(size[side.across], size[side.up]).toSize().expandedTo({1, 1});
    // With y from -3000 to 5000, z up to 6000 and a scale of 0.2, the first side puts the origin
    // 600 pixels from the left and 1200 from the top; the mirrored second side puts it 1000 from
    // the left.
    const QPointF origin(side.mirrored ? box.max[side.across] : -box.min[side.across], box.max[side.up]);
    return {(millimetres * scale).expandedTo({1, 1}), millimetres, origin * scale, {}};
}

bool draw(const Box3 &box, const Side &side, const PrintThumbnailSet::Picture &picture)
{
    // The axis that is neither across nor up: the numbers 0, 1 and 2 add up to 3, so 3 - 1 - 2
    // gives axis 0.
    const double depth = (box.max - box.min)[3 - side.across - side.up];
    Qmi_SetView2(CurrentView, 0,
                 {side.elevation, side.direction, (box.min + box.max) / 2.0, 60, 0, depth / 2 + clearance, {}});
    Qmi_SetScreenSize(PanePerspective, picture.pixels.width(), picture.pixels.height());
    Qmi_SetProjectionMode(CurrentView, 0, ParallelView);
    Qmi_SetViewExtent(CurrentView, 0, picture.millimetres.width(), picture.millimetres.height());
    return Qmi_RenderPicture(PanePerspective, picture.pixels).save(picture.path, "BMP");
}

} // namespace

bool RX_UICTL::RenderPrintThumbnails(const QString &folder, int currentPart, int displayMode, PrintThumbnailSet &set)
{
    // Emptied first, so that each early return leaves an empty set.
    set = {};
    const int level = currentPart >= 0 ? currentPart : EditSelection.CurrentParts;
    if (!RX_MAIN::PartsHasShapes(level))
        return false;
    const EngineAside studio;
    Qmi_SetCurrentParts(level);
    Qmi_SetClippingMode(0);
    if (displayMode >= 0)
        Qmi_SetPartsDispMode(displayMode);

    Box3 box;
    Qmi_GetCurrentBoundary(box);
    const Vec3 size = box.max - box.min;
    PrintThumbnailSet made;
    // The longest edge becomes 2000 pixels: 10000 gives a scale of 0.2. The 1.0 keeps the divisor
    // from being zero.
    made.scale = longestPicture / std::max({size.x, size.y, size.z, 1.0});
    for (int i = 0; i < 5; ++i) {
        made.pictures[i] = measured(box, sides[i], made.scale);
        if (folder.isEmpty())
            continue;
        made.pictures[i].path = folder + u"/Print_%1.BMP"_s.arg(i);
        // Pictures written before the failure stay in the folder.
        if (!draw(box, sides[i], made.pictures[i]))
            return false;
    }
    set = made;
    return true;
}
