#pragma once
// The 3D area: four view panes with their small toolbars, and the lines between them.

#include "main/foundation/state.h"
#include "panes/paneview.h"

#include <QWidget>
#include <array>

class Actions;
class Bar3DKV3;
class QLabel;
class Split;

class PaneArea : public QWidget
{
    Q_OBJECT
public:
    PaneArea(Actions &actions, QWidget *parent);

    PaneView *pane(int pane) const { return m_panes[pane].view; }
    bool isShown(int pane) const;

    /// Shows the panes of that layout. Lines that leave a pane without room go back to the middle.
    void setLayout(SplitLayoutId layout);
    void centerLines();

    /// Moves the lines so that the perspective pane gets this size, as far as the layout has lines.
    void setPerspectiveSize(QSize size);
    /// The largest size that leaves the other panes in sight.
    QSize roomForPerspective() const { return size() - QSize(50, 50); }
    void setCaption(int pane, const QString &caption);

    /// The lines in percent of the area's width and height, as they are stored.
    QPoint linesInPercent() const;
    void setLinesInPercent(QPoint percent);

    /// Places panes and bars for the present state of the program.
    void layOut();
    void updateBars();
    /// Keys go to the perspective, or to the only pane.
    void focusPane();

signals:
    void laidOut();
    void shownPanesChanged();

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    struct Pane {
        PaneView *view = nullptr;
        QLabel *caption = nullptr;
        QWidget *bars = nullptr; // in the upper right corner
        Bar3DKV3 *sides = nullptr, *path = nullptr, *mouse = nullptr, *light = nullptr;
    };

    void framePerspective() const;
    void tellPlanSizes(const std::array<QRect, 4> &rects) const;

    Split *m_split;
    std::array<Pane, 4> m_panes;
};
