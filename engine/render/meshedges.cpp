/*
 * Sorts the edges of a mesh into kinds by how the two triangles beside each one meet. Vertices at
 * the same position count as one place, so triangles that share no vertex can still meet at an
 * edge. The corners at each place are gathered first, and each edge then looks there for its
 * triangles. The result is made at the first request and kept.
 */
#include "engine/render/meshedges.h"

#include "engine/render/rayscene.h"
#include "platform/largememory.h"

#include <bit>
#include <numeric>

namespace engine
{

namespace
{
constexpr float SharpBend = 0.85f; // cosine of some 32 degrees
constexpr float NoBend = 0.99995f;
constexpr size_t ManyRims = 400;

/// For each vertex the first one that lies at the same place.
std::vector<quint32> placesOf(const DrawMesh &mesh)
{
    constexpr quint32 Free = ~0u;
    // More than twice as many slots as vertices leave some free, so the probing below ends. The
    // power of two lets a mask stand in for the remainder.
    std::vector<quint32> table(std::bit_ceil(mesh.vertices.size() * 2 + 1), Free), places(mesh.vertices.size());
    for (quint32 i = 0; i < places.size(); ++i) {
        // Adding 0 turns -0 into +0: the two compare equal but differ in their bits, and would
        // hash differently.
        const glm::vec3 p = positionOf(mesh.vertices[i]) + 0.0f;
        size_t slot = qHashBits(&p, sizeof p) & (table.size() - 1);
        while (table[slot] != Free && positionOf(mesh.vertices[table[slot]]) != p)
            slot = (slot + 1) & (table.size() - 1);
        if (table[slot] == Free)
            table[slot] = i;
        places[i] = table[slot];
    }
    return places;
}

glm::vec3 normalAt(const DrawMesh &mesh, quint32 corner)
{
    if (mesh.faceted)
        return mesh.plane(corner / 3);
    const float *normal = mesh.vertices[mesh.triangles[corner]].normal;
    return {normal[0], normal[1], normal[2]};
}

std::vector<MeshEdges::Edge> sortEdges(const DrawMesh &mesh)
{
    const std::vector<quint32> places = placesOf(mesh);
    const auto placeAt = [&](quint32 corner) { return places[mesh.triangles[corner]]; };
    // The corners of the triangles, sorted by their places.
    std::vector<quint32> starts(places.size() + 1), corners(mesh.triangles.size());
    for (quint32 corner = 0; corner < corners.size(); ++corner)
        ++starts[placeAt(corner)];
    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    // Counting down turns the sums into starts: counts 2, 0, 3 give sums 2, 2, 5, 5 and in the end
    // 0, 2, 2, 5, so place 2 owns entries 2 to 4.
    for (quint32 corner = 0; corner < corners.size(); ++corner)
        corners[--starts[placeAt(corner)]] = corner;

    std::vector<MeshEdges::Edge> edges;
    resizeLarge(edges, mesh.edges.size() / 2);
    size_t rims = 0;
    for (size_t i = 0; i < edges.size(); ++i) {
        MeshEdges::Edge &edge = edges[i];
        quint32 from = places[mesh.edges[2 * i]], to = places[mesh.edges[2 * i + 1]];
        if (starts[from + 1] - starts[from] > starts[to + 1] - starts[to]) // the middle of a fan has many corners
            std::swap(from, to);
        edge.from = positionOf(mesh.vertices[from]);
        edge.to = positionOf(mesh.vertices[to]);
        quint32 sides[2] = {}, count = 0;
        for (quint32 k = starts[from]; k < starts[from + 1]; ++k) {
            const quint32 first = corners[k] / 3 * 3;
            if (placeAt(first) == to || placeAt(first + 1) == to || placeAt(first + 2) == to)
                sides[count++ % 2] = corners[k];
        }
        rims += count == 1;
        // With no triangle, one, or more than two there is no pair to compare, and the edge keeps
        // the kind it began with.
        if (count != 2)
            continue;
        const glm::vec3 left = mesh.plane(sides[0] / 3), right = mesh.plane(sides[1] / 3);
        edge.left = glm::round(left * 127.0f);
        edge.right = glm::round(right * 127.0f);
        // Shading normals go first: faces may bend where the surface is shaded as round.
        if (glm::dot(normalAt(mesh, sides[0]), normalAt(mesh, sides[1])) > NoBend)
            edge.kind = MeshEdges::Smooth;
        else if (glm::dot(left, right) > SharpBend)
            edge.kind = MeshEdges::Gentle;
    }
    // A single edge that is not a rim keeps the whole mesh from counting as loose.
    if (rims >= ManyRims && rims == edges.size())
        for (MeshEdges::Edge &edge : edges)
            edge.kind = MeshEdges::Loose;
    return edges;
}
} // namespace

const std::vector<MeshEdges::Edge> &MeshEdges::list() const
{
    std::call_once(m_once, [&] { m_edges = sortEdges(*m_mesh); });
    return m_edges;
}

} // namespace engine
