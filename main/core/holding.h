#pragma once
// What holds a thing, and how high does it stand or hang here? The one answer for all that is dropped, dragged, moved
// by keys, exchanged or pasted. Nothing is stored for it. All is in the coordinates of the panes.

#include "engine/views.h"
#include "main/core/house.h"
#include "main/core/sceneobject.h"
#include "main/core/wallsection.h"

#include <array>
#include <span>
#include <vector>

/// What a thing would fall without. What belongs to the ceiling never stands.
struct Hold {
    enum Kind { None, Standing, Hanging, OnWall } kind = None;
    std::vector<PickHit> by{}; // all that touch it alike; of what nothing touches the walls around it
    double depth = 0;          // by which it reaches into what it stands on, like a tree into the lawn
};
Hold holdOf(const SceneObject &thing);
/// The nearest walls around a place in a room, such as that of a lamp without a ceiling; none where it is open.
std::vector<PickHit> wallsAround(const Vec3 &place, std::span<const SceneObject> without);

/// Its box from where it stands on.
Box3 standingBox(const SceneObject &thing);
/// Where something with this box touches the floor: the middle, and four points around it.
std::array<Vec3, 5> footPoints(const Box3 &box);
/// The outermost points with which it touches the floor: of a tree those of its trunk, of a table those of its legs.
std::vector<Vec3> feetOf(const SceneObject &thing);
/// Its standing box, only as wide as these are apart: a terrace may end below the crown of a tree.
Box3 footprintOf(const SceneObject &thing);

/// How a thing rests where it is, so that it can do the same at another place.
struct Rest {
    enum On {
        Nothing, // at a height that the user has given it
        Floor,   // or on a rug; it goes under a table
        Storey,  // like stairs, also where its floor is open
        Furniture,
        Slope, // as steep as that
        Ceiling,
        Wall, // which may be another one there
    } on = Nothing;
    double depth = 0;        // in what it stands on, or below the ceiling
    bool followsTab = false; // from the garden into the chosen storey, but not out of another one
};
/// `without` moves together with it.
Rest restOf(const SceneObject &thing, const Hold &hold, std::span<const SceneObject> without);
/// How far up something that stands in this box has to go for it, over the place where it is now.
double liftTo(const Rest &rest, const Box3 &box, std::span<const SceneObject> without);

/// Where the top of something with this box hangs, also below a slope. A room without a ceiling ends with its walls,
/// however high the roof is.
double hangingHeight(const Box3 &box, const Space &space, std::span<const SceneObject> without);
/// Of the walls around the place, as far up as they stand on each other: a hall may be two storeys high.
std::optional<double> topOfWallsAround(Vec3 place, double highest, std::span<const SceneObject> without);

/// Solar panels: they lie on roofs, however steep these are, and go with them.
bool isForRoofs(const SceneObject &thing);
/// Puts the middle of its underside there. On a slope its front looks down that, unless it was turned before.
void lieOn(const SceneObject &thing, const Vec3 &point, const Vec3 &normal);
/// The same on what is below it now.
void lieThere(const SceneObject &thing);
/// Whether it lies flat on something, however steep that is.
bool liesOnSurface(const SceneObject &thing);
/// The way over the plan, up or down the slope on which it lies.
Vec3 alongSlope(const SceneObject &thing, const Vec3 &way);
/// Whether a panel would lie whole on its roof after this way, and on nothing else there, such as another panel.
bool liesWhole(const SceneObject &panel, const Vec3 &way, std::span<const SceneObject> without);
/// The shortest way to such a place, up to so far; nothing where the roof is full.
std::optional<Vec3> wayOnRoof(const SceneObject &panel, double farthest, std::span<const SceneObject> without);

/// Turns the part's front there, which is its side of lower Y.
void turnFront(const SceneObject &part, const glm::dvec2 &out);
/// With its back to the wall that is there now, or to the nearest one, at the height where it is. Nothing happens where
/// no wall is in sight.
void hangOnNearestWall(const SceneObject &part);
