#pragma once
// Where tatami lie in a room: four corners never meet, and there are no more half mats than the room asks for.

#include <QImage>
#include <QPolygonF>

#include <vector>

namespace Furnishing
{

/// A room in half mats, row by row.
struct MatGrid {
    enum Field : char { Outside, Floor, Alcove };
    int columns = 0, rows = 0;
    std::vector<Field> fields;
};
/// Mats lie lengthwise before an alcove, if that takes no more half ones. Each mat in columns and rows, one by two or a
/// half one. Empty for halls of more than sixty mats or so, where a carpenter lays them in a plain grid, too.
std::vector<QRect> planMats(const MatGrid &grid);

/// The floor within the outline, as large as its bounding rectangle, up to the alcoves. The sample is a picture of
/// eight mats: one across in its corner, and one upright below it. `side` is that of half a mat in mm; mats are made to
/// fit the room.
QImage paintMats(const QImage &sample, double side, const QPolygonF &outline, const QList<QRectF> &alcoves = {});

} // namespace Furnishing
