#pragma once
// The triangles of a shape for all who draw, pick or measure it.

#include "engine/data/scenedata.h"

namespace engine
{

struct DrawMesh {
    struct Vertex {
        float position[3], normal[3], texture[2];
    };
    struct Face { // of the shape, in order of their numbers; faces without polygons have no triangles
        int firstTriangle = 0, triangles = 0;
    };
    std::vector<Vertex> vertices;   // in the shape's own coordinates, before its placement
    std::vector<quint32> triangles; // three vertices each, outside seen anticlockwise
    std::vector<quint32> edges;     // two vertices each: the real edges, every edge once
    std::vector<Face> faces;
    Box3 box;
    bool hideBackFaces = false;
    bool faceted = false; // a large mesh of flat faces: they share their vertices, which have no normals

    /// The unit normal of a flat triangle; zero when it has no area.
    glm::vec3 plane(size_t triangle) const;
};

/// The mesh with the shape's present texture coordinates. Kept with the shape's values: asking again is
/// cheap, and shapes that show the same share one mesh. Safe on any thread.
Ref<DrawMesh> drawMesh(const ShapeData &shape);

} // namespace engine
