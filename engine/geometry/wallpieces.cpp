/*
 * Finds the pieces of one wall by comparing shapes, since no piece stores its neighbours. Two
 * belong together when they carry equal marks, are built alike and meet end to end; a whole wall
 * is found by stepping from neighbour to neighbour. Each step searches all shapes of the model.
 */
#include "engine/geometry/wallpieces.h"

#include "engine/placement.h"

#include <algorithm>

namespace engine
{

/// Null for a wall that is no piece.
static const QByteArray *markOf(const ShapeData &shape)
{
    const auto mark = shape.blocks.find(WallPieceBlock);
    return shape.body->kind == ShapeKind::Wall && mark != shape.blocks.end() ? &mark->second : nullptr;
}

// Call this only once both are known to be walls, as std::get throws for other parameters.
// Openings may differ.
static bool areBuiltAlike(const ShapeData &a, const ShapeData &b)
{
    const auto &one = std::get<WallParameter>(a.body->parameters), &other = std::get<WallParameter>(b.body->parameters);
    return one.closed == other.closed && one.innerOffset == other.innerOffset;
}

// Counts up from 1 to the first free number: with 1 and 3 taken, the answer is 2.
QByteArray unusedWallMark(const ModelData &model)
{
    for (int number = 1;; ++number)
        if (const QByteArray mark = QByteArray::number(number);
            std::ranges::none_of(model.shapes, [&](const Ref<ShapeData> &shape) {
                const QByteArray *its = markOf(*shape);
                return its && *its == mark;
            }))
            return mark;
}

int neighbourPiece(const ModelData &model, const ShapeData &piece, int side)
{
    const QByteArray *mark = markOf(piece);
    if (!mark)
        return -1;
    constexpr double Near = 0.01; // mm
    const Placement &own = piece.placement;
    // The wall's own x axis, pointing to the wanted end. Pieces 2000 and 1000 wide meet when their
    // centres lie 1500 apart along it.
    const Vec3 along = rotationMatrix(own.rotation)[0] * double(side);
    for (int i = 0; i < int(model.shapes.size()); ++i) {
        const ShapeData &other = *model.shapes[i];
        const Placement &next = other.placement;
        if (&other != &piece && next.rotation == own.rotation && next.scale.y == own.scale.y &&
            next.scale.z == own.scale.z && next.scale.x * own.scale.x > Near &&
            glm::distance(own.position + along * (own.scale.x + next.scale.x) / 2.0, next.position) < Near &&
            markOf(other) && *markOf(other) == *mark && areBuiltAlike(piece, other))
            return i;
    }
    return -1;
}

int numberOf(const ModelData &model, quint64 id)
{
    const auto isIt = [id](const Ref<ShapeData> &shape) { return shape->id == id; };
    const auto hasTaken = [id](const Ref<ShapeData> &shape) { return std::ranges::count(shape->joined.ids, id) > 0; };
    // A shape that bears the id itself goes before one that has taken it over.
    auto found = std::ranges::find_if(model.shapes, isIt);
    if (found == model.shapes.end())
        found = std::ranges::find_if(model.shapes, hasTaken);
    return found == model.shapes.end() ? -1 : int(found - model.shapes.begin());
}

std::vector<int> piecesOfWall(const ModelData &model, int shape)
{
    // Both loops end because each step moves on in one direction: widths whose product exceeds
    // 0.01 put the centres at least 0.1 apart, more than the tolerance.
    std::vector<int> pieces{shape};
    for (int left; (left = neighbourPiece(model, *model.shapes[pieces.front()], -1)) >= 0;)
        pieces.insert(pieces.begin(), left);
    for (int right; (right = neighbourPiece(model, *model.shapes[pieces.back()], 1)) >= 0;)
        pieces.push_back(right);
    return pieces;
}

} // namespace engine
