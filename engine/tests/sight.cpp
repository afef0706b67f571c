#include "engine/render/sight.h"
#include "engine/render/shownscene.h"
#include "engine/tests/inengine.h"

using namespace engine;

namespace
{
class Sight : public InEngine
{
protected:
    /// Of thick plates whose near sides lie at these places, from 0 on, those that a ray enters and leaves in turn.
    static std::vector<int> wayThrough(const std::vector<float> &places, bool smallFirst)
    {
        const int part = addPart(), count = int(places.size());
        for (int i = 0; i < count; ++i) {
            const double side = 1000 + 500 * (smallFirst ? i : count - i);
            addBox(part, {-side, -side, places[i]}, {side, side, 20000 + i * 100});
        }
        const auto scene = currentRays();
        RayBundle ray(*scene, ShownParts | AnyGroup);
        ray.add(0, {0, 0, 0}, {0, 0, 1});
        std::vector<int> way;
        for (ray.advance(); !ray.isEmpty() && way.size() < 20; ray.advance())
            way.push_back(ray.hit(0).shape);
        Qmi_DeleteParts(part);
        return way;
    }
};
} // namespace

TEST_F(Sight, ARayMeetsEverySurfaceOnceHoweverCloseTheyLie)
{
    const std::vector inDepth{0, 1, 2, 0, 1, 2}, bySize{2, 1, 0, 0, 1, 2};
    for (float nearest = 1; nearest < 10000; nearest *= 1.07f) {
        const float tolerance = samePlace(nearest);
        const auto plates = [&](float gap) { return std::vector{nearest, nearest + gap, nearest + 2 * gap}; };
        EXPECT_EQ(wayThrough(plates(0.4f * tolerance), true), inDepth) << nearest;
        EXPECT_EQ(wayThrough(plates(0.4f * tolerance), false), bySize) << nearest;
        EXPECT_EQ(wayThrough(plates(1.1f * tolerance), false), inDepth) << nearest;
        for (const float end : {0.0f, Infinite}) // just within the plane and just behind it
            EXPECT_THAT(wayThrough(plates(std::nextafter(nearest + tolerance, end) - nearest), false),
                        testing::UnorderedElementsAreArray(inDepth))
                << nearest;
        EXPECT_THAT(wayThrough(plates(tolerance), false), testing::UnorderedElementsAreArray(inDepth)) << nearest;
    }
}
