#pragma once
// A shape as the eye has it before it: the edges that may be drawn, and the triangles that may hide edges.

#include "HostUtil/wire/hiddenline/boxtree.h"
#include "HostUtil/wire/hiddenline/eyespace.h"

#include <array>

namespace hle
{

struct SeenShape {
    struct Triangle {
        int corners[3];
        int material;
    };
    std::vector<Vec3> points; // in eye space
    std::vector<Triangle> triangles;
    BoxTree tree; // of the triangles
    std::vector<Segment> edges;
    double size = 0;  // across all points; of faces in one plane, that of the smaller shape is seen
    double reach = 0; // the largest coordinate, in the scene

    std::array<Vec3, 3> corners(int triangle) const
    {
        const int *numbers = triangles[triangle].corners;
        return {points[numbers[0]], points[numbers[1]], points[numbers[2]]};
    }
};

inline Bounds boundsOf(const std::array<Vec3, 3> &corners, const EyeSpace &eye)
{
    Bounds box;
    for (const Vec3 &corner : corners)
        box.add(glm::vec3(eye.placeAndDepth(corner)));
    return box;
}

/// All of it lies within the limits of the view.
SeenShape see(const HleShape &shape, const EyeSpace &eye, const Work &work);

} // namespace hle
