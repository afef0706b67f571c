#pragma once
// Placements as matrices, for column vectors: scale first, then the turns about the fixed X, Y and Z axes,
// then the position.

#include "engine/basics.h"

#include <glm/gtc/matrix_transform.hpp>

inline glm::dmat4 placementMatrix(const Placement &placement)
{
    glm::dmat4 m = glm::translate(glm::dmat4(1.0), placement.position);
    m = glm::rotate(m, glm::radians(placement.rotation.z), Vec3(0, 0, 1));
    m = glm::rotate(m, glm::radians(placement.rotation.y), Vec3(0, 1, 0));
    m = glm::rotate(m, glm::radians(placement.rotation.x), Vec3(1, 0, 0));
    return glm::scale(m, placement.scale);
}

/// Carries normals along with points: also right for mirrored and flattened placements.
inline glm::dmat3 normalMatrix(const glm::dmat4 &m)
{
    const Vec3 x(m[0]), y(m[1]), z(m[2]);
    const double side = glm::dot(x, glm::cross(y, z)) < 0 ? -1 : 1;
    return glm::dmat3(glm::cross(y, z), glm::cross(z, x), glm::cross(x, y)) * side;
}
