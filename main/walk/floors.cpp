#include "main/walk/floors.h"

#include "engine/angles.h"
#include "engine/motion.h"
#include "engine/scene.h"
#include "main/core/camera.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/layers.h"
#include "main/walk/headturns.h"
#include "main/walk/methods.h"
#include "main/walk/playback.h"
#include "main/walk/walking.h"
#include "main/walk/warp.h"

#include <QScopedValueRollback>

namespace Walk
{
namespace
{

constexpr double OnTheFloor = 100;   // a finished floor lies a little above or below the base of its storey
constexpr double HighestFloor = 300; // above the base of its storey
constexpr double SteepestLook = 80;
const Vec3 Down(0, 0, -1);

bool following = false;

/// The interiors from the lowest up.
std::vector<int> storeys()
{
    std::vector<int> parts;
    if (g_LayerMode == FloorLayers && hasFloorPlan())
        std::ranges::copy_if(g_InteriorLayers, std::back_inserter(parts), [](int part) { return part >= 0; });
    return parts;
}

double baseOf(int part)
{
    Vec3 origin(0);
    Qmi_TransferPoints({&origin, 1}, part, EditSelection.CurrentParts);
    return origin.z;
}

int groundFloor() { return g_InteriorLayers[1] >= 0 ? g_InteriorLayers[1] : storeys().front(); }

int storeyAround(double z)
{
    const std::vector<int> all = storeys();
    const auto found = std::find_if(all.rbegin(), all.rend(), [z](int part) { return z > baseOf(part); });
    return found == all.rend() ? all.front() : *found;
}

/// Nothing touches the head of one whose eye is there, and nothing hangs just above it.
bool hasRoom(const Vec3 &eye)
{
    constexpr double Beside = 250, Above = 200;
    const double body = Qmi_GetTall() - 1;
    if (distanceAlong(eye + Down * body, -Down).value_or(HUGE_VAL) < body + Above)
        return false;
    for (int angle = 0; angle < 360; angle += 45)
        if (distanceAlong(eye, unitVector(0, angle)).value_or(HUGE_VAL) < Beside)
            return false;
    return true;
}

/// The eye of one who lets himself down from this point. Where he would stand on a table, in a wall or in a tree, it is
/// the nearest free place beside it, if possible on this side of all walls.
Vec3 standingBelow(const Vec3 &from, double base)
{
    constexpr int Stride = 300, Farthest = 3000;
    const bool knowsFloors = !storeys().empty();
    const auto standAt = [&](Vec3 point, bool &free) {
        const std::vector<PickHit> hits = Qmi_Select(EditSelection.CurrentParts, {point, Down});
        const double floor = hits.empty() ? base : point.z - hits.front().distance;
        point.z = floor + Qmi_GetTall();
        free = (!knowsFloors || floor < base + HighestFloor || isStairs(hits.front().part)) && hasRoom(point);
        return point;
    };
    bool free = false;
    const Vec3 below = standAt(from, free);
    if (free)
        return below;
    std::optional<Vec3> behindWall;
    for (int way = Stride; way <= Farthest; way += Stride)
        for (int angle = 0; angle < 360; angle += 30) {
            const Vec3 aside = unitVector(0, angle), eye = standAt(from + aside * double(way), free);
            if (free && distanceAlong(from, aside).value_or(HUGE_VAL) > way)
                return eye;
            if (free && !behindWall)
                behindWall = eye;
        }
    return behindWall.value_or(below);
}

void walkOn(int storey)
{
    const QList<RX_UICTL::Layer> &layers = RX_UICTL::placementLayers();
    const QScopedValueRollback own(following, true);
    RX_UICTL::SelectWizardParts(int(std::ranges::find(layers, storey, &RX_UICTL::Layer::part) - layers.begin()));
    Qmi_SetWalkHeight(walkBaseHeight());
}

/// The user has chosen a floor tab.
void goToStorey()
{
    if (following || g_MainMode != ModeWalkThrough || storeys().empty())
        return;
    Qmi_SetWalkHeight(walkBaseHeight());
    if (walksOnFloors()) {
        Ply_ResetPlayState();
        startLanding(SetTouchDownPosition(warpGoal()));
    }
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&events(), &ProgramEvents::layerChanged, &window, goToStorey);
});

} // namespace

std::optional<double> distanceAlong(const Vec3 &from, const Vec3 &direction)
{
    const std::vector<PickHit> hits = pickEverywhere({from, direction});
    return hits.empty() ? std::nullopt : std::optional(hits.front().distance);
}

bool mayBeFloor(double z, int part)
{
    constexpr double LowestFloor = 200; // of a balcony, below the base of its storey
    const std::vector<int> all = storeys();
    return all.empty() || isStairs(part) || z < baseOf(groundFloor()) + HighestFloor ||
           std::ranges::any_of(
               all, [z](int storey) { return z > baseOf(storey) - LowestFloor && z < baseOf(storey) + HighestFloor; });
}

void chooseFirstStorey()
{
    g_WalkFloorLayer = -1;
    Qmi_SetWalkHeight(0);
    if (storeys().empty())
        return;
    const Vec3 eye = currentView().eye;
    const int chosen = interiorOfLayer(g_PlacementLayer);
    walkOn(chosen >= 0 ? chosen : distanceAlong(eye, -Down) ? storeyAround(eye.z) : groundFloor());
}

double walkBaseHeight()
{
    if (storeys().empty())
        return 0;
    const int storey = interiorOfLayer(g_WalkFloorLayer);
    return baseOf(storey >= 0 ? storey : groundFloor());
}

View SetTouchDownPosition(View view)
{
    const double tall = Qmi_GetTall(), base = walkBaseHeight();
    Box3 scene;
    Qmi_GetCurrentBoundary(scene);
    // An eye above a hand-drawn house would land on its roof.
    if (!storeys().empty() || view.eye.z > scene.max.z)
        view.eye.z = base + tall;
    view.eye = standingBelow(view.eye, base);
    Qmi_SetPanning(0, 0);
    return aimedAfterLanding(view);
}

View aimedAfterLanding(View view)
{
    Box3 scene;
    Qmi_GetCurrentBoundary(scene);
    const bool beside = scene.max.z > scene.min.z && (view.eye.z > scene.max.z || view.eye.z < scene.min.z);
    view.bank = 0;
    if (!beside)
        return withPitch(view, 0);
    view = lookingAt(view, (scene.min + scene.max) / 2.0);
    return withPitch(view, std::clamp(pitchOf(view), -SteepestLook, SteepestLook));
}

void Mai_ChangeFloorTabByHeight(double eyeZ)
{
    if (!walksOnFloors())
        return;
    const std::vector<int> all = storeys();
    const double foot = eyeZ - Qmi_GetTall();
    const auto found =
        std::ranges::find_if(all, [foot](int part) { return std::abs(foot - baseOf(part)) < OnTheFloor; });
    if (found != all.end())
        walkOn(*found);
    else if (!all.empty() && foot < baseOf(groundFloor()) && storeyAround(eyeZ) == groundFloor())
        walkOn(groundFloor()); // from a balcony down into the garden
}

void Ply_SelectFloorByHeight(double z)
{
    if (isWalking() && walksOnFloors() && !storeys().empty())
        walkOn(storeyAround(z));
}

} // namespace Walk
