#include "engine/render/panepicture.h"

#include "engine/render/lines.h"

#include <QElapsedTimer>
#include <QPainter>

namespace
{
constexpr double HurriedTime = 0.022; // seconds; the rest of a thirtieth is for the other panes and the screen

QImage filled(QSize size, QRgb colour)
{
    QImage image(size, qAlpha(colour) == 255 ? QImage::Format_RGB32 : QImage::Format_ARGB32_Premultiplied);
    image.fill(colour);
    return image;
}

QImage emptyCover(QSize size)
{
    QImage cover(size, QImage::Format_Alpha8);
    cover.fill(0);
    return cover;
}

double coarsenessFor(double seconds)
{
    for (const double coarseness : {1.0, 1.25, 1.5, 2.0, 2.5, 3.0, 4.0})
        if (seconds <= HurriedTime * coarseness * coarseness)
            return coarseness;
    return 6;
}
} // namespace

bool PanePicture::showsTheSame(const RayScene &rays, const SceneData &scene) const
{
    if (&rays != m_rays.get() && rays.parts != m_rays->parts)
        return false;
    return m_order.format.pane != 3 ||
           (scene.colors.isSame(m_scene.colors) && scene.textures.isSame(m_scene.textures) &&
            scene.lights.isSame(m_scene.lights) && scene.parts.isSame(m_scene.parts) && rays.pose == m_rays->pose);
}

void PanePicture::update(const PictureOrder &order, const std::shared_ptr<const RayScene> &rays, const SceneData &scene,
                         bool hurry)
{
    const bool sameOrder = m_rays && order == m_order;
    const bool done = sameOrder && showsTheSame(*rays, scene) && (hurry || m_coarseness == 1);
    if (std::tie(order.background, order.backPicture, order.backPictureFitted, order.format) !=
        std::tie(m_order.background, m_order.backPicture, m_order.backPictureFitted, m_order.format))
        m_background = {};
    const auto before = std::exchange(m_rays, rays);
    m_order = order;
    m_scene = scene;
    if (done)
        return;
    ++m_drawings;
    const QSize size = order.format.size;
    if (order.format.pane != 3)
        drawLines(sameOrder ? before.get() : nullptr);
    else
        drawPerspective(hurry ? coarsenessFor(m_secondsPerPixel * size.width() * size.height()) : 1);
}

/// With the scene that the lines show so far, only the area is drawn in which this one differs.
void PanePicture::drawLines(const RayScene *before)
{
    const QSize size = m_order.format.size;
    m_image = filled(size, m_order.background);
    if (!before)
        m_cover = emptyCover(size);
    if (m_image.isNull() || m_cover.isNull())
        return;
    LineOrder lines;
    lines.projection = m_order.trace.projection;
    lines.width = float(std::max(1.0, std::floor(m_order.format.pixelRatio)));
    lines.mask = inAnyForm(m_order.trace.seen);
    lines.faintHidden = m_order.surfaces.translucentHidden;
    lines.divisions = true;
    const QRect area = before ? changedArea(*before, *m_rays, lines, size) : m_cover.rect();
    for (int y = area.top(); before && y <= area.bottom(); ++y)
        std::fill_n(m_cover.scanLine(y) + area.left(), area.width(), 0);
    drawEdges(*m_rays, lines, m_cover, area);
    if (m_order.grid.shown)
        drawPaneGrid(m_image, lines.projection, m_order.grid, int(lines.width));
    paintCover(m_image, m_cover, m_order.lineColour);
}

void PanePicture::drawPerspective(double coarseness)
{
    const SurfaceLooks looks(*m_rays, m_scene, m_order.surfaces);
    const Lighting lighting(*m_rays, m_scene, m_order.lights);
    const PictureFormat &format = m_order.format;
    QElapsedTimer clock;
    clock.start();
    m_coarseness = coarseness;
    const bool alone = m_order.eyes.size() == 1 && m_order.eyes[0].area.size() == format.size;
    m_image = alone ? QImage() : filled(format.size, m_order.background);
    for (const PictureOrder::Eye &eye : m_order.eyes) {
        TraceOrder order = m_order.trace;
        order.projection = eye.projection;
        order.size = (eye.area.size() / coarseness).expandedTo({1, 1});
        if (coarseness > 1)
            order.edgeRays = 4;
        const QImage picture = drawEye(order, format.pixelRatio / coarseness, looks, lighting)
                                   .scaled(eye.area.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        if (alone)
            m_image = picture;
        else if (!m_image.isNull())
            QPainter(&m_image).drawImage(eye.area.topLeft(), picture);
    }
    // Half of the old estimate stays, so that the sharpness does not flutter.
    const double seconds = double(clock.nsecsElapsed()) * 1e-9 * coarseness * coarseness / format.size.width() / format.size.height();
    m_secondsPerPixel = m_secondsPerPixel > 0 && coarseness > 1 ? (m_secondsPerPixel + seconds) / 2 : seconds;
}

QImage PanePicture::drawEye(const TraceOrder &order, double pixelRatio, const SurfaceLooks &looks, const Lighting &lighting)
{
    TracedPicture traced = trace(*m_rays, looks, lighting, order);
    QImage image = background(order.size, pixelRatio);
    if (traced.image.isNull() || image.isNull())
        return {};
    QPainter(&image).drawImage(0, 0, traced.image);
    if (m_order.grid.shown)
        drawGroundGrid(image, order, traced.depth, m_order.grid, float(pixelRatio));

    const auto isWire = [](const RayPart &part) { return part.drawType == DrawnAsWire; };
    if (m_order.outlines || std::ranges::any_of(m_rays->parts, isWire)) {
        const quint32 parts = asWires(order.seen) | (m_order.outlines ? order.seen : 0);
        const LineOrder lines{order.projection,
                              order.near,
                              order.far,
                              float(std::max(1.0, pixelRatio)),
                              parts | (order.seen & AnyGroup),
                              m_order.surfaces.translucentHidden,
                              false,
                              traced.depth};
        QImage cover = emptyCover(order.size);
        drawEdges(*m_rays, lines, cover, cover.rect());
        if (!cover.isNull())
            paintCover(image, cover, m_order.lineColour);
    }
    simulate(image, m_order.vision);
    m_depth = std::move(traced.depth);
    m_depthSize = order.size;
    return image;
}

QImage PanePicture::background(QSize size, double pixelRatio)
{
    if (!m_order.backPicture || m_order.backPicture->image().isNull())
        return filled(size, m_order.background);
    if (m_background.isNull()) {
        const QImage &picture = m_order.backPicture->image();
        m_background = filled(m_order.format.size, m_order.background);
        QRect area({0, 0}, m_order.backPictureFitted ? m_background.size() : picture.size() * m_order.format.pixelRatio);
        area.moveCenter(m_background.rect().center());
        QImage shown = picture.scaled(area.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        shown.setDevicePixelRatio(1);
        if (!m_background.isNull())
            QPainter(&m_background).drawImage(area.topLeft(), shown);
    }
    const bool coarse = pixelRatio < m_order.format.pixelRatio;
    return m_background.scaled(size, Qt::IgnoreAspectRatio, coarse ? Qt::FastTransformation : Qt::SmoothTransformation);
}

bool PanePicture::hides(QPointF place, double depth) const
{
    const QPointF traced = place / m_coarseness;
    if (m_depth.empty() || !QRectF(0, 0, m_depthSize.width() - 1, m_depthSize.height() - 1).contains(traced))
        return false;
    return m_depth[size_t(traced.y()) * m_depthSize.width() + size_t(traced.x())] < depth;
}
