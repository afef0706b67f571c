/*
 * Hands the input of the four panes to the registered tools, from the lowest rank up, until one
 * takes it. A single PaneTools object, owned by the main window, connects itself to the signals of
 * each pane and holds the tools. It remembers which tool took the last press, so that the click
 * after it goes no further down than that tool. Esc and undo have paths of their own, as they may
 * end a text entry, a drag or a half-finished gesture instead.
 */
#include "main/core/panetool.h"

#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"

#include <QApplication>
#include <QLineEdit>
#include <QPainter>
#include <QShortcut>
#include <map>
#include <ranges>

namespace
{

class PaneTools : public QObject
{
public:
    explicit PaneTools(MainWindow &window);
    static inline QPointer<PaneTools> instance;
    // Sorted by rank, Zooming first; tools of the same rank keep the order in which they were
    // added.
    std::multimap<PaneTool::Rank, std::unique_ptr<PaneTool>> tools;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    bool isUnderWay() const
    {
        return std::ranges::any_of(tools, [](const auto &tool) { return tool.second->isUnderWay(); });
    }
    /// Gives the one that takes it.
    template <class F, class... Input> PaneTool *offer(F take, Input &&...input)
    {
        // The search ends at the first true, so later tools never see the input. It is passed on
        // without forwarding, as several tools may get the same one.
        const auto taker = std::ranges::find_if(tools, [&](auto &tool) { return (*tool.second.*take)(input...); });
        return taker == tools.end() ? nullptr : taker->second.get();
    }
    void press(PaneView &view, const PaneMouse &mouse) { m_pressed = offer(&PaneTool::press, view, mouse); }
    void click(PaneView &view, const PaneMouse &mouse);
    void listenTo(PaneView &view);
    void updateCursor(PaneView &view, const PaneMouse &mouse);

    // Owned by `tools`. Null when no tool took the press; a click is then offered to all in turn.
    PaneTool *m_pressed = nullptr; // took the last press
};

/// Esc gives up what is typed into a field, and does nothing else then.
bool leavesField()
{
    auto *field = qobject_cast<QLineEdit *>(QApplication::focusWidget());
    while (field && field->isUndoAvailable())
        field->undo();
    if (field)
        field->setModified(false);
    // True for any focused line edit, even an untouched one: Esc then only gives the focus back to
    // a pane.
    return field;
}

PaneTools::PaneTools(MainWindow &window) : QObject(&window)
{
    instance = this;
    for (int pane = 0; pane < 4; ++pane)
        listenTo(*window.panes().pane(pane));
    // A command must not start in the middle of a drag.
    connect(&window.actions(), &Actions::starting, this, [&window] {
        for (int pane = 0; pane < 4; ++pane)
            window.panes().pane(pane)->cancelDrag();
    });
    new QShortcut(Qt::Key_Escape, &window, this, [this, &window] {
        if (leavesField())
            return window.panes().focusPane();
        // A drag comes before the tools: Esc ends it and leaves their state alone.
        for (int pane = 0; pane < 4; ++pane)
            if (PaneView *view = window.panes().pane(pane); view->isDragging())
                return view->cancelDrag();
        offer(&PaneTool::escape);
    });
}

void PaneTools::click(PaneView &view, const PaneMouse &mouse)
{
    // Where Selection took the press and declines the click, Camera isn't asked, for the press was
    // not its own.
    for (auto &[rank, tool] : tools)
        if (tool->click(view, mouse) || tool.get() == m_pressed)
            return;
}

void PaneTools::listenTo(PaneView &view)
{
    connect(&view, &PaneView::pressed, this, [&](const PaneMouse &mouse) { press(view, mouse); });
    connect(&view, &PaneView::moved, this, [&](const PaneMouse &mouse) {
        offer(&PaneTool::move, view, mouse);
        updateCursor(view, mouse);
    });
    connect(&view, &PaneView::released, this, [&](const PaneMouse &mouse) { offer(&PaneTool::release, view, mouse); });
    connect(&view, &PaneView::clicked, this, [&](const PaneMouse &mouse) { click(view, mouse); });
    connect(&view, &PaneView::doubleClicked, this, [&](const PaneMouse &mouse) {
        // Through press, so that m_pressed is renewed for the click that may follow.
        if (!offer(&PaneTool::doubleClick, view, mouse))
            press(view, mouse);
    });
    connect(&view, &PaneView::wheelTurned, this,
            [&](const PaneMouse &mouse, double steps) { offer(&PaneTool::wheel, view, mouse, steps); });
    connect(&view, &PaneView::keyPressed, this, [&](QKeyEvent *event) {
        const bool takesBack = event->matches(QKeySequence::Undo) && isUnderWay();
        // While a gesture is under way, undo becomes Esc for the tools. A key that nobody takes
        // stays unaccepted, and Qt passes it to the parent widget.
        event->setAccepted((takesBack ? offer(&PaneTool::escape) : offer(&PaneTool::key, view, *event)) != nullptr);
    });
    view.installEventFilter(this);
    connect(&events(), &ProgramEvents::redraw, &view, [&view](int panes) {
        // One bit for each pane: 5 is binary 101 and repaints panes 0 and 2.
        if (panes >> view.pane() & 1)
            view.update();
    });
    view.setOverlay([&](QPainter &painter) {
        // Backwards, so the tool that is first to get the input is painted last, on top. Saving
        // the painter keeps one tool's pen or transformation from the next.
        for (auto &[rank, tool] : tools | std::views::reverse) {
            painter.save();
            tool->paint(view, painter);
            painter.restore();
        }
    });
}

/// The command for undo would take back the last step, too.
bool PaneTools::eventFilter(QObject *watched, QEvent *event)
{
    // Accepting the override makes Qt deliver the key to the pane as a plain key press instead of
    // running the shortcut. The cast to PaneView holds because this filter is installed on panes
    // only.
    if (event->type() != QEvent::ShortcutOverride || !static_cast<QKeyEvent *>(event)->matches(QKeySequence::Undo) ||
        !(isUnderWay() || static_cast<PaneView *>(watched)->isDragging()))
        return false;
    event->accept();
    return true;
}

void PaneTools::updateCursor(PaneView &view, const PaneMouse &mouse)
{
    for (auto &[rank, tool] : tools)
        if (const auto cursor = tool->cursor(view, mouse))
            return view.setCursor(*cursor);
    view.unsetCursor();
}

// Whichever area asks first brings the object into being, so the order of their commands doesn't
// matter. The pointer clears itself with the window.
PaneTools &toolsOf(MainWindow &window) { return PaneTools::instance ? *PaneTools::instance : *new PaneTools(window); }

const AreaCommands commands([](Actions &, MainWindow &window) { toolsOf(window); });

} // namespace

void addPaneTool(MainWindow &window, PaneTool::Rank rank, std::unique_ptr<PaneTool> tool)
{
    toolsOf(window).tools.emplace(rank, std::move(tool));
}
