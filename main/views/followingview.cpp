// A new design begins with a view of five metres. Until the user moves the camera himself, it steps back from there as
// far as what he builds needs: else he who draws in the plan has a bare wall beside it.

#include "engine/panelook.h"
#include "engine/views.h"
#include "main/core/camera.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/views/displaymodes.h"

namespace
{

Camera first, latest;
bool isUntouched = false; // a file brings a camera of its own, too

bool mayFollow()
{
    isUntouched = isUntouched && cameraOf() == latest;
    return isUntouched && !g_UndoInfo.IsRecording() && Qmi_GetScreenSize(PanePerspective).width() > 1;
}

void fit()
{
    if (!mayFollow())
        return;
    RX_MAIN::SetWallDisplayAttributes(); // the chosen storey may leave out others
    g_UndoInfo.EnterNoRecording();
    setCamera(first);
    if (!Qmi_ShowsWhole(PanePerspective))
        Qmi_ViewWholePerspective(WholeLevel, 0.9);
    g_UndoInfo.ExitNoRecording();
    if (const Camera now = cameraOf(); std::exchange(latest, now) != now)
        showViewChange(QME_UNDO_VIEW_PERS);
}

/// Who works in the perspective is left in peace while all is in sight.
void fitWhatHasGrown()
{
    if (mayFollow() && !Qmi_ShowsWhole(PanePerspective))
        fit();
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&events(), &ProgramEvents::sceneInitialized, &window, [] {
        first = latest = cameraOf();
        isUntouched = true;
    });
    QObject::connect(&events(), &ProgramEvents::historyChanged, &window, fitWhatHasGrown);
    QObject::connect(&events(), &ProgramEvents::layerChanged, &window, fit);
    // Queued: a step of work also takes off walls and roofs.
    QObject::connect(&window.panes(), &PaneArea::shownPanesChanged, &window, fit, Qt::QueuedConnection);
});

} // namespace
