// Doors, windows and typed openings in walls that meet others and that are built back to back.
#include "engine/files.h"
#include "main/core/changes.h"
#include "main/core/house.h"
#include "main/core/placement.h"
#include "main/furnishing/cargo.h"
#include "main/mainwindow/statusbar.h"
#include "main/parts/moving.h"
#include "main/shapes/shapedialog.h"
#include "main/tests/designer.h"
#include "platform/library.h"

#include <QComboBox>
#include <set>

namespace
{
const QString Room = u"/PARTS/Kagu/17部屋/洋室8畳.q3d"_s, Door = u"/PARTS/Door/19ﾄﾞｱ/01室内ﾄﾞｱ/片開きドア右吊元.q3d"_s,
              Window = u"/PARTS/Window/20窓/01引違い窓/小窓.q3d"_s,
              FrontDoor = u"/PARTS/Door/19ﾄﾞｱ/03玄関/玄関ドア右吊元.q3d"_s;

// Walls are drawn 120 thick, so each has its faces 60 to either side of the line it is drawn on;
// the faces and ends that the tests expect follow from this. A side wall at 2940, for instance,
// has its inner face at 2880.
class DoorsInWalls : public Designer
{
protected:
    void SetUp() override
    {
        // Both settings are written before the base class sets up, so they already hold while it
        // does its work.
        setSetting("Others", "InputPrompt", 0);
        setSetting("PropView", "PropView", 0);
        Designer::SetUp();
    }
    // Replaces the document by the house that make builds. The signal goes out last, so whoever
    // listens finds the house finished, not half drawn.
    static void open(const std::function<void()> &make)
    {
        Mai_Initialize();
        make();
        emit events().documentReplaced();
    }
    // The length runs along x before the turn, which is in degrees, so a turn of 90 makes the wall
    // run along y. The wall goes into parts model 0, which must have been added before the first
    // call.
    static void drawWall(const Vec3 &middle, double length, double turn)
    {
        const int model = Qmi_GetPartsModelIndex(0);
        Qmi_SetShapeOffset(model, Qmi_CreateShape(model, ShapeKind::Wall), {middle, {0, 0, turn}, {length, 120, 2400}});
    }
    /// 6000 by 4000, with a partition at 500.
    static void drawHouse()
    {
        Qmi_AddModel(0, Qmi_CreateModel());
        // Front and back walls take the full 6000, and the sides fit between their inner faces:
        // 4000 less twice 120 is 3760. The order matters to tests that pick a shape by its index:
        // these four are 0 to 3 and the partition is 4.
        for (const int side : {-1, 1}) {
            drawWall({0, side * 1940, 0}, 6000, 0);
            drawWall({side * 2940, 0, 0}, 3760, 90);
        }
        drawWall({500, 0, 0}, 3760, 90);
    }
    /// Its front wall ends between the others.
    static void drawHouseWithLongSides()
    {
        Qmi_AddModel(0, Qmi_CreateModel());
        // 5760 is 6000 less two thicknesses, so this wall ends at the inner faces of the sides, at
        // -2880 and 2880, while the sides run the full 4000.
        drawWall({0, -1940, 0}, 5760, 0);
        for (const int side : {-1, 1})
            drawWall({side * 2940, 0, 0}, 4000, 90);
    }
    /// A wall from the left ends at -1000, where another one meets it, and goes on beyond a passage.
    static void drawPassage()
    {
        drawHouse();
        // This wall runs from -2880 to -1000. The one that meets it covers x from -1120 to -1000
        // and starts at y 60, on its face. The last piece goes from 40 to the partition's face at
        // 440, which leaves a passage from -1000 to 40.
        drawWall({-1940, 0, 0}, 1880, 0);
        drawWall({-1060, 970, 0}, 1820, 90);
        drawWall({240, 0, 0}, 400, 0);
    }
    /// Their plain walls are between them, or turned in two lines.
    static void putRoomsSideBySide(double turn = 0)
    {
        for (const double x : {0, 3760})
            SceneObject::Part(Qmi_LoadFile(0, libraryFolder() + Room)).setPlacement({{x, 0, 0}, {0, 0, turn}, Vec3(1)});
    }
    static void openSample() { Qmi_LoadFile(-1, samplesFolder() + u"/平屋の家.q3d"_s); }
    // Drops a library part at the place in the top view, as the mouse would, and returns it. It
    // relies on the drop leaving the new part selected; with nothing selected, at(0) throws.
    SceneObject put(const QString &file, const Vec3 &place)
    {
        // The view is set up before pixel() turns the place into a position in the pane, so that
        // the drop lands where it is meant to.
        Qmi_SetTheCenter(place);
        Qmi_SetUnitFactor(2500);
        Furnishing::partCargo(libraryFolder() + file)->drop({PaneTop, pixel(PaneTop, place)});
        return PRT_ALOC::Selected().at(0);
    }

    /// The middle of a wall's foot, and the way across it.
    struct Between {
        const char *house;
        std::function<void()> make;
        Vec3 place, across;
    };
    // The rooms have their origins at x 0 and 3760, so the walls between them are around 1880,
    // halfway.
    std::vector<Between> twoRooms{{"rooms", [] { putRoomsSideBySide(); }, {1880, 300, 0}, {1, 0, 0}},
                                  {"sample", openSample, {9100, 2300, 0}, {1, 0, 0}}};
    // Gives the wall surfaces that a ray meets within 300 of the site's middle, at a height of
    // 1000. An empty result means that one can pass there. The way shifts the ray, for example
    // along the wall to get clear of a door.
    static std::vector<PickHit> wallsAcross(const Between &site, const Vec3 &way = {})
    {
        std::vector<PickHit> hits =
            wholeHouseAlong({site.place + way + Vec3(0, 0, 1000) - site.across * 300.0, site.across});
        // The ray starts 300 before the middle, so a distance of 600 ends it 300 behind. Without
        // the limit, walls on the far side of the house would count too.
        std::erase_if(hits,
                      [](const PickHit &hit) { return hit.distance > 600 || !isWallShape(hit.model, hit.shape); });
        return hits;
    }
    /// By its near side.
    static void selectWall(const Between &site, const Vec3 &way = {})
    {
        const PickHit hit = wallsAcross(site, way).at(0);
        PRT_ALOC::SelectShape(hit.model, hit.shape);
    }
    /// The places of all walls and their openings, and of doors and windows.
    static std::multiset<std::string> whereAllIs()
    {
        // A multiset, so that two walls or openings at the same place count twice and losing one
        // of them shows. Tests compare these before and after an action to tell whether the house
        // is the same.
        std::multiset<std::string> all;
        const auto add = [&](const Corners &corners) {
            // Two corners are enough to tell a box's place and size. Adding 0.3 keeps values on a
            // half from rounding either way through tiny errors: 177.5 becomes 177.8 and gives 178
            // each time. It also keeps a tiny negative number from being printed as -0.
            for (const Vec3 &corner : {corners[0], corners[7]})
                all.insert(
                    QString::asprintf("%.0f %.0f %.0f", corner.x + 0.3, corner.y + 0.3, corner.z + 0.3).toStdString());
        };
        const std::vector<WallFrame> walls = framesOf(wallsWithin(0));
        for (const WallFrame &wall : walls) {
            add(wall.corners());
            for (const WallOpening &hole : wall.wall().openings)
                add(wall.cornersOf(hole));
        }
        for (const Fitting &fitting : fittingsAmong(walls))
            add(fitting.part.corners());
        return all;
    }
};
} // namespace

TEST_F(DoorsInWalls, StopAtTheWallsThatMeetTheirs)
{
    const auto turned = [] { putRoomsSideBySide(90); };
    const struct {
        const char *where;
        std::function<void()> make;
        Vec3 start, end;
        double face;     // of the other wall
        double past = 0; // the end: how far the mouse goes on
    } cases[] = {
        {"drawn, corner", drawHouse, {1700, -1940, 0}, {2900, -1940, 0}, 2880, 1000},
        {"drawn, side wall", drawHouseWithLongSides, {1700, -1940, 0}, {2800, -1940, 0}, 2880, 300},
        {"drawn, partition", drawHouse, {1700, 1940, 0}, {700, 1940, 0}, 560},
        {"drawn, passage", drawPassage, {-2300, 0, 0}, {-1300, 0, 0}, -1120, 500},
        {"room, corner", turned, {0, -1820, 0}, {-1700, -1820, 0}, -1760, 1000},
        {"room, next room", turned, {0, 1820, 0}, {1700, 1820, 0}, 1760},
        {"sample", openSample, {1300, 0, 0}, {100, 0, 0}, 60},
    };
    for (const auto &[where, make, start, end, face, past] : cases)
        for (const QString &file : {Door, Window}) {
            open(make);
            // The edge that leads on the way from start to end is the one that must touch the
            // face: the right one when going right, else the left one.
            const bool isRight = end.x > start.x;
            const auto expectThere = [&](const SceneObject &fitting, const char *how) {
                const Box3 box = fitting.viewBox();
                EXPECT_NEAR(isRight ? box.max.x : box.min.x, face, 0.1) << where << ", " << how;
                EXPECT_TRUE(standsInItsHoles(fitting)) << where << ", " << how;
            };
            expectThere(put(file, end), "dropped");
            // Takes back the drop, so that the next fitting is put into an untouched wall.
            choose("UndoMenu(0)");
            SceneObject fitting = put(file, start);
            drag(PaneTop, pixel(PaneTop, start), pixel(PaneTop, end + glm::normalize(end - start) * past));
            expectThere(fitting, "dragged");
            // Only the drag is undone here. The fitting is back at its start, and the keys have to
            // bring it to the same face.
            choose("UndoMenu(0)");
            PRT_ALOC::Select({fitting});
            const auto press = [&](bool right) {
                QTest::keyClick(pane(PaneTop), right ? Qt::Key_Right : Qt::Key_Left);
            };
            const double before = fitting.viewBox().min.x;
            // Twelve steps are meant to be more than the way needs, so the last ones push against
            // the other wall and must not move the fitting into it.
            for (int i = 0; i < 12; ++i)
                press(isRight);
            expectThere(fitting, "moved by keys");
            press(!isRight);
            // One step back must leave the fitting closer to the face than it was before the keys,
            // yet more than 10 away from it. So it neither sticks to the face nor jumps back to
            // where it began.
            EXPECT_GT((fitting.viewBox().min.x - before) * (isRight ? 1 : -1), 0);
            EXPECT_GT(std::abs((isRight ? fitting.viewBox().max.x : fitting.viewBox().min.x) - face), 10) << where;
        }
}

TEST_F(DoorsInWalls, ComeIntoTheHallWhereOnePointsThoughTheFrameIsWider)
{
    const struct {
        double width; // between the partitions
        QString file;
        double held; // so far beside the middle
        bool fits;
    } cases[] = {{810, FrontDoor, 0, true},  {810, FrontDoor, 350, true}, {750, FrontDoor, 0, true},
                 {600, FrontDoor, 0, false}, {600, Door, 0, true},        {355, Door, 0, false},
                 {355, Window, 300, false}};
    for (const auto &[width, file, held, fits] : cases) {
        SCOPED_TRACE(width);
        open([width = width] {
            drawHouse();
            // Puts the partitions' facing sides exactly the width apart. For 810 they are drawn at
            // -1000 and -1930, which gives faces at -1060 and -1870.
            for (const double x : {-1000.0, -1000 - width - 120})
                drawWall({x, -940, 0}, 1880, 90);
        });
        Qmi_SetGridMode(0);
        // The hall's middle is half the width from the face at -1060, so -1465 for 810. The other
        // place is on the back wall, away from both partitions.
        const Vec3 hall(-1060 - width / 2, -1940, 0), elsewhere(1700, 1940, 0);
        const auto expectThere = [&](const SceneObject &fitting, const char *how, double beside) {
            const Box3 box = fitting.viewBox();
            EXPECT_NEAR((box.min.x + box.max.x) / 2, hall.x - beside, 26) << how;
            EXPECT_EQ(standsInItsHoles(fitting), fits) << how;
            EXPECT_EQ(window->status().text(StatusPanel::Message).contains(u"他の壁"), !fits) << how;
        };
        expectThere(put(file, hall), "dropped", 0);
        choose("UndoMenu(0)");
        const SceneObject fitting = put(file, elsewhere);
        // The mouse takes the fitting beside its middle. Where it fits, it is centred in the hall
        // all the same; where it does not, it keeps that distance from the mouse. With 355 and 300
        // the hall's middle is -1237.5 and the window's is expected at -1537.5.
        drag(PaneTop, pixel(PaneTop, elsewhere + Vec3(held, 0, 0)), pixel(PaneTop, hall));
        expectThere(fitting, "dragged", fits ? 0 : held);
        for (int partition = 0; partition < 2; ++partition) {
            // The house has shapes 0 to 4, so the partitions are 5 and 6. Once the first is
            // deleted the second moves up to 5, so the same index serves twice.
            PRT_ALOC::SelectShape(Qmi_GetPartsModelIndex(0), 5);
            choose("DeleteMenu");
        }
        // With the partitions gone, even a fitting that had no room must stand in proper holes.
        EXPECT_TRUE(standsInItsHoles(fitting));
    }
}

TEST_F(DoorsInWalls, StopAtTheEndThoughAPartitionLeavesThemNoRoomThere)
{
    open([] {
        drawPassage();
        // This partition covers x from -1560 to -1440 and meets the wall from the other side. Only
        // 320 are left between it and the wall at -1120.
        drawWall({-1500, -970, 0}, 1820, 90);
    });
    const SceneObject door = put(Door, {-2200, 0, 0});
    drag(PaneTop, pixel(PaneTop, {-2200, 0, 0}), pixel(PaneTop, {-800, 0, 0}));
    // The door ends flush with the wall's own end at -1000, not at the face at -1120 where it
    // stops when there is room, and the status bar tells of the other walls.
    EXPECT_NEAR(door.viewBox().max.x, -1000, 0.1);
    EXPECT_TRUE(window->status().text(StatusPanel::Message).contains(u"他の壁"));
}

TEST_F(DoorsInWalls, StopAtTheEndThoughAnotherWallIsBesideIt)
{
    open([] {
        drawHouse();
        drawWall({-1940, 0, 0}, 1880, 0);
        // This wall starts at -1000 too, level with the end of the first one, and its near face is
        // at y 340, so 280 are free between the two.
        drawWall({-280, 400, 0}, 1440, 0);
    });
    // At 140 the mouse is 80 from the first wall's face and 200 from the other's, so the door must
    // still stay in the first.
    for (const double beside : {-100, 0, 80, 140}) {
        const SceneObject door = put(Door, {-2200, 0, 0});
        drag(PaneTop, pixel(PaneTop, {-2200, 0, 0}), pixel(PaneTop, {-700, beside, 0}));
        EXPECT_NEAR(door.viewBox().max.x, -1000, 0.1) << beside;
        EXPECT_TRUE(standsInItsHoles(door)) << beside;
        // One undo for the drag and one for the drop, so each round starts without a door.
        choose("UndoMenu(0)");
        choose("UndoMenu(0)");
    }
}

TEST_F(DoorsInWalls, AreDraggedIntoAWallAcrossToWhereADropPutsThem)
{
    open(drawHouse);
    const Vec3 start(1700, -1940, 0);
    for (const Vec3 &place : {Vec3(500, 333, 0), Vec3(2940, -666, 0), Vec3(-2940, 0, 0)}) {
        // The drop sets the measure: the door dragged there from the front wall, which has to turn
        // on its way, must end at the same corner.
        const Vec3 dropped = put(Door, place).viewBox().min;
        choose("UndoMenu(0)");
        const SceneObject door = put(Door, start);
        drag(PaneTop, pixel(PaneTop, start), pixel(PaneTop, place));
        EXPECT_LT(glm::distance(door.viewBox().min, dropped), 0.1) << place.x;
        choose("UndoMenu(0)");
        choose("UndoMenu(0)");
    }
}

TEST_F(DoorsInWalls, AreWhereOneDropsThemWhateverTheWayThere)
{
    std::vector<Between> sites = twoRooms;
    sites.push_back({"drawn", drawHouse, {1700, -1940, 0}, {0, -1, 0}});
    for (const auto &[house, make, place, across] : sites)
        for (const QString &file : {Door, Window, Room}) {
            SCOPED_TRACE(house);
            open(make);
            const auto before = whereAllIs();
            put(file, place);
            const auto atOnce = whereAllIs();
            choose("UndoMenu(0)");
            const auto cargo = Furnishing::partCargo(libraryFolder() + file);
            // Hovering over other places may change walls for the preview. Withdrawing must leave
            // no trace of that, whichever places the mouse has passed.
            for (const Vec3 &way : {Vec3(1900, 0, 0), Vec3(-300, 1900, 0), Vec3(0, -900, 0), Vec3(-2000, -100, 0)})
                cargo->hover({PaneTop, pixel(PaneTop, place + way)});
            cargo->withdraw();
            EXPECT_EQ(whereAllIs(), before);
            // The same cargo is used again after its withdrawal, and the drop must give what a
            // drop without any hovering gave.
            for (const Vec3 &way : {Vec3(1900, 0, 0), Vec3(-300, 1900, 0), Vec3(0, -900, 0)})
                cargo->hover({PaneTop, pixel(PaneTop, place + way)});
            cargo->drop({PaneTop, pixel(PaneTop, place)});
            EXPECT_EQ(whereAllIs(), atOnce);
        }
}

TEST_F(DoorsInWalls, StayThereUntilTheMousePullsThemClearlyAway)
{
    std::vector<Between> sites = twoRooms;
    sites.push_back({"drawn", drawHouse, {1700, -1940, 0}, {0, -1, 0}});
    for (const auto &[house, make, place, across] : sites)
        for (const QString &file : {Door, Window}) {
            SCOPED_TRACE(house);
            open(make);
            const SceneObject fitting = put(file, place);
            const Vec3 start = fitting.viewBox().min;
            const auto before = whereAllIs();
            for (const int in : {PaneTop, PanePerspective, PaneFront, PaneSide})
                for (const Qt::Key key : {Qt::Key_Up, Qt::Key_Down, Qt::Key_Left, Qt::Key_Right}) {
                    QTest::keyClick(pane(in), key);
                    // Keys may move the fitting along the wall or up and down, but the part of its
                    // movement that goes across the wall must be nil.
                    EXPECT_NEAR(glm::dot(fitting.viewBox().min - start, across), 0, 0.1) << in << " " << key;
                    EXPECT_TRUE(standsInItsHoles(fitting)) << in << " " << key;
                    // Undo only if the key has changed something; otherwise it would take back the
                    // drop itself and remove the fitting.
                    if (whereAllIs() != before)
                        choose("UndoMenu(0)");
                }
            const auto dragBy = [&](const Vec3 &way) {
                drag(PaneTop, pixel(PaneTop, place), pixel(PaneTop, place + way));
            };
            for (const double slip : {500, -500}) {
                dragBy(across * slip);
                EXPECT_EQ(whereAllIs(), before) << slip;
            }
            // In the drawn house this takes the mouse from y -1940 to -440, well inside, and there
            // the fitting must let go of the wall.
            dragBy(across * -1500.0);
            EXPECT_FALSE(wallOf(fitting.part));
            choose("UndoMenu(0)");
            EXPECT_EQ(whereAllIs(), before);
        }
}

TEST_F(DoorsInWalls, AnEdgeThatIsPulledStopsAtWhatIsThereAndTheOtherOneStays)
{
    open(drawHouse);
    const SceneObject window = put(Window, {1200, -1940, 0}), door = put(Door, {2300, -1940, 0});
    // Both boxes are taken before anything is pulled. Each case ends with an undo, so they hold
    // for every case.
    const Box3 start = window.viewBox(), next = door.viewBox();
    const struct {
        const char *what;
        SceneObject fitting;
        int handle;
        double pulled, end;
    } cases[] = {{"to the next opening", window, 1, 5000, next.min.x},
                 {"to a partition", window, -1, -5000, 560},
                 {"to the top", window, 3, 3000, 2400},
                 {"to the corner", door, 1, 5000, 2880},
                 {"inwards", window, 1, start.max.x - 200, start.max.x - 200}};
    Qmi_SetGridMode(0);
    for (const auto &[what, fitting, handle, pulled, end] : cases) {
        // A handle is the axis counted from 1, with the sign for the side: 1 is the right edge, -1
        // the left one and 3 the top. Only that side may differ in the expected box.
        const int axis = std::abs(handle) - 1;
        Box3 expected = fitting.viewBox();
        (handle > 0 ? expected.max : expected.min)[axis] = end;
        // The target is in the middle of the box on the other two axes, so the pull acts along the
        // handle's axis alone.
        Vec3 target = (expected.min + expected.max) / 2.0;
        target[axis] = pulled;
        PRT_ALOC::Select({fitting});
        Movement movement;
        movement.begin(u"配置"_s);
        movement.resize(handle, target);
        movement.commit();
        const Box3 box = fitting.viewBox();
        EXPECT_LT(glm::distance(box.min, expected.min) + glm::distance(box.max, expected.max), 0.1) << what;
        EXPECT_TRUE(standsInItsHoles(fitting)) << what;
        choose("UndoMenu(0)");
    }
}

TEST_F(DoorsInWalls, ATypedOpeningGoesThroughTheWholeWallAndClosesIt)
{
    // Chooses an opening in the shape dialog by its text, in whichever list has it, and accepts.
    const auto type = [](const QString &opening) {
        openShapeDialog();
        for (auto *list : shapeDialog()->findChildren<QComboBox *>())
            if (const int entry = list->findText(opening); entry >= 0) {
                list->setCurrentIndex(entry);
                // Qt emits activated only when a user picks an entry, not on setCurrentIndex, so
                // it is emitted by hand.
                emit list->activated(entry);
            }
        shapeDialog()->accept();
        // Carries out pending deleteLater calls at once, as no event loop runs here to do so
        // before the dialog is opened again.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    };
    for (const Between &site : twoRooms) {
        SCOPED_TRACE(site.house);
        open(site.make);
        const auto before = whereAllIs();
        selectWall(site);
        const SceneObject wall = PRT_ALOC::Selected().at(0);
        type(u"ドア開口"_s);
        const Corners hole = WallFrame(wholeWall(wall.frame(), wall.shape))
                                 .cornersOf(wholeWall(wall.frame(), wall.shape).openings.at(0));
        // The way from the site to the middle of the opening. Its height is dropped below, so that
        // the ray stays 1000 above the floor.
        const Vec3 way = (hole[0] + hole[3]) / 2.0 - site.place;
        // A ray through the opening must meet no wall at all: if only the near one of two walls
        // back to back were cut, the other would still be hit.
        EXPECT_TRUE(wallsAcross(site, Vec3(glm::dvec2(way), 0)).empty());
        type(u"開口部なし"_s);
        EXPECT_EQ(whereAllIs(), before);
    }
}

TEST_F(DoorsInWalls, AWallBetweenTwoRoomsIsCutCopiedAndPastedAsOne)
{
    for (const Between &site : twoRooms) {
        SCOPED_TRACE(site.house);
        open(site.make);
        // The wall is picked 600 away from the door, so that the ray meets the wall and not the
        // hole.
        const Vec3 beside(0, -600, 0);
        put(Door, site.place);
        const auto before = whereAllIs();
        const size_t walls = wallsWithin(0).size(), thickness = wallsAcross(site, beside).size();
        selectWall(site, beside);
        choose("DeleteMenu");
        const auto deleted = Qmi_Snapshot();
        choose("UndoMenu(0)");
        selectWall(site, beside);
        choose("CutMenu");
        // Cutting must leave the same design as deleting does, and pasting must then bring back
        // the walls together with the door.
        EXPECT_TRUE(sameDesign(*deleted, *Qmi_Snapshot()));
        choose("PasteMenu");
        EXPECT_EQ(whereAllIs(), before);

        choose("CopyMenu(0)");
        choose("PasteMenu");
        // More than one wall has to be added, since a wall between two rooms consists of several
        // that are copied together.
        EXPECT_GT(wallsWithin(0).size(), walls + 1);
        const SceneObject copy = PRT_ALOC::Selected().at(0);
        ASSERT_EQ(fittingsIn(copy).size(), 1u);
        EXPECT_TRUE(standsInItsHoles(SceneObject::Part(fittingsIn(copy)[0])));
        Movement movement; // and it stays one
        movement.shift({700, 0, 0});
        // The copy's left side takes the place of the site's middle. The ray reaches 300 to both
        // sides of it and must meet as many surfaces as in the original, so no layer stayed behind
        // in the shift.
        const Vec3 way = Vec3(copy.viewBox().min.x - site.place.x, 0, 0) + beside;
        EXPECT_EQ(wallsAcross(site, way).size(), thickness);
    }
}
