#pragma once
// What the mouse and the keys do in the four panes. An area adds its tool when it connects its commands:
//
//     addPaneTool(window, PaneTool::Creation, std::make_unique<ShapeCreation>());
//
// Every input goes to the tools in the order of their ranks until one takes it. A tool tells by the main mode or by
// its own state whether it is its turn; for a drag it calls `PaneView::startDrag`.

#include "panes/paneview.h"

class MainWindow;

class PaneTool
{
public:
    enum Rank {
        Zooming,   // zooms by clicks, whatever tool is in hand
        Input,     // asks for points: two-point viewpoint, section, measuring, a sweep's path
        Walking,   // all of the perspective during a walk
        Creation,  // drags a shape into being
        Selection, // selects, and drags handles
        Camera,    // whatever is left moves the view
    };
    virtual ~PaneTool() = default;

    // True: the input is taken.
    virtual bool press(PaneView &, const PaneMouse &) { return false; }
    virtual bool move(PaneView &, const PaneMouse &) { return false; }        // while no drag runs
    virtual bool release(PaneView &, const PaneMouse &) { return false; }     // likewise
    virtual bool click(PaneView &, const PaneMouse &) { return false; }       // down to the one that took the press
    virtual bool doubleClick(PaneView &, const PaneMouse &) { return false; } // not taken, it counts as a press
    virtual bool wheel(PaneView &, const PaneMouse &, double /*steps*/) { return false; }
    virtual bool key(PaneView &, const QKeyEvent &) { return false; }
    /// Esc anywhere in the main window, while no drag runs.
    virtual bool escape() { return false; }

    /// Between the clicks of one gesture: undo, like Esc, takes back that alone.
    virtual bool isUnderWay() const { return false; }

    /// The pointer that tells what a press here would do; nothing leaves it to the next tool.
    virtual std::optional<QCursor> cursor(PaneView &, const PaneMouse &) { return {}; }
    /// Rubber bands and marks over the picture, in pane pixels; every tool is asked at every paint.
    virtual void paint(PaneView &, QPainter &) {}
};

/// The tool lives as long as the window.
void addPaneTool(MainWindow &window, PaneTool::Rank rank, std::unique_ptr<PaneTool> tool);
