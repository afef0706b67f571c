#pragma once
// The editor of a sweep body's path: a small modeless window for the selected point, and, while it is open, the path
// over the three orthographic panes, where its points are picked, inserted and dragged.

#include "controls/fielddialog.h"
#include "main/shapes/shapevalues.h"

class PaneView;

class Mdl_RouteForm : public FieldDialog
{
public:
    /// The path is in the shape's own coordinates; the user sees those of its part.
    /// `take` gives the body its path as soon as that is drawn; `preview` shows it.
    Mdl_RouteForm(const EditedShape &shape, const SweepPath &path, std::function<void(const SweepPath &)> take,
                  std::function<void()> preview, QWidget *parent);
    void done(int result) override;
    /// Null while no path is being edited.
    static Mdl_RouteForm *shown();

    void press(PaneView &view, QPointF position);
    std::optional<Qt::CursorShape> cursorAt(int pane, QPointF position) const;
    void paint(int pane, QPainter &painter) const;

protected:
    bool holdsWork() const override { return m_path != m_atOpening; }

private:
    class PointDrag;

    QLayout *pointFields();
    void restore();
    glm::dmat4 toPart() const { return shapeMatrix(m_shape.values().placement); }
    Vec3 inViews(const Vec3 &point) const;
    QPointF inPane(int pane, const Vec3 &point) const;
    QRegion bodyOnPanes() const;
    Vec3 movedTo(int pane, QPointF position, const Vec3 &point) const;
    std::vector<Vec3> curve(int segment) const;
    int pointAt(int pane, QPointF position) const;
    struct PlaceOnPath {
        int segment;
        Vec3 point;
    };
    std::optional<PlaceOnPath> placeOnPath(int pane, QPointF position) const;

    const EditedShape &m_shape;
    const SweepPath m_atOpening;
    SweepPath m_path;
    const std::function<void()> m_preview;
    int m_selected = 0; // -1 none
};
