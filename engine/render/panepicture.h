#pragma once
// The picture of the scene in a pane, without the symbols over it. It remembers what it was made from, and is made
// anew only when that has changed.

#include "engine/render/pictureorder.h"

namespace engine
{

class PanePicture
{
public:
    /// In a hurry, a picture that would take long is drawn with fewer pixels; the next calm call makes up for it.
    void update(const PictureOrder &order, const std::shared_ptr<const RayScene> &rays, const SceneData &scene,
                bool hurry);

    /// Null when there is not enough memory.
    const QImage &image() const { return m_image; }
    /// Counts the times that the scene was drawn.
    int drawings() const { return m_drawings; }
    /// Whether surfaces stand in front of a place (in real pixels) at this depth in mm.
    bool hides(QPointF place, double depth) const;

private:
    bool showsTheSame(const RayScene &rays, const SceneData &scene) const;
    void drawLines(const RayScene *before);
    void drawPerspective(double coarseness);
    void drawEye(const TraceOrder &order, double pixelRatio, const SurfaceLooks &looks, const Lighting &lighting);
    void drawOutlines(const TraceOrder &order, double pixelRatio);
    void addBackground(QImage &image);

    PictureOrder m_order;
    std::shared_ptr<const RayScene> m_rays;
    SceneData m_scene;
    QImage m_image;
    QImage m_cover;      // the lines of an orthographic pane
    QImage m_background; // with its picture; kept while only the view changes
    TracedPicture m_traced;
    double m_coarseness = 1;      // real pixels across each one that was traced
    double m_secondsPerPixel = 0; // that tracing took lately
    int m_drawings = 0;
};

} // namespace engine
