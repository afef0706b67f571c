#include "engine/render/panepicture.h"

#include "engine/render/lines.h"
#include "engine/render/parallel.h"
#include "engine/render/tones.h"

#include <QElapsedTimer>
#include <QPainter>

namespace engine
{

namespace
{
constexpr double HurriedTime = 0.02; // seconds; the rest of a thirtieth is for the other panes and the screen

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
    if (!scene.parts.isSame(m_scene.parts) || (&rays != m_rays.get() && rays.parts != m_rays->parts))
        return false;
    return m_order.format.pane != 3 ||
           (scene.colors.isSame(m_scene.colors) && scene.textures.isSame(m_scene.textures) &&
            scene.lights.isSame(m_scene.lights) && rays.pose == m_rays->pose);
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
    if (m_image.size() == size && m_image.isDetached())
        m_image.fill(m_order.background);
    else
        m_image = filled(size, m_order.background);
    if (m_cover.size() != size)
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
    for (int y = area.top(); y <= area.bottom(); ++y)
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
    double seconds = 0; // for each pixel
    m_coarseness = coarseness;
    const bool alone = m_order.eyes.size() == 1 && m_order.eyes[0].area.size() == format.size;
    m_image = alone ? QImage() : filled(format.size, m_order.background);
    for (const PictureOrder::Eye &eye : m_order.eyes) {
        TraceOrder order = m_order.trace;
        order.projection = eye.projection;
        order.size = (eye.area.size() / coarseness).expandedTo({1, 1});
        if (coarseness > 1)
            order.edgeRays = 4;
        QElapsedTimer clock;
        clock.start();
        drawEye(order, format.pixelRatio / coarseness, looks, lighting);
        seconds = double(clock.nsecsElapsed()) * 1e-9 / order.size.width() / order.size.height();
        const QImage picture = m_traced.image.scaled(eye.area.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        if (alone)
            m_image = picture;
        else if (!m_image.isNull())
            QPainter(&m_image).drawImage(eye.area.topLeft(), picture);
    }
    // Half of the old estimate stays, so that the sharpness does not flutter.
    m_secondsPerPixel = m_secondsPerPixel > 0 && coarseness > 1 ? (m_secondsPerPixel + seconds) / 2 : seconds;
}

void PanePicture::drawEye(const TraceOrder &order, double pixelRatio, const SurfaceLooks &looks,
                          const Lighting &lighting)
{
    trace(*m_rays, looks, lighting, order, m_traced);
    QImage &image = m_traced.image;
    if (image.isNull())
        return;
    if (!m_order.format.transparent)
        addBackground(image);
    if (m_order.grid.shown)
        drawGroundGrid(image, order, m_traced.depth, m_order.grid, float(pixelRatio));

    drawOutlines(order, pixelRatio);
    simulate(image, m_order.vision);
}

void PanePicture::drawOutlines(const TraceOrder &order, double pixelRatio)
{
    const auto isWire = [](const RayPart &part) { return part.drawType == DrawnAsWire; };
    const bool edges = m_order.outlines || std::ranges::any_of(m_rays->parts, isWire);
    // Cut solids are open, and a floor that is seen exactly from the side would not show at all.
    const bool section = order.far < Infinite;
    QImage cover = edges || section ? emptyCover(order.size) : QImage();
    if (cover.isNull())
        return;
    LineOrder lines;
    lines.projection = order.projection;
    lines.near = order.near;
    lines.far = order.far;
    lines.width = float(std::max(1.0, pixelRatio));
    lines.faintHidden = m_order.surfaces.translucentHidden;
    if (section) {
        LineOrder cuts = lines;
        cuts.mask = order.seen | asWires(order.seen);
        cuts.cuts = true;
        drawEdges(*m_rays, cuts, cover, cover.rect());
    }
    lines.mask = asWires(order.seen) | (order.seen & (m_order.outlines ? ~0u : AnyGroup));
    lines.depth = m_traced.depth;
    drawEdges(*m_rays, lines, cover, cover.rect());
    paintCover(m_traced.image, cover, m_order.lineColour);
}

void PanePicture::addBackground(QImage &image)
{
    if (m_order.backPicture && m_background.isNull()) {
        const QImage &picture = m_order.backPicture->image();
        m_background = filled(m_order.format.size, m_order.background);
        QRect area({0, 0},
                   m_order.backPictureFitted ? m_background.size() : picture.size() * m_order.format.pixelRatio);
        area.moveCenter(m_background.rect().center());
        if (!m_background.isNull() && !picture.isNull())
            QPainter(&m_background)
                .drawImage(area, picture.scaled(area.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    }
    const QImage behind = m_background.isNull() ? QImage() : m_background.scaled(image.size());
    forEachRow(image, [&](int y, std::span<QRgb> row) {
        const auto *picture = behind.isNull() ? nullptr : reinterpret_cast<const QRgb *>(behind.constScanLine(y));
        for (size_t x = 0; x < row.size(); ++x)
            if (const int cover = qAlpha(row[x]); cover < 255) {
                const QRgb back = picture ? picture[x] : m_order.background;
                row[x] = cover == 0 ? back : mixed(back, qUnpremultiply(row[x]) | 0xff000000, cover + cover / 128);
            }
    });
    image.reinterpretAsFormat(QImage::Format_RGB32);
}

bool PanePicture::hides(QPointF place, double depth) const
{
    const QPoint traced = (place / m_coarseness).toPoint();
    return m_traced.image.valid(traced) &&
           m_traced.depth[size_t(traced.y()) * m_traced.image.width() + traced.x()] < depth;
}

} // namespace engine
