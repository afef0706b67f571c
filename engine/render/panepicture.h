#pragma once
// The picture of the scene in a pane, without the symbols over it. It remembers what it was made from, and is made
// anew only when that has changed.

#include "engine/render/linepicture.h"
#include "engine/render/sharpworker.h"

namespace engine
{

/// The scene as a picture was made from it.
struct SceneInPicture {
    std::shared_ptr<const RayScene> rays;
    SceneData scene;

    bool hasSameShapes(const SceneInPicture &other) const;
    /// Colours and lights; with the same shapes, the same camera sees the same picture.
    bool hasSameLooks(const SceneInPicture &other) const;
};

class PanePicture
{
public:
    enum class Haste {
        None,   // the sharp picture, however long it takes
        Quick,  // a quick one; the sharp one follows by itself
        Moving, // the same, when more changes are known to come
    };

    /// `sharpened` is called from the event loop when update() would find the sharp picture ready.
    explicit PanePicture(std::function<void()> sharpened) : m_sharpened(std::move(sharpened)) {}

    void update(const PictureOrder &order, const std::shared_ptr<const RayScene> &rays, const SceneData &scene,
                Haste haste);

    /// Fills the picture, whose memory is used again; it is null when there is not enough.
    void show(QImage &picture) const;
    bool isSharp() const { return m_sharp; }
    /// The pixels that were really drawn.
    QSize tracedSize() const { return m_eyes.empty() ? m_order.format.size : m_eyes[0].image.size(); }
    /// Counts the times that the scene was drawn because something had changed.
    int drawings() const { return m_drawings; }
    /// Whether surfaces stand in front of a place (in real pixels) at this depth in mm.
    bool hides(QPointF place, double depth) const;

private:
    void drawQuickly(Haste haste);

    const std::function<void()> m_sharpened;
    PictureOrder m_order;
    SceneInPicture m_shown;
    bool m_sharp = false;
    int m_drawings = 0;

    LinePicture m_lines;

    std::shared_ptr<const LitScene> m_lit; // kept while only the view changes
    EyePictures m_eyes;
    QuickDrawing m_quick;
    std::chrono::steady_clock::time_point m_lastChange;
    std::optional<SharpWorker> m_worker;
};

} // namespace engine
