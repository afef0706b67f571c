#pragma once
// The records that every part of the engine, and everyone who calls it, shares.
// Lengths are millimetres, angles degrees; X runs right, Y back, Z up.

#include <glm/glm.hpp>

struct Vec2 {
    double x = 0, y = 0;
    bool operator==(const Vec2 &) const = default;
};
using Vec3 = glm::dvec3;

/// Red, green and blue from 0 to 1.
struct Color3 {
    double r = 0, g = 0, b = 0;
    bool operator==(const Color3 &) const = default;
};
struct Box3 {
    Vec3 min{0, 0, 0}, max{0, 0, 0};
    bool operator==(const Box3 &) const = default;
};
/// A half line; the direction need not be a unit vector.
struct Ray {
    Vec3 origin{0, 0, 0}, direction{0, 0, 0};
};
/// Applied as scale, then rotation about the fixed X, Y and Z axes in this order, then position.
struct Placement {
    Vec3 position{0, 0, 0}, rotation{0, 0, 0}, scale{1, 1, 1};
    bool operator==(const Placement &) const = default;
};
/// In which coordinates a bounding box is given.
enum class BoxFrame { Parent, Own };
