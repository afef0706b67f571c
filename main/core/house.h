#pragma once
// What is where in this house? The one answer for whoever furnishes, papers, moves or walks, in drawn houses as in
// those from a floor plan. All is in the coordinates of the panes.

#include "engine/views.h"
#include "engine/walls.h"
#include "main/core/sceneobject.h"
#include "main/core/storeys.h"

#include <QPointF>
#include <optional>
#include <span>
#include <vector>

constexpr double HeadRoom = 1800;     // what leaves less free air is no place for a person
constexpr double FloorWidth = 1700;   // of what is drawn, both ways; what is narrower may be a table
constexpr double ClosetWidth = 700;   // of the narrowest floor
constexpr double TreadWidth = 150;    // of stairs; handrails are narrower
constexpr double StepHeight = 300;    // that one climbs without a thought
constexpr double TerraceHeight = 800; // from the garden to the floor of a house; what is higher is no floor
constexpr double RugHeight = 150;     // what ends so low above a floor is stood upon like it
constexpr double DeepestOnWall = 260; // clocks, lamps and air conditioners hang there, furniture stands before it

/// The free air over one place of the plan, between what bears and what covers: floors, ceilings and roofs, also while
/// they are hidden. Walls, furniture, rugs and lamps are neither.
struct Space {
    double floor = 0, ceiling = HUGE_VAL; // the sky is HUGE_VAL
    int bearer = -1;                      // the part of the floor, -1 the bare ground
};
/// From the lowest up, never empty. Whatever belongs to `without` is looked through.
std::vector<Space> spacesAt(const Vec3 &place, std::span<const SceneObject> without = {});
/// The one that stands nearest to this height with its floor, or around it.
Space spaceAt(const Vec3 &place, std::span<const SceneObject> without = {});
/// Whether people walk there: on floors, stairs, sills, decks and the ground, and over what lies flat on them. All else
/// is furniture, or stands in the way like it.
bool isWalkedOn(const PickHit &hit);
/// Of the placement base, in the chosen storey or else the level.
double baseHeight();
/// By a tab, or by a placement base that the user has raised.
bool isStoreyChosen();
/// Where the user works in the plan: in the chosen storey; without one, on the floor that he sees there, the uppermost.
Space workspaceAt(const Vec3 &place, std::span<const SceneObject> without = {});
/// Where something stands that is put onto or before what one sees there: below a carport, a canopy or a roof.
Space spaceBelow(const Vec3 &seen, std::span<const SceneObject> without = {});
/// In which a part stands; nothing outdoors. What lies on a roof belongs to that.
std::optional<Storey> storeyOf(const SceneObject &part);
/// How high something would stand that is put there: on the floor, or on the highest board or top that is no higher
/// than this. Whatever leaves room for a person below it, such as a tree, is looked through. The placement base takes
/// the place of the bare ground.
double standingHeight(const Space &space, const Vec3 &place, std::span<const SceneObject> without = {},
                      double highest = HUGE_VAL);
/// The same for what lies on the floor: only things count that are as a whole no higher above it than this, as rugs and
/// platforms are, and not the lowest board of a cupboard.
double groundHeight(const Space &space, const Vec3 &place, std::span<const SceneObject> without = {},
                    double highest = RugHeight);
/// Whether all that stands there leaves room for a seat below it, like a table.
bool hasRoomForSeat(const Space &space, const Vec3 &place, std::span<const SceneObject> without = {});
/// The same for stairs, in the space that was found there: they begin on a floor, never on other stairs. Over an
/// opening it is the floor around that; with a tab that of the chosen storey, else the one to which the stairs below
/// lead.
double stairsHeight(const Space &space, const Vec3 &place, bool followsTab, std::span<const SceneObject> without = {});
/// The nearest place around this one with a floor at its height, or no more than a step away from that.
std::optional<Vec3> floorNear(const Vec3 &place, std::span<const SceneObject> without = {});
/// Of the bare ground around the house, where the placement base is seen from there.
double gardenHeight();
/// Under a roof, and between walls.
bool isIndoors(const Vec3 &place);
/// So an eye is within a room, finished or not: there are walls, doors or windows around it at this height.
bool isBetweenWalls(const Vec3 &place);
/// Whether this place on a floor high up is for people: it has a railing, or is level with a room beside it.
bool isBalcony(const Vec3 &floor);
/// Just above the lowest floor on which one can stand there, or the ground. Things that are open as a level may be
/// looked at from below.
double lowestEyeAt(const Vec3 &place);

/// What a ray meets, in hidden levels and other storeys too: for what bears and covers, never for where one points.
std::vector<PickHit> wholeHouseAlong(const Ray &ray, std::span<const SceneObject> without = {});
/// What a pane shows along a line of sight, of whatever storey, the nearest first: that is what is meant there by a
/// click, a drop, a drag or a material, and nothing behind it. Glass is a thing like others. Only the roofs and
/// ceilings that the pane draws translucent come last, and whatever belongs to `without`, such as the thing in hand, is
/// looked through. Line drawings show what is covered, too: there the chosen storey comes first.
std::vector<PickHit> shownAlong(int pane, const Ray &ray, std::span<const SceneObject> without = {});
/// What a hand would touch at this pixel: the first of these.
std::optional<PickHit> touchedAt(int pane, QPointF pixel);
/// The floor plan's room that is seen there, behind furniture too, or that a line drawing shows.
std::optional<int> roomAt(int pane, QPointF pixel);

/// On a roof or a ceiling that this pane draws translucent: people look and reach through it.
bool isGhost(int pane, const PickHit &hit);
/// Of the kind that doors and windows open, in drawn houses, ready rooms and samples.
bool isWallShape(int model, int shape);
/// Such a shape, or a solid body that a floor-plan program has sent as a wall.
bool isWall(const PickHit &hit);
/// Or another wall that is lower than a person.
bool isRailing(const PickHit &hit);
bool isRoof(const PickHit &hit);
/// Or all else that has room for a person below it and is no floor, such as a carport.
bool isCover(const PickHit &hit, std::span<const SceneObject> without = {});
/// Whether one can climb the part itself; a room with stairs in it is none.
bool isStairs(int part);
/// Where one arrives on the floor above, in the part's own coordinates; nothing for what one can't climb.
std::optional<Vec3> headOfStairs(int part);
/// The door or window that was hit, whatever holds it.
std::optional<SceneObject> fittingOf(const PickHit &hit);
/// Lamps, fans and beams, which are hung up and never stand.
bool belongsToCeiling(int part);
/// It hangs in the air of a room, and nobody means it who points at the floor.
bool isOnCeilingLamp(const PickHit &hit);
/// Plants stand on their origin, and their lowest leaves hang below that.
bool standsOnRoot(const SceneObject &thing);
/// Lamps, leaves and blossoms, and the trees and bushes of a garden.
bool bearsNothing(const PickHit &hit);

/// The wall in which a door or window stands.
std::optional<WholeWall> wallOf(int fitting);
/// The doors and windows that pass through a wall, or through those of a room, a storey or a house, wherever they are
/// in the tree.
std::vector<int> fittingsIn(const SceneObject &object);

/// Of a point that counts in the part.
double heightOf(Vec3 point, int part);
/// Around the hit shape, in the coordinates of the panes.
Box3 boxOf(const PickHit &hit);
/// Its lesser measure over the plan; a piece of a floor is as wide as that (main/core/floors.h).
double widthOf(const PickHit &hit);

/// What a click on the hit selects first: a shape of the level or of its storeys, a wall, a door or window, also those
/// of a ready room, else the placed part.
SceneObject objectOf(const PickHit &hit);
/// The floor or ceiling of a ready room, where that takes the whole room. A further click there selects it.
std::optional<SceneObject> slabOfRoom(const PickHit &hit);
bool isOf(const SceneObject &object, const PickHit &hit);

/// Furniture, walls, doors and all else that a hand may take at once. What holds and covers them isn't: the ground,
/// floors, roofs, rooms, storeys and houses. Only who means those takes them.
bool isThing(const SceneObject &object);
/// Has a tab of its own. One that goes up or down takes the house along (parts/storeyheight.h).
bool isStorey(const SceneObject &object);
/// A room, a storey, a house or an element of one, such as its ceiling: all that is in it belongs to it.
bool isPiece(const SceneObject &object);
/// A room, a storey or a house, and no ceiling or porch of one.
bool hasInside(const SceneObject &object);
/// The own box, of a piece that of its walls: windows and doors jut out of them.
Box3 bodyOf(const SceneObject &object);
