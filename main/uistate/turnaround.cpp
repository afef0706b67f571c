#include "main/uistate/turnaround.h"

#include "engine/engineaside.h"
#include "engine/motion.h"
#include "engine/panelook.h"
#include "engine/scene.h"
#include "main/core/changes.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"

#include <numbers>

namespace
{

constexpr int steps = 120;
constexpr double seconds = 5;

/// How much of the picture the house may fill, so that its corners stay in it all the way round.
double fillFor(const View &fitted)
{
    const double farness = fitted.distance / std::max(fitted.eye.z, 2000.0);
    const double fill = fitted.fieldOfView > 55    ? 0.946225 - farness * 0.02668
                        : fitted.fieldOfView >= 45 ? 0.921437 - farness * 0.02139
                                                   : 0.849987 - farness * 0.01434;
    return std::clamp(std::abs(fill), 0.1, 1.0);
}

/// The level view from the front left that shows the whole scene.
View startView()
{
    const EngineAside aside;
    View view;
    Qmi_GetView(CurrentView, 0, view);
    Qmi_SetProjectionMode(CurrentView, 0, PerspectiveView);
    Qmi_SetView2(CurrentView, 0, {.direction = -135, .fieldOfView = view.fieldOfView, .name = view.name});
    Qmi_ViewWholePerspective(WholeScene);
    Qmi_GetView(CurrentView, 0, view);
    Qmi_ViewWholePerspective(WholeScene, fillFor(view));
    Qmi_GetView(CurrentView, 0, view);
    return view;
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&events(), &ProgramEvents::documentReplaced, &window, [] {
        const NoChange bookkeeping;
        RX_UICTL::DeleteTurnAroundPath();
        RX_UICTL::BuildTurnAroundPath();
    });
});

} // namespace

int RX_UICTL::FindTurnAroundPath()
{
    const std::vector<ViewName> paths = Qmi_GetViewNames(ViewPaths);
    const auto found = std::ranges::find(paths, g_TurnAroundPathName, &ViewName::name);
    return found == paths.end() ? -1 : found->index;
}

void RX_UICTL::DeleteTurnAroundPath()
{
    if (const int path = FindTurnAroundPath(); path >= 0)
        Qmi_DeleteLead(path);
}

int RX_UICTL::BuildTurnAroundPath()
{
    View view = startView();
    const Vec3 centre = view.eye + view.distance * view.direction;
    const double first = std::atan2(view.direction.y, view.direction.x);
    const auto turnTo = [&](int step) {
        const double angle = first - step % steps * 2 * std::numbers::pi / steps;
        view.direction = {std::cos(angle), std::sin(angle), 0};
        view.eye = centre - view.distance * view.direction;
    };

    const int path = Qmi_CreateLead();
    view.name = g_TurnAroundPathName;
    turnTo(0);
    Qmi_SetView(path, Qmi_CreateView(path), view);
    view.name.clear();
    for (int step = 1; step <= steps; ++step) {
        turnTo(step);
        Qmi_InsertViewWithTime(path, view, seconds / steps);
    }
    return path;
}
