#include "main/walk/warp.h"

#include "engine/motion.h"
#include "main/core/camera.h"
#include "main/core/viewgesture.h"
#include "main/mainwindow/actions.h"
#include "main/walk/floors.h"
#include "main/walk/frametimer.h"
#include "main/walk/methods.h"

namespace Walk
{
namespace
{

struct WalkWarp {
    View from, to;
    double start, seconds;
    bool landing;
    std::function<void()> then;
};
std::optional<WalkWarp> warp;

void start(const View &goal, double seconds, bool landing, std::function<void()> then)
{
    viewGesture().finish();
    warp = {currentView(), goal, Qmi_GetCurrentTime(), seconds, landing, std::move(then)};
    wake();
}

const AreaCommands commands([](Actions &, MainWindow &) { warp.reset(); });

} // namespace

void Ply_StartWarp(const View &goal, std::function<void()> then)
{
    start(goal, 1 / walkControl().WalkingSpeedRatio, false, std::move(then));
}

void startLanding(const View &goal) { start(goal, 1, true, {}); }

bool isWarping() { return warp.has_value(); }

bool isLanding() { return warp && warp->landing; }

View warpGoal() { return warp ? warp->to : currentView(); }

void cancelWarp() { warp.reset(); }

void finishWarp()
{
    if (const auto ended = std::exchange(warp, {})) {
        moveCamera(ended->to);
        Mai_ChangeFloorTabByHeight(ended->to.eye.z);
    }
}

bool warpStep()
{
    if (!warp)
        return false;
    if (const double share = (Qmi_GetCurrentTime() - warp->start) / warp->seconds; share < 1) {
        moveCamera(viewBetween(warp->from, warp->to, std::max(share, 0.0)));
        return true;
    }
    const std::function<void()> then = warp->then;
    finishWarp();
    if (then)
        then();
    return true;
}

} // namespace Walk
