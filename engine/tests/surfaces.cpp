/*
 * Builds bodies of many kinds from their parameters and checks the surfaces made from them. A
 * table of solids is tested for closedness, volume, extent and sound triangles, first on the
 * polygon mesh and then on the triangle mesh for drawing. Further tests look at the eaves of
 * roofs, at the counts in a box, and at parameters that are not finite or far out of range. The
 * helpers at the top measure the meshes independently of the code that made them.
 */
#include "engine/data/drawmesh.h"
#include "engine/geometry/faces.h"
#include "engine/geometry/polygons.h"
#include "engine/geometry/welding.h"

#include <cmath>
#include <gtest/gtest.h>

using namespace engine;

namespace
{
// Only the body is set. With the default size the results are in unit coordinates, which the
// expected volumes and boxes rely on.
ShapeData shapeOf(ShapeKind kind, ShapeParameters parameters, Vec3 size = {1, 1, 1})
{
    ShapeData shape;
    shape.body = std::make_shared<const ShapeBody>(kind, std::move(parameters), size);
    return shape;
}

/// Edges of the surface that no polygon takes the other way.
int openEdges(const SurfaceMesh &mesh)
{
    // Vertices at the same place count as one here; otherwise neighbouring polygons with vertices
    // of their own would seem to be apart.
    const std::vector<int> places = welded(mesh);
    std::map<std::pair<int, int>, int> balance;
    for (int i = 0; i < mesh.polygons(); ++i) {
        const auto polygon = mesh.polygon(i);
        for (size_t k = 0; k < polygon.size(); ++k) {
            const int a = places[polygon[k]], b = places[polygon[(k + 1) % polygon.size()]];
            // An edge from 3 to 7 adds 1 and the one from 7 to 3 takes it away, so a closed
            // surface with consistent directions ends at 0 everywhere. A side whose two ends fall
            // on one place can only subtract and therefore counts as open.
            balance[std::minmax(a, b)] += a < b ? 1 : -1;
        }
    }
    return int(std::count_if(balance.begin(), balance.end(), [](const auto &edge) { return edge.second != 0; }));
}

// Adds up signed pyramids from the origin to each polygon. The area vector is twice as long as the
// area, hence 6 instead of 3. For a closed surface the place of the origin does not matter, and
// the sum is negative if the polygons face inwards.
double volume(const SurfaceMesh &mesh)
{
    double sum = 0;
    for (int i = 0; i < mesh.polygons(); ++i)
        sum += glm::dot(mesh.vertices[mesh.polygon(i)[0]], areaVector(mesh.vertices, mesh.polygon(i))) / 6;
    return sum;
}

Vec3 at(const DrawMesh &mesh, size_t corner)
{
    const float *p = mesh.vertices[mesh.triangles[corner]].position;
    return {p[0], p[1], p[2]};
}

// The same sum as for the polygon mesh, here with the triple product of the three corners of each
// triangle.
double volume(const DrawMesh &mesh)
{
    double sum = 0;
    for (size_t i = 0; i < mesh.triangles.size(); i += 3)
        sum += glm::dot(at(mesh, i), glm::cross(at(mesh, i + 1), at(mesh, i + 2))) / 6;
    return sum;
}

/// Every triangle has an area, and its normals point to the side from which it runs anticlockwise.
void expectSoundTriangles(const DrawMesh &mesh)
{
    int empty = 0, wrong = 0;
    for (size_t i = 0; i < mesh.triangles.size(); i += 3) {
        const Vec3 area = glm::cross(at(mesh, i + 1) - at(mesh, i), at(mesh, i + 2) - at(mesh, i));
        // Written as a negation so that a NaN, which fails any comparison, is counted as well.
        empty += !(glm::length(area) > 1e-13);
        for (int k = 0; k < 3; ++k) {
            const float *n = mesh.vertices[mesh.triangles[i + k]].normal;
            const Vec3 normal(n[0], n[1], n[2]);
            // Normals of smooth surfaces may lean away from the triangle, up to a right angle; the
            // small negative bound leaves room for float rounding.
            wrong += !(std::abs(glm::length(normal) - 1) < 1e-3 && glm::dot(normal, area) >= -1e-3 * glm::length(area));
        }
    }
    EXPECT_EQ(empty, 0);
    EXPECT_EQ(wrong, 0);
}

// The flag goes to all the points alike; sections that mix corners and smooth points are written
// out by hand.
Section points(std::initializer_list<Vec2> list, bool smooth = false)
{
    Section section;
    for (const Vec2 &point : list)
        section.push_back({point, smooth});
    return section;
}
// Sections reach from -1 to 1 across the whole body, so this one fills a unit body and gives a
// volume of 1 when extruded.
const Section square = points({{-1, -1}, {1, -1}, {1, 1}, {-1, 1}});
/// A square with a square hole, joined by a slit; the hole may run either way.
const Section frame = points(
    {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {-1, -1}, {-0.5, -0.5}, {-0.5, 0.5}, {0.5, 0.5}, {0.5, -0.5}, {-0.5, -0.5}});
const Section otherFrame = points(
    {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {-1, -1}, {-0.5, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.5}, {-0.5, -0.5}});
// Three quarters of the square, hence 0.75 when extruded. It runs against the direction of the
// square, and the body still has to face outwards.
const Section angled = points({{-1, -1}, {-1, 1}, {0, 1}, {0, 0}, {1, 0}, {1, -1}}); // clockwise

// One row of the table. The name appears in failure messages, and an empty box means that the
// extent is not compared.
struct Solid {
    const char *name;
    ShapeKind kind;
    ShapeParameters parameters;
    double volume; // 0: anything above nothing
    Box3 box;
};
// Bodies that stand on z = 0, and bodies that have the origin at their middle.
const Box3 standing{{-0.5, -0.5, 0}, {0.5, 0.5, 1}}, centred{{-0.5, -0.5, -0.5}, {0.5, 0.5, 0.5}};
const SweepPath straight{{{0, 0, -0.5}, false}, {{0, 0, 0.5}, false}};
// Two legs of 2 with a section of 1 by 1 make 4, since the mitre adds outside what it takes away
// inside. The second leg lies around z = 2, so the top is at 2.5.
const SweepPath aroundCorner{{{0, 0, 0}, false}, {{0, 0, 2}, false}, {{2, 0, 2}, false}};
// Ends at its first point, so that the sweep comes back to where it began.
const SweepPath loop{
    {{0, 0, 0}, false}, {{5, 0, 0}, false}, {{5, 5, 1}, false}, {{0, 5, 0}, false}, {{0, 0, 0}, false}};
const SweepPath curve{{{0, 0, 0}, true}, {{3, 0, 2}, true}, {{5, 4, 0}, true}, {{9, 3, 3}, true}};

// Exact volumes stand where they can be worked out by hand. The prism of four sides has its
// corners on a circle of radius 0.5, which makes 0.5, and the pyramid has a third of that. A door
// of 0.25 by 0.5 leaves 0.875 of a wall. The tent roof is an upright edge of 0.05 with a pyramid
// on the other 0.95.
const Solid solids[] = {
    {"box", ShapeKind::Box, BoxParameter{}, 1, standing},
    {"sphere", ShapeKind::Sphere, SphereParameter{}, 0, centred},
    {"coarsest sphere", ShapeKind::Sphere, SphereParameter{2, 3}, 0, {}},
    {"piece of a sphere", ShapeKind::Sphere, SphereParameter{12, 24, 60, -30, 20, 250}, 0, {}},
    {"half a sphere", ShapeKind::Sphere, SphereParameter{12, 24, 0, 90, 0, 0}, 0, {{-0.5, -0.5, 0}, {0.5, 0.5, 0.5}}},
    {"quarter of a sphere",
     ShapeKind::Sphere,
     SphereParameter{12, 24, 90, 0, 0, 180},
     0,
     {{-0.5, 0, 0}, {0.5, 0.5, 0.5}}},
    {"slice of a sphere", ShapeKind::Sphere, SphereParameter{50, 80, 10, 20, 350, 10}, 0, {}},
    {"cylinder", ShapeKind::Cylinder, CylinderParameter{}, 0, standing},
    {"cone", ShapeKind::Cylinder, CylinderParameter{0}, 0, standing},
    {"piece of a cylinder", ShapeKind::Cylinder, CylinderParameter{0.5, 80, 30, 300}, 0, {}},
    {"piece of a cone", ShapeKind::Cylinder, CylinderParameter{0, 3, 90, -90}, 0, {}},
    {"prism", ShapeKind::Pole, PoleParameter{1, 4}, 0.5, standing},
    {"pyramid", ShapeKind::Pole, PoleParameter{0, 4}, 0.5 / 3, standing},
    {"prism beyond its limits", ShapeKind::Pole, PoleParameter{7, 1000}, 0, {}},
    {"ring", ShapeKind::Ring, RingParameter{}, 0, centred},
    {"ring without a hole", ShapeKind::Ring, RingParameter{0}, 0, centred},
    {"band", ShapeKind::Ring, RingParameter{1}, 0, centred},
    {"piece of a ring", ShapeKind::Ring, RingParameter{0.3, 40, 80, 0, 180, 10, 100}, 0, {}},
    {"turned rectangle", ShapeKind::Revolve,
     RevolveParameter{24, 0, 360, true, true, points({{0, -1}, {1, -1}, {1, 1}, {0, 1}})}, 0, centred},
    {"turned frame",
     ShapeKind::Revolve,
     RevolveParameter{80, 0, 90, false, true, points({{0.2, -1}, {0.2, 1}, {1, 1}, {1, -1}, {0.2, -1}}, true)},
     0,
     {}},
    {"turned across the axis",
     ShapeKind::Revolve,
     RevolveParameter{24, 0, 90, true, true, points({{-0.5, -1}, {1, -1}, {1, 1}, {-0.5, 1}, {-0.5, -1}})},
     0,
     {}},
    {"extruded square", ShapeKind::Pull, PullParameter{true, square}, 1, standing},
    {"extruded angle", ShapeKind::Pull, PullParameter{true, angled}, 0.75, standing},
    {"extruded frame", ShapeKind::Pull, PullParameter{true, frame}, 0.75, standing},
    {"swept square", ShapeKind::Sweep, SweepParameter{true, straight, square}, 1, centred},
    {"swept frame", ShapeKind::Sweep, SweepParameter{true, straight, frame}, 0.75, centred},
    {"mitred corner",
     ShapeKind::Sweep,
     SweepParameter{true, aroundCorner, square},
     4,
     {{-0.5, -0.5, 0}, {2, 0.5, 2.5}}},
    {"swept loop", ShapeKind::Sweep, SweepParameter{true, loop, angled}, 0, {}},
    {"swept curve", ShapeKind::Sweep, SweepParameter{true, curve, angled}, 0, {}},
    {"wall", ShapeKind::Wall, WallParameter{}, 1, standing},
    {"wall on a line", ShapeKind::Wall, WallParameter{0, 0, 0, 0, 0, true, true}, 1, {{-0.5, 0, 0}, {0.5, 1, 1}}},
    {"wall with a door", ShapeKind::Wall, WallParameter{1, 0.25, 0.5, 0.5, 0.3}, 0.875, standing},
    {"wall with a window", ShapeKind::Wall, WallParameter{2, 0.5, 0.5, 0.25, 0.25}, 0.75, standing},
    {"window at an edge", ShapeKind::Wall, WallParameter{2, 0.5, 0.5, 0.5, 0.5}, 0.75, standing},
    {"window from floor to top", ShapeKind::Wall, WallParameter{2, 0.5, 1, 0.25, 0}, 0.5, standing},
    {"window beyond the wall", ShapeKind::Wall, WallParameter{2, 5, 5, 0.5, 0.5}, 0.75, standing},
    {"door as large as the wall", ShapeKind::Wall, WallParameter{1, 1, 1}, 1, standing},
    {"hip roof", ShapeKind::Roof, RoofParameter{}, 0, standing},
    {"tent roof", ShapeKind::Roof, RoofParameter{0, 0, 0}, 0.05 + 0.95 / 3, standing},
    {"flat-topped roof", ShapeKind::Roof, RoofParameter{0, 1, 1}, 1, standing},
    {"gable roof", ShapeKind::Roof, RoofParameter{1, 0, 0, 0.1, false}, 0.525 - 0.81 * (0.4 + 0.5 / 19), standing},
    {"solid gable roof", ShapeKind::Roof, RoofParameter{1, 0.5, 0, 9, true}, 0.05 + 0.95 * 0.75, standing},
    {"solid by a rounded half", ShapeKind::Roof, RoofParameter{1, 0, 0, 0.4999, false}, 0.525, standing},
};
} // namespace

TEST(Surfaces, BodiesAreClosedAndFaceOutwards)
{
    for (const Solid &solid : solids) {
        SCOPED_TRACE(solid.name);
        const ShapeData shape = shapeOf(solid.kind, solid.parameters);
        const Surface &surface = shape.body->surface();
        EXPECT_EQ(openEdges(*surface.mesh), 0);
        // The sign matters: a closed body turned inside out has a negative volume and fails either
        // comparison below.
        const double size = volume(*surface.mesh);
        if (solid.volume > 0)
            EXPECT_NEAR(size, solid.volume, 1e-9);
        else
            EXPECT_GT(size, 1e-7);
        if (solid.box != Box3{}) {
            EXPECT_LT(glm::distance(surface.box.min, solid.box.min), 1e-9);
            EXPECT_LT(glm::distance(surface.box.max, solid.box.max), 1e-9);
        }
        const auto mesh = drawMesh(shape);
        // The mesh for drawing keeps its positions as floats, so it gets a wider tolerance that
        // grows with the volume.
        EXPECT_NEAR(volume(*mesh), size, 1e-5 * (1 + size));
        expectSoundTriangles(*mesh);
    }
}

// The size is handed to the body because the thickness of the eaves depends on it: 150 of a height
// of 2000 is 0.075 in unit coordinates, while the unit roofs in the table have 0.05.
TEST(Surfaces, TheEdgeOfTheEavesIsAsThickAsARealOne)
{
    const Vec3 size(10000, 8000, 2000);
    const RoofParameter roofs[] = {{}, {0, 0, 0}, {1, 0, 0, 0.1}, {1, 0, 0.1, 0.3, false}, {1, 0, 0, 0.5, true}};
    for (const RoofParameter &roof : roofs) {
        const auto mesh = shapeOf(ShapeKind::Roof, roof, size).body->surface().mesh;
        double thickness = 0; // of the upright board below the slopes
        // Takes the highest point of the lower half on the two sides at the eaves, x or y
        // depending on the direction of the roof, and scales it back to mm.
        for (const Vec3 &point : mesh->vertices)
            if (std::abs(std::abs(roof.direction ? point.x : point.y) - 0.5) < 1e-9 && point.z < 0.5)
                thickness = std::max(thickness, point.z * size.z);
        EXPECT_NEAR(thickness, 150, 1e-6) << roof.type << roof.thickness;
        // Roofs of type 1 carry their underside in group 2, the others in group 1. Its polygons
        // must point downwards.
        const int underside = roof.type == 1 ? 2 : 1;
        for (int i = 0; i < mesh->polygons(); ++i) // the board itself is seen from outside
            if (mesh->groups[i] == underside)
                EXPECT_LT(areaVector(mesh->vertices, mesh->polygon(i)).z, 0) << roof.type << roof.thickness;
    }
}

TEST(Surfaces, ABoxHasSixSidesTwelveTrianglesAndTwelveEdges)
{
    const auto mesh = drawMesh(shapeOf(ShapeKind::Box, BoxParameter{}));
    EXPECT_EQ(mesh->triangles.size(), 12 * 3u);
    EXPECT_EQ(mesh->edges.size(), 12 * 2u);
    // Four for each of the six sides: a corner is not shared between sides, because each needs a
    // normal of its own.
    EXPECT_EQ(mesh->vertices.size(), 24u);
    EXPECT_EQ(mesh->faces.size(), 6u);
}

// Feeds extreme and undefined numbers into each kind of body. What comes out may be empty or odd
// in shape, but the positions and normals in it have to be finite.
TEST(Surfaces, NoNumberBreaksABody)
{
    const double odd[] = {NAN, INFINITY, -INFINITY, 1e300, -1e300, 0};
    for (const double x : odd) {
        SCOPED_TRACE(x);
        // NAN is not above 0, so it goes with INT_MIN, as do the negative numbers and 0.
        const int n = x > 0 ? INT_MAX : INT_MIN;
        // The odd number sits once in each coordinate, between ordinary points and with smooth and
        // sharp ones mixed.
        const Section section{{{x, 0}, true}, {{1, x}, true}, {{1, 1}, false}, {{0, 1}, true}};
        const SweepPath path{{{0, 0, x}, true}, {{0, x, 0}, false}, {{1, 1, 1}, true}, {{1, 1, 0}, true}};
        const std::pair<ShapeKind, ShapeParameters> bodies[] = {
            {ShapeKind::Sphere, SphereParameter{n, n, x, x, x, 0}},
            {ShapeKind::Sphere, SphereParameter{n, n, x, 0, 0, x}},
            {ShapeKind::Cylinder, CylinderParameter{x, n, x, 0}},
            {ShapeKind::Pole, PoleParameter{x, n}},
            {ShapeKind::Ring, RingParameter{x, n, n, x, 0, 0, x}},
            {ShapeKind::Revolve, RevolveParameter{n, x, 1, true, true, section}},
            {ShapeKind::Pull, PullParameter{true, section}},
            {ShapeKind::Pull, PullParameter{true, {}}},
            {ShapeKind::Sweep, SweepParameter{true, path, section}},
            {ShapeKind::Sweep, SweepParameter{true, {}, section}},
            {ShapeKind::Wall, WallParameter{n, x, x, x, x}},
            {ShapeKind::Wall, WallParameter{2, 0.5, 0.5, x, x}},
            {ShapeKind::Roof, RoofParameter{0, x, x, x}},
            {ShapeKind::Roof, RoofParameter{1, x, x, x}},
        };
        for (const auto &[kind, parameters] : bodies) {
            SCOPED_TRACE(int(kind));
            // The number is used as the width too, so a body also meets a size of zero, below zero
            // or without end.
            const auto mesh = drawMesh(shapeOf(kind, parameters, {x, 1, 1}));
            for (const DrawMesh::Vertex &vertex : mesh->vertices)
                for (int i = 0; i < 3; ++i)
                    ASSERT_TRUE(std::isfinite(vertex.position[i]) && std::isfinite(vertex.normal[i]));
        }
    }
}
