#include "engine/geometry/wallpieces.h"

#include "engine/placement.h"

#include <algorithm>

namespace engine
{

static bool isPiece(const ShapeData &shape)
{
    return shape.body->kind == ShapeKind::Wall && shape.blocks.contains(WallPieceBlock);
}

static bool lookAlike(const ShapeData &a, const ShapeData &b)
{
    const auto shown = [](const auto &face) { return std::pair(face.first, face.second.texture); };
    const auto &one = std::get<WallParameter>(a.body->parameters), &other = std::get<WallParameter>(b.body->parameters);
    return one.closed == other.closed && one.innerOffset == other.innerOffset && a.color == b.color &&
           a.texture.texture == b.texture.texture &&
           std::ranges::equal(a.faceTextures, b.faceTextures, {}, shown, shown);
}

int neighbourPiece(const ModelData &model, const ShapeData &piece, int side)
{
    if (!isPiece(piece))
        return -1;
    constexpr double Near = 0.01; // mm
    const Placement &own = piece.placement;
    const Vec3 along = rotationMatrix(own.rotation)[0] * double(side);
    for (int i = 0; i < int(model.shapes.size()); ++i) {
        const ShapeData &other = *model.shapes[i];
        const Placement &next = other.placement;
        if (&other != &piece && next.rotation == own.rotation && next.scale.y == own.scale.y &&
            next.scale.z == own.scale.z && next.scale.x * own.scale.x > Near &&
            glm::distance(own.position + along * (own.scale.x + next.scale.x) / 2.0, next.position) < Near &&
            isPiece(other) && lookAlike(piece, other))
            return i;
    }
    return -1;
}

} // namespace engine
