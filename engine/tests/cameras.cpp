/*
 * Checks the cameras and the arithmetic between panes and space: angles against vectors of sight,
 * fitting, turning and moving, and the way from pixels to rays and back. The fixture gives an
 * engine three parallel panes of 400 by 200 pixels and a perspective of 800 by 400, and many
 * expected numbers follow from these sizes. Tests set a view through one call and read it back
 * through another, so that both descriptions of the same camera have to agree.
 */
#include "engine/core/state.h"
#include "engine/panelook.h"
#include "engine/scene/tree.h"
#include "engine/views.h"
#include "engine/views/panes.h"
#include "engine/views/projection.h"

#include <gtest/gtest.h>

using namespace engine;

namespace
{
class Cameras : public testing::Test
{
protected:
    Cameras()
    {
        Qmi_ViewInitialize();
        for (const int pane : {PaneFront, PaneSide, PaneTop})
            Qmi_SetScreenSize(pane, 400, 200);
        Qmi_SetScreenSize(PanePerspective, 800, 400);
    }
    // As a member it exists before the constructor's body runs, whose calls need a current engine.
    Engine engine;

    static View camera()
    {
        View view;
        EXPECT_EQ(Qmi_GetView(0, 0, view), 0);
        return view;
    }
    static ViewAngles angles()
    {
        ViewAngles view;
        EXPECT_EQ(Qmi_GetView2(0, 0, view), 0);
        return view;
    }
    static void expectNear(const Vec3 &a, const Vec3 &b, double tolerance = 1e-6)
    {
        EXPECT_LT(glm::distance(a, b), tolerance) << a.x << ' ' << a.y << ' ' << a.z;
    }
    // The position is the middle of the base, not of the body. A box at (5000, -2000, 0) of 8000
    // by 3000 by 2500 reaches from (1000, -3500, 0) to (9000, -500, 2500), and these bounds are
    // returned.
    static Box3 addBox(Vec3 position, Vec3 size)
    {
        ShapeData shape;
        shape.placement = {position, {}, size};
        shape.body = std::make_shared<ShapeBody>(ShapeKind::Box, BoxParameter());
        PartData part;
        part.model = create(&SceneData::models, ModelData{{}, {std::make_shared<ShapeData>(shape)}, {}, -1});
        addPart(state().history, 0, part);
        return {position - Vec3(size.x, size.y, 0) * 0.5, position + Vec3(size.x / 2, size.y / 2, size.z)};
    }
};
} // namespace

TEST_F(Cameras, AnglesComeBackAsTheyWereSet)
{
    for (const auto &[elevation, direction] : {std::pair(0.0, 270.0), {20.0, -60.0}, {90.0, -90.0}, {12.3, 357.5}}) {
        ViewAngles set;
        set.elevation = elevation;
        set.direction = direction;
        set.target = {100, 200, 300};
        ASSERT_EQ(Qmi_SetView2(0, 0, set), 0);
        EXPECT_TRUE(angles() == set);
        const View saved = camera(); // a view that is saved and given back leaves the angles alone
        Qmi_SetView(0, 0, saved);
        EXPECT_TRUE(angles() == set);
        EXPECT_TRUE(camera() == saved);
    }
    View moved = camera();
    // The direction angle tells where the camera stands as seen from its target: who looks along
    // -x stands on the +x side, at 0 degrees.
    moved.direction = {-1, 0, 0};
    Qmi_SetView(0, 0, moved);
    EXPECT_EQ(angles().elevation, 0);
    EXPECT_EQ(angles().direction, 0);
}

TEST_F(Cameras, ASavedViewFromAboveKeepsItsTurn)
{
    // Straight from above the vector of sight is the same for any turn, so the 30 degrees have to
    // be kept in the saved View by something else. Initializing in between makes sure that they do
    // not come from the camera's former state.
    ViewAngles above;
    above.elevation = 90;
    above.direction = 30;
    Qmi_SetView2(0, 0, above);
    const View saved = camera();
    Qmi_ViewInitialize();
    Qmi_SetView(0, 0, saved);
    EXPECT_EQ(angles().elevation, 90);
    EXPECT_EQ(angles().direction, 30);
}

TEST_F(Cameras, UnusableValuesKeepTheOldOnes)
{
    View view = camera();
    const Vec3 direction = view.direction;
    view.fieldOfView = 0;
    // A vector without length has no direction, and the square of 1e200 is beyond a double. Both
    // calls succeed all the same: the unusable members keep their old values. A coordinate that is
    // no number, further down, makes the whole call fail.
    for (const double length : {0.0, 1e200}) {
        view.direction = {length, 0, 0};
        ASSERT_EQ(Qmi_SetView(0, 0, view), 0);
        EXPECT_EQ(camera().direction, direction);
    }
    EXPECT_EQ(camera().fieldOfView, 60);
    view.eye.x = std::nan("");
    EXPECT_LT(Qmi_SetView(0, 0, view), 0);
    EXPECT_LT(Qmi_SetView(1, 0, camera()), 0);
    EXPECT_LT(Qmi_GetView(0, 1, view), 0);
}

TEST_F(Cameras, ViewpointsKeepTheirIndicesAndUndo)
{
    int views[3];
    for (int &view : views) {
        view = Qmi_CreateView(1);
        View named = camera();
        named.name = QString::number(view);
        Qmi_SetView(1, view, named);
    }
    // The deletion alone lies in this record, so one step back returns the view in the middle and
    // takes none of the others away.
    state().history.begin(31, {});
    ASSERT_EQ(Qmi_DeleteView(1, views[1]), 0);
    state().history.end();
    EXPECT_LT(Qmi_DeleteView(1, views[1]), 0);
    const auto names = Qmi_GetViewNames(1);
    ASSERT_EQ(names.size(), 2u);
    EXPECT_EQ(names[1].index, views[2]);
    EXPECT_EQ(names[1].name, QString::number(views[2]));
    state().history.undo(1);
    EXPECT_EQ(Qmi_GetViewNames(1).size(), 3u);
}

TEST_F(Cameras, AParallelViewShowsTheTargetAtItsSize)
{
    Qmi_SetProjectionMode(0, 0, 1);
    double width = 0, height = 0;
    ASSERT_EQ(Qmi_GetViewExtent(0, 0, width, height), 0);
    // The field of 60 degrees is measured across the width: at a distance of 10000 it spans 2 *
    // 10000 * tan 30 = 11547, and half of that in height, as the pane is twice as wide as high.
    EXPECT_NEAR(width, 2 * 10000 * std::tan(glm::radians(30.0)), 1e-6);
    EXPECT_NEAR(height, width / 2, 1e-6);
    Qmi_SetViewExtent(0, 0, 1000, 1000); // all of it, in a picture twice as wide as high
    Qmi_GetViewExtent(0, 0, width, height);
    EXPECT_EQ(width, 2000);
    EXPECT_EQ(height, 1000);
    EXPECT_EQ(camera().fieldOfView, 60);
}

TEST_F(Cameras, APictureOfAnyShapeShowsAllThatThePaneShows)
{
    struct {
        int pane, projection;
        double frame;
    } const views[] = {{PaneTop, 0, 0}, {3, PerspectiveView, 0}, {3, PerspectiveView, 1.2}, {3, ParallelView, 1.2}};
    for (const auto &[pane, projection, frame] : views)
        for (const QSize size : {QSize(1920, 1080), QSize(640, 480), QSize(300, 900), QSize(2000, 500)}) {
            Qmi_SetPerspectiveFrame(frame);
            Qmi_SetProjectionMode(0, 0, projection);
            Vec2 corner;
            const Ray ray = paneProjection(pane).ray({1, 1});
            ASSERT_TRUE(pictureProjection(pane, size).toPicture(ray.origin + ray.direction * 5000.0, corner));
            // The pane's corner has to touch the picture's border in one direction and stay within
            // it in the other. The perspective pane, 2 to 1, in 1920 by 1080 gives x = 1 and y =
            // 0.5 / 0.5625 = 0.89; in 2000 by 500 it gives y = 1 and x = 0.5.
            EXPECT_NEAR(std::max(corner.x, corner.y), 1, 1e-9) << size.width() << ' ' << pane << ' ' << frame;
        }
}

TEST_F(Cameras, APerspectiveThatGetsWiderKeepsItsHeight)
{
    // Gives the angles from the middle of the pane to its right and its upper edge. These are half
    // the fields of view, so 60 degrees across appear as 30.
    const auto edges = [](int width, int height) {
        Qmi_SetScreenSize(PanePerspective, width, height);
        const Projection pane = paneProjection(PanePerspective);
        const Vec3 ahead = pane.ray({0, 0}).direction;
        const auto angle = [&](Vec2 place) {
            return glm::degrees(std::acos(glm::dot(pane.ray(place).direction, ahead)));
        };
        return Vec2(angle({1, 0}), angle({0, 1}));
    };
    const Vec2 beside = edges(500, 400);
    EXPECT_NEAR(beside.x, 30, 1e-9);
    // The frame is the ratio of width to height up to which the width keeps its 30 degrees. At
    // 1000 by 400 the height keeps its angle and more is seen at the sides.
    Qmi_SetPerspectiveFrame(500.0 / 400);
    EXPECT_EQ(edges(500, 400), beside);
    EXPECT_NEAR(edges(1000, 400).y, beside.y, 1e-9);
    EXPECT_NEAR(edges(300, 400).x, 30, 1e-9);

    const Vec2 alone = edges(1000, 400);
    // The pane was 1000 by 400 before. Its angle across is kept at 1600 by 900, which is less wide
    // for its height, so more is seen above and below.
    Qmi_ResizePerspective(1600, 900); // a monitor
    EXPECT_NEAR(edges(1600, 900).x, alone.x, 1e-9);
    EXPECT_GT(edges(1600, 900).y, alone.y);

    Qmi_SetPerspectiveFrame(500.0 / 400);
    edges(1000, 400);
    Qmi_ViewWholePerspective(0); // a flat house, say: beside the plan it is whole, too
    const Vec2 fitted = edges(1000, 400);
    EXPECT_NEAR(fitted.x, 30, 1e-9);
    EXPECT_NEAR(edges(500, 400).x, 30, 1e-9);
    EXPECT_EQ(edges(1000, 400), fitted);
}

TEST_F(Cameras, TheLandIsNeverAboveWhoLooksAtIt)
{
    addBox({0, 0, -5900}, {5000, 5000, 2500}); // a flat on the third floor is built on height 0
    // The foot of the box is at -5900 both times, but the height of the eye counts too: from 1500
    // the land lies at -600, and from -4400 at the foot itself.
    EXPECT_NEAR(landHeight({0, -9000, 1500}), -600, 1e-6);
    EXPECT_NEAR(landHeight({0, -9000, -4400}), -5900, 1e-6);
}

TEST_F(Cameras, FittingLeavesNothingOutside)
{
    const Box3 box = addBox({5000, -2000, 0}, {8000, 3000, 2500});
    for (int projection : {0, 1})
        for (double fill : {1.0, 0.7}) {
            Qmi_SetProjectionMode(0, 0, projection);
            Qmi_ViewWholePerspective(1, fill);
            double share = 0;
            // The three lowest bits of i choose the smaller or larger x, y and z, which gives all
            // eight corners.
            for (int i = 0; i < 8; ++i) {
                double x = 0, y = 0;
                ASSERT_TRUE(Qmi_GetPosInWindow(
                    3, {i & 1 ? box.max.x : box.min.x, i & 2 ? box.max.y : box.min.y, i & 4 ? box.max.z : box.min.z}, x,
                    y));
                // Pixels become shares of half the pane: in a width of 800 pixel 680 gives 0.7.
                // The corner farthest out has to lie exactly at `fill`, so the box is neither cut
                // nor smaller than asked.
                share = std::max({share, std::abs(x / 400 - 1), std::abs(y / 200 - 1)});
            }
            EXPECT_NEAR(share, fill, 1e-6) << projection;
            EXPECT_EQ(angles().direction, -60);
        }
    Qmi_ViewWholeOrthogonal(1);
    expectNear(Qmi_GetTheCenter(), (box.min + box.max) * 0.5);
    double width = 0, height = 0;
    Qmi_GetVirtualWindowSize(0, width, height);
    EXPECT_GT(width, 8000);
    EXPECT_GT(height, 2500);
}

TEST_F(Cameras, TheSceneFollowsThePointerAroundThePivot)
{
    const View start = camera();
    const Vec3 pivot(500, 500, 0);
    // 100 pixels turn by 30 degrees, from -60 to -90. The turn is reckoned from `start` and not
    // from the present camera, so a later call with 0, 0 leads back to the beginning; 1000 pixels
    // upwards stop at 90 degrees.
    Qmi_RotateViewAgainstSelection(start, pivot, 100, 0);
    EXPECT_NEAR(angles().direction, -90, 1e-6);
    EXPECT_NEAR(angles().elevation, 20, 1e-6);
    EXPECT_NEAR(glm::distance(camera().eye, pivot), glm::distance(start.eye, pivot), 1e-6);
    Qmi_RotateViewAgainstSelection(start, pivot, 0, 1000);
    EXPECT_EQ(angles().elevation, 90);
    EXPECT_EQ(angles().direction, -60);
    Qmi_RotateViewAgainstSelection(start, pivot, 0, 0);
    expectNear(camera().eye, start.eye);

    Qmi_RotateViewAgainstSelection2(start, pivot, 45, 270, 50);
    EXPECT_EQ(angles().elevation, 45);
    EXPECT_EQ(angles().direction, 270);
    EXPECT_EQ(angles().fieldOfView, 50);
    EXPECT_EQ(angles().target, pivot);
}

TEST_F(Cameras, TheCameraIsMovedAndTurnedInAPane)
{
    View start = camera();
    start.direction = {0, 1, 0};
    Qmi_SetView(0, 0, start);
    // The top pane looks along z, so the 300 in that direction has no effect.
    Qmi_MoveCamera(2, {10, 20, 300}, {0, 0, 0});
    expectNear(camera().eye, start.eye + Vec3(10, 20, 0));
    Qmi_RotateCamera(2, start, 90); // clockwise in the top view
    expectNear(camera().direction, {1, 0, 0});
    EXPECT_EQ(camera().bank, 0);
    Qmi_RotateCamera(0, start, 30); // along the line of sight: only the head leans
    expectNear(camera().direction, {0, 1, 0});
    EXPECT_NEAR(std::abs(camera().bank), 30, 1e-6);
}

TEST_F(Cameras, PanePixelsAndPointsAgree)
{
    addBox({0, 0, 0}, {1000, 1000, 1000});
    Qmi_SetTheCenter({100, 200, 300});
    // The unit factor is the length of 100 pixels, here 5 mm for each. Pixel (300, 50) is 100 to
    // the right of the middle and 50 above it: x = 100 + 500 and z = 300 + 250. From the other
    // side x runs the opposite way, 100 - 500 = -400.
    Qmi_SetUnitFactor(500);
    PanePoint at;
    ASSERT_EQ(Qmi_GetVirtualCoordinates(0, 300, 50, at), 0);
    EXPECT_NEAR(at.point.x, 600, 1e-9);
    EXPECT_NEAR(at.point.z, 550, 1e-9);
    EXPECT_LT(at.point.y, -500);
    EXPECT_EQ(at.ray.direction, Vec3(0, 1, 0));
    Qmi_SetOtherSideViewFlag(0, true);
    Qmi_GetVirtualCoordinates(0, 300, 50, at);
    EXPECT_NEAR(at.point.x, -400, 1e-9);
    EXPECT_GT(at.point.y, 500);

    for (int mode : {0, 1}) {
        Qmi_SetProjectionMode(0, 0, mode);
        ASSERT_EQ(Qmi_GetVirtualCoordinates(3, 123, 45, at), 0);
        double x = 0, y = 0;
        ASSERT_TRUE(Qmi_GetPosInWindow(3, at.ray.origin + at.ray.direction * 5000.0, x, y));
        EXPECT_NEAR(x, 123, 1e-6);
        EXPECT_NEAR(y, 45, 1e-6);
    }
    double x = 0, y = 0;
    // What lies behind the eye has no place in the window.
    EXPECT_FALSE(Qmi_GetPosInWindow(3, camera().eye - camera().direction, x, y));
    EXPECT_LT(Qmi_GetVirtualCoordinates(4, 0, 0, at), 0);
    Qmi_SetUnitFactor(0);
    EXPECT_EQ(Qmi_GetUnitFactor(), 500);
}

TEST_F(Cameras, RaysOfASectionStartAtItsNearLine)
{
    Qmi_SetFixedNearClip(700);
    EXPECT_EQ(Qmi_GetClippingMode(), 1);
    PanePoint at;
    Qmi_GetVirtualCoordinates(3, 10, 10, at);
    // The near line is a plane, so the depth along the line of sight counts; the ray through a
    // pixel near the corner is longer than 700 there.
    EXPECT_NEAR(glm::dot(at.ray.origin - camera().eye, camera().direction), 700, 1e-6);
    // Switching the section off and on again forgets the 700.
    Qmi_SetClippingMode(0);
    Qmi_SetClippingMode(1);
    EXPECT_EQ(Qmi_GetNearClip(1), 1);
    EXPECT_EQ(Qmi_GetFarClip(1), 0);
}
