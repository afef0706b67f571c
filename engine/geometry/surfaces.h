#pragma once
// The surface of each kind of shape from its parameters, in the frame that the shape's size stretches.
// Parameters outside their range count as the nearest bound.

#include "engine/scenedata.h"

/// A surface while it is made: every polygon brings its normals along.
struct SurfaceBuilder {
    SurfaceMesh mesh;
    std::vector<glm::vec3> normals;

    int vertex(const Vec3 &point);
    /// A flat polygon; one without area is left out.
    void flat(std::span<const int> polygon, int face);
    void flat(std::initializer_list<int> polygon, int face) { flat(std::span(polygon.begin(), polygon.size()), face); }
};

void build(SurfaceBuilder &surface, const BoxBody &);
