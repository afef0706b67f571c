#pragma once
// The movable lines between the panes of the 3D area.

#include <QWidget>

/// Covers the whole 3D area below the panes; draws and drags the lines, while its owner places the panes:
/// a line at p keeps the pixels from p - BarHalfWidth to p + BarHalfWidth free.
/// When the area changes its size, the lines keep their proportion. Changes from code raise no signal.
class Split : public QWidget
{
    Q_OBJECT
public:
    explicit Split(QWidget *parent = nullptr);

    bool SplitEnabled() const { return m_enabled; }
    void SetSplitEnabled(bool on);
    int PaneCount() const { return m_panes; } ///< 1, 2 (a vertical line) or 4 (both lines)
    void SetPaneCount(int count);
    int SplitX() const; ///< of the vertical line, from the left edge
    int SplitY() const; ///< of the horizontal line, from the top edge
    int BarHalfWidth() const { return 2; }
    void SetSplitPosition(int x, int y);
    void CenterSplit();

signals:
    void HidePanes();  ///< a drag begins
    void LineMoving(); ///< during a drag, for an owner that lays its panes out at every step
    void LineMoved();  ///< after a drag or a key

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    struct Lines {
        bool vertical = false, horizontal = false;
        explicit operator bool() const { return vertical || horizontal; }
    };
    Lines linesAt(QPoint point) const;
    void moveTo(int x, int y);

    bool m_enabled = true;
    int m_panes = 1;
    double m_x = 0.5, m_y = 0.5; ///< proportion of width and height
    Lines m_drag;
    QPoint m_grab; ///< from the lines' crossing to the pointer
};
