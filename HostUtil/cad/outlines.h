#pragma once
// The form of entities in their own coordinates, for all who measure, paint or convert them.

#include "HostUtil/cad/entities.h"

#include <functional>
#include <span>

namespace cad
{

/// A full circle has this many straight pieces.
inline constexpr int circleDivisions = 64;

struct Outline {
    std::span<const CVector> points;
    bool closed = false;
    int hiddenEdges = 0; // of a face: a bit for the edge behind each point

    bool hides(size_t edge) const { return edge < 4 && (hiddenEdges >> edge & 1); }
};

/// One outline for lines, curves, polylines, solids and faces, one for each face of a mesh, none for the rest.
void forEachOutline(const CDxfEntity &entity, const std::function<void(const Outline &)> &take);

/// Texts have a fixed pitch: each byte of code page 932 is half their height wide. So they need no font to be measured.
double textWidth(const CDxfText &text);
/// The point that a text is justified to and turns about.
CVector textAnchor(const CDxfText &text);
/// How much of the text's width lies before its anchor: none, a half or all.
double textShareBeforeAnchor(const CDxfText &text);
std::array<CVector, 4> textCorners(const CDxfText &text);

/// How a dimension without a block looks: two extension lines, the dimension line, and the length that it has
/// after the matrix.
std::array<CDxfEntity, 4> dimensionFigure(const CDxfDimension &dimension, const CMatrix &matrix);

} // namespace cad
