// A new design begins with a view of five metres. Until the user moves the camera himself, it steps back from there as
// far as what he builds needs: else he who draws in the plan has a bare wall beside it.

#include "engine/panelook.h"
#include "engine/views.h"
#include "main/core/camera.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/views/displaymodes.h"

namespace
{

Camera first, latest;
bool isUntouched = false; // a file brings a camera of its own, too

void follow()
{
    if (!isUntouched || g_UndoInfo.IsRecording())
        return;
    isUntouched = cameraOf() == latest;
    if (!isUntouched || Qmi_GetScreenSize(PanePerspective).width() <= 1)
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

const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&events(), &ProgramEvents::sceneInitialized, &window, [] {
        first = latest = cameraOf();
        isUntouched = true;
    });
    for (const auto changes : {&ProgramEvents::historyChanged, &ProgramEvents::layerChanged})
        QObject::connect(&events(), changes, &window, follow);
});

} // namespace
