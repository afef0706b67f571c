/*
 * Draws the edges in two stages that share one cover picture holding line strength without colour.
 * The first stage prepares the covering surfaces and redraws the cover, wholly or just where two
 * scenes differ. The second lays background, grid and coloured lines into the caller's picture, so
 * a new colour needs no new search for edges.
 */
#include "engine/render/linepicture.h"

#include "engine/render/parallel.h"
#include "engine/render/resampling.h"

namespace engine
{

// The result points into this object's coverings, which the next call begins anew, so use it
// before then.
LineOrder LinePicture::linesOf(const PictureOrder &order, const RayScene &rays)
{
    const QSize size = order.format.size;
    LineOrder lines;
    lines.projection = order.trace.projection;
    lines.width = float(order.format.lineWidth);
    lines.scale = float(order.format.pixelRatio);
    // At a scale of 0.5 lines get half strength; from 1 upwards they stay at 1.
    lines.strength = std::min(lines.scale, 1.0f);
    lines.mask = inAnyForm(order.trace.seen);
    lines.faintHidden = order.surfaces.translucentHidden;
    lines.divisions = true;
    lines.covering = &m_covering;
    lines.coveredStrength = 0.2f;
    lines.coveredFrom = float(order.coveredFrom);
    m_covering.begin(rays, toPixels(lines.projection, size), size, order.trace.solid, order.coversFrom,
                     order.format.pane == 2 ? Covering::CutWalls : Covering::All);
    if (order.housesHide) {
        lines.hiding = &m_hiding;
        m_hiding.begin(rays, toPixels(lines.projection, size), size, order.trace.solid, order.coversFrom,
                       Covering::OfHouses);
    }
    return lines;
}

void LinePicture::draw(const PictureOrder &order, const RayScene &rays, const RayScene *before)
{
    const QSize size = order.format.size;
    // Compared before the cover is resized: lines outside the changed area can be kept only at the
    // same size.
    if (m_cover.size() != size)
        before = nullptr;
    if (!reuse(m_cover, size, QImage::Format_Alpha8))
        return;
    const LineOrder lines = linesOf(order, rays);
    const QRect area = before ? changedArea(*before, rays, lines, size) : m_cover.rect();
    // Drawing only raises a pixel to a stronger line, so old lines would stay without this.
    for (int y = area.top(); y <= area.bottom(); ++y)
        std::fill_n(m_cover.scanLine(y) + area.left(), area.width(), 0);
    drawEdges(rays, lines, m_cover, area);
}

void LinePicture::show(const PictureOrder &order, QImage &picture) const
{
    const auto format = order.format.transparent ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32;
    if (m_cover.isNull() || !reuse(picture, m_cover.size(), format)) {
        picture = {};
        return;
    }
    picture.setDevicePixelRatio(1);
    forEachRow(picture, [&](int, std::span<QRgb> row) { std::ranges::fill(row, order.background); });
    if (order.grid.shown)
        drawPaneGrid(picture, order.trace.projection, order.grid, order.format.lineWidth, order.format.pixelRatio);
    paintCover(picture, m_cover, order.lineColour, float(order.format.lineWidth));
}

} // namespace engine
