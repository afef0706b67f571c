#pragma once
// A section: the upright slab between two parallel lines of the top view. Three clicks give it: start and end of the
// near line, and a point of the far one. Pixels are those of the top view; the lines are kept as places of the scene,
// so the plan may be scrolled and zoomed meanwhile.

#include "engine/basics.h"

#include <QLineF>

class QPainter;

class clsSection
{
public:
    enum SectionStatus { Empty, NearStarted, NearGiven, Complete, MovingNear, MovingFar };
    SectionStatus GetStatus() const { return m_status; }

    /// A click; one that would leave a line without length or the slab without depth does nothing.
    /// With `snap` the near line runs straight or at 45 degrees.
    void AddPoint(QPointF pixel, bool snap = false);
    /// Shows what a click here would give.
    void DrawRubber(QPointF pixel, bool snap = false);
    void Redraw(QPainter &painter) const;

    enum Line { NoLine, NearLine, FarLine };
    Line CheckSectionLine(QPointF pixel) const;
    /// Takes a line of the complete section, which the next point puts down again.
    bool EditSection(QPointF pixel);

    /// Looks squarely at the near line, which fills the picture, and cuts all else away. False unless complete.
    bool CalcSectionView() const;
    /// Cuts at the two lines from where the camera stands now.
    void applyClipping() const;

private:
    glm::dvec2 normal() const;
    QLineF linePixels(double depth) const;

    SectionStatus m_status = Empty;
    glm::dvec2 m_start{0}, m_end{0}; // of the near line
    double m_depth = 0;              // from there to the far line, along the normal
};
