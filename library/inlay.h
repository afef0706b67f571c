#pragma once
// What lies flush in the surface of a body: the panes, lamps and gaps of a car, or an opening.

#include "engine/shapes.h"

namespace workshop
{
/// Cuts from the mesh what faces the eye within the outline, or along it when it is a line of some width, and gives it.
/// `view` leads from the plane of the outline, with Z towards the eye, to the mesh.
PolygonMesh cutInlay(PolygonMesh &mesh, const std::vector<Vec3> &outline, double lineWidth, const glm::dmat4 &view);
} // namespace workshop
