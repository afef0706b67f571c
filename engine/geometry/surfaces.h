#pragma once
// The surface of each kind of shape from its parameters, in the frame that the shape's size stretches.
// Parameters outside their range count as the nearest bound. The numbers of the faces are those of faces.cpp.

#include "engine/data/scenedata.h"
#include "engine/geometry/outline.h"

namespace engine
{

/// A surface while it is made.
class SurfaceBuilder
{
public:
    struct Corner {
        int vertex;
        Vec3 normal;        // of any length
        bool inner = false; // the edge to the next corner only cuts up a plane
    };

    int vertex(const Vec3 &point);
    /// The vertex at this very place, for bodies with few corners of which some may fall together.
    int shared(const Vec3 &point);
    const Vec3 &point(int vertex) const { return m_mesh.vertices[vertex]; }
    /// Corners at one vertex are joined; a polygon without area is left out.
    void polygon(std::span<const Corner> corners, int face);
    void polygon(std::initializer_list<Corner> corners, int face)
    {
        polygon(std::span(corners.begin(), corners.size()), face);
    }
    /// The same with the normal that the polygon has.
    void flat(std::span<const int> corners, int face);
    void flat(std::initializer_list<int> corners, int face) { flat(std::span(corners.begin(), corners.size()), face); }

    /// The area of a section, whose points are these vertices; not reversed it faces those who see it
    /// anticlockwise.
    void cap(const Outline &outline, std::span<const int> vertices, bool reversed, int face);

    Surface finish();

private:
    SurfaceMesh m_mesh;
    std::vector<glm::vec3> m_normals;
};

void build(SurfaceBuilder &, const SphereParameter &);
void build(SurfaceBuilder &, const BoxParameter &);
void build(SurfaceBuilder &, const CylinderParameter &);
void build(SurfaceBuilder &, const PoleParameter &);
void build(SurfaceBuilder &, const RingParameter &);
void build(SurfaceBuilder &, const RevolveParameter &);
void build(SurfaceBuilder &, const PullParameter &);
void build(SurfaceBuilder &, const SweepParameter &, const Vec3 &size);
void build(SurfaceBuilder &, const WallParameter &);
void build(SurfaceBuilder &, const RoofParameter &, const Vec3 &size);

/// A fraction from outside: limited, and 0 when it is no number.
inline double fraction(double value, double most = 1) { return value > 0 ? std::min(value, most) : 0; }

} // namespace engine
