/*
 * Runs whole hidden-line computations and checks the lines that come out. A test fills its object
 * through `polygon`, `sheet` or `box`, sets view, view port or clip plane where it needs them, and
 * reads the result through `lines`. Faces stay in the object, so a second call of `lines` in one
 * test sees the earlier faces too. The expected places are worked out by hand, except in the last
 * test, which compares the result with a ray calculation of its own.
 */
#include "HostUtil/wire/hiddenline/hiddenline.h"

#include <glm/gtc/matrix_transform.hpp>
#include <gmock/gmock.h>
#include <random>

using namespace testing;

void PrintTo(const HleLine &l, std::ostream *out) { *out << PrintToString(std::array{l.x1, l.y1, l.x2, l.y2}); }

namespace
{
// Matches a line in either direction, as the order of its ends carries no meaning here. Each end
// must lie less than 0.05 from its expected place.
MATCHER_P4(Line, x1, y1, x2, y2, "")
{
    const auto near = [](double a, double b, double c, double d) { return std::hypot(a - c, b - d) < 0.05; };
    return (near(arg.x1, arg.y1, x1, y1) && near(arg.x2, arg.y2, x2, y2)) ||
           (near(arg.x2, arg.y2, x1, y1) && near(arg.x1, arg.y1, x2, y2));
}

/// Seen from the front unless a test says otherwise: x to the right, z up.
class Hiding : public Test
{
protected:
    // Adds one face whose size is the number of its corners. `edges` holds a flag for each edge,
    // the last one being that from the last corner back to the first.
    void polygon(const std::vector<Vec3> &corners, int material = 0, int flags = 0,
                 const std::vector<quint8> &edges = {})
    {
        const int size = int(corners.size());
        Qwi_AddFacesEx(*object, {corners, {&size, 1}, edges, flags, material});
    }
    // An upright rectangle that faces the default view; a smaller y is nearer to the eye.
    void sheet(double x1, double z1, double x2, double z2, double y, int material = 0, int flags = 0)
    {
        polygon({{x1, y, z1}, {x2, y, z1}, {x2, y, z2}, {x1, y, z2}}, material, flags);
    }
    void box(const Vec3 &from, const Vec3 &to, int material = 0, const glm::dmat4 &matrix = glm::dmat4(1))
    {
        // Bits 0, 1 and 2 of a corner's number choose `to` instead of `from` for x, y and z, so 5
        // is (to.x, from.y, to.z). Each group of four numbers runs round one face; another order
        // would make the face cross itself.
        std::vector<Vec3> corners;
        for (const int c : {0, 1, 3, 2, 4, 5, 7, 6, 0, 1, 5, 4, 2, 3, 7, 6, 0, 2, 6, 4, 1, 3, 7, 5})
            corners.push_back(glm::vec3(matrix * glm::dvec4(glm::mix(from, to, glm::bvec3(c & 1, c & 2, c & 4)), 1)));
        Qwi_AddFacesEx(*object, {.corners = corners, .sizes = std::vector(6, 4), .material = material});
    }
    std::vector<HleLine> lines(int flags = 0)
    {
        std::vector<HleLine> result;
        EXPECT_EQ(Qwi_ComputeLines(*object, flags, result), HleDone);
        return result;
    }
    // Holds only for exactly four lines, so a side in two pieces or an extra seam fails.
    static auto isRectangle(double x1, double y1, double x2, double y2)
    {
        return UnorderedElementsAre(Line(x1, y1, x2, y1), Line(x2, y1, x2, y2), Line(x1, y2, x2, y2),
                                    Line(x1, y1, x1, y2));
    }

    std::unique_ptr<HleObject> object = Qwi_CreateHLEObjectEx();
};

TEST_F(Hiding, AnEdgeIsCutWhereItPassesBehindSomething)
{
    // The near sheet covers x 400 to 600 up to z 50. It splits the far sheet's bottom edge in two
    // but stays below its top edge at 100: 4 lines of the near sheet and 5 of the far one make 9.
    sheet(400, -500, 600, 50, 0);
    sheet(0, 0, 1000, 100, 300);
    EXPECT_THAT(lines(),
                AllOf(SizeIs(9), IsSupersetOf({Line(0, 0, 400, 0), Line(600, 0, 1000, 0), Line(0, 100, 1000, 100)})));
}

TEST_F(Hiding, FacesThatPassThroughEachOtherMeetInALine)
{
    sheet(-5000, -5000, 5000, 5000, 0);
    // The triangle's lower edge climbs from y -100 to 300 over x 0 to 1000, so it meets the
    // sheet's plane y = 0 at x 250. The sloping edge meets it at x 250, z 300. What lies behind
    // the plane is hidden.
    polygon({{0, -100, 0}, {1000, 300, 0}, {0, -100, 400}});
    EXPECT_THAT(lines(),
                AllOf(SizeIs(8), IsSupersetOf({Line(0, 0, 250, 0), Line(250, 0, 250, 300), Line(0, 400, 250, 300)})));
}

TEST_F(Hiding, NothingShinesThroughAJointAndOneWallHasNoSeams)
{
    // Three touching or overlapping boxes of one material make the wall, and a box of another
    // material stands right behind their joints. The odd turn and the shift give coordinates that
    // aren't round, so that touching faces agree only up to rounding.
    const auto turned = glm::rotate(glm::translate(glm::dmat4(1), {9000, 7000, 0}), 0.6, {0, 0, 1});
    box({0, 0, 0}, {1000, 100, 2000}, 0, turned);
    box({1000, 0, 0}, {3000, 100, 700}, 0, turned);
    box({900, 0, 700}, {3000, 100, 2000}, 0, turned);
    box({1000, 100, 100}, {2000, 3000, 700}, 1, turned);
    Qwi_SetView(*object, turned[3], turned[1], {0, 0, 1}, 0);
    EXPECT_THAT(lines(), isRectangle(0, 0, 3000, 2000));
    // Now the eye looks straight at the joint at x 1000, z 700. At distance 4000 with a view port
    // of 4000 the front keeps its size, so its left side is at 0 - 1000 = -1000 and its top at
    // 2000 - 700 = 1300.
    Qwi_SetView(*object, turned * glm::dvec4(1000, -4000, 700, 1), turned[1], {0, 0, 1}, 90);
    Qwi_SetViewPort(*object, 4000, 4000, 0, 0);
    EXPECT_THAT(lines(), isRectangle(-1000, -700, 2000, 1300));
}

TEST_F(Hiding, InOnePlaneOnlyAChangeOfMaterialShows)
{
    sheet(0, 0, 1000, 1000, 0);
    sheet(100, 100, 300, 300, 0);
    sheet(0, 0, 1000, 1000, 0);
    EXPECT_THAT(lines(), isRectangle(0, 0, 1000, 1000));
    sheet(500, 500, 700, 700, 0, 1);
    EXPECT_THAT(lines(), AllOf(SizeIs(8), Contains(Line(500, 500, 700, 500))));
}

TEST_F(Hiding, DiagonalsSlitsAndInnerEdgesAreNotDrawn)
{
    // The outline goes from (0, 0) to the hole at (3, 3) and comes back the same way. That slit
    // isn't drawn, which leaves 4 outer and 4 inner edges.
    polygon(
        {{0, 0, 0}, {9, 0, 0}, {9, 0, 9}, {0, 0, 9}, {0, 0, 0}, {3, 0, 3}, {3, 0, 6}, {6, 0, 6}, {6, 0, 3}, {3, 0, 3}});
    EXPECT_THAT(lines(), SizeIs(8));
    // The flag 0 leaves out the edge from the last corner to the first, so two lines join the
    // eight.
    polygon({{20, 0, 0}, {30, 0, 0}, {30, 0, 9}}, 0, 0, {1, 1, 0});
    EXPECT_THAT(lines(), SizeIs(10));
}

TEST_F(Hiding, SeeThroughFacesShowTheirEdgesAndHideNothing)
{
    sheet(0, 0, 1000, 1000, 0, 0, HleSeeThrough);
    sheet(100, 100, 300, 300, 50);
    EXPECT_THAT(lines(), SizeIs(8));
}

TEST_F(Hiding, WhatIsCutAwayHidesNothingAndTheCutDrawsNoLine)
{
    // The sheets at 50 and 900 lie outside the depths 100 to 500. The plane keeps points where 300
    // - x is not negative, so the middle sheet ends at x 300, without a line there.
    sheet(-900, -900, 900, 900, 50);
    sheet(0, 0, 400, 100, 200);
    sheet(-800, -800, 800, 800, 900);
    Qwi_SetViewPort(*object, 1, 1, 100, 500);
    Qwi_SetClipPlane(*object, std::vector<HlePlane>{{-1, 0, 0, 300}});
    EXPECT_THAT(lines(), UnorderedElementsAre(Line(0, 0, 300, 0), Line(0, 100, 300, 100), Line(0, 0, 0, 100)));
}

TEST_F(Hiding, ACameraInsideAWallSeesItsInside)
{
    box({-50, -1000, -50}, {50, 1000, 50});
    box({-20, 2000, -20}, {20, 2100, 20});
    // The far end, 1000 away, shows 50 as 50. The four long edges run from there to the picture's
    // corners, since at distance 50 they reach 1000. The small box lies behind the end and adds
    // nothing.
    Qwi_SetView(*object, {0, 0, 0}, {0, 1, 0}, {0, 0, 1}, 90);
    Qwi_SetViewPort(*object, 1000, 1000, 0, 0);
    EXPECT_THAT(lines(), AllOf(SizeIs(8), IsSupersetOf({Line(-50, 50, 50, 50), Line(50, 50, 1000, 1000)})));
}

TEST_F(Hiding, BadFacesAreLeftOutAndABadViewFails)
{
    EXPECT_THAT(lines(), IsEmpty());
    // In turn: corners on one line, corners in one point, too few corners, a NaN, an infinite
    // place, and a size of five with three points.
    polygon({{0, 0, 0}, {5, 0, 5}, {9, 0, 9}});
    polygon({{1, 1, 1}, {1, 1, 1}, {1, 1, 1}, {1, 1, 1}});
    polygon({{0, 0, 0}, {9, 0, 0}});
    polygon({{0, 0, 0}, {9, 0, 0}, {9, 0, NAN}, {0, 0, 9}});
    polygon({{0, 0, 0}, {1e300, 0, 0}, {0, 0, INFINITY}});
    Qwi_AddFacesEx(*object, {std::vector<Vec3>(3), std::vector{5}});
    EXPECT_THAT(lines(), IsEmpty());
    // A level face is seen edge-on, so its front and back edges fall together into one line.
    polygon({{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}});
    EXPECT_THAT(lines(), ElementsAre(Line(0, 0, 9, 0)));

    std::vector<HleLine> none;
    // The view direction is parallel to the upward one, which leaves no direction for the
    // picture's x.
    Qwi_SetView(*object, {0, 0, 0}, {0, 0, 1}, {0, 0, 1}, 0);
    EXPECT_EQ(Qwi_ComputeLines(*object, 0, none), HleFailed);
}

TEST_F(Hiding, CancelEndsTheComputation)
{
    object = Qwi_CreateHLEObjectEx([](int, int) { return false; });
    sheet(0, 0, 9, 9, 0);
    std::vector<HleLine> none;
    EXPECT_EQ(Qwi_ComputeLines(*object, 0, none), HleCancelled);
}

/// Points on the edges of a heap of boxes are tried one by one against all boxes.
TEST_F(Hiding, AHeapOfBoxesAgreesWithTryingEveryPoint)
{
    // The fixed seed gives the same heap in each run.
    std::mt19937 dice(5);
    const auto any = [&](double most) { return Vec3{dice() % 1000, dice() % 1000, dice() % 1000} * most / 1000.0; };
    std::vector<glm::dmat4> boxes;
    for (int i = 0; i < 40; ++i) {
        glm::dmat4 matrix = glm::translate(glm::dmat4(1), any(3000) + Vec3(-1500, 4000, -1500));
        // The 0.1 keeps the axis from being zero.
        matrix = glm::rotate(matrix, i * 1.0, any(1) + 0.1);
        boxes.push_back(glm::scale(matrix, any(1000) + 100.0));
        box(Vec3(0), Vec3(1), i, boxes.back());
    }
    Qwi_SetView(*object, {0, 0, 0}, {0, 1, 0}, {0, 0, 1}, 90);
    Qwi_SetViewPort(*object, 5000, 5000, 0, 0);
    const std::vector<HleLine> drawn = lines();

    // In the box's own space it is a unit cube, and the ray reaches the point at 1. The ray is
    // inside from the largest entry to the smallest exit: entry 0.6 and exit 0.8 cover the point,
    // while a point on the box's near side has entry 1 and isn't covered by it.
    const auto isCovered = [&](const Vec3 &point) {
        return std::ranges::any_of(boxes, [&](const glm::dmat4 &matrix) {
            const glm::dmat4 back = glm::inverse(matrix);
            const Vec3 eye = back[3], way = back * glm::dvec4(point, 0), a = -eye / way, b = (1.0 - eye) / way;
            const Vec3 in = glm::min(a, b), out = glm::max(a, b);
            return std::max({in.x, in.y, in.z}) < std::min({out.x, out.y, out.z, 1.0}) - 1e-9;
        });
    };
    const auto isDrawn = [&](const Vec3 &point) {
        const glm::dvec2 place = 5000.0 * glm::dvec2(point.x, point.z) / point.y;
        return std::ranges::any_of(drawn, [&](const HleLine &line) {
            const glm::dvec2 from(line.x1, line.y1), along = glm::dvec2(line.x2, line.y2) - from;
            const double share = std::clamp(glm::dot(place - from, along) / glm::dot(along, along), 0.0, 1.0);
            return glm::distance(place, from + along * share) < 0.003;
        });
    };
    int wrong = 0, seen = 0;
    for (const glm::dmat4 &matrix : boxes)
        for (int edge = 0; edge < 12; ++edge)
            for (const double share : {0.03, 0.3, 0.55, 0.97}) {
                // Edge 7 runs along y, since 7 % 3 is 1, at z = 7 / 3 % 2 = 0 and x = 7 / 6 = 1.
                glm::dvec4 own(1);
                own[edge % 3] = share;
                own[(edge + 1) % 3] = edge / 3 % 2;
                own[(edge + 2) % 3] = edge / 6;
                seen += isDrawn(matrix * own);
                // A point must be either drawn or covered, so equal answers are a mistake.
                wrong += isDrawn(matrix * own) == isCovered(matrix * own);
            }
    EXPECT_GT(seen, 400);
    EXPECT_EQ(wrong, 0);
}
} // namespace
