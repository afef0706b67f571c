/*
 * Places the four view panes with their captions and small toolbars, and places them anew when the
 * layout, the lines or the size of the area change. All of these paths end in layOut(), which
 * turns g_SplitMode and the lines into four rectangles, tells the engine the sizes of the plans,
 * and then moves the views and their bars. The views are created once and afterwards only shown or
 * hidden, so their pointers stay valid when the layout changes.
 */
#include "main/mainwindow/panearea.h"

#include "controls/split.h"
#include "engine/panelook.h"
#include "main/mainwindow/panelayout.h"
#include "main/mainwindow/planfit.h"
#include "main/mainwindow/toolbars.h"

#include <QBoxLayout>
#include <QLabel>

namespace
{

// An empty optional leaves the pane without that bar. Each pane has a mouse bar, so updateBars()
// uses it without a test, but it tests path and light for null.
struct PaneBars {
    std::optional<ToolbarId> sides, path;
    ToolbarId mouse;
    std::optional<ToolbarId> light;
};

// By ViewPaneId.
const PaneBars barsOfPanes[4] = {
    {ToolbarId::FrontBack, {}, ToolbarId::PlanMouse, {}},
    {ToolbarId::LeftRight, {}, ToolbarId::PlanMouse, {}},
    {{}, ToolbarId::TopPath, ToolbarId::PlanMouse, {}},
    {{}, {}, ToolbarId::Perspective, ToolbarId::PerspectiveLight},
};

SplitLines linesOf(const Split &split) { return {split.SplitX(), split.SplitY(), split.BarHalfWidth()}; }

} // namespace

PaneArea::PaneArea(Actions &actions, QWidget *parent) : QWidget(parent), m_split(new Split(this))
{
    // The same index picks the view, its entry in barsOfPanes and its rectangle from paneRects().
    for (int i = 0; i < 4; ++i) {
        Pane &pane = m_panes[i];
        pane.view = new PaneView(i, this);

        pane.caption = new QLabel(pane.view);
        pane.caption->setObjectName(QStringLiteral("paneCaption"));
        // Clicks and drags on the caption go to the view beneath it.
        pane.caption->setAttribute(Qt::WA_TransparentForMouseEvents);
        pane.caption->setAutoFillBackground(true);
        pane.caption->setBackgroundRole(QPalette::Base);
        pane.caption->setContentsMargins(8, 2, 8, 3);

        pane.bars = new QWidget(pane.view);
        pane.bars->setAutoFillBackground(true);
        pane.bars->setBackgroundRole(QPalette::Base);
        // A child widget without a cursor of its own takes that of its parent, and the bars would
        // show the cursor of the view.
        pane.bars->setCursor(Qt::ArrowCursor);
        auto *row = new QHBoxLayout(pane.bars);
        row->setContentsMargins(0, 0, 0, 0);
        row->setSpacing(4);
        const auto add = [&](std::optional<ToolbarId> id) {
            Bar3DKV3 *bar = id ? makeToolbar(*id, actions, pane.bars) : nullptr;
            if (bar) {
                bar->setIconSize({20, 20});
                row->addWidget(bar);
            }
            return bar;
        };
        pane.sides = add(barsOfPanes[i].sides);
        pane.path = add(barsOfPanes[i].path);
        pane.mouse = add(barsOfPanes[i].mouse);
        pane.light = add(barsOfPanes[i].light);
    }
    connect(m_split, &Split::LineMoving, this, &PaneArea::layOut);
    connect(m_split, &Split::LineMoved, this, &PaneArea::layOut);
}

// isHidden() tells whether the pane itself was hidden, so the answer also holds while the whole
// window isn't visible.
bool PaneArea::isShown(int pane) const { return pane >= 0 && pane < 4 && !m_panes[pane].view->isHidden(); }

void PaneArea::setLayout(SplitLayoutId layout)
{
    // Comes first, because layOut() and updateBars() read the layout from here.
    g_SplitMode = layout;
    const int panes = layout == LayoutFour ? 4 : layout == LayoutTwo ? 2 : 1;
    m_split->SetSplitEnabled(panes > 1);
    m_split->SetPaneCount(panes);
    // With a line at 8 and a half width of 3, the left pane would be 5 pixels wide, which is too
    // little, so the lines go to the middle. A layout of one pane passes the test at any size.
    if (!panesHaveRoom(layout, size(), linesOf(*m_split)))
        m_split->CenterSplit();
    layOut();
}

void PaneArea::centerLines()
{
    m_split->CenterSplit();
    layOut();
}

void PaneArea::setPerspectiveSize(QSize size)
{
    const int half = m_split->BarHalfWidth();
    // The reverse of what paneRects() does. For a perspective 600 wide in an area of 1000, with a
    // half width of 3, the line goes to 396. The pane then starts at 396 + 3 + 1 = 400 and is 600
    // wide.
    m_split->SetSplitPosition(width() - size.width() - half - 1, size.height() + half);
    layOut();
}

void PaneArea::setCaption(int pane, const QString &caption)
{
    m_panes[pane].caption->setText(caption);
    // No layout manages the caption, so it has to be fitted to its new text here.
    m_panes[pane].caption->adjustSize();
    m_panes[pane].view->setAccessibleName(caption);
}

QPoint PaneArea::linesInPercent() const
{
    // Rounded to whole percents: a line at 396 of 1000 is stored as 40 and comes back at 400. qMax
    // keeps an area without size from dividing by zero.
    return {qRound(100.0 * m_split->SplitX() / qMax(1, width())),
            qRound(100.0 * m_split->SplitY() / qMax(1, height()))};
}

void PaneArea::setLinesInPercent(QPoint percent)
{
    // The lines keep their proportion, so this works before the area has its size.
    m_split->resize(1000, 1000);
    m_split->SetSplitPosition(percent.x() * 10, percent.y() * 10);
    m_split->setGeometry(rect());
    layOut();
}

/// Alone or among four, the perspective shows what it shows beside the plan, with more at the sides.
void PaneArea::framePerspective() const
{
    constexpr double Narrowest = 0.7; // the angle upwards follows from it
    // Measured in the layout of two panes, whichever is shown, so that the frame stays the same
    // when the layout changes.
    const QRect rect = paneRects(LayoutTwo, this->rect(), linesOf(*m_split))[PanePerspective];
    // A pane of 600 × 500 gives 1.2, and one of 300 × 600 gives 0.7 instead of 0.5. Without room
    // it is 0, which also avoids dividing by a height of 0.
    Qmi_SetPerspectiveFrame(rect.isEmpty() ? 0 : std::max(double(rect.width()) / rect.height(), Narrowest));
}

/// Plans are fitted to the panes that are shown; where there is none, to the one that will come back first.
void PaneArea::tellPlanSizes(const std::array<QRect, 4> &rects) const
{
    // In the order of the pane numbers, as sizes is indexed by them below. A hidden pane has an
    // empty rectangle and is told as 1 × 1, which planfit takes for a pane that isn't shown.
    std::array<QSize, 3> sizes = {rects[PaneFront].size(), rects[PaneSide].size(), rects[PaneTop].size()};
    if (g_SplitMode == LayoutPerspective)
        sizes[PaneTop] = paneRects(LayoutTwo, rect(), linesOf(*m_split))[PaneTop].size();
    const auto isTold = [&](int pane) { return Qmi_GetScreenSize(pane) == sizes[pane].expandedTo({1, 1}); };
    if (isTold(PaneFront) && isTold(PaneSide) && isTold(PaneTop))
        return;
    // The three sizes change inside one call, so the views are judged once before and once after
    // all of them.
    keepPlansFitted([&] {
        for (const int pane : {PaneFront, PaneSide, PaneTop})
            Qmi_SetScreenSize(pane, sizes[pane].width(), sizes[pane].height());
    });
}

void PaneArea::layOut()
{
    framePerspective();
    const std::array<QRect, 4> rects = paneRects(g_SplitMode, rect(), linesOf(*m_split));
    tellPlanSizes(rects); // before the panes do it one by one
    // Asked before any pane is hidden, because hiding the pane with the focus takes the focus away
    // from it.
    const bool hadFocus = isAncestorOf(window()->focusWidget());
    bool changed = false;
    for (int i = 0; i < 4; ++i) {
        QWidget *view = m_panes[i].view;
        // A pane that gets hidden keeps its last geometry.
        if (!rects[i].isEmpty())
            view->setGeometry(rects[i]);
        // Has to be compared before setVisible() changes the state.
        changed |= view->isHidden() != rects[i].isEmpty();
        view->setVisible(!rects[i].isEmpty());
    }
    // The bars are placed by the width of their view, so the views must have their geometry by
    // now.
    updateBars();
    if (hadFocus && !isAncestorOf(window()->focusWidget())) // it went with a pane that is hidden now
        focusPane();
    if (changed)
        emit shownPanesChanged();
    emit laidOut();
}

// A layout of one pane has the number of that pane, which paneRects() relies on too.
void PaneArea::focusPane() { pane(g_SplitMode < LayoutFour ? int(g_SplitMode) : PanePerspective)->setFocus(); }

void PaneArea::updateBars()
{
    const bool walking = g_MainMode == ModeWalkThrough;
    for (int i = 0; i < 4; ++i) {
        const Pane &pane = m_panes[i];
        const bool elevation = i == PaneFront || i == PaneSide;
        // The elevations lose their mouse bar among four panes, the plan keeps it throughout, and
        // the perspective loses it during a walk.
        pane.mouse->setVisible(elevation ? g_SplitMode != LayoutFour : i == PaneTop || !walking);
        if (pane.path)
            pane.path->setVisible(walking);
        if (pane.light)
            pane.light->setVisible(g_LightPaletteShown && !walking);
        // Bars that were just hidden give up their room in the row, so the size is taken after the
        // changes above. In a view 600 wide, bars of 120 then start at 480 and end at the right
        // edge.
        pane.bars->adjustSize();
        pane.bars->move(pane.view->width() - pane.bars->width(), 0);
    }
}

void PaneArea::resizeEvent(QResizeEvent *)
{
    // The lines must follow the new size first, since layOut() reads their position.
    m_split->setGeometry(rect());
    layOut();
}
