#pragma once
// The edges of the shapes as smooth lines: the drawing of an orthographic pane, and outlines over a traced picture.

#include "engine/render/sight.h"
#include "engine/views.h"
#include "engine/views/projection.h"

namespace engine
{

class Covering;

struct LineOrder {
    Projection projection;
    float near = -Infinite, far = Infinite; // mm along the line of sight
    float width = 1;                        // pixels
    float scale = 1;                        // pixels for each of the pane, by which all edges are judged
    float strength = 1;
    quint32 mask = 0;         // of the shapes and parts to draw
    bool faintHidden = false; // hidden levels are paler
    bool divisions = false;   // the edges within round surfaces too, pale
    bool cuts = false;        // where the near plane cuts the faces, instead of their edges
    // What covers edges: depths as in TracedPicture, or found on demand. With neither, nothing does.
    std::span<const float> depth;
    const Covering *covering = nullptr;
    float coveredStrength = 0;
    float coveredFrom = Infinite;     // what lies so deep is covered in any case
    const Covering *hiding = nullptr; // what this covers isn't drawn at all
};

/// Draws into an area of `cover`, a picture of one byte for each pixel that tells how much of it is line.
void drawEdges(const RayScene &rays, const LineOrder &order, QImage &cover, const QRect &area);

/// How these short pieces are drawn in a parallel picture of this size.
std::vector<LineInk> inkOf(const RayScene &rays, const LineOrder &order, QSize size, std::span<const LinePiece> pieces);

/// The area of a parallel picture in which two scenes can differ.
QRect changedArea(const RayScene &before, const RayScene &now, const LineOrder &order, QSize size);

/// Puts the lines on a picture of the same size. Where they run together, as in a fence that is seen small, the area
/// between the outermost is pale.
void paintCover(QImage &picture, const QImage &cover, QRgb colour, float lineWidth);

/// From the scene to x and y in pixels times w, the depth in mm, and w.
glm::dmat4 toPixels(const Projection &projection, QSizeF size);

/// Cuts off the piece of a line whose ends have these heights above a plane and that lies below it. False when
/// nothing is left.
template <class V, class T> bool cutAtPlane(V &from, V &to, T fromHeight, T toHeight)
{
    if (fromHeight >= 0 && toHeight >= 0)
        return true;
    if (!(fromHeight >= 0) && !(toHeight >= 0))
        return false;
    (fromHeight < 0 ? from : to) = from + (to - from) * (fromHeight / (fromHeight - toHeight));
    return true;
}

} // namespace engine
