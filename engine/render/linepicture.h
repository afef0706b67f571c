#pragma once
// The picture of an orthographic pane: the edges of the shapes over grid and axes, covered ones pale.

#include "engine/render/covering.h"
#include "engine/render/lines.h"
#include "engine/render/pictureorder.h"

namespace engine
{

class LinePicture
{
public:
    /// `before` is the scene of the last call when the order is the same: only the area is drawn in which they differ.
    void draw(const PictureOrder &order, const RayScene &rays, const RayScene *before = nullptr);
    /// The order for all edges, with the surfaces that cover them.
    LineOrder linesOf(const PictureOrder &order, const RayScene &rays);
    /// Null when there is not enough memory.
    void show(const PictureOrder &order, QImage &picture) const;

private:
    QImage m_cover; // how much of each pixel is line
    Covering m_covering, m_hiding;
};

} // namespace engine
