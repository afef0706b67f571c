#pragma once
// Imported meshes often name one place by several vertices.

#include "engine/data/surfacemesh.h"

namespace engine
{

/// For each vertex the first one at exactly its place.
std::vector<int> welded(const SurfaceMesh &mesh);
/// One for each corner: smooth over all edges between polygons.
std::vector<glm::vec3> smoothNormals(const SurfaceMesh &mesh);
/// The same, but edges at which the surface bends sharply stay edges.
std::vector<glm::vec3> creasedNormals(const SurfaceMesh &mesh);

} // namespace engine
