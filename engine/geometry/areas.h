#pragma once
// Areas of a plane, as Clipper reckons with them.

#include "engine/shapes.h"

#include <clipper.hpp>

namespace engine
{

/// The outlines without the holes, as separate areas: each an outer contour, which runs anticlockwise, and its holes.
std::vector<ClipperLib::Paths> areasOf(const ClipperLib::Paths &outlines, const ClipperLib::Paths &holes);

/// One such area as a polygon, or as triangles when it has holes. Its vertices are those of the contours, one after the
/// other from `firstVertex` on.
void addArea(PolygonMesh &mesh, const ClipperLib::Paths &contours, int firstVertex, bool reversed, int face = 0);

} // namespace engine
