#pragma once
// A wall shape holds one opening and wears one paper on each side. A wall with more is a row of wall shapes, its
// pieces, which look like one: the pictures run on and no line parts them. Any piece names the whole wall.

#include "engine/basics.h"

#include <memory>
#include <span>
#include <vector>

namespace engine
{
struct ShapeData;
}

/// In fractions of the whole wall's length, from its left end, and of its height.
struct WallOpening {
    double left = 0, right = 0, sill = 0, head = 0;
    bool operator==(const WallOpening &) const = default;
};

struct WholeWall {
    int part = -1, model = -1;
    std::vector<int> pieces;                                      // shapes, from left to right; none: it is no wall
    Placement placement;                                          // as that of one shape
    Box3 box;                                                     // before the placement
    std::vector<WallOpening> openings;                            // from left to right
    std::vector<std::shared_ptr<const engine::ShapeData>> shapes; // the pieces as they are now
};

/// The wall to which this shape of the part belongs. Pieces are one wall while they meet, whatever they wear.
WholeWall wholeWall(int part, int shape);
/// Those of the part and of everything below it.
std::vector<WholeWall> wallsWithin(int part);

/// Divides or joins the pieces so that each holds no more than one of the openings. An opening may pass over a joint
/// where the paper changes, which is there again when the opening has gone. Later shapes of the model may get lower
/// numbers. False, and no change, when two openings lie in or above each other.
bool setWallOpenings(const WholeWall &wall, std::vector<WallOpening> openings);

/// The piece at this fraction of the length.
int pieceAt(const WholeWall &wall, double place);

/// Makes joints at these fractions of the length, unless one is near, and gives the pieces between them from left to
/// right. Unless they then wear something else, the next change of the openings joins them again.
std::vector<int> piecesWithin(const WholeWall &wall, double from, double to);

/// This stretch becomes a wall of its own, the rest stays as it is.
WholeWall cutFromWall(const WholeWall &wall, double from, double to);

/// What has become of a wall, wherever its shapes are in the list now. No pieces: it is gone.
WholeWall currentWall(const WholeWall &before);

/// The same placement for a wall whose ends lie so far outwards.
Placement withEnds(Placement wall, double left, double right);
/// The ends go so far outwards, in mm from where they were in `before`, while joints and openings stay where they are.
void moveWallEnds(const WholeWall &before, double left, double right);

/// Each piece keeps its share of the length. Nothing happens where a piece would shrink to less than a millimetre.
void placeWholeWall(const WholeWall &wall, const Placement &placement);

/// What one of the pieces has got to wear since `wall` was asked for, the others get on the faces that looked like it.
void dressWholeWall(const WholeWall &wall, int dressedPiece);

/// On this face all the pieces look like the first of them, and its picture runs on.
void dressFace(const WholeWall &wall, std::span<const int> pieces, int face);
