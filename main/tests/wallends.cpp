// Where walls meet, in whatever order they were drawn and whatever is done to them.
#include "main/core/wallends.h"

#include "engine/loadsave.h"
#include "main/parts/wallopenings.h"
#include "main/tests/designer.h"
#include "platform/library.h"

namespace
{
class WallsMeet : public Designer
{
protected:
    int model = -1;

    void SetUp() override
    {
        Designer::SetUp();
        model = Qmi_CreateModel();
        Qmi_AddModel(0, model);
    }
    /// Drawn from point to point, as one does on a grid.
    SceneObject draw(const glm::dvec2 &from, const glm::dvec2 &to, double thickness = 120) const
    {
        WallEnds ends;
        const SceneObject wall = SceneObject::Shape(model, Qmi_CreateShape(model, ShapeKind::Wall));
        const glm::dvec2 way = to - from;
        wall.setPlacement({Vec3((from + to) / 2.0, 0),
                           {0, 0, glm::degrees(std::atan2(way.y, way.x))},
                           {glm::length(way), thickness, 2400}});
        ends.settle();
        return wall;
    }
    static void place(const SceneObject &wall, const Vec3 &way, const Vec3 &growth = {})
    {
        WallOpenings walls({wall});
        Placement to = wall.placement();
        to.position += way;
        to.scale += growth;
        wall.setPlacement(to);
        walls.settle(WallOpenings::Exact);
    }
    std::vector<Box3> boxes() const
    {
        std::vector<Box3> boxes;
        for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape) {
            const Box3 box = SceneObject::Shape(model, shape).viewBox();
            boxes.push_back({glm::round(box.min * 1000.0), glm::round(box.max * 1000.0)});
        }
        return boxes;
    }
    static void expect(const SceneObject &wall, const glm::dvec2 &low, const glm::dvec2 &high)
    {
        const Box3 box = wall.viewBox();
        EXPECT_LT(glm::distance(glm::dvec2(box.min), low) + glm::distance(glm::dvec2(box.max), high), 1e-3)
            << box.min.x << ',' << box.min.y << " to " << box.max.x << ',' << box.max.y;
    }
};

TEST_F(WallsMeet, APartitionEndsAtTheInnerFaceAndCornersAreClosedInAnyOrder)
{
    // A house with a south side of two pieces, and a partition that ends at their joint.
    const glm::dvec2 lines[][2] = {{{0, 0}, {4000, 0}},       {{4000, 0}, {8000, 0}}, {{8000, 0}, {8000, 5000}},
                                   {{8000, 5000}, {0, 5000}}, {{0, 5000}, {0, 0}},    {{4000, 0}, {4000, 5000}}};
    for (const std::vector<int> &order : {std::vector{0, 1, 2, 3, 4, 5},
                                          {5, 4, 3, 2, 1, 0},
                                          {5, 0, 1, 2, 3, 4},
                                          {0, 5, 1, 3, 2, 4},
                                          {3, 0, 5, 4, 1, 2}}) {
        SCOPED_TRACE(testing::PrintToString(order));
        while (Qmi_GetShapeNum(model) > 0)
            Qmi_DeleteShape(model, 0);
        std::map<int, SceneObject> walls;
        for (const int line : order)
            walls[line] = draw(lines[line][0], lines[line][1]);
        expect(walls[5], {3940, 60}, {4060, 4940});
        expect(walls[3], {-60, 4940}, {8060, 5060});
        expect(walls[2], {7940, -60}, {8060, 5060});
        EXPECT_NEAR(walls[0].viewBox().min.x, -60, 1e-3);
        EXPECT_NEAR(walls[1].viewBox().max.x, 8060, 1e-3);
    }
}

TEST_F(WallsMeet, WhereLinesCrossBothRunThroughAndStayClosedWhicheverWallGoes)
{
    const glm::dvec2 middle(0), ends[] = {{-3000, 0}, {3000, 0}, {0, 3000}, {0, -3000}};
    const double thickness[] = {120, 120, 100, 200};
    std::vector<int> order{0, 1, 2, 3};
    std::map<int, SceneObject> walls;
    do {
        SCOPED_TRACE(testing::PrintToString(order));
        while (Qmi_GetShapeNum(model) > 0)
            Qmi_DeleteShape(model, 0);
        for (const int i : order)
            walls[i] = i % 2 ? draw(middle, ends[i], thickness[i]) : draw(ends[i], middle, thickness[i]);
        const std::vector<Box3> drawn = boxes();
        for (const auto &[i, wall] : walls) {
            const glm::dvec2 half = glm::dvec2(ends[i].x == 0, ends[i].y == 0) * (thickness[i] / 2);
            expect(wall, glm::min(ends[i], middle) - half, glm::max(ends[i], middle) + half);
            for (const Vec3 &way :
                 {Vec3(ends[i] * 0.3, 0), Vec3(ends[i] * -0.1, 0), Vec3(ends[i].y, ends[i].x, 0) * 0.2}) {
                place(wall, way);
                place(wall, -way);
                EXPECT_EQ(boxes(), drawn) << i << " by " << way.x << ' ' << way.y;
            }
        }
    } while (std::ranges::next_permutation(order).found);

    WallOpenings without({walls[0]});
    Qmi_DeleteShape(model, walls[0].shape);
    without.settle();
    place(walls[1], {-300, 0, 0}); // pushed through the line that is left
    expect(walls[1], {0, -60}, {2700, 60});

    const SceneObject along = draw({9000, 0}, {15000, 0}), above = draw({12000, 3000}, middle + glm::dvec2(12000, 0));
    draw({12000, -3000}, {12000, 0});
    expect(above, {11940, 0}, {12060, 3000});
    place(along, {0, 500, 0});
    expect(above, {11940, 500}, {12060, 3000});

    draw({20000, 0}, {22000, 0}, 100), draw({22000, 0}, {24000, 0}, 200);
    expect(draw({22000, 3000}, {22000, 0}), {21940, 50}, {22060, 3000});
}

TEST_F(WallsMeet, APartitionReachesTheWallsOfLowerRoomsOnAnotherGrid)
{
    // Two ready rooms back to back: 3640 deep, with linings of 60.
    for (const double at : {0, 3640})
        for (const double side : {at + 30, at + 3610})
            SceneObject::Shape(model, Qmi_CreateShape(model, ShapeKind::Wall))
                .setPlacement({{2000, side, 0}, {}, {4000, 60, 2120}});
    for (const double from : {-50, 0, 100, 150})
        for (const double to : {3500, 3600, 3700, 3750})
            expect(draw({2000, from}, {2000, to}, 100), {1950, 60}, {2050, 3580});
}

TEST_F(WallsMeet, WallsGoWithTheOneAtWhichTheyEnd)
{
    const SceneObject south = draw({0, 0}, {8000, 0}), east = draw({8000, 0}, {8000, 5000}),
                      north = draw({8000, 5000}, {0, 5000}), west = draw({0, 5000}, {0, 0}),
                      partition = draw({4000, 0}, {4000, 5000});
    for (const double way : {-600.0, 1100.0, -500.0}) {
        place(south, {0, way, 0});
        const double face = south.viewBox().max.y, side = south.viewBox().min.y;
        expect(partition, {3940, face}, {4060, 4940});
        expect(west, {-60, side}, {60, 5060});
        expect(east, {7940, side}, {8060, 5060});
        expect(south, {-60, side}, {8060, face});
    }
    place(north, {0, 0, 0}, {0, 100, 0});
    expect(partition, {3940, 60}, {4060, 4890});

    // Where a side is drawn in two pieces, these stay when the partition at their joint goes.
    const SceneObject left = draw({0, 9000}, {4000, 9000}), right = draw({4000, 9000}, {8000, 9000}),
                      stub = draw({4000, 9000}, {4000, 7000});
    place(stub, {1500, 0, 0});
    expect(stub, {5440, 7000}, {5560, 8940});
    expect(left, {0, 8940}, {4000, 9060});
    expect(right, {4000, 8940}, {8000, 9060});

    // Three walls in one corner: the third one gets longer, but leaves no hole.
    const SceneObject wing = draw({20000, 5000}, {20000, 0}), between = draw({16000, 0}, {20000, 0}),
                      front = draw({20000, 0}, {24000, 0});
    for (const auto &[moved, way, foot] : {std::tuple(between, 800.0, 60.0), {front, -700.0, -640.0}}) {
        place(moved, {0, way, 0});
        expect(wing, {19940, foot}, {20060, 5000});
    }
}

TEST_F(WallsMeet, AWallInHandGivesWayToOthersAndHasItsLengthAgain)
{
    // The upper half of the house is 3 m shorter.
    const glm::dvec2 corners[] = {{0, 0}, {8000, 0}, {8000, 3000}, {5000, 3000}, {5000, 6000}, {0, 6000}};
    for (int i = 0; i < 6; ++i)
        draw(corners[i], corners[(i + 1) % 6]);
    const SceneObject partition = draw({0, 1500}, {8000, 1500}), stub = draw({2500, 6000}, {2500, 4000});
    const struct {
        SceneObject wall;
        Vec3 way, growth;
        glm::dvec2 low, high;
    } cases[] = {
        {partition, {1000, 0, 0}, {}, {1060, 1440}, {7940, 1560}},
        {partition, {-70, 0, 0}, {}, {60, 1440}, {7870, 1560}},
        {partition, {0, 1000, 0}, {}, {60, 2440}, {7940, 2560}},
        {partition, {0, 2000, 0}, {}, {60, 3440}, {4940, 3560}},
        {partition, {-500, 2000, 0}, {}, {60, 3440}, {4940, 3560}},
        {partition, {0, 0, 0}, {1500, 0, 0}, {60, 1440}, {7940, 1560}},
        {partition, {0, 0, 0}, {-1500, 0, 0}, {810, 1440}, {7190, 1560}},
        {stub, {0, 700, 0}, {}, {2440, 4700}, {2560, 5940}},
        {stub, {0, -700, 0}, {}, {2440, 3300}, {2560, 5240}},
    };
    const std::vector<Box3> before = boxes();
    for (const auto &[wall, way, growth, low, high] : cases) {
        SCOPED_TRACE(testing::Message() << way.x << ' ' << way.y << ' ' << growth.x);
        place(wall, way, growth);
        expect(wall, low, high);
        place(wall, way * -0.4);
        place(wall, way * -0.6, growth.x > 0 ? Vec3(0) : -growth); // there was no room for more
        EXPECT_EQ(boxes(), before);
    }
    place(partition, {1000, 0, 0});
    for (const double height : {900.0, -900.0}) {
        place(partition, {}, {0, 0, height});
        expect(partition, {1060, 1440}, {7940, 1560});
    }
    place(partition, {-1000, 0, 0});
    EXPECT_EQ(boxes(), before);
    place(partition, {}, {1500, 0, 0}); // who pulls it into a wall wants it to end there
    place(partition, {-1000, 0, 0});
    expect(partition, {60, 1440}, {6940, 1560});
    place(stub, {0, -2250, 0}, {4500, 0, 0});
    expect(stub, {2440, 60}, {2560, 5940});
    EXPECT_EQ(onlyMeetingEnd(stub), -1) << "the one that stays when its former length is typed";
}

TEST_F(WallsMeet, InReadyHousesTheWayBackIsTheWayThere)
{
    const auto places = [] {
        std::vector<std::array<double, 4>> places;
        for (const WallBody &wall : wallBodies())
            places.push_back({std::round(wall.middle.x), std::round(wall.middle.y), std::round(wall.length),
                              std::round(wall.thickness)});
        std::ranges::sort(places);
        return places;
    };
    const auto openRooms = [] { // side by side on a grid of 910
        for (const auto &[room, x, y] :
             {std::tuple(u"LDK16畳"_s, 0.0, 0.0), {u"洋室8畳"_s, -1820.0, 3640.0}, {u"和室6畳"_s, 5460.0, 455.0}}) {
            const int part = Qmi_CreateChildParts(0);
            ASSERT_GE(Qmi_LoadFile(part, libraryFolder() + u"/PARTS/Kagu/17部屋/"_s + room + u".q3d"_s), 0);
            Qmi_SetPartsOffset(part, {.position = {x, y, 0}});
        }
    };
    for (const QString &house : {QString(), u"平屋の家"_s, u"二階建ての家"_s}) {
        Qmi_Initialize();
        house.isEmpty() ? openRooms() : void(Qmi_LoadFile(-1, samplesFolder() + u'/' + house + u".q3d"_s));
        const std::vector<WallBody> walls = wallBodies();
        for (size_t i = 0; i < walls.size(); i += house.isEmpty() ? 1 : 9)
            for (const Vec3 &way : {Vec3(250, 0, 0), Vec3(0, -90, 0)}) {
                const SceneObject wall = SceneObject::Shape(walls[i].wall.model, walls[i].wall.pieces.front());
                const auto before = places();
                place(wall, way);
                const auto there = places();
                EXPECT_NE(there, before);
                place(wall, -way);
                if (there.size() > before.size())
                    continue; // a longer wall behind it was cut, and stays so
                std::vector<std::array<double, 4>> moved;
                std::ranges::set_difference(places(), before, std::back_inserter(moved));
                EXPECT_THAT(moved, testing::IsEmpty()) << house.toStdString() << ", wall " << i << ", " << way.x;
            }
    }
}

TEST_F(WallsMeet, WhatIsLockedOrOnlyPassedByStays)
{
    const SceneObject south = draw({0, 0}, {8000, 0}), east = draw({8000, 0}, {8000, 5000}),
                      north = draw({8000, 5000}, {0, 5000}), west = draw({0, 5000}, {0, 0}),
                      locked = draw({4000, 0}, {4000, 5000}), between = draw({0, 2500}, {3940, 2500});
    locked.setLocked(true);
    place(south, {0, -600, 0});
    expect(locked, {3940, 60}, {4060, 4940});
    place(between, {-500, 0, 0}); // through the west side
    expect(west, {-60, -660}, {60, 5060});
    expect(between, {60, 2440}, {3440, 2560});
    place(between, {9000, 0, 0}); // in the garden, and back until it lies across the east side
    place(between, {-1800, 0, 0});
    expect(east, {7940, -660}, {8060, 5060});
    expect(between, {6760, 2440}, {10640, 2560});
    expect(north, {-60, 4940}, {8060, 5060});
    const SceneObject free = draw({5500, 60}, {5500, 4940}), copy = draw({-300, 9000}, {8300, 9000});
    for (const double way : {-3990.0, 600.0}) // into the north side, at which others end, and out
        place(copy, {0, way, 0});
    expect(free, {5440, 60}, {5560, 4940});
    expect(west, {-60, -660}, {60, 5060});
}

TEST_F(WallsMeet, WallsOnBothSidesGoWithThePartitionBetweenThem)
{
    draw({0, 0}, {8000, 0}), draw({8000, 0}, {8000, 8000}), draw({8000, 8000}, {0, 8000}), draw({0, 8000}, {0, 0});
    const SceneObject between = draw({0, 5000}, {8000, 5000}), below = draw({5000, 0}, {5000, 5000}),
                      above = draw({3000, 5000}, {3000, 8000});
    for (const double way : {455.0, -1000.0}) {
        place(between, {0, way, 0});
        expect(below, {4940, 60}, {5060, between.viewBox().min.y});
        expect(above, {2940, between.viewBox().max.y}, {3060, 7940});
    }
}

} // namespace
