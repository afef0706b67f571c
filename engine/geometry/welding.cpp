/*
 * Normals for meshes in which several vertices may share one place. Welding maps every vertex to
 * the first at its place, and both kinds of normals gather their polygons under that number, so
 * that shading also runs over edges whose vertices are separate. The mesh itself stays as it is.
 */
#include "engine/geometry/welding.h"
#include "engine/geometry/polygons.h"

#include <bit>

namespace engine
{

std::vector<int> welded(const SurfaceMesh &mesh)
{
    const size_t count = mesh.vertices.size();
    std::vector<int> result(count), table(std::bit_ceil(2 * count + 1), -1); // open hashing, at most half full
    const size_t mask = table.size() - 1;
    for (size_t i = 0; i < count; ++i) {
        const Vec3 &p = mesh.vertices[i];
        // Adding 0.0 turns -0.0 into 0.0: they compare equal, so they must hash alike. Round
        // numbers differ only in their high bits, which a product never carries down; the shift
        // below brings them into the masked part.
        quint64 hash = 0;
        for (double number : {p.x, p.y, p.z})
            hash = (std::rotl(hash, 23) ^ std::bit_cast<quint64>(number + 0.0)) * 0x9E3779B97F4A7C15ull;
        size_t slot = (hash ^ hash >> 32) & mask;
        while (table[slot] >= 0 && mesh.vertices[table[slot]] != p)
            slot = (slot + 1) & mask;
        if (table[slot] < 0)
            table[slot] = int(i);
        result[i] = table[slot];
    }
    return result;
}

// Area vectors are summed without being normalized, so large polygons weigh more than small ones.
std::vector<glm::vec3> smoothNormals(const SurfaceMesh &mesh)
{
    const std::vector<int> places = welded(mesh);
    std::vector<Vec3> sums(mesh.vertices.size(), Vec3(0));
    for (int i = 0; i < mesh.polygons(); ++i) {
        const Vec3 area = areaVector(mesh.vertices, mesh.polygon(i));
        for (int corner : mesh.polygon(i))
            sums[places[corner]] += area;
    }
    std::vector<glm::vec3> normals;
    normals.reserve(mesh.corners.size());
    for (int i = 0; i < mesh.polygons(); ++i) {
        const Vec3 area = areaVector(mesh.vertices, mesh.polygon(i));
        for (int corner : mesh.polygon(i)) {
            // Two sides of one sheet cancel out; such a corner takes the normal of its polygon.
            const Vec3 &sum = sums[places[corner]];
            normals.push_back(glm::normalize(glm::length(sum) > 1e-6 * glm::length(area) ? sum : area));
        }
    }
    return normals;
}

// Here every polygon weighs the same, and each corner takes in only those that bend less than 40
// degrees from its own polygon. A bend of 30 degrees (0.87) is smoothed, the edge of a cube (0)
// stays.
std::vector<glm::vec3> creasedNormals(const SurfaceMesh &mesh)
{
    constexpr double Bend = 0.77;     // the cosine of 40 degrees
    constexpr size_t MostAround = 32; // the tip of a fan needs not all its polygons
    const std::vector<int> places = welded(mesh);
    std::vector<Vec3> own(mesh.polygons());
    std::vector<std::vector<int>> around(mesh.vertices.size());
    for (int i = 0; i < mesh.polygons(); ++i) {
        own[i] = glm::normalize(areaVector(mesh.vertices, mesh.polygon(i)));
        for (int corner : mesh.polygon(i))
            if (around[places[corner]].size() < MostAround)
                around[places[corner]].push_back(i);
    }
    std::vector<glm::vec3> normals;
    normals.reserve(mesh.corners.size());
    for (int i = 0; i < mesh.polygons(); ++i)
        for (int corner : mesh.polygon(i)) {
            // Starting from its own normal serves a polygon that the limit left out of the list,
            // and keeps the sum from cancelling out.
            Vec3 sum = own[i];
            for (int other : around[places[corner]])
                if (other != i && glm::dot(own[i], own[other]) > Bend)
                    sum += own[other];
            normals.push_back(glm::normalize(sum));
        }
    return normals;
}

} // namespace engine
