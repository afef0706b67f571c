#pragma once
// Doors and windows, and the walls that they pass through. Nothing is stored for it: the fitting is asked, wherever it
// and the walls are in the tree.

#include "engine/views.h"
#include "engine/walls.h"
#include "main/core/sceneobject.h"

#include <functional>

constexpr double UsualLintel = 2030; // above the floor: the heads of doors and windows
using Corners = std::array<Vec3, 8>; // of a box, in the coordinates of the panes

/// A wall, and what stands where in fractions of its length, thickness and height.
class WallFrame
{
public:
    explicit WallFrame(const WholeWall &wall);

    const WholeWall &wall() const { return m_wall; }
    const Corners &corners() const { return m_corners; }
    const Vec3 &size() const { return m_size; } // as it stands there, in mm
    Box3 boxOf(const Corners &corners) const;
    /// A thin door need not hit a thin wall exactly: half a thickness beside it is near enough, or this reach in mm.
    bool holds(const Corners &corners, double reach = 0) const;
    /// The same, but it may be past the ends of the wall, or above or below it.
    bool isInLine(const Corners &corners, double reach) const;
    /// The one that was cut for what passes through there; -1 none.
    int openingOf(const Corners &corners) const;
    bool isParallelTo(const WallFrame &other) const;
    Corners cornersOf(const WallOpening &hole) const;
    /// How far the ray goes until it passes through an opening.
    std::optional<double> wayToOpening(const Ray &ray) const;

private:
    WholeWall m_wall;
    glm::dmat4 m_fromView;
    Corners m_corners;
    Vec3 m_size;
};

WallOpening openingFor(const Box3 &boxInWall);
/// Moves a stretch of the wall to where the wall is; false when it is longer than that.
bool bringInside(double &from, double &to);

/// The wall that a shape is, or those of a part and of everything below it.
std::vector<WholeWall> wallsOf(const SceneObject &object);
std::vector<WallFrame> framesOf(const std::vector<WholeWall> &walls);

/// The number of the wall, and of all of these that stand back to back with it: a lining, a skirting board, an outer
/// wall, the wall of the next room, or another wall in the same place.
std::vector<int> backToBack(int wall, const std::vector<WallFrame> &walls,
                            const std::function<bool(const WallFrame &)> &isMeant);

/// Those of them that something with these corners cuts: it may cover a little of the next wall.
std::vector<int> cutBy(const Corners &corners, int wall, const std::vector<WallFrame> &walls);

/// The numbers of the walls through which a fitting passes. It belongs to the first: where it fills an opening, or
/// which lies nearest in the tree. A wall that has come to stand across it is none of them.
std::vector<int> wallsThrough(const SceneObject &fitting, const std::vector<WallFrame> &walls);
/// The same for one that is still to be turned to its wall, up to so many mm beside it.
std::vector<int> wallsToFit(const SceneObject &fitting, const std::vector<WallFrame> &walls, double reach);

/// Of a wall's length, in fractions; empty when it says nothing.
struct Stretch {
    double from = HUGE_VAL, to = -HUGE_VAL;
};
/// Where a fitting may stand in the first of the walls through which it passes: between the others that meet them on
/// whatever side, not past the end, and where nothing else is `taken`. The stretch where it `stood` in this wall is
/// free for it, whatever is there, and comes last.
std::vector<Stretch> roomAlong(const SceneObject &fitting, const std::vector<int> &through,
                               const std::vector<WallFrame> &walls, const Stretch &stood,
                               std::vector<Stretch> taken = {});
/// How far it has to go along the wall until it stands in the room where one points, or else where its middle is; past
/// the end of the wall that means its end. Its frame may end within the partitions beside it. Nothing when it is still
/// too wide.
std::optional<double> wayBetweenWalls(const SceneObject &fitting, const std::vector<int> &through,
                                      const std::vector<WallFrame> &walls, const Stretch &stood,
                                      const std::optional<Vec3> &pointed = {});
/// Another wall runs across it, and would stand in its opening.
bool isCrossed(const SceneObject &fitting, const std::vector<int> &through, const std::vector<WallFrame> &walls);

/// A door or window, wherever it stands, or another part that fills an opening.
struct Fitting {
    SceneObject part;
    std::vector<int> walls; // through which it passes
};
std::vector<Fitting> fittingsAmong(const std::vector<WallFrame> &walls);

/// From the coordinates of one part into those of another.
glm::dmat4 matrixBetween(int from, int to);
