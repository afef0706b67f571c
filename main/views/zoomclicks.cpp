// Zooming by clicks, and by frames in the plan and the elevations. It lies over whatever tool is in hand, which goes on
// afterwards, and leaves the selection alone.

#include "main/core/camera.h"
#include "main/core/panetool.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"
#include "main/views/cameramoves.h"
#include "main/views/cursors.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace
{

constexpr double ClickZoom = 2;
constexpr double SmallestFrame = 8; // pixels; a smaller one isn't meant, and counts as a click

void setZoom(ZoomClick mode)
{
    ZoomClickMode = mode;
    RX_UICTL::ChangeMode(g_MainMode);
}

/// False when it isn't on.
bool stopZooming()
{
    const bool zooms = ZoomClickMode != ZoomOff;
    if (zooms)
        setZoom(ZoomOff);
    return zooms;
}

/// The middle of the frame comes to the middle of the pane.
void zoomTo(const PaneView &view, const QRectF &frame)
{
    const int pane = view.pane();
    const QPointF middle = QRectF(view.rect()).center();
    double factor = ZoomClickMode == ZoomIn ? ClickZoom : 1 / ClickZoom;
    if (std::max(frame.width(), frame.height()) > SmallestFrame)
        factor = 1 / std::max(frame.width() / view.width(), frame.height() / view.height());
    changeView(pane == PanePerspective ? QME_UNDO_VIEW_PERS : QME_UNDO_VIEW_ORTHO, [&] {
        if (pane == PanePerspective)
            VIW_MAIN::PanPerspective(cameraOf(), pointUnder(pane, frame.center()), frame.center(), middle);
        else
            VIW_MAIN::Scroll(pane, frame.center(), middle);
        VIW_MAIN::ZoomAt(pane, middle, factor);
    });
}

class ZoomTool : public PaneTool
{
public:
    bool press(PaneView &view, const PaneMouse &mouse) override;
    bool doubleClick(PaneView &view, const PaneMouse &mouse) override { return press(view, mouse); }
    bool escape() override { return stopZooming(); }
    std::optional<QCursor> cursor(PaneView &view, const PaneMouse &) override
    {
        if (!takes(view) || view.isDragging())
            return {};
        return paneCursor(ZoomClickMode == ZoomIn ? u"view/zoom-in"_s : u"view/zoom-out"_s);
    }
    void paint(PaneView &view, QPainter &painter) override;

private:
    class Frame;
    static bool takes(const PaneView &view)
    {
        const bool isWalking = inMode(ModeWalkThrough) && view.pane() == PanePerspective;
        return ZoomClickMode != ZoomOff && !isWalking;
    }
    int m_pane = -1; // in which a frame is drawn
    QRectF m_frame;
};

class ZoomTool::Frame : public PaneDrag
{
public:
    Frame(PaneView &view, ZoomTool &tool) : m_view(view), m_tool(tool) {}
    void move(const PaneMouse &mouse) override
    {
        const bool frames = mouse.isMoving() && ZoomClickMode == ZoomIn && m_view.pane() != PanePerspective;
        m_tool.m_pane = frames ? m_view.pane() : -1;
        m_tool.m_frame = QRectF(mouse.position - mouse.fromPress, mouse.position).normalized();
        m_view.update();
    }
    void release(const PaneMouse &mouse) override
    {
        move(mouse);
        const bool frames = m_tool.m_pane >= 0;
        cancel();
        if (frames || !mouse.isMoving())
            zoomTo(m_view, frames ? m_tool.m_frame : QRectF(mouse.position, QSizeF(0, 0)));
    }
    void cancel() override
    {
        m_tool.m_pane = -1;
        m_view.update();
    }

private:
    PaneView &m_view;
    ZoomTool &m_tool;
};

bool ZoomTool::press(PaneView &view, const PaneMouse &mouse)
{
    if (!takes(view) || mouse.button != Qt::LeftButton)
        return false;
    view.startDrag(std::make_unique<Frame>(view, *this));
    return true;
}

void ZoomTool::paint(PaneView &view, QPainter &painter)
{
    if (m_pane != view.pane())
        return;
    QColor colour = view.palette().color(QPalette::Highlight);
    painter.setPen(colour);
    colour.setAlpha(30);
    painter.setBrush(colour);
    painter.drawRect(m_frame);
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    addPaneTool(window, PaneTool::Zooming, std::make_unique<ZoomTool>());
    actions.onEach("BothViewChange", [](int mode) { setZoom(mode == ZoomClickMode ? ZoomOff : ZoomClick(mode)); });
    // Whoever takes the panes for himself ends it.
    QObject::connect(&events(), &ProgramEvents::cancelViewInputModes, &window, stopZooming);
    QObject::connect(&events(), &ProgramEvents::modeChanged, &window, [](MainMode former) {
        if (g_MainMode != former && !isSelecting())
            stopZooming();
    });
});

} // namespace
