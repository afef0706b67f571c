#include "main/walk/floors.h"

#include "engine/angles.h"
#include "engine/motion.h"
#include "engine/scene.h"
#include "main/core/camera.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/layers.h"
#include "main/walk/doors.h"
#include "main/walk/headturns.h"
#include "main/walk/methods.h"
#include "main/walk/playback.h"
#include "main/walk/walking.h"
#include "main/walk/warp.h"

#include <QScopedValueRollback>
#include <functional>

namespace Walk
{
namespace
{

constexpr double OnTheFloor = 100;   // a finished floor lies a little above or below the base of its storey
constexpr double HighestFloor = 300; // above the base of its storey
constexpr double AtEyeHeight = 500;  // so exactly stands who stands on a floor
constexpr double SteepestLook = 80;
const Vec3 Down(0, 0, -1);

bool following = false;

bool tabsFollow() { return g_LayerMode == FloorLayers && hasReadyHouse() && groundFloor(); }

/// The nearest free places first, if possible on this side of all walls.
std::optional<Vec3> freePlaceNear(const Vec3 &eye, double farthest, const std::function<bool(Vec3 &)> &standAt)
{
    constexpr int Stride = 300;
    std::optional<Vec3> behindWall;
    for (int way = Stride; way <= farthest; way += Stride)
        for (int angle = 0; angle < 360; angle += 30) {
            const Vec3 aside = unitVector(0, angle);
            Vec3 place = eye + aside * double(way);
            if (!standAt(place))
                continue;
            if (distanceAlong(eye, aside).value_or(HUGE_VAL) > way)
                return place;
            if (!behindWall)
                behindWall = place;
        }
    return behindWall;
}

/// The eye of one who lets himself down onto the floor that lies nearest to this height. Where he would stand on a
/// table, in a wall or in a tree, it is the nearest free place beside it.
Vec3 standingNear(Vec3 eye, double height)
{
    constexpr double Farthest = 3000;
    const bool knowsFloors = tabsFollow();
    const auto standAt = [&](Vec3 &place) {
        const Space space = spaceAt({place.x, place.y, height});
        place.z = space.floor + Qmi_GetTall();
        return (!knowsFloors || space.floor < height + HighestFloor || isStairs(space.bearer)) && hasRoom(place);
    };
    return standAt(eye) ? eye : freePlaceNear(eye, Farthest, standAt).value_or(eye);
}

Storey storeyHere(double height)
{
    const Vec3 eye = currentView().eye;
    return *storeyAt({eye.x, eye.y, height});
}

/// Of a drawn house, which gets new parts in the same storey as before the walk. Of several layers at one height the
/// chosen one is meant; what was drawn outside all of them has the tab of the whole house.
void showTabAt(double eyeZ)
{
    const double foot = eyeZ - Qmi_GetTall() + OnTheFloor;
    const Storey storey = storeyHere(foot);
    const auto chosen = storeyWith(g_PlacementLayer);
    const bool isChosen = chosen && chosen->base == storey.base;
    RX_UICTL::showTab(storey.base > foot ? 0 : isChosen ? chosen->part : storey.part);
}

void walkOn(const Storey &storey)
{
    const QList<RX_UICTL::Layer> &layers = RX_UICTL::placementLayers();
    const QScopedValueRollback own(following, true);
    RX_UICTL::SelectWizardParts(int(std::ranges::find(layers, storey.part, &RX_UICTL::Layer::part) - layers.begin()));
    Qmi_SetWalkHeight(walkBaseHeight());
}

/// The user has chosen a floor tab.
void goToStorey()
{
    if (following || g_MainMode != ModeWalkThrough)
        return;
    if (!tabsFollow()) {
        if (!drawsStoreys() || !walksOnFloors())
            return;
        Ply_ResetPlayState();
        View view = warpGoal();
        view.eye = standingNear(view.eye, heightOf({}, MDL_MAIN::GetAllocateParts()));
        return startLanding(aimedAfterLanding(view));
    }
    Qmi_SetWalkHeight(walkBaseHeight());
    if (walksOnFloors()) {
        Ply_ResetPlayState();
        View view = warpGoal();
        const auto storey = storeyWith(g_WalkFloorLayer);
        if (storey && storeyAt(view.eye)->house != storey->house) { // in the middle of the other house
            const Box3 rooms = SceneObject::Part(storey->part).viewBox();
            view.eye = {(rooms.min.x + rooms.max.x) / 2, (rooms.min.y + rooms.max.y) / 2, view.eye.z};
        }
        startLanding(SetTouchDownPosition(view));
    }
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&events(), &ProgramEvents::layerChanged, &window, goToStorey);
});

} // namespace

std::optional<double> distanceAlong(const Vec3 &from, const Vec3 &direction)
{
    const std::vector<PickHit> hits = pickEverywhere({from, direction});
    const PickHit *const hit = behindCurtain(hits);
    return hit ? std::optional(hit->distance) : std::nullopt;
}

bool hasRoom(const Vec3 &eye, double toWall)
{
    constexpr double Above = 200, Leaves = 125;
    const double body = Qmi_GetTall() - RugHeight;
    if (distanceAlong(eye + Down * body, -Down).value_or(HUGE_VAL) < body + Above)
        return false;
    for (int angle = 0; angle < 360; angle += 45)
        for (const auto &[height, least] : {std::pair(1.0, toWall), {0.7, Leaves}, {0.35, Leaves}})
            if (const Vec3 from = eye + Down * (Qmi_GetTall() * (1 - height));
                distanceAlong(from, unitVector(0, angle)).value_or(HUGE_VAL) < least)
                return false;
    return true;
}

void chooseFirstStorey()
{
    g_WalkFloorLayer = -1;
    Qmi_SetWalkHeight(0);
    if (!tabsFollow())
        return;
    const Vec3 eye = currentView().eye;
    const auto chosen = storeyWith(g_PlacementLayer);
    walkOn(chosen ? *chosen : distanceAlong(eye, -Down) ? *storeyAt(eye) : *groundFloor(eye));
}

double walkBaseHeight()
{
    if (!tabsFollow())
        return 0;
    const auto chosen = storeyWith(g_WalkFloorLayer);
    return chosen ? chosen->base : groundFloor(currentView().eye)->base;
}

double heightOverFloor(const View &view) { return std::abs(view.eye.z - Qmi_GetTall() - spaceAt(view.eye).floor); }

View SetTouchDownPosition(View view)
{
    // In a drawn house, who is in a room or stands on a floor stays there; who hovers comes down to the ground.
    const bool stays = !tabsFollow() && (heightOverFloor(view) < AtEyeHeight || isBetweenWalls(view.eye));
    const double height = stays ? spaceAt(view.eye).floor : walkBaseHeight();
    view.eye = standingNear(view.eye, height);
    Qmi_SetPanning(0, 0);
    return aimedAfterLanding(view);
}

View besideThings(View view)
{
    constexpr double AtWall = 150, Farthest = 3000, SameFloor = 200; // nearer to a wall comes nobody who walks
    const double floor = spaceAt(view.eye).floor;
    const auto standAt = [floor](Vec3 &place) {
        place.z = spaceAt({place.x, place.y, floor}).floor + Qmi_GetTall();
        return std::abs(place.z - Qmi_GetTall() - floor) < SameFloor && hasRoom(place);
    };
    if (!hasRoom(view.eye, AtWall))
        view.eye = freePlaceNear(view.eye, Farthest, standAt).value_or(view.eye);
    return view;
}

std::optional<View> insideStart(View view, const Vec3 &lookedAt)
{
    constexpr double Around = 3000, Farthest = 9000, SameStorey = 2000, WideView = 3500;
    const double present = toAngles(view).direction + 180;
    Vec3 direction;
    // He does not begin before a wall: the present direction if that is free, else the one that shows most.
    const auto lookAround = [&](const Vec3 &eye) {
        const auto freeWay = [&eye](double angle) { return distanceAlong(eye, unitVector(0, angle)).value_or(0); };
        double best = present, widest = freeWay(present);
        for (int turn = 15; turn < 360 && widest < WideView; turn += 15)
            if (const double way = freeWay(present + turn); way > widest) {
                best = present + turn;
                widest = way;
            }
        direction = unitVector(0, best);
        return widest;
    };
    double neededView = WideView;
    const auto standAt = [&](Vec3 &place) {
        const Space space = spaceAt({place.x, place.y, lookedAt.z});
        place.z = space.floor + Qmi_GetTall();
        return std::abs(space.floor - lookedAt.z) < SameStorey && hasRoom(place) && isBetweenWalls(place) &&
               lookAround(place) >= neededView;
    };
    std::optional<Vec3> eye = lookedAt;
    if (!standAt(*eye))
        eye = freePlaceNear(*eye, Around, standAt);
    neededView = 0;
    if (!eye)
        eye = freePlaceNear(lookedAt, Farthest, standAt);
    if (!eye)
        return {};
    lookAround(*eye);
    view.eye = *eye;
    view.direction = direction;
    view.bank = 0;
    return view;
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
    if (!walksOnFloors() || !tabsFollow())
        return Ply_SelectFloorByHeight(eyeZ);
    const double foot = eyeZ - Qmi_GetTall();
    const Storey storey = storeyHere(eyeZ);
    const bool isInGarden = foot < storey.base && storey.part == groundFloor(currentView().eye)->part; // from a balcony
    if (isInGarden || std::abs(foot - storey.base) < OnTheFloor)
        walkOn(storey);
}

void Ply_SelectFloorByHeight(double z)
{
    if (!isWalking() || !walksOnFloors() || !groundFloor())
        return;
    if (tabsFollow())
        walkOn(storeyHere(z));
    else if (drawsStoreys())
        showTabAt(z);
}

} // namespace Walk
