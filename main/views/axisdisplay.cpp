#include "main/views/axisdisplay.h"

#include "main/core/panetool.h"
#include "main/foundation/events.h"
#include "main/foundation/grid.h"
#include "main/foundation/settings.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "panes/axisindicator.h"

bool AxisIndicatorShown = true;

namespace
{
class AxisDisplay : public PaneTool
{
    void paint(PaneView &view, QPainter &painter) override
    {
        constexpr int Room = AxisIndicatorRadius + 2;
        if (AxisIndicatorShown && std::min(view.width(), view.height()) > 3 * Room)
            paintAxisIndicator(painter, QPointF(Room + 0.5, view.height() - Room - 0.5), view.pane(),
                               view.pane() == PanePerspective ? PersAxis : -1);
    }
};

void readSetting() { AxisIndicatorShown = Settings::AxisDisplay.value() == 1; }

/// In which drags move in the perspective.
void connectPlanes(Actions &actions, MainWindow &window)
{
    actions.onEach("PersAxisSetMenu", [](int plane) {
        PersAxis = plane;
        RX_MAIN::RedrawPane(PanePerspective); // its axis mark shows the plane
    });
    QObject::connect(&events(), &ProgramEvents::modeChanged, &window,
                     [&] { actions.check({"PersAxisSetMenu", PersAxis}); });
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    connectPlanes(actions, window);
    addPaneTool(window, PaneTool::Camera, std::make_unique<AxisDisplay>());
    readSetting();
    QObject::connect(&events(), &ProgramEvents::settingsChanged, &window, [] {
        readSetting();
        RX_MAIN::RedrawAllPanes();
    });
});
} // namespace
