#pragma once
// Which wall shapes of a model are pieces of one wall (engine/walls.h).

#include "engine/data/scenedata.h"

#include <span>

namespace engine
{

/// The block that marks a piece. Only those with equal marks are one wall, so what was drawn end to end or cut stays
/// two.
constexpr int WallPieceBlock = 310;
/// For a wall that becomes a row of pieces in this model.
QByteArray unusedWallMark(const ModelData &model);

/// The piece that goes on at the left (side -1) or right (1) end of this one; -1 none.
int neighbourPiece(const ModelData &model, const ShapeData &piece, int side);

/// Of the shape with this id, or the piece that it has become part of; -1 when it has gone.
int numberOf(const ModelData &model, quint64 id);

/// All pieces of the wall to which the shape belongs, from left to right; of any other shape itself alone.
std::vector<int> piecesOfWall(const ModelData &model, int shape);

/// Where a wall goes on in another piece, nobody sees a line.
class WallJoints
{
public:
    WallJoints(const ModelData &model, const ShapeData &piece)
        : m_left(neighbourPiece(model, piece, -1) >= 0 ? -0.5f : NAN),
          m_right(neighbourPiece(model, piece, 1) >= 0 ? 0.5f : NAN)
    {
    }
    /// For an edge of the piece's mesh.
    bool hide(const glm::vec3 &from, const glm::vec3 &to) const
    {
        return (from.x == m_left || from.x == m_right) && to.x == from.x;
    }

private:
    float m_left, m_right;
};

/// Pictures that were laid on single pieces of the walls of these parts run on over each whole wall, and over those of
/// the next room that go on from it.
void joinPictures(std::span<const int> parts);

} // namespace engine
