#pragma once
// Which wall shapes of a model are pieces of one wall (engine/walls.h).

#include "engine/data/scenedata.h"

namespace engine
{

/// The block that marks a piece. Walls that merely were drawn end to end stay two.
constexpr int WallPieceBlock = 310;

/// The piece that goes on at the left (side -1) or right (1) end of this one; -1 none.
int neighbourPiece(const ModelData &model, const ShapeData &piece, int side);

} // namespace engine
