#include "engine/walls.h"

#include "engine/geometry/wallpieces.h"
#include "engine/materials/looks.h"
#include "engine/placement.h"
#include "engine/scene/tree.h"
#include "engine/shapes/shapeedit.h"

#include <algorithm>

using namespace engine;

namespace
{
constexpr int Door = 1, Window = 2;

const WallParameter &parameterOf(const ShapeData &wall) { return std::get<WallParameter>(wall.body->parameters); }

Vec3 alongOf(const Placement &wall) { return rotationMatrix(wall.rotation)[0]; }

/// The stretch of a wall that begins at the fraction `from` of its length.
Placement stretchOf(const Placement &wall, double from, double share)
{
    Placement piece = wall;
    piece.scale.x *= share;
    piece.position += alongOf(wall) * wall.scale.x * (from + share / 2 - 0.5);
    return piece;
}

/// A piece with the looks of `source`, whose pictures stay where they lie on the whole wall.
void continueLooks(ShapeData &piece, const ShapeData &source, const WholeWall &wall, bool alone)
{
    const auto shift = [&](const Placement &from, const Placement &to) {
        return placementMatrix({.position = {glm::dot(to.position - from.position, alongOf(from)), 0, 0}});
    };
    const Box3 extent = transformed(placementMatrix({.scale = wall.placement.scale}), wall.box);
    const auto carry = [&](TextureUse &use) {
        if (!use.coordinates || use.coordinates->held)
            return;
        auto how = std::make_shared<TextureCoordinates>(*use.coordinates);
        PartTarget target = how->part.value_or(PartTarget{shift(wall.placement, source.placement), extent});
        target.fromShape *= shift(source.placement, piece.placement);
        const bool ownTarget = alone && glm::length(Vec3(target.fromShape[3])) < 1e-3 &&
                               glm::distance(target.extent.max, extent.max) < 1e-3;
        how->part = ownTarget ? std::nullopt : std::optional(target);
        use.coordinates = std::move(how);
    };
    takeLooks(piece, source);
    carry(piece.texture);
    for (auto &[face, use] : piece.faceTextures)
        carry(use);
}
} // namespace

WholeWall wholeWall(int part, int shape)
{
    WholeWall wall;
    wall.part = part;
    wall.model = Qmi_GetPartsModelIndex(part);
    const ShapeData *named = shapeOf(wall.model, shape);
    if (!named || named->body->kind != ShapeKind::Wall)
        return wall;
    const ModelData &model = *scene().models.get(wall.model);
    wall.pieces = {shape};
    for (int left; (left = neighbourPiece(model, *model.shapes[wall.pieces.front()], -1)) >= 0;)
        wall.pieces.insert(wall.pieces.begin(), left);
    for (int right; (right = neighbourPiece(model, *model.shapes[wall.pieces.back()], 1)) >= 0;)
        wall.pieces.push_back(right);

    wall.placement = model.shapes[wall.pieces.front()]->placement;
    double length = 0;
    for (const int piece : wall.pieces)
        length += model.shapes[piece]->placement.scale.x;
    wall.placement.position += alongOf(wall.placement) * (length - wall.placement.scale.x) / 2.0;
    wall.placement.scale.x = length;
    const double front = parameterOf(*named).innerOffset ? 0 : -0.5;
    wall.box = {{-0.5, front, 0}, {0.5, front + 1, 1}};

    double from = 0;
    for (const int piece : wall.pieces) {
        const WallParameter &p = parameterOf(*model.shapes[piece]);
        const double share = length != 0 ? model.shapes[piece]->placement.scale.x / length : 0;
        const double sill = p.opening == Window ? p.openingSill : 0;
        if (p.opening > 0 && p.openingWidth > 0 && p.openingHeight > 0)
            wall.openings.push_back({from + p.openingLeft * share,
                                     from + std::min(p.openingLeft + p.openingWidth, 1.0) * share, sill,
                                     std::min(sill + p.openingHeight, 1.0)});
        from += share;
    }
    return wall;
}

std::vector<WholeWall> wallsWithin(int top)
{
    std::vector<WholeWall> walls;
    for (const int part : subtree(scene(), top)) {
        const ModelData *model = scene().models.get(scene().parts.get(part)->model);
        for (int shape = 0; model && shape < int(model->shapes.size()); ++shape)
            if (model->shapes[shape]->body->kind == ShapeKind::Wall &&
                neighbourPiece(*model, *model->shapes[shape], -1) < 0)
                walls.push_back(wholeWall(part, shape));
    }
    return walls;
}

bool setWallOpenings(const WholeWall &wall, std::vector<WallOpening> openings)
{
    std::ranges::sort(openings, {}, &WallOpening::left);
    const auto overlap = [](const WallOpening &a, const WallOpening &b) { return a.right > b.left + 1e-9; };
    if (wall.pieces.empty() || wholeWall(wall.part, wall.pieces.front()).placement != wall.placement ||
        std::ranges::adjacent_find(openings, overlap) != openings.end())
        return false;
    if (openings == wall.openings)
        return true;

    // The lowest numbers stay, so the shape that the wall began as is always there.
    std::vector<int> numbers = wall.pieces;
    std::ranges::sort(numbers);
    const ShapeData source = *shapeOf(wall.model, numbers.front());
    const size_t count = std::max<size_t>(openings.size(), 1);
    while (numbers.size() < count)
        numbers.push_back(Qmi_CreateShape(wall.model, ShapeKind::Wall));
    for (; numbers.size() > count; numbers.pop_back())
        Qmi_DeleteShape(wall.model, numbers.back());

    const auto border = [&](size_t i) {
        return i == 0 ? 0 : i == count ? 1 : (openings[i - 1].right + openings[i].left) / 2;
    };
    for (size_t i = 0; i < count; ++i) {
        const double from = border(i), share = border(i + 1) - from;
        WallParameter parameter = parameterOf(source);
        parameter.opening = 0;
        if (!openings.empty()) {
            const WallOpening &hole = openings[i];
            parameter.opening = hole.sill < 1e-6 ? Door : Window;
            parameter.openingLeft = std::max(hole.left - from, 0.0) / share;
            parameter.openingWidth = std::min((hole.right - hole.left) / share, 1.0);
            parameter.openingSill = hole.sill;
            parameter.openingHeight = hole.head - hole.sill;
        }
        editShape(wall.model, numbers[i], [&](ShapeData &piece) {
            const quint64 id = piece.id;
            piece = source;
            piece.id = id;
            piece.body = std::make_shared<const ShapeBody>(ShapeKind::Wall, parameter);
            piece.placement = stretchOf(wall.placement, from, share);
            if (count > 1)
                piece.blocks[WallPieceBlock] = QByteArray(1, 1);
            else
                piece.blocks.erase(WallPieceBlock);
            if (count > 1 || wall.pieces.size() > 1)
                continueLooks(piece, source, wall, count == 1);
            else
                refitCoordinates(piece);
        });
    }
    return true;
}

void placeWholeWall(const WholeWall &wall, const Placement &placement)
{
    std::vector<Placement> stretches;
    for (double from = 0; const int piece : wall.pieces) {
        const double share = shapeOf(wall.model, piece)->placement.scale.x / wall.placement.scale.x;
        if (!(std::abs(placement.scale.x * share) >= 1))
            return;
        stretches.push_back(stretchOf(placement, from, share));
        from += share;
    }
    for (size_t i = 0; i < stretches.size(); ++i)
        Qmi_SetShapeOffset(wall.model, wall.pieces[i], stretches[i]);
    if (!stretches.empty() && placement.scale != wall.placement.scale)
        dressWholeWall(wholeWall(wall.part, wall.pieces.front()), wall.pieces.front());
}

void dressWholeWall(const WholeWall &wall, int dressedPiece)
{
    if (wall.pieces.size() < 2 || std::ranges::count(wall.pieces, dressedPiece) == 0)
        return;
    const ShapeData source = *shapeOf(wall.model, dressedPiece);
    for (const int number : wall.pieces)
        editShape(wall.model, number, [&](ShapeData &piece) { continueLooks(piece, source, wall, false); });
}
