#pragma once
// Polygons in a few flat arrays: how the engine keeps every mesh. A big imported model takes a quarter of
// the memory that a PolygonMesh needs, and loads as fast as its numbers can be read.

#include "engine/shapes.h"

namespace engine
{

struct SurfaceMesh {
    static constexpr int LastGroup = 65535;

    std::vector<Vec3> vertices;
    std::vector<int> corners; // vertex numbers, polygon after polygon, outside seen anticlockwise
    std::vector<int> ends;    // for each polygon where its corners end in `corners`
    std::vector<int> groups;  // for each polygon the face of the shape that it belongs to
    std::vector<bool> inner;  // for each corner: the edge to the next one is no real edge; empty: all are real
    std::vector<Vec2> textureCoordinates; // for each corner; empty: computed from the mapping

    bool operator==(const SurfaceMesh &) const = default;

    int polygons() const { return int(ends.size()); }
    int begin(int polygon) const { return polygon ? ends[polygon - 1] : 0; }
    std::span<const int> polygon(int i) const { return {corners.data() + begin(i), size_t(ends[i] - begin(i))}; }
    void add(std::span<const int> polygon, int group)
    {
        corners.insert(corners.end(), polygon.begin(), polygon.end());
        ends.push_back(int(corners.size()));
        groups.push_back(group);
    }
    void add(std::initializer_list<int> polygon, int group) { add(std::span(polygon.begin(), polygon.size()), group); }
};

/// From and to the form that callers of the engine use.
SurfaceMesh surfaceMesh(const PolygonMesh &mesh);
PolygonMesh polygonMesh(const SurfaceMesh &mesh);

/// Makes a mesh from outside safe to use: takes out polygons that name vertices which do not exist, that have
/// no area or fewer than three corners, and settles lists whose lengths do not fit. Says whether any polygon
/// is left.
bool makeSound(SurfaceMesh &mesh);

/// The box around the vertices in use, after the matrix.
Box3 boxAround(const SurfaceMesh &mesh, const glm::dmat4 &matrix = glm::dmat4(1));

} // namespace engine
