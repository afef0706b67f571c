#pragma once
// Plane polygons: normals and cutting into triangles.

#include "engine/basics.h"
#include <memory>
#include <span>
#include <vector>

namespace engine
{

/// The vector across the polygon, towards the side from which it runs anticlockwise; its length is twice the
/// area.
Vec3 areaVector(std::span<const Vec3> vertices, std::span<const int> polygon);

/// Cuts polygons into triangles. They may be concave, touch themselves, and hold holes that slits join to the
/// outline. One object serves many polygons, one after the other.
class Triangulator
{
public:
    /// A point where edges of the polygon cross, made from its corners.
    struct Blend {
        int from[4] = {0, 0, 0, 0}; // places in the polygon, or earlier blends
        float weight[4] = {0, 0, 0, 0};
    };

    Triangulator();
    ~Triangulator();
    Triangulator(const Triangulator &) = delete;
    Triangulator &operator=(const Triangulator &) = delete;

    /// Three numbers for each triangle, in the polygon's sense: places in `polygon`, and from its length on
    /// the points of `blends()`.
    const std::vector<int> &cut(std::span<const Vec3> vertices, std::span<const int> polygon);
    /// The same for an area in a plane, given by its outline and its holes; places count through all of them.
    const std::vector<int> &cut(const std::vector<std::vector<Vec2>> &contours);
    const std::vector<Blend> &blends() const { return m_blends; }

private:
    bool isStrictlyConvex() const;
    void tessellate(std::span<const int> ends);
    void mendFlatTriangles();

    struct Tessellator;
    std::unique_ptr<Tessellator> m_tessellator;
    std::vector<Vec2> m_outline;
    std::vector<int> m_triangles;
    std::vector<Blend> m_blends;
};

} // namespace engine
