/*
 * Converts between meshes with one object for each face and flat ones, where all corners lie in
 * one list and `ends` tells where each polygon stops. It also repairs flat meshes in place and
 * measures them. boxAround uses corner indices unchecked, so a mesh of doubtful origin has to pass
 * makeSound first.
 */
#include "engine/data/surfacemesh.h"
#include "engine/geometry/polygons.h"

#include <algorithm>
#include <cmath>

namespace engine
{

SurfaceMesh surfaceMesh(const PolygonMesh &mesh)
{
    SurfaceMesh flat;
    flat.vertices = mesh.vertices;
    flat.textureCoordinates = mesh.textureCoordinates;
    size_t corners = 0;
    for (const PolygonFace &face : mesh.faces)
        corners += face.corners.size();
    flat.corners.reserve(corners);
    flat.ends.reserve(mesh.faces.size());
    flat.groups.reserve(mesh.faces.size());
    for (const PolygonFace &face : mesh.faces) {
        const size_t first = flat.corners.size();
        flat.add(face.corners, face.group);
        // A realEdge list shorter than the corners leaves the remaining edges real.
        for (size_t i = 0; i < std::min(face.realEdge.size(), face.corners.size()); ++i)
            if (!face.realEdge[i]) {
                // The flags get their full length, for the corners of all faces, at the first
                // hidden edge; without one the list stays empty.
                flat.inner.resize(corners);
                flat.inner[first + i] = true;
            }
    }
    return flat;
}

PolygonMesh polygonMesh(const SurfaceMesh &flat)
{
    PolygonMesh mesh;
    mesh.vertices = flat.vertices;
    mesh.textureCoordinates = flat.textureCoordinates;
    mesh.faces.resize(flat.polygons());
    for (int i = 0; i < flat.polygons(); ++i) {
        const auto polygon = flat.polygon(i);
        PolygonFace &face = mesh.faces[i];
        face.group = flat.groups[i];
        face.corners.assign(polygon.begin(), polygon.end());
        // All edges count as real unless the flat mesh has flags, whose meaning is the opposite.
        face.realEdge.assign(polygon.size(), true);
        if (!flat.inner.empty())
            for (size_t edge = 0; edge < polygon.size(); ++edge)
                face.realEdge[edge] = !flat.inner[flat.begin(i) + edge];
    }
    return mesh;
}

static bool isFinite(const Vec3 &v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

static bool isUsable(const SurfaceMesh &mesh, std::span<const int> polygon)
{
    if (polygon.size() < 3)
        return false;
    // Indices are checked before the lines below use them to read vertices.
    for (int corner : polygon)
        if (corner < 0 || corner >= int(mesh.vertices.size()))
            return false;
    double longest = 0;
    for (size_t i = 1; i < polygon.size(); ++i) {
        const Vec3 edge = mesh.vertices[polygon[i]] - mesh.vertices[polygon[0]];
        longest = std::max(longest, glm::dot(edge, edge));
    }
    // Both sides grow with the square of the size, so the test does not depend on scale: if the
    // longest line from the first corner is 1000, the limit is 1e-6. Where all corners coincide, 0
    // > 0 rejects the polygon.
    return glm::length(areaVector(mesh.vertices, polygon)) > 1e-12 * longest;
}

bool makeSound(SurfaceMesh &mesh)
{
    constexpr double Farthest = 1e15; // beyond it the squares of lengths lose all sense
    for (Vec3 &vertex : mesh.vertices)
        vertex = isFinite(vertex) ? glm::clamp(vertex, -Farthest, Farthest) : Vec3(0);
    // Lists that run parallel to the corners are dropped whole if their length differs, since
    // their entries can't be assigned.
    if (mesh.inner.size() != mesh.corners.size())
        mesh.inner.clear();
    if (mesh.textureCoordinates.size() != mesh.corners.size())
        mesh.textureCoordinates.clear();
    for (Vec2 &point : mesh.textureCoordinates)
        if (!std::isfinite(point.x) || !std::isfinite(point.y))
            point = {};
    mesh.groups.resize(mesh.ends.size());

    int polygons = 0, corners = 0, begin = 0;
    for (size_t i = 0; i < mesh.ends.size(); ++i) {
        // An end that goes backwards gives an empty polygon, which is then dropped. `begin` never
        // passes the number of corners, so the bounds of the clamp stay in order.
        const int end = std::clamp(mesh.ends[i], begin, int(mesh.corners.size()));
        if (isUsable(mesh, {mesh.corners.data() + begin, size_t(end - begin)})) {
            // Kept polygons move up in place; the writing position never overtakes the reading
            // one. With ends 3, 5, 9 the middle polygon has two corners and goes, corners 5 to 8
            // move to 3 to 6, and the ends become 3, 7.
            for (int from = begin; from < end; ++from, ++corners) {
                mesh.corners[corners] = mesh.corners[from];
                if (!mesh.inner.empty())
                    mesh.inner[corners] = mesh.inner[from];
                if (!mesh.textureCoordinates.empty())
                    mesh.textureCoordinates[corners] = mesh.textureCoordinates[from];
            }
            mesh.ends[polygons] = corners;
            mesh.groups[polygons++] = std::clamp(mesh.groups[i], 0, SurfaceMesh::LastGroup);
        }
        begin = end;
    }
    mesh.corners.resize(corners);
    mesh.ends.resize(polygons);
    mesh.groups.resize(polygons);
    if (!mesh.inner.empty())
        mesh.inner.resize(corners);
    if (!mesh.textureCoordinates.empty())
        mesh.textureCoordinates.resize(corners);
    return polygons > 0;
}

Box3 boxAround(const SurfaceMesh &mesh, const glm::dmat4 &matrix)
{
    if (mesh.corners.empty())
        return {};
    // Vertices that no polygon uses, such as those left by dropped polygons, must not widen the
    // box.
    std::vector<bool> used(mesh.vertices.size());
    for (int corner : mesh.corners)
        used[corner] = true;
    Box3 box{Vec3(HUGE_VAL), Vec3(-HUGE_VAL)};
    for (size_t i = 0; i < mesh.vertices.size(); ++i)
        if (used[i]) {
            const Vec3 point = matrix * glm::dvec4(mesh.vertices[i], 1);
            box.min = glm::min(box.min, point);
            box.max = glm::max(box.max, point);
        }
    return box;
}

} // namespace engine
