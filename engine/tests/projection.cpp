/*
 * Checks the mapping between scene points and picture places in both directions, for cameras and
 * for orthographic panes. toPicture() gives places with 0 in the middle and 1 at the right and
 * upper edges, and ray() turns such a place back into a line through the scene. The cameras come
 * from looking(), which sets eye and direction and leaves the rest at its defaults.
 */
#include "engine/views/projection.h"

#include <gtest/gtest.h>

using namespace engine;

namespace
{
CameraData looking(Vec3 eye, Vec3 direction)
{
    CameraData camera;
    camera.view.eye = eye;
    camera.view.direction = direction;
    return camera;
}
void expectNear(const Vec3 &a, const Vec3 &b, double tolerance = 1e-6)
{
    EXPECT_LT(glm::distance(a, b), tolerance) << a.x << ' ' << a.y << ' ' << a.z;
}
} // namespace

TEST(Projection, RaysGoThroughThePointsThatThePictureShows)
{
    CameraData cameras[4];
    cameras[0] = looking({1000, -5000, 1500}, {0.1, 1, -0.3});
    cameras[1] = cameras[0];
    cameras[1].view.bank = 25;
    cameras[2] = looking({0, 0, 9000}, {0, 0, -1});
    cameras[3] = cameras[1];
    cameras[3].projection = 1;
    const Vec3 point(700, 800, 100);
    for (const CameraData &camera : cameras)
        for (bool upright : {false, true}) {
            const Projection projection = cameraProjection(camera, 1.5, {}, upright);
            Vec2 place;
            ASSERT_TRUE(projection.toPicture(point, place));
            const Ray ray = projection.ray(place);
            EXPECT_NEAR(glm::length(ray.direction), 1, 1e-12);
            // As the direction has length 1, the dot product is the way along the ray to the spot
            // nearest the point. That spot is the point itself only if the ray runs through it.
            expectNear(ray.origin + ray.direction * glm::dot(point - ray.origin, ray.direction), point);
            // The target stays in the middle, whatever the lens.
            Vec2 middle;
            ASSERT_TRUE(projection.toPicture(camera.view.eye + glm::normalize(camera.view.direction) * 3000.0, middle));
            EXPECT_NEAR(middle.x, 0, 1e-9);
            EXPECT_NEAR(middle.y, 0, 1e-9);
        }
}

TEST(Projection, TheAngleReachesAcrossTheWidth)
{
    CameraData camera = looking({0, 0, 0}, {0, 1, 0});
    camera.view.fieldOfView = 90;
    Vec2 place;
    const Projection projection = cameraProjection(camera, 2, {});
    // At 90 degrees the picture reaches 1000 sideways at a depth of 1000, and with an aspect of 2
    // it reaches 500 upwards, so this point is the corner (1, 1).
    ASSERT_TRUE(projection.toPicture({1000, 1000, 500}, place));
    EXPECT_NEAR(place.x, 1, 1e-12);
    EXPECT_NEAR(place.y, 1, 1e-12);
    // A point behind the eye has no place, which the return value tells; callers must test it
    // before they use the place.
    EXPECT_FALSE(projection.toPicture({0, -1, 0}, place));
}

TEST(Projection, AHeadThatLeansToTheRightSeesTheSceneTurnToTheLeft)
{
    CameraData camera = looking({0, 0, 0}, {0, 1, 0});
    camera.view.bank = 10;
    for (bool upright : {false, true}) {
        Vec2 top;
        ASSERT_TRUE(cameraProjection(camera, 1, {}, upright).toPicture({0, 1000, 100}, top));
        EXPECT_LT(top.x, 0);
        EXPECT_GT(top.y, 0);
    }
}

TEST(Projection, AShiftedLensKeepsUprightLinesUpright)
{
    // With an unshifted lens the downward tilt would put foot and head at depths in the ratio 4600
    // to 3640, and the same 900 to the side would give two different x.
    const Projection projection = cameraProjection(looking({0, 0, 1500}, {0, 1, -0.4}), 1, {}, true);
    Vec2 foot, head;
    ASSERT_TRUE(projection.toPicture({900, 4000, 0}, foot) && projection.toPicture({900, 4000, 2400}, head));
    EXPECT_NEAR(foot.x, head.x, 1e-12);
}

TEST(Projection, TheHeadingTellsWhatIsUpWhenLookingStraightDown)
{
    // A vertical direction does not fix what is up, so the heading has to decide. Left at its
    // default it gives +y.
    CameraData camera = looking({0, 0, 1000}, {0, 0, -1});
    expectNear(viewAxes(camera.view).up, {0, 1, 0});
    camera.view.heading = 0;
    expectNear(viewAxes(camera.view).right, {0, 1, 0});
}

TEST(Projection, OrthographicPanesShowTheirSides)
{
    struct {
        int pane;
        bool otherSide;
        Vec3 right, up;
    } const cases[] = {{0, false, {1, 0, 0}, {0, 0, 1}}, {0, true, {-1, 0, 0}, {0, 0, 1}},
                       {1, false, {0, 1, 0}, {0, 0, 1}}, {1, true, {0, -1, 0}, {0, 0, 1}},
                       {2, false, {1, 0, 0}, {0, 1, 0}}, {2, true, {1, 0, 0}, {0, 1, 0}}};
    for (const auto &c : cases) {
        // A view of 2000 by 1000 reaches 1000 and 500 from its centre, so 500 to the right and 250
        // up both come out as 0.5.
        const Projection projection = orthographicProjection(c.pane, c.otherSide, {10, 20, 30}, {2000, 1000}, {});
        Vec2 place;
        ASSERT_TRUE(projection.toPicture(Vec3(10, 20, 30) + 500.0 * c.right + 250.0 * c.up, place));
        EXPECT_NEAR(place.x, 0.5, 1e-12) << c.pane << c.otherSide;
        EXPECT_NEAR(place.y, 0.5, 1e-12) << c.pane << c.otherSide;
    }
}
