/*
 * Sends rays through shapes whose surfaces lie flush or nearly so, and checks which one is met
 * first and that none is lost or met twice. One test steps a bundle of rays through stacked plates
 * and compares the order of the hits, the other picks into a small house where two walls fill the
 * same space. The plates are deleted after each pass, so that the next one starts without them.
 */
#include "engine/render/sight.h"
#include "engine/render/shownscene.h"
#include "engine/tests/inengine.h"

using namespace engine;

namespace
{
class Sight : public InEngine
{
protected:
    /// Of thick plates whose near sides lie at these places, from 0 on, those that a ray enters and leaves in turn. One
    /// that comes from the other side is elsewhere in its planes at each step, and meets them all as well.
    static std::vector<int> wayThrough(const std::vector<float> &places, bool smallFirst)
    {
        const int part = addPart(), count = int(places.size());
        for (int i = 0; i < count; ++i) {
            // Size can run with or against depth: three plates get half sides of 1000, 1500, 2000,
            // or else of 2500, 2000, 1500.
            const double side = 1000 + 500 * (smallFirst ? i : count - i);
            addBox(part, {-side, -side, places[i]}, {side, side, 20000 + i * 100});
        }
        const auto scene = currentRays();
        RayBundle rays(*scene, ShownParts | AnyGroup);
        rays.add(0, {0, 0, 0}, {0, 0, 1});
        rays.add(1, {0, 0, 30000}, {0, 0, -1});
        std::vector<int> ways[2];
        // Three plates give six hits a ray; the limit ends the loop even if a ray should meet one
        // surface for ever.
        for (int step = 0; step < 20 && !rays.isEmpty(); ++step) {
            rays.advance();
            rays.forEach([&](int i) { ways[i].push_back(rays.hit(i).shape); });
        }
        Qmi_DeleteParts(part);
        // The second ray reaches the far sides first, so its order differs and only the shapes and
        // their number are compared.
        EXPECT_THAT(ways[1], testing::UnorderedElementsAreArray(ways[0])) << places.front();
        return ways[0];
    }
};
} // namespace

TEST_F(Sight, ARayMeetsEverySurfaceOnceHoweverCloseTheyLie)
{
    // The far sides lie 100 apart, so both lists end in 0, 1, 2. Near sides within one tolerance
    // count as one place, where the smaller plate goes first.
    const std::vector inDepth{0, 1, 2, 0, 1, 2}, bySize{2, 1, 0, 0, 1, 2};
    for (float nearest = 1; nearest < 10000; nearest *= 1.07f) {
        const float tolerance = samePlace(nearest);
        const auto plates = [&](float gap) { return std::vector{nearest, nearest + gap, nearest + 2 * gap}; };
        EXPECT_EQ(wayThrough(plates(0.4f * tolerance), true), inDepth) << nearest;
        EXPECT_EQ(wayThrough(plates(0.4f * tolerance), false), bySize) << nearest;
        EXPECT_EQ(wayThrough(plates(1.1f * tolerance), false), inDepth) << nearest;
        // So near the limit rounding may decide between depth and size, so the order is left open.
        for (const float end : {0.0f, Infinite}) // just within the plane and just behind it
            EXPECT_THAT(wayThrough(plates(std::nextafter(nearest + tolerance, end) - nearest), false),
                        testing::UnorderedElementsAreArray(inDepth))
                << nearest;
        EXPECT_THAT(wayThrough(plates(tolerance), false), testing::UnorderedElementsAreArray(inDepth)) << nearest;
    }
}

TEST_F(Sight, RoomsThatStandWallInWallEachSeeTheirOwn)
{
    const int house = addPart(0, {{500, 200, 0}, {0, 0, 30}, {1, 1, 1}});
    const auto addRoom = [&](double x, double depth, double turn) {
        const int room = addPart(house, {{x, 0, 0}, {0, 0, turn}, {1, 1, 1}});
        for (const int side : {-1, 1}) {
            const int wall = Qmi_CreateShape(modelOf(room), ShapeKind::Wall);
            Qmi_SetShapeOffset(modelOf(room), wall, {{side * 2000.0, 0, 0}, {0, 0, 90}, {depth, 120, 2400}});
        }
        return modelOf(room);
    };
    // Both rooms have a wall at x = 0 of the house: -2000 + 2000 on the left, and 2000 - 2000 on
    // the right, which is turned round. Their faces coincide at -60 and 60.
    const int left = addRoom(-2000, 4000, 0), right = addRoom(2000, 3000, 180);
    const auto seen = [&](double x, double y, double z) {
        Vec3 ends[] = {{x, y, z}, {0, y * 0.9, z}};
        Qmi_TransferPoints(ends, house, 0);
        return Qmi_Select(0, {ends[0], glm::normalize(ends[1] - ends[0])}).front().model;
    };
    for (const double x : {200, 1500})
        for (const double y : {-1300, 0, 1000}) {
            EXPECT_EQ(seen(-x, y, 1200), left) << x << ' ' << y;
            EXPECT_EQ(seen(x, y, 1200), right) << x << ' ' << y;
        }
    // Flush with both walls but smaller, so it has to win from either room. It is added only now
    // because it would cover the walls at y = 0.
    const int panel = addPart(house);
    addBox(panel, {-60, -500, 1000}, {60, 500, 2000});
    for (const double x : {-1500, 1500})
        EXPECT_EQ(seen(x, 0, 1200), modelOf(panel));
}
