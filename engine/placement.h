#pragma once
// Placements as matrices, for column vectors: scale first, then the turns about the fixed X, Y and Z axes,
// then the position.

#include "engine/angles.h"
#include "engine/basics.h"

#include <cmath>

inline glm::dmat3 rotationMatrix(const Vec3 &degrees)
{
    const auto [sx, cx] = sineAndCosine(degrees.x);
    const auto [sy, cy] = sineAndCosine(degrees.y);
    const auto [sz, cz] = sineAndCosine(degrees.z);
    const glm::dmat3 x(1, 0, 0, 0, cx, sx, 0, -sx, cx);
    const glm::dmat3 y(cy, 0, -sy, 0, 1, 0, sy, 0, cy);
    const glm::dmat3 z(cz, sz, 0, -sz, cz, 0, 0, 0, 1);
    return z * y * x;
}

inline bool isFinite(const Placement &placement)
{
    const Vec3 sum = placement.position + placement.rotation + placement.scale;
    return std::isfinite(sum.x + sum.y + sum.z);
}

inline glm::dmat4 placementMatrix(const Placement &placement)
{
    const glm::dmat3 turn = rotationMatrix(placement.rotation);
    return {glm::dvec4(turn[0] * placement.scale.x, 0), glm::dvec4(turn[1] * placement.scale.y, 0),
            glm::dvec4(turn[2] * placement.scale.z, 0), glm::dvec4(placement.position, 1)};
}

/// Carries normals along with points: also right for mirrored and flattened placements.
inline glm::dmat3 normalMatrix(const glm::dmat4 &m)
{
    const Vec3 x(m[0]), y(m[1]), z(m[2]);
    const double side = glm::dot(x, glm::cross(y, z)) < 0 ? -1 : 1;
    return glm::dmat3(glm::cross(y, z), glm::cross(z, x), glm::cross(x, y)) * side;
}

inline Vec3 transformed(const glm::dmat4 &matrix, const Vec3 &point) { return Vec3(matrix * glm::dvec4(point, 1)); }

/// The box around the transformed box.
inline Box3 transformed(const glm::dmat4 &matrix, const Box3 &box)
{
    Box3 result{Vec3(matrix[3]), Vec3(matrix[3])};
    for (int column = 0; column < 3; ++column) {
        const Vec3 a = Vec3(matrix[column]) * box.min[column], b = Vec3(matrix[column]) * box.max[column];
        result.min += glm::min(a, b);
        result.max += glm::max(a, b);
    }
    return result;
}
