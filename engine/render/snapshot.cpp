/*
 * Draws pictures of a pane at any size, apart from the window. A snapshot gathers the order and
 * the scenes when it is made, and render() draws from them later, as lines for the panes 0 to 2
 * and with light for pane 3. Snapshots made one from another share a FilmLight, so the lit scene
 * is worked out again only when shapes, looks or modes differ.
 */
#include "engine/snapshot.h"

#include "engine/core/state.h"
#include "engine/render/panepicture.h"
#include "engine/render/parallel.h"
#include "engine/render/perspective.h"
#include "engine/render/shownscene.h"
#include "engine/views/panes.h"

using namespace engine;

namespace
{
/// Of the latest picture of a film: while only the camera moves, it stays as it is.
class FilmLight
{
public:
    std::shared_ptr<const LitScene> in(const SceneInPicture &shown, const SurfaceModes &surfaces,
                                       const LightModes &lights)
    {
        // Held while the light is worked out too: another snapshot of the film waits and can then
        // take the result over.
        const std::scoped_lock lock(m_mutex);
        const bool same = m_lit && shown.hasSameShapes(m_shown) && shown.hasSameLooks(m_shown) &&
                          surfaces == m_surfaces && lights == m_lights;
        // The former lit scene is handed to the new one, and m_lit owns it until the new one is
        // complete.
        if (!same)
            m_lit = std::make_shared<LitScene>(shown.rays, shown.scene, surfaces, lights, m_lit.get());
        m_shown = shown;
        m_surfaces = surfaces;
        m_lights = lights;
        return m_lit;
    }

private:
    std::mutex m_mutex;
    std::shared_ptr<const LitScene> m_lit;
    SceneInPicture m_shown;
    SurfaceModes m_surfaces;
    LightModes m_lights;
};
} // namespace

struct PictureSnapshot::Content {
    PictureOrder order;
    SceneInPicture shown;
    std::shared_ptr<FilmLight> light;

    QImage draw(const Progress &progress) const
    {
        QImage picture;
        if (order.format.pane != 3) {
            LinePicture lines;
            lines.draw(order, *shown.rays);
            lines.show(order, picture);
            progress.reached(1);
            return picture;
        }
        EyePictures eyes;
        // When drawing does not finish, the result is a null image.
        if (!drawSharp(order, *light->in(shown, order.surfaces, order.lights), eyes, progress))
            return {};
        // A single picture of the right size needs no composing.
        if (eyes.size() == 1 && eyes[0].image.size() == order.format.size)
            return eyes[0].image;
        compose(order, eyes, picture);
        return picture;
    }
};

PictureSnapshot::PictureSnapshot(int pane, const QSize &size, const PictureOptions &options,
                                 const PictureSnapshot *former)
{
    // The snapshot stays without content: render() then gives a null image, and two such snapshots
    // are equal.
    if (pane < 0 || pane > 3 || size.isEmpty())
        return;
    const DrawArea &area = state().draw.areas[pane];
    // As heavy as in the pane; but the lines of a small one would run together on a large sheet.
    const double scale = pictureScale(pane, size), finest = std::sqrt(double(size.width()) * size.height()) / 750;
    // The line width follows the scale, but has the picture's size as its upper limit and never
    // falls below 1. At 3000 by 3000 the limit is 4, so a scale of 6 gives 4 and a scale of 2
    // gives 2. At 800 by 600 it is about 0.92, which is raised to 1.
    const PictureFormat format{.pane = pane,
                               .size = size,
                               .pixelRatio = scale,
                               .lineWidth = std::max(std::min(scale, finest), 1.0),
                               .flags = area.flags,
                               .library = area.scene ? area.library : DirectX9c,
                               .transparent = options.transparent,
                               .grid = options.grid,
                               .best = true};
    m_content = std::make_shared<Content>(
        Content{pictureOrder(format),
                {paneRays(pane), scene()},
                former && former->m_content ? former->m_content->light : std::make_shared<FilmLight>()});
}

bool PictureSnapshot::operator==(const PictureSnapshot &other) const
{
    // Shared content, or none on both sides, settles it without comparing scenes.
    return m_content == other.m_content ||
           (m_content && other.m_content && m_content->order == other.m_content->order &&
            m_content->shown.hasSameShapes(other.m_content->shown) &&
            m_content->shown.hasSameLooks(other.m_content->shown));
}

QImage PictureSnapshot::render(std::stop_token stop, const std::function<void(double done)> &progress) const
{
    if (!m_content || stop.stop_requested())
        return {};
    const QImage picture = inBackground([&] { return m_content->draw({stop, progress}); });
    // Asked again after drawing, so that a stopped picture is not handed out even if it was
    // completed.
    return stop.stop_requested() ? QImage() : picture;
}

QImage Qmi_RenderPicture(int pane, const QSize &size, const PictureOptions &options)
{
    return PictureSnapshot(pane, size, options).render();
}

QImage Qmi_RenderThumbnail(const QSize &size, const PictureOptions &options)
{
    constexpr int Larger = 2;
    // Drawn at twice the width and height, then reduced: 100 by 80 comes from 200 by 160, so about
    // four pixels blend into one and edges become smooth.
    return Qmi_RenderPicture(3, size * Larger, options).scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}
