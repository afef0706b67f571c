/*
 * Renders by adding passes to a film, one sample for each pixel at a time, until the ordered
 * passes or seconds are used up or a stop is requested. The Exposure comes first and measures the
 * view once, so that sketch, previews and final picture share the same balance. Making a picture
 * lays down the background, develops the film over it and applies the vision last; the film itself
 * is kept and can take further passes.
 */
#include "qmrender/tracer/rendering.h"

#include "engine/files/container.h"
#include "engine/render/land.h"
#include "engine/render/parallel.h"
#include "engine/render/tones.h"
#include "engine/render/tracer.h"
#include "qmrender/tracer/film.h"
#include "qmrender/tracer/metering.h"

#include <QElapsedTimer>
#include <QFile>
#include <QPainter>

using namespace engine;

namespace qmrender
{

namespace
{
constexpr double SketchPixels = 40'000;
constexpr int SketchPasses = 2;

/// A background picture lies as it did in the pane.
QImage background(const RenderScene &scene, const Paths &paths, QSize size)
{
    QImage image(size, QImage::Format_RGB32);
    if (image.isNull())
        throw std::bad_alloc();
    image.fill(colourOf(lightOf(scene.backColor)));
    const QImage picture = scene.backPicture >= 0 ? scene.pictures[scene.backPicture]->image() : QImage();
    if (picture.isNull())
        return image;
    // With land below the picture, each pixel is computed from its own ray, and the model's shadow
    // falls on the ground. Otherwise the picture is just drawn, centred.
    if (const auto land = landBelow(scene.pictures[scene.backPicture], scene.lights, scene.landHeight)) {
        const QImage sky = picture.convertToFormat(QImage::Format_RGB32);
        const PixelRays rays(projectionOf(scene, double(size.width()) / size.height()), size);
        const LandShadow shadow = paths.shadowOn(*land);
        const Landscape landscape(*land, shadow, sky, rays, size);
        forEachRow(image, [&](int y, std::span<QRgb> row) {
            for (int x = 0; x < size.width(); ++x)
                row[size_t(x)] = landscape.at(x, y);
        });
        return image;
    }
    const QRectF whole = image.rect();
    // Keeps the scene's proportions: a scene of 800 by 600 in an image of 1600 by 900 is scaled by
    // 1.5, not 2.
    const double scale = std::min(whole.width() / scene.width, whole.height() / scene.height);
    QRectF area({}, scene.backFit != 0 ? whole.size() : QSizeF(picture.size()) * scale);
    area.moveCenter(whole.center());
    QPainter painter(&image);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(area, picture);
    painter.end();
    return image;
}

// The order of the fields matters: the balance is measured with m_paths, which must be complete by
// then and also learns from it.
class Exposure
{
public:
    Exposure(const RenderScene &scene, const Order &order)
        : m_scene(scene), m_vision(order.vision), m_paths(scene, double(order.size.width()) / order.size.height()),
          m_balance(meter(m_paths))
    {
    }

    void addPass(Film &film, const std::atomic<bool> &stop) const
    {
        const int width = film.size().width(), height = film.size().height();
        tbb::parallel_for(0, height, [&](int y) {
            // Rows not yet begun are skipped, so after a stop the rows may differ in their number
            // of passes; the film counts them by row.
            if (stop)
                return;
            for (int x = 0; x < width; ++x) {
                // Pixel and pass together select the random numbers, so finishRow must come after
                // the whole row.
                Sampler sampler(y * width + x, film.passesOf(y));
                const glm::vec2 place = (glm::vec2(x, y) + sampler.pair()) / glm::vec2(width, height);
                const Sample sample = m_paths.follow({2 * place.x - 1, 1 - 2 * place.y}, 2 / float(width), sampler);
                film.add(x, y, sample, m_balance.of(sample));
            }
            film.finishRow(y);
        });
    }

    QImage picture(const Film &film) const
    {
        QImage image = background(m_scene, m_paths, film.size());
        film.develop(image);
        simulate(image, m_vision);
        return image;
    }

    /// With few pixels, enlarged to the size.
    QImage sketch(QSize size) const
    {
        // For 1600 by 1000 the scale is the root of 0.025, about 0.158, which gives some 253 by
        // 158 pixels. Small orders are not enlarged, and a very narrow one keeps at least one
        // pixel each way.
        const double scale = std::min(std::sqrt(SketchPixels / size.width() / size.height()), 1.0);
        Film film((size * scale).expandedTo({1, 1}));
        for (int pass = 0; pass < SketchPasses; ++pass)
            addPass(film, false);
        return picture(film).scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    }

private:
    const RenderScene &m_scene;
    const Vision m_vision;
    Paths m_paths;
    const Balance m_balance;
};
} // namespace

std::optional<RenderScene> readScene(const QString &path)
{
    // A file that cannot be opened, is faulty or needs too much memory gives an empty result
    // alike.
    try {
        if (QFile file(path); file.open(QFile::ReadOnly))
            return readRenderFile(file);
    } catch (const FileFault &) {
    } catch (const std::bad_alloc &) {
    }
    return {};
}

QImage render(const RenderScene &scene, const Order &order, const std::atomic<bool> &stop, const Watcher &watcher)
{
    QElapsedTimer clock;
    clock.start();
    const Exposure exposure(scene, order);
    if (watcher.picture)
        watcher.picture(exposure.sketch(order.size));

    Film film(order.size);
    // Previews follow passes 2, 8, 32, 56 and so on: the gaps grow with the work done, up to 24.
    for (int passes = 1, nextShown = 2; !stop; ++passes) {
        exposure.addPass(film, stop);
        const double byTime = order.seconds > 0 ? double(clock.elapsed()) / 1000 / order.seconds : 0;
        const double done = std::max(double(passes) / order.passes, byTime);
        if (done >= 1 || stop)
            break;
        if (watcher.progress)
            watcher.progress(done);
        if (watcher.picture && passes == nextShown) {
            watcher.picture(exposure.picture(film));
            nextShown += std::min(3 * passes, 24);
        }
    }
    // A stop during the first pass can leave rows without a sample. The sketch, which ignores the
    // stop, then takes the film's place.
    for (int y = 0; y < order.size.height(); ++y)
        if (film.passesOf(y) == 0)
            return exposure.sketch(order.size);
    return exposure.picture(film);
}

} // namespace qmrender
