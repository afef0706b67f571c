#pragma once
// The drawing area of the section editor: shows the section over a grid, and edits it with mouse and keys.

#include "main/shapes/sectionmodel.h"

#include <QAbstractScrollArea>

/// The switches of the editor, which are remembered from one opening to the next.
struct SectionOptions {
    bool addMode = true; // a press on a segment inserts a point
    bool snap = true;
    bool arcByCentre = true, anticlockwise = true;
    bool divideEvenly = true;
    double radius = 0.5;
    int divisions = 5;

    int wantedDivisions() const { return divideEvenly ? divisions : 0; }
};

class SectionCanvas : public QAbstractScrollArea
{
    Q_OBJECT
public:
    /// What the next click does. Rotation and arc are fixed by a double click or Enter, and end by Esc.
    enum class Mode { Edit, Magnify, Reduce, FreeRotate, ArcCentre };

    SectionCanvas(SectionModel &model, const SectionOptions &options);

    QPointF toPixel(QPointF place) const;
    QPointF toPlace(QPointF pixel) const;

    /// The view is a square of 40 grid steps; a wider or higher area shows more.
    double gridStep() const { return m_halfSize / 20; }
    void Shp_SetGridSize(double step) { setView({}, step * 20); }
    void ShowWholeProfile();
    /// By the factor of the view's width, with this place in the middle afterwards. The limits bring a message.
    void zoom(QPointF middle, double factor);

    Mode mode() const { return m_mode; }
    void setMode(Mode mode);
    /// Both tell the user why they can't begin.
    void beginFreeRotation();
    void BeginArcArrangement();
    /// False when no rotation or arc was waiting for it.
    bool confirm();
    /// After a question.
    void deletePoints(bool keepUndo);
    /// The current point, or the centre of the arc while that is being chosen.
    QPointF shownPlace() const;

    QSize sizeHint() const override { return {532, 532}; }
    QSize minimumSizeHint() const override { return {280, 280}; }

signals:
    void changed(); // points, selection, view or mode
    void message(const QString &text);

protected:
    void paintEvent(QPaintEvent *) override;
    void resizeEvent(QResizeEvent *) override { updateScrollBars(); }
    void scrollContentsBy(int dx, int dy) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    enum class Drag { None, Point, Selection, Band };

    double pixelsPerUnit() const;
    double reach() const;
    void setView(QPointF middle, double halfSize);
    void updateScrollBars();
    void tell(const QString &text);
    bool takeChord();
    void pressToEdit(QPointF place, Qt::KeyboardModifiers keys);
    void follow(QPointF pixel);
    void endZoomPick(QPointF place);
    QPointF snapped(QPointF place) const;
    std::optional<double> arcRadius() const;
    void paintGrid(QPainter &painter) const;
    void paintGuides(QPainter &painter) const;

    SectionModel &m_model;
    const SectionOptions &m_options;
    QPointF m_middle;
    double m_halfSize = 1;
    bool m_settingScroll = false;

    Mode m_mode = Mode::Edit;
    Drag m_drag = Drag::None;
    bool m_moved = false;
    QPointF m_press, m_pointer; // places
    QPointF m_dragStart;        // of the current point
    QLineF m_chord;
    QPointF m_arcCentre;
    double m_turn = 0; // degrees
};
