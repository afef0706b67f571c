#include "engine/drawmesh.h"
#include "engine/geometry/faces.h"

#include <gtest/gtest.h>

namespace
{
ShapeData shapeOf(ShapeKind kind, ShapeParameters parameters)
{
    ShapeData shape;
    shape.body = std::make_shared<const ShapeBody>(kind, std::move(parameters));
    return shape;
}
} // namespace

TEST(Surfaces, ABoxHasSixSidesTwelveTrianglesAndTwelveEdges)
{
    const auto mesh = drawMesh(shapeOf(ShapeKind::Box, BoxBody{}));
    EXPECT_EQ(mesh->triangles.size(), 12 * 3u);
    EXPECT_EQ(mesh->edges.size(), 12 * 2u);
    EXPECT_EQ(mesh->vertices.size(), 24u);
    EXPECT_EQ(mesh->faces.size(), 6u);
    EXPECT_EQ(mesh->box, (Box3{{-0.5, -0.5, 0}, {0.5, 0.5, 1}}));
}
