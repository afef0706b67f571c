#pragma once
// Where does this thing go when one points there? The one answer for what is dropped and for what is dragged.

#include "main/core/fittings.h"
#include "main/core/holding.h"

#include <QPointF>
#include <functional>

struct PaneSpot {
    int pane = -1;
    QPointF position; // pane pixels
};

/// What a part is made for: to stand, to hang, or to be built into a wall.
enum class Mount {
    Standing, // on what is under the pointer, or on the base plane
    Hanging,  // from the ceiling there
    Flat,     // like Standing, but on a wall where one is
    OnWall,   // the same, and in the plan on the nearest wall
    InWall,   // there: a door on the floor, a window at the pointer's height
};
/// Pictures and clocks are thin, shelves and air conditioners long and low.
bool isMadeForWalls(const Box3 &box);

/// Moves a new part there, and turns it with the wall that it touches. Gives the place of the wall that is to open for
/// it.
std::optional<Vec3> putWherePointed(const PaneSpot &spot, const SceneObject &part, Mount mount);

/// How the mouse holds a thing that it drags, and how that stood or hung at the press.
struct Grip {
    Grip(const SceneObject &part, const Vec3 &point, const Rest &rest);

    Vec3 held;        // where it was taken, in its own coordinates
    Vec3 fromMiddle;  // the way there from the middle of its foot
    double cover = 0; // so far from the eye one looks through all: something was before the thing
    Rest rest;
    Box3 box;
    double storey; // the floor there, or behind the facade on which it hangs
    Vec3 origin;
    bool wasAtWall;                        // with its back
    std::vector<Placement> former{};       // where the mouse took it from before, the latest first
    std::span<const SceneObject> passed{}; // nothing of it is in the way: the thing, and all that stands on it
    std::function<Vec3(const Vec3 &way)> snapped{};
};
/// In the plan it goes as far as the pointer, as if it was taken by its middle; elsewhere the point at which it was
/// taken stays under the pointer as far as walls and floors let it. It turns only where it doesn't fit as it stands, or
/// when it comes from its wall to another one.
void dragWherePointed(const PaneSpot &spot, const SceneObject &part, const Grip &grip);

/// From a side of the part to the wall, door or window that it faces; infinite without one. `half` leads to that side
/// from the middle.
double roomBeyond(const SceneObject &part, const Vec3 &half);
/// The back is the side of higher Y.
bool hasBackToWall(const SceneObject &part);
/// On which a door stands at this place of the wall.
double floorAtWall(const WallFrame &wall, const Vec3 &place, std::span<const SceneObject> without);
/// Makes stairs reach from the floor where they stand to the one above. Nothing else changes.
void leadUpstairs(const SceneObject &part);
