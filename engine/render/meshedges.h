#pragma once
// The edges of a mesh as a draughtsman sees them: some belong to its form, others only divide a round surface.

#include "engine/data/drawmesh.h"

#include <glm/ext/vector_int3_sized.hpp>

namespace engine
{

class MeshEdges
{
public:
    enum Kind : quint8 {
        Sharp,  // a corner or a rim
        Gentle, // a slight bend between flat faces
        Smooth, // within a round or flat surface
        Loose,  // the rim of one among hundreds of loose faces, such as the leaves of a tree
    };
    struct Edge {
        glm::vec3 from, to;
        glm::i8vec3 left, right; // normals of the faces on both sides; where one of them turns away, it is an outline
        Kind kind = Sharp;

        /// Sharp for an outline. `toEye` leads from the edge to the eye, in the mesh's coordinates.
        Kind seen(const glm::vec3 &toEye) const
        {
            const auto faces = [&](const glm::i8vec3 &normal) { return glm::dot(glm::vec3(normal), toEye) > 0; };
            return faces(left) != faces(right) ? Sharp : kind;
        }
    };

    explicit MeshEdges(Ref<DrawMesh> mesh) : m_mesh(std::move(mesh)) {}
    /// Sorted out at the first call, on any thread.
    const std::vector<Edge> &list() const;
    bool areLeaves() const { return !list().empty() && list().front().kind == Loose; }

private:
    const Ref<DrawMesh> m_mesh;
    mutable std::once_flag m_once;
    mutable std::vector<Edge> m_edges;
};

} // namespace engine
