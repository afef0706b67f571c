#pragma once
// Doors and windows in drawn walls. Nothing is stored for it: a part belongs to the wall in which it stands, and to the
// opening that it fills.

#include "engine/views.h"
#include "engine/walls.h"
#include "main/core/sceneobject.h"

constexpr double UsualLintel = 2030; // above the floor: the heads of doors and windows
using Corners = std::array<Vec3, 8>; // of a part, in the coordinates of the panes

/// A wall, and what stands where in fractions of its length, thickness and height.
class WallFrame
{
public:
    explicit WallFrame(const WholeWall &wall);

    const WholeWall &wall() const { return m_wall; }
    Box3 boxOf(const Corners &corners) const;
    /// A thin door need not hit a thin wall exactly: half a thickness beside it is near enough, or this reach in mm.
    bool holds(const Corners &corners, double reach = 0) const;
    /// The one that was cut for what stands there; -1 none.
    int openingOf(const Corners &corners) const;
    /// Whether the two stand in each other's place there.
    bool coversMiddleOf(const WallFrame &other, const Corners &place) const;
    /// How far the ray goes until it passes through an opening.
    std::optional<double> wayToOpening(const Ray &ray) const;

private:
    WholeWall m_wall;
    glm::dmat4 m_fromView;
};

WallOpening openingFor(const Box3 &boxInWall);
/// Moves a stretch of the wall to where the wall is; false when it is longer than that.
bool bringInside(double &from, double &to);

/// The wall that a shape is, or those of a part and of everything below it.
std::vector<WholeWall> wallsOf(const SceneObject &object);
std::vector<WallFrame> framesOf(const std::vector<WholeWall> &walls);

/// Those in which the part stands, the one that it belongs to first: where it fills an opening, or which lies nearest
/// in the tree. Of walls in each other's place only the first counts, for an upper storey may be drawn on the ground.
std::vector<WallFrame> wallsHolding(const SceneObject &part, const std::vector<WallFrame> &walls, double reach = 0);

struct FittingInWall {
    SceneObject part;
    int wall;         // its place in the list
    int opening = -1; // of the wall; -1 where none could be cut
};
/// All parts that fill an opening there, and the doors and windows that have none.
std::vector<FittingInWall> fittingsIn(const std::vector<WholeWall> &walls);

/// From the coordinates of one part into those of another.
glm::dmat4 matrixBetween(int from, int to);
