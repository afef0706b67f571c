#pragma once
// Shows a sheet under a ruler of seconds, and moves its cursor and its keys by mouse and arrow keys.

#include "main/timeline/sheet.h"

#include <QAbstractScrollArea>

namespace Timeline
{

class TrackView : public QAbstractScrollArea
{
    Q_OBJECT
public:
    explicit TrackView(Sheet &sheet);

    /// After the sheet was changed by someone else.
    void refresh();
    /// The moment of a preview, kept in sight; negative for none.
    void showPlayTime(double seconds);
    void centreCursor();
    /// The next click moves the selection there, with all later keys.
    void armShift();
    QRect cellRect(int row, int column) const;

signals:
    void aboutToMoveCursor();
    void cursorMoved();
    void keysMoved(); ///< at the end of a drag
    void activated();

protected:
    void paintEvent(QPaintEvent *) override;
    void resizeEvent(QResizeEvent *) override { refresh(); }
    void scrollContentsBy(int, int) override { refresh(); }
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    bool hasPartRows() const { return m_sheet.tracks.front().kind == Track::Views; }
    int rowCount() const { return int(m_sheet.tracks.size()) + hasPartRows(); }
    int rowHeight() const { return fontMetrics().height() + 6; }
    int columnsInSight() const;
    int columnAt(int x) const;
    int rowAt(int y) const;
    void bringIntoSight(int column);
    void moveCursor(const Cursor &cursor);
    void paintRuler(QPainter &painter) const;
    void paintRow(QPainter &painter, int row) const;

    struct Drag {
        QPoint press;
        int column;                  // that the held keys have come to
        std::optional<Cursor> range; // what the press meant if nothing is moved
        bool begun = false, moved = false;
    };
    Sheet &m_sheet;
    std::optional<Drag> m_drag;
    bool m_shiftArmed = false;
    double m_playTime = -1;
};

} // namespace Timeline
