#pragma once
// A section while it is edited: its points, which of them are selected, and what the commands do to them.
// It knows no window. The chord is the line from the first selected point to the last.

#include "engine/shapes.h"

#include <QLineF>
#include <QRectF>
#include <optional>

class SectionModel
{
public:
    struct Point {
        QPointF place;
        bool smooth = false, selected = false;
    };
    static constexpr int MostPoints = 32767;

    explicit SectionModel(const Section &section);
    Section section() const;
    const std::vector<Point> &points() const { return m_points; }
    int count() const { return int(m_points.size()); }
    /// First and last point differ.
    bool isOpen() const;
    bool HasDistinctPoints() const;

    /// The first one within reach; -1 none.
    int HitPoint(QPointF place, double reach) const;
    /// The nearest one within reach; -1 none.
    int HitSegment(QPointF place, double reach) const;

    /// The current point is marked like the selected ones, and the fields show it.
    int current() const { return m_current; }
    void setCurrent(int index);
    std::vector<int> selection() const;
    void selectAll(bool selected);
    void selectInside(const QRectF &area);
    /// Both take the current point into the selection first.
    void extendSelection(int index);
    void toggleSelection(int index);
    /// Nothing for less than two selected points.
    std::optional<QLineF> chord() const;

    /// Undo has one level.
    void SaveUndoCopy() { m_undo = m_points; }
    bool canUndo() const { return !m_undo.empty(); }
    void RestoreUndoCopy();

    /// On the segment, where it is nearest to the place. The new point is sharp and current.
    void InsertPoint(int segment, QPointF place);
    void moveCurrent(QPointF place) { m_points[m_current].place = place; }
    /// The current point goes to the place, the other selected ones with it.
    void moveSelection(QPointF place);
    /// The selected points, or the current one without any; two must remain.
    bool canDelete() const;
    void deletePoints();
    void ToggleSmooth() { m_points[m_current].smooth = !m_points[m_current].smooth; }
    /// Of the selected points and the current one.
    void setSmooth(bool smooth);

    /// Anticlockwise about the middle of the chord.
    void Shp_Rotate(double degrees);
    /// Across the chord.
    void ReflectSelection();
    /// Closes an open outline with its mirror image. False when that would be too many points.
    bool mirrorCopy();
    /// Evenly from the first selected point to the last. Points are added until there are that many divisions.
    void ArrangeOnLine(int divisions);
    void ArrangeOnArc(QPointF centre, bool anticlockwise, int divisions);

private:
    std::vector<int> divide(int divisions);

    std::vector<Point> m_points, m_undo;
    int m_current = 0;
};

/// The centre nearest to the pointer of a circle through both ends of the chord. With a radius, there are only two.
QPointF arcCentreNear(const QLineF &chord, QPointF pointer, std::optional<double> radius);
/// The point at this share of the way along the arc from the chord's start to its end.
QPointF pointOnArc(const QLineF &chord, QPointF centre, bool anticlockwise, double share);
