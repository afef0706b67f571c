// Floors and ceilings reach the walls of their rooms, whatever is done to these.
#include "main/core/slabedges.h"

#include "engine/loadsave.h"
#include "engine/placement.h"
#include "main/core/house.h"
#include "main/core/placement.h"
#include "main/foundation/state.h"
#include "main/furnishing/cargo.h"
#include "main/parts/wallopenings.h"
#include "main/tests/designer.h"
#include "platform/library.h"

namespace
{
class RoomsGrow : public Designer
{
protected:
    void SetUp() override
    {
        setSetting("Others", "InputPrompt", 0);
        setSetting("PropView", "PropView", 0);
        Designer::SetUp();
    }
    static SceneObject draw(ShapeKind kind, const Placement &placement)
    {
        int model = Qmi_GetPartsModelIndex(0);
        if (model < 0)
            Qmi_AddModel(0, model = Qmi_CreateModel());
        WallOpenings walls;
        const SceneObject shape = SceneObject::Shape(model, Qmi_CreateShape(model, kind));
        shape.setPlacement(placement);
        walls.settle();
        return shape;
    }
    static SceneObject drawWall(const glm::dvec2 &from, const glm::dvec2 &to)
    {
        // The wall stands at the middle between its two ends, is turned by the angle of the way
        // between them and is as long as this way. From (8000, 0) to (8000, 6000) the way is (0,
        // 6000): middle (8000, 3000), turn 90, length 6000.
        const glm::dvec2 way = to - from;
        return draw(ShapeKind::Wall, {Vec3((from + to) / 2.0, 0),
                                      {0, 0, glm::degrees(std::atan2(way.y, way.x))},
                                      {glm::length(way), 100, 2700}});
    }
    /// Askew to all axes. Its floor and its ceiling are drawn sections.
    static void drawHouse()
    {
        constexpr double Turn = 25;
        // An L: the quarter where x and y are both positive is left out. The corners run from -1
        // to 1, so for a slab of 8000 by 6000 place() multiplies them by 4000 and 3000.
        const Section corners{{{-1, -1}}, {{1, -1}}, {{1, 0}}, {{0, 0}}, {{0, 1}}, {{-1, 1}}};
        for (const double height : {0.0, 2600.0}) {
            const SceneObject slab = draw(ShapeKind::Pull, {{0, 0, height}, {0, 0, Turn}, {8000, 6000, 100}});
            Qmi_SetPullParameter(slab.model, slab.shape, {true, corners});
        }
        const auto place = [&](size_t i) {
            // The index wraps, so place(6) is the first corner again and the last wall closes the
            // outline.
            const Vec2 corner = corners[i % corners.size()].point;
            return glm::dvec2(rotationMatrix({0, 0, Turn}) * Vec3(corner.x * 4000, corner.y * 3000, 0));
        };
        for (size_t i = 0; i < corners.size(); ++i)
            drawWall(place(i), place(i + 1));
    }
    // An empty name draws the house, one that ends in 畳 drops a ready room from the library as one
    // part, and others name a sample file. ASSERT_EQ leaves just this function, so the test itself
    // goes on after a failed load.
    void open(const QString &house)
    {
        Qmi_Initialize();
        if (house.isEmpty())
            return drawHouse();
        if (house.endsWith(u'畳')) {
            const QString file = libraryFolder() + u"/PARTS/Kagu/17部屋/"_s + house + u".q3d"_s;
            Furnishing::partCargo(file)->drop({PaneTop, pixel(PaneTop, {0, 0, 0})});
            SceneObject::Part(EditSelection.SelectedParts).shift({0, 0, 300});
        } else {
            ASSERT_EQ(Qmi_LoadFile(-1, samplesFolder() + u'/' + house + u".q3d"_s), 0);
        }
    }
    static void move(const SceneObject &wall, const glm::dvec2 &way)
    {
        WallOpenings walls({wall});
        wall.shift(Vec3(way, 0));
        walls.settle(WallOpenings::Exact);
    }
    /// The floor and the ceiling of a room at this height.
    static std::array<double, 2> roomAt(const glm::dvec2 &place, double height)
    {
        const Space space = spaceAt({place.x, place.y, height});
        return {std::round(space.floor), std::round(space.ceiling)};
    }
    /// All that isn't furniture, to a hundredth of a millimetre.
    static std::vector<std::array<qint64, 7>> building()
    {
        std::vector<std::array<qint64, 7>> shapes;
        for (int part = 0; part >= 0; part = Qmi_GetNextPartsIndex(part))
            for (int model = Qmi_GetPartsModelIndex(part), shape = 0; shape < Qmi_GetShapeNum(model); ++shape) {
                Box3 box;
                Qmi_GetShapeBoundary(model, shape, BoxFrame::Parent, box);
                // Scaled and rounded to whole numbers, so that two lists can be compared exactly:
                // 12.344 becomes 1234, and a later 12.3441 is still equal.
                box = {glm::round(box.min * 100.0), glm::round(box.max * 100.0)};
                shapes.push_back({Qmi_GetShapeType(model, shape), qint64(box.min.x), qint64(box.min.y),
                                  qint64(box.min.z), qint64(box.max.x), qint64(box.max.y), qint64(box.max.z)});
            }
        return shapes;
    }
};

TEST_F(RoomsGrow, FloorAndCeilingGoWithEachOuterWallAndBack)
{
    for (const QString &house : {u""_s, u"LDK16畳"_s, u"平屋の家"_s, u"マンション"_s}) {
        open(house);
        int tried = 0;
        for (const WallBody &wall : wallBodies()) {
            const auto isIndoors = [&](double aside) {
                const glm::dvec2 place = wall.middle + wall.across * aside;
                return isBetweenWalls({place.x, place.y, wall.bottom + HeadRoom - 100});
            };
            const bool isFront = isIndoors(-400), isBack = isIndoors(400);
            // An outer wall has a room on exactly one side, 400 from its middle. Walls with rooms
            // on both sides or on neither are passed over, and so are those lower than HeadRoom.
            if (wall.top - wall.bottom < HeadRoom || isFront == isBack)
                continue;
            SCOPED_TRACE(testing::Message() << house.toStdString() << " at " << wall.middle.x << ' ' << wall.middle.y);
            const SceneObject object = SceneObject::Shape(wall.wall.model, wall.wall.pieces.front());
            // The probe for the front was at -400 along `across`, so if that is indoors the
            // outside lies in the positive direction. A third of the length is still short of the
            // wall's end, which is at a half.
            const glm::dvec2 out = wall.across * (isFront ? 1.0 : -1.0), aside = wall.along * (wall.length / 3);
            const double eye = wall.bottom + 1000;
            const auto before = building();
            const auto room = roomAt(wall.middle + aside - out * 250.0, eye);
            move(object, out * 700.0);
            // The wall now stands 700 further out, so 100 and 600 beyond the old line are both
            // indoors and must have the room's floor and ceiling.
            for (const double way : {100.0, 600.0})
                EXPECT_EQ(roomAt(wall.middle + aside + out * way, eye), room) << way;
            const bool isCut = building().size() != before.size(); // a longer wall behind it, which stays so
            // 700 - 1100 leaves the wall 400 inside its old line. The place 150 inside that line
            // is therefore outdoors now and may no longer have the room's floor and ceiling.
            move(object, out * -1100.0);
            EXPECT_NE(roomAt(wall.middle + aside - out * 150.0, eye), room) << "left outside";
            move(object, out * 400.0);
            // Without a cut the boxes must agree. After a cut the house is opened again instead,
            // and the loop goes on with the wall bodies taken at its start, whose indices have to
            // fit the fresh house too.
            if (!isCut)
                EXPECT_EQ(building(), before);
            else
                open(house);
            ++tried;
        }
        // At least four walls must have met the conditions above, or the test would succeed
        // without having moved much.
        EXPECT_GT(tried, 3) << house.toStdString();
    }
}

TEST_F(RoomsGrow, AReadyRoomOfAnotherSizeKeepsItsWalls)
{
    open(u"洋室6畳"_s);
    const SceneObject room = SceneObject::Part(EditSelection.SelectedParts);
    const auto thicknesses = [] {
        std::vector<double> thicknesses;
        for (const WallBody &wall : wallBodies())
            thicknesses.push_back(std::round(wall.thickness * 1000) / 1000);
        return thicknesses;
    };
    const auto before = building();
    const auto walls = thicknesses();
    const Placement start = room.placement();
    // The last scale is the one that the room began with, so the building must have its old boxes
    // again after the loop.
    for (const Vec3 &scale : {Vec3(1.25, 1, 1), Vec3(1.25, 0.8, 1), Vec3(1, 1.7, 1.1), start.scale}) {
        WallOpenings openings({room});
        room.setPlacement({start.position, start.rotation, scale});
        openings.settle(WallOpenings::Exact);
        EXPECT_EQ(thicknesses(), walls) << scale.x << ' ' << scale.y;
        const Box3 box = room.viewBox();
        const double eye = box.min.z + 1000;
        // A place 130 in from the far corner must have the same floor and ceiling as the middle;
        // slabs that fall short of the scaled walls would differ there.
        EXPECT_EQ(roomAt(glm::dvec2(box.max) - 130.0, eye), roomAt((box.min + box.max) / 2.0, eye)) << "in the corner";
    }
    EXPECT_EQ(building(), before);
}

TEST_F(RoomsGrow, CoveringsMeetUnderThePartition)
{
    const SceneObject floor = draw(ShapeKind::Box, {{4000, 3000, 0}, {}, {8000, 6000, 100}});
    const glm::dvec2 corners[] = {{0, 0}, {8000, 0}, {8000, 6000}, {0, 6000}};
    for (int i = 0; i < 4; ++i)
        drawWall(corners[i], corners[(i + 1) % 4]);
    const SceneObject partition = drawWall({4000, 0}, {4000, 6000});
    const WallPlan plan(0);
    int faces[2];
    for (const int room : {0, 1}) {
        std::vector<Vec3> outline;
        for (const QPointF &corner : plan.floorOf(plan.roomAt({2000 + 4000 * room, 3000}), 20))
            outline.emplace_back(corner.x(), corner.y(), 0);
        faces[room] = Qmi_CutPatch(floor.model, floor.shape, true, outline);
    }
    const auto faceAt = [](double x) { return Qmi_Select(0, {{x, 3000, 500}, {0, 0, -1}}).at(0).face; };
    // The ways add up to 0 and put the partition at 4900, 3400 and 4000. A third of the way from
    // 4000 gives 4300, 3500 and 4200: left of the partition the first time, right of it the other
    // two.
    for (const double way : {900.0, -1500.0, 600.0}) {
        move(partition, {way, 0});
        const double x = partition.placement().position.x;
        EXPECT_EQ(faceAt(x - 60), faces[0]) << x;
        EXPECT_EQ(faceAt(x + 60), faces[1]) << x;
        EXPECT_EQ(faceAt(4000 + way / 3), x > 4000 + way / 3 ? faces[0] : faces[1]) << "where it stood";
    }
}

TEST_F(RoomsGrow, WhatALowerAndAnUpperRoomShareReachesTheWallsOfBoth)
{
    std::vector<SceneObject> south;
    for (const double foot : {0.0, 2700.0}) {
        draw(ShapeKind::Box, {{4000, 3000, foot}, {}, {8000, 6000, 100}});
        const glm::dvec2 corners[] = {{0, 0}, {8000, 0}, {8000, 6000}, {0, 6000}};
        for (int i = 0; i < 4; ++i) {
            const SceneObject wall = drawWall(corners[i], corners[(i + 1) % 4]);
            wall.shift({0, 0, foot});
            if (i == 0)
                south.push_back(wall);
        }
    }
    // Shape 0 is the lower floor and 1 to 4 are its walls, so 5 is the slab at 2700 that serves
    // both rooms.
    const SceneObject between = SceneObject::Shape(south[0].model, 5);
    // `edge` is the smaller y of the two south walls. After the third step they stand at 600 and
    // -500, which gives -500; after the fourth at 600 and 200, which gives 200.
    const struct {
        int wall;
        double way, edge;
    } steps[] = {{0, -900, -900}, {1, -500, -900}, {0, 1500, -500}, {1, 700, 200}, {1, -200, 0}, {0, -600, 0}};
    for (const auto &[wall, way, edge] : steps) {
        move(south[wall], {0, way});
        EXPECT_NEAR(between.viewBox().min.y, edge, 1e-3) << wall << ' ' << way;
    }
}

TEST_F(RoomsGrow, FurnitureLeftOutsideStandsOnTheGroundUntilItsFloorIsBack)
{
    const SceneObject floor = draw(ShapeKind::Box, {{4000, 3000, 0}, {}, {8000, 6000, 100}});
    const glm::dvec2 corners[] = {{0, 0}, {8000, 0}, {8000, 6000}, {0, 6000}};
    std::vector<SceneObject> walls;
    for (int i = 0; i < 4; ++i)
        walls.push_back(drawWall(corners[i], corners[(i + 1) % 4]));
    const SceneObject table = SceneObject::Part(addBox({3000, 700, 100}, {800, 600, 700})),
                      vase = SceneObject::Part(addBox({3000, 700, 800}, {100, 100, 200})),
                      bed = SceneObject::Part(addBox({3000, 4000, 100}, {900, 1900, 400})),
                      cupboard = SceneObject::Part(addBox({5500, 300, 100}, {800, 400, 900}));
    const auto feet = [&] { return std::array{table.viewBox().min.z, vase.viewBox().min.z, bed.viewBox().min.z}; };
    for (const double storey : {0.0, 3000.0}) {
        for (int shape = 0; shape < 5; ++shape)
            SceneObject::Shape(floor.model, shape).shift({0, 0, storey});
        for (const SceneObject &thing : {table, vase, bed, cupboard})
            thing.shift({0, 0, storey});
        move(walls[0], {0, 400});
        EXPECT_EQ(cupboard.viewBox().min.z, 100 + storey) << "the wall runs through it";
        move(walls[0], {0, -400});
        // The wall passes the table and the vase at y 700 but not the bed at 4000. The table comes
        // down to 0 and the vase stays 700 above it, also when the storey is at 3000.
        move(walls[0], {0, 1500});
        EXPECT_EQ(feet(), (std::array{0.0, 700.0, 100 + storey}));
        move(walls[0], {0, -1500});
        EXPECT_EQ(feet(), (std::array{100 + storey, 800 + storey, 100 + storey}));
    }
}

TEST_F(RoomsGrow, ManyPressesOfAKeyAreTakenBackByAsManyOfTheOpposite)
{
    std::vector<SceneObject> walls;
    for (const double x : {0.0, 4000.0}) { // two rooms, whose front walls meet
        draw(ShapeKind::Box, {{x + 2000, 1500, 0}, {}, {4000, 3000, 100}});
        const glm::dvec2 corners[] = {{x, 0}, {x + 4000, 0}, {x + 4000, 3000}, {x, 3000}};
        for (int i = 0; i < 4; ++i)
            walls.push_back(drawWall(corners[i], corners[(i + 1) % 4]));
    }
    choose("EditModeMenu");
    Qmi_SetGridMode(0);
    const auto before = building();
    PRT_ALOC::Select({walls[2]});
    for (const Qt::Key key : {Qt::Key_Up, Qt::Key_Down}) {
        // Before the first key nothing has changed yet, and before the second the thirty presses
        // must have had an effect. Without this check the test would also pass if the keys did
        // nothing.
        EXPECT_EQ(building() == before, key == Qt::Key_Up);
        for (int press = 0; press < 30; ++press)
            QTest::keyClick(pane(PaneTop), key);
    }
    EXPECT_EQ(building(), before);
}
} // namespace
