// A new design begins with a view of five metres. Until the user has moved the camera himself, the perspective steps
// back whenever what he builds outgrows it: else he who draws in the plan has a bare wall beside it.

#include "engine/panelook.h"
#include "engine/views.h"
#include "main/core/camera.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"

namespace
{

std::optional<Camera> leftAt; // nothing once the user has taken it over, or a file has brought its own

void stepBack()
{
    if (g_UndoInfo.IsRecording() || !leftAt)
        return;
    if (cameraOf() != *leftAt)
        return leftAt.reset();
    if (Qmi_GetScreenSize(PanePerspective).width() <= 1 || Qmi_ShowsWhole(PanePerspective))
        return;
    g_UndoInfo.EnterNoRecording();
    Qmi_ViewWholePerspective(WholeLevel, 0.9);
    g_UndoInfo.ExitNoRecording();
    leftAt = cameraOf();
    showViewChange(QME_UNDO_VIEW_PERS);
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&events(), &ProgramEvents::sceneInitialized, &window, [] { leftAt = cameraOf(); });
    QObject::connect(&events(), &ProgramEvents::historyChanged, &window, stepBack);
});

} // namespace
