/*
 * Checks that cutInlay moves surface from a mesh to the piece it returns, so that both areas
 * together stay what the mesh had before, on a flat box and on a ball.
 */
#include "library/inlay.h"
#include "library/solids.h"

#include <gtest/gtest.h>

namespace
{
double areaOf(const PolygonMesh &mesh)
{
    double area = 0;
    for (const PolygonFace &face : mesh.faces) {
        const auto from = [&](size_t i) { return mesh.vertices[face.corners[i]] - mesh.vertices[face.corners[0]]; };
        // The cross products are summed as vectors and measured once, so that parts which the
        // triangle fan of a concave face counts twice cancel out.
        Vec3 sum(0);
        for (size_t i = 2; i < face.corners.size(); ++i)
            sum += glm::cross(from(i - 1), from(i)) / 2.0;
        area += glm::length(sum);
    }
    return area;
}
} // namespace

TEST(Inlay, TakesItsAreaFromTheSideThatFacesTheEyeAndLeavesTheRest)
{
    const std::vector<Vec3> square{{-10, -10, 0}, {10, -10, 0}, {10, 10, 0}, {-10, 10, 0}};
    for (const double mirror : {1, -1}) { // also within a face, which then has a hole
        PolygonMesh box = workshop::solids::box({100, 100, 100}, 0);
        const double whole = areaOf(box);
        const PolygonMesh pane =
            workshop::cutInlay(box, square, 0, glm::dmat4(glm::dmat3(mirror, 0, 0, 0, 1, 0, 0, 0, 1)));
        // The square is 20 by 20, hence 400; mirroring reverses its winding and must not change
        // the result.
        EXPECT_NEAR(areaOf(pane), 400, 0.1);
        EXPECT_NEAR(areaOf(box), whole - 400, 0.1);
        for (const Vec3 &corner : pane.vertices)
            EXPECT_NEAR(corner.z, 100, 0.01);
    }
    PolygonMesh ball = workshop::solids::ball({100, 100, 100}, 16);
    const double whole = areaOf(ball),
                 line = areaOf(workshop::cutInlay(ball, {{-20, 0, 0}, {20, 0, 0}}, 4, glm::dmat4(1)));
    EXPECT_NEAR(line, 165, 5);
    EXPECT_NEAR(areaOf(ball) + line, whole, 1);
}
