/*
 * Decides whether a pane's picture can stay, and otherwise has it made anew. Panes other than 3
 * are line drawings, made at once. Pane 3 is traced: either sharp right away, or quickly, while a
 * worker prepares the sharp picture that a later update() with nothing changed takes over. The
 * order and scene of the last update are kept for comparison.
 */
#include "engine/render/panepicture.h"

using namespace std::chrono_literals;

namespace engine
{

namespace
{
// While things move, sharp pictures would only be begun and dropped, or flicker between the quick ones.
constexpr auto StillMoving = 250ms; // a change that follows so closely on another will hardly be the last
constexpr auto Calm = 120ms;        // without a change: the movement is over
} // namespace

bool SceneInPicture::hasSameShapes(const SceneInPicture &other) const
{
    return rays && other.rays && scene.parts.isSame(other.scene.parts) &&
           (rays == other.rays || rays->parts == other.rays->parts);
}

bool SceneInPicture::hasSameLooks(const SceneInPicture &other) const
{
    // Needs rays on both sides, so it may be asked only after hasSameShapes() has said yes.
    return scene.colors.isSame(other.scene.colors) && scene.textures.isSame(other.scene.textures) &&
           scene.lights.isSame(other.scene.lights) && rays->pose == other.rays->pose;
}

void PanePicture::update(const PictureOrder &order, const std::shared_ptr<const RayScene> &rays, const SceneData &scene,
                         Haste haste)
{
    const SceneInPicture now{rays, scene};
    const bool lines = order.format.pane != 3, sameOrder = m_shown.rays && order == m_order;
    const bool sameScene = now.hasSameShapes(m_shown) && (lines || now.hasSameLooks(m_shown));
    const bool sameModes = order.surfaces == m_order.surfaces && order.lights == m_order.lights;
    const bool changed = !sameOrder || !sameScene;
    const auto before = std::exchange(m_shown, now).rays;
    m_order = order;
    m_drawings += changed;
    if (lines) {
        if (changed)
            m_lines.draw(order, *rays, sameOrder ? before.get() : nullptr);
        m_sharp = true;
        return;
    }

    // Any change makes a waiting sharp picture worthless, so the worker is asked only when nothing
    // changed.
    m_sharp = !changed && (m_sharp || (m_worker && m_worker->take(m_eyes)));
    if (m_sharp || (!changed && haste != Haste::None))
        return;
    if (m_worker)
        m_worker->drop();
    // A new camera alone keeps the lit scene. When it must be made again, the old one is handed
    // over too.
    if (!sameScene || !sameModes)
        m_lit = std::make_shared<LitScene>(rays, scene, order.surfaces, order.lights, m_lit.get());
    if (haste == Haste::None)
        m_sharp = drawSharp(order, *m_lit, m_eyes);
    else
        drawQuickly(haste);
}

void PanePicture::drawQuickly(Haste haste)
{
    const bool moving = haste == Haste::Moving || std::chrono::steady_clock::now() - m_lastChange < StillMoving;
    m_quick.draw(m_order, *m_lit, m_eyes);
    // Taken after the drawing, so that a slow picture does not use up the 250 ms: a change 100 ms
    // after it still counts as movement.
    m_lastChange = std::chrono::steady_clock::now();
    if (!m_worker)
        m_worker.emplace(m_sharpened);
    m_worker->order(m_order, m_lit, moving ? Calm : 0ms);
}

void PanePicture::show(QImage &picture) const
{
    if (m_order.format.pane == 3)
        compose(m_order, m_eyes, picture);
    else
        m_lines.show(m_order, picture);
}

bool PanePicture::hides(QPointF place, double depth) const
{
    if (m_eyes.empty())
        return false;
    const TracedPicture &picture = m_eyes[0];
    // Quick pictures are smaller than their area: with 600 pixels traced for 1200, the place (300,
    // 200) is looked up at (150, 100).
    const QPoint traced = (place * picture.image.width() / m_order.eyes[0].area.width()).toPoint();
    return picture.image.valid(traced) &&
           picture.depth[size_t(traced.y()) * picture.image.width() + traced.x()] < depth;
}

} // namespace engine
