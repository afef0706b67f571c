#pragma once
// Walls with several openings. A wall shape holds one, so such a wall is a row of wall shapes, its pieces, which look
// like one: the pictures run on and no line parts them. Any piece names the whole wall.

#include "engine/basics.h"

#include <vector>

/// In fractions of the whole wall's length, from its left end, and of its height.
struct WallOpening {
    double left = 0, right = 0, sill = 0, head = 0;
    bool operator==(const WallOpening &) const = default;
};

struct WholeWall {
    int part = -1, model = -1;
    std::vector<int> pieces;           // shapes, from left to right; none: it is no wall
    Placement placement;               // as that of one shape
    Box3 box;                          // before the placement
    std::vector<WallOpening> openings; // from left to right
};

/// The wall to which this shape of the part belongs. Pieces are one wall while they meet and look alike.
WholeWall wholeWall(int part, int shape);
/// Those of the part and of everything below it.
std::vector<WholeWall> wallsWithin(int part);

/// Divides or joins the pieces so that each holds one of the openings. Later shapes of the model may get lower numbers.
/// False, and no change, when two openings lie in or above each other.
bool setWallOpenings(const WholeWall &wall, std::vector<WallOpening> openings);

/// Each piece keeps its share of the length. Nothing happens where a piece would shrink to less than a millimetre.
void placeWholeWall(const WholeWall &wall, const Placement &placement);

/// All pieces get the colour and the textures that one of them has got since `wall` was asked for.
void dressWholeWall(const WholeWall &wall, int dressedPiece);
