/*
 * Draws shapes with simulated mouse input and checks what comes out: bounds, placement, status
 * text, undo steps and remaining mode. The fixture sets up a view and grid in which points in
 * space convert to pixels and back exactly, and the tests pick a kind from the menu, drag out its
 * base and, in the perspective pane, click for height. Results are read from the global selection,
 * so the checks rely on a new shape being selected. Later tests put houses, storeys and rooms
 * around the drag, since these decide where a shape stands and ends.
 */
#include "controls/lengths.h"
#include "engine/files.h"
#include "engine/scene/handles.h"
#include "main/commands/documentfile.h"
#include "main/core/camera.h"
#include "main/core/house.h"
#include "main/core/placement.h"
#include "main/foundation/grid.h"
#include "main/mainwindow/statusbar.h"
#include "main/shapes/creationsettings.h"
#include "main/shapes/shapedraft.h"
#include "main/tests/designer.h"
#include "main/uistate/layers.h"
#include "platform/folders.h"
#include "platform/library.h"
#include "platform/usersettings.h"

#include <QInputDialog>

namespace
{

// The values are passed as the argument of the ModelCreate action, so their order matters: Box is
// 4, the button "ModelCreate(4)". Slab and Wall come first so that a loop over the remaining kinds
// can start at Roof.
enum { Slab, Wall, Roof, Sphere, Box, Cylinder };

class ShapeCreation : public Designer
{
protected:
    void SetUp() override
    {
        Designer::SetUp();
        // A coarse grid, so that whole pixels hit exact points.
        Qmi_SetGridMode(1);
        Qmi_SetGridInterval(500.0 * g_GridDivision);
        Qmi_SetTheCenter({0, 0, 0});
        // Rescales the current factor by wanted over shown height, so that the top pane spans
        // 16000 units vertically. The pixel conversions of every test build on this, and a test
        // that changes the view has to do so before it calls pixel().
        Qmi_SetUnitFactor(Qmi_GetUnitFactor() * 16000 / shownHeight());
        Qmi_SetView2(0, 0, {.elevation = 30, .direction = -60, .distance = 15000, .name = {}});
        PersAxis = 0;
    }
    void TearDown() override
    {
        // The length unit and PersAxis are global state that single tests change; without this the
        // next test would start with centimetres or another drawing plane.
        setLengthUnit(LengthUnit::Millimetre);
        PersAxis = 0;
        Designer::TearDown();
    }

    static double shownHeight()
    {
        double width = 0, height = 0;
        Qmi_GetVirtualWindowSize(PaneTop, width, height);
        return height;
    }
    // Leaves the tool active. In the top, front and side panes the drag completes the shape; in
    // the perspective pane a slab is complete too, but a box or cylinder still waits for clickAt()
    // to give its height.
    void draw(int kind, int in, const Vec3 &from, const Vec3 &to, Qt::KeyboardModifiers keys = {})
    {
        choose({"ModelCreate", kind});
        drag(in, pixel(in, from), pixel(in, to), Qt::LeftButton, keys);
    }
    void clickAt(const Vec3 &point)
    {
        moveMouse(PanePerspective, pixel(PanePerspective, point));
        click(PanePerspective, pixel(PanePerspective, point));
    }
    // Compares in the parent's frame, not in the scene's. A failing ASSERT leaves just this
    // helper, so the calling test goes on.
    static void expectBox(const Vec3 &min, const Vec3 &max)
    {
        Box3 box;
        ASSERT_EQ(Qmi_GetShapeBoundary(EditSelection.SelectedModel, EditSelection.SelectedShape, BoxFrame::Parent, box),
                  0);
        for (int axis = 0; axis < 3; ++axis) {
            EXPECT_NEAR(box.min[axis], min[axis], 1e-6) << "axis " << axis;
            EXPECT_NEAR(box.max[axis], max[axis], 1e-6) << "axis " << axis;
        }
    }
    // Part 0 has a negative model index as long as nothing was created.
    static bool sceneIsEmpty() { return Qmi_GetPartsModelIndex(0) < 0; }
    QString status() { return window->status().text(StatusPanel::Message); }
};

} // namespace

TEST_F(ShapeCreation, ShowsMeasuresWhileDraggingAndIsOneStep)
{
    setLengthUnit(LengthUnit::Centimetre);
    choose({"ModelCreate", Box});
    QTest::mousePress(pane(PaneTop), Qt::LeftButton, {}, pixel(PaneTop, {0, 0, 0}));
    moveMouse(PaneTop, pixel(PaneTop, {3000, 2000, 0}), Qt::LeftButton);
    // Read before the release, while the shape is still a preview. 3 m by 2 m give 6 m², and the
    // diagonal is √(3000² + 2000²) = 3605.55 mm, shown as 360.56 cm.
    EXPECT_EQ(status(), u"座標X･Y=(300.00, 200.00)：距離300.00cm×200.00cm：面積6.00㎡(約1.82坪)：対角線約360.56cm"_s);
    QTest::mouseRelease(pane(PaneTop), Qt::LeftButton, {}, pixel(PaneTop, {3000, 2000, 0}));
    expectBox({0, 0, 0}, {3000, 2000, 2500});
    // The tool stays on after a shape, ready for the next, and its button stays checked.
    EXPECT_EQ(g_MainMode, ModeDragCreate);
    EXPECT_TRUE(window->actions()["ModelCreate(4)"]->isChecked());
    EXPECT_EQ(g_UndoInfo.UndoCaption(), u"形状作成"_s);
    undoSteps();
    EXPECT_TRUE(sceneIsEmpty());
}

TEST_F(ShapeCreation, EveryKindFillsTheDraggedBoxOnItsSideOfTheBasePlane)
{
    // Three different offsets, so that a mixed-up axis shows. Each pane takes the one coordinate
    // it can't see from here: z = 300 in the top pane, y = 200 in the front, x = 100 in the side.
    g_BasePlane = {100, 200, 300};
    for (int kind = Roof; kind < int(creationKinds().size()); ++kind) {
        SCOPED_TRACE(kind);
        // Dragged backwards, from the far corner to the origin; the box must come out the same,
        // without negative sizes.
        draw(kind, PaneTop, {3000, 2000, 0}, {0, 0, 0});
        expectBox({0, 0, 300}, {3000, 2000, 2800});
        draw(kind, PaneFront, {0, 0, 0}, {3000, 0, 2000});
        // The default depth of 2500 goes towards negative y here, 200 - 2500 = -2300, whereas it
        // is added in the other two panes: 300 + 2500 = 2800 and 100 + 2500 = 2600.
        expectBox({0, -2300, 0}, {3000, 200, 2000});
        draw(kind, PaneSide, {0, 0, 0}, {0, 3000, 2000});
        expectBox({100, 0, 0}, {2600, 3000, 2000});
    }
}

TEST_F(ShapeCreation, WallsAndSlabsTakeTheirDefaults)
{
    draw(Wall, PaneTop, {0, 0, 0}, {-3000, 4000, 0});
    Placement wall;
    Qmi_GetShapeOffset(EditSelection.SelectedModel, EditSelection.SelectedShape, wall);
    // The drag becomes the wall's length, √(3000² + 4000²) = 5000, and its direction the rotation,
    // 180° - 53.13° = 126.87°. Thickness and height come from the defaults.
    EXPECT_EQ(wall.scale, Vec3(5000, 100, 2700));
    EXPECT_NEAR(wall.rotation.z, 126.87, 0.01);
    draw(Wall, PaneSide, {0, 0, 0}, {0, 3000, 0});
    // Drawn along y in the side pane, the wall's height of 2700 runs along x, and its thickness
    // lies half on each side of the line.
    expectBox({0, 0, -50}, {2700, 3000, 50});

    // Shift makes the base square by the longer side and keeps the direction of the drag: 1000 by
    // 3000 towards negative x becomes -3000 to 0.
    draw(Slab, PanePerspective, {0, 0, 0}, {-1000, 3000, 0}, Qt::ShiftModifier);
    expectBox({-3000, 0, 0}, {0, 3000, 100});
    EXPECT_EQ(Qmi_GetShapeName(EditSelection.SelectedModel, EditSelection.SelectedShape), u"床／天井"_s);
}

TEST_F(ShapeCreation, WallsReachOverToCloseTheCornersWhereTheyMeet)
{
    draw(Wall, PaneTop, {0, 0, 0}, {4000, 0, 0});
    // Different from the first wall's 100, so that the results tell whose thickness is used: a new
    // wall reaches over by half that of the wall it meets, 50 at the first one and 100 at the
    // others.
    g_CreationDefaults.WallDefaultThickness = 200;
    draw(Wall, PaneTop, {4000, 0, 0}, {4000, 3000, 0});
    expectBox({3900, -50, 0}, {4100, 3000, 2700});
    draw(Wall, PaneTop, {4000, 3000, 0}, {0, 3000, 0});
    expectBox({0, 2900, 0}, {4100, 3100, 2700});
    // Closes the ring, so both ends are extended: by 100 past y = 3000 and by 50 past y = 0.
    draw(Wall, PaneTop, {0, 3000, 0}, {0, 0, 0});
    expectBox({-100, -50, 0}, {100, 3100, 2700});

    // Not from the middle of a wall, where it ends at the inner face, nor in its direction, nor above it.
    draw(Wall, PaneTop, {2000, 0, 0}, {2000, 3000, 0});
    expectBox({1900, 50, 0}, {2100, 2900, 2700});
    draw(Wall, PaneTop, {4000, 3000, 0}, {6000, 3000, 0});
    expectBox({4000, 2900, 0}, {6000, 3100, 2700});
    // Walls standing on z = 0 end at 2700, so they touch the new one just at its foot and must not
    // lengthen it. The base plane stays up here for the rest of the test.
    g_BasePlane.z = 2700;
    draw(Wall, PaneTop, {4000, 0, 0}, {4000, 3000, 0});
    expectBox({3900, 0, 2700}, {4100, 3000, 5400});

    // An oblique corner is closed by both, in one step.
    const auto lengthOf = [](int shape) {
        Placement wall;
        Qmi_GetShapeOffset(EditSelection.SelectedModel, shape, wall);
        return wall.scale.x;
    };
    draw(Wall, PaneTop, {-4000, -2000, 0}, {-2000, -2000, 0});
    const int first = EditSelection.SelectedShape, model = EditSelection.SelectedModel;
    draw(Wall, PaneTop, {-2000, -2000, 0}, {0, 0, 0});
    // The second wall turns off by 45°, and each wall covers half of that: half the thickness
    // times tan 22.5°, about 41.4. The first wall, already finished, must grow as well.
    const double over = 100 * std::tan(glm::radians(22.5));
    EXPECT_NEAR(lengthOf(first), 2000 + over, 1e-6);
    EXPECT_NEAR(lengthOf(EditSelection.SelectedShape), 2000 * std::sqrt(2) + over, 1e-6);
    undoSteps();
    // lengthOf() looks in the selected model, so the first wall is selected again after the undo
    // before it is measured.
    PRT_ALOC::SelectShape(model, first);
    EXPECT_NEAR(lengthOf(first), 2000, 1e-6);
}

TEST_F(ShapeCreation, InPerspectiveHeightAndTopFollowTheBase)
{
    draw(Cylinder, PanePerspective, {-2000, -2000, 0}, {2000, 2000, 0});
    // The first click sets the height to 3000 and creates nothing yet, as a cylinder needs a
    // second one for the size of its top.
    clickAt({2000, 2000, 3000});
    EXPECT_TRUE(sceneIsEmpty());
    // 1050 is off the grid of 500 and has to snap to 1000, half of the base's 2000, for the ratio
    // to be exactly 0.5.
    clickAt({1050, -1050, 3000});
    expectBox({-2000, -2000, 0}, {2000, 2000, 3000});
    CylinderParameter cone;
    Qmi_GetCylinderParameter(EditSelection.SelectedModel, EditSelection.SelectedShape, cone);
    EXPECT_EQ(cone.topRatio, 0.5);

    // Now the base is drawn upright in the plane y = 0 and the click gives the depth along y. A
    // box needs no second click.
    choose("PersAxisSetMenu(1)");
    draw(Box, PanePerspective, {0, 0, 0}, {2000, 0, 1000});
    clickAt({2000, -1500, 1000});
    expectBox({0, -1500, 0}, {2000, 0, 1000});
}

TEST_F(ShapeCreation, OnAnUpperFloorTheShapeStandsOnItAndLiesWhereItWasDrawn)
{
    const int floor = addBox({1000, 0, 3000});
    Qmi_SetPartsLayerDispSW(floor, true);
    choose({"ModelCreate", Box});
    g_LayerMode = FloorLayers;
    g_PlacementLayer = floor;
    drag(PaneTop, pixel(PaneTop, {0, 0, 0}), pixel(PaneTop, {3000, 2000, 0}));
    EXPECT_EQ(EditSelection.SelectedModel, Qmi_GetPartsModelIndex(floor));
    // The floor's offset is taken off in its own frame: x from 0 to 3000 in the scene is -1000 to
    // 2000 on a floor at x = 1000, and z starts at 0 although the floor is at 3000.
    expectBox({-1000, 0, 0}, {2000, 2000, 2500});

    // Turned by 30°, then also stretched and mirrored. The new shape must undo all this, so its
    // box in the scene is the same each time; the sum of both corner distances is zero just when
    // both corners fit.
    for (const Vec3 &scale : {Vec3(1), Vec3(2, 2, 1), Vec3(-1, 1, 1)}) {
        Qmi_SetPartsOffset(floor, {{1000, 0, 3000}, {0, 0, 30}, scale});
        drag(PaneTop, pixel(PaneTop, {0, 0, 0}), pixel(PaneTop, {3000, 2000, 0}));
        const Box3 box = PRT_ALOC::Selected().at(0).viewBox();
        EXPECT_NEAR(glm::distance(box.min, Vec3(0, 0, 3000)) + glm::distance(box.max, Vec3(3000, 2000, 5500)), 0, 1e-3);
    }
}

TEST_F(ShapeCreation, StoreysStandOnTheWallsBelowAndAreDrawnWithThemInSight)
{
    RX_MAIN::ResetLayerCombos(FloorLayers);
    const double scale = Qmi_GetUnitFactor();
    const auto addStorey = [this](const QString &name) {
        // Must be set up before the menu command, which opens the dialog and asks for the name.
        answerNextDialog([name](QDialog &dialog) {
            static_cast<QInputDialog &>(dialog).setTextValue(name);
            dialog.accept();
        });
        choose("CreateChildPartsMenu");
        return g_PlacementLayer;
    };
    const int lower = addStorey(u"1階"_s);
    draw(Wall, PaneTop, {-2000, 0, 0}, {2000, 0, 0});
    const SceneObject below = PRT_ALOC::Selected().at(0);
    g_CreationDefaults.WallDefaultHeight = 3000;
    draw(Wall, PaneTop, {-2000, -2000, 0}, {0, -2000, 0}); // bears nothing, in the garden
    g_CreationDefaults.WallDefaultHeight = 2700;
    const int upper = addStorey(u"2階"_s);
    EXPECT_EQ(Qmi_GetUnitFactor(), scale);
    draw(Wall, PaneTop, {-2000, 2000, 0}, {2000, 2000, 0});
    const SceneObject above = PRT_ALOC::Selected().at(0);
    EXPECT_EQ(std::pair(below.frame(), above.frame()), std::pair(lower, upper));
    EXPECT_EQ(Qmi_GetParentPartsIndex(upper), 0);
    // The storey rests on the wall of 2700 beneath it, not on the higher one of 3000 that stands
    // apart.
    EXPECT_NEAR(above.viewBox().min.z, 2700, 1e-6);

    const auto isInSight = [](const SceneObject &wall) {
        const Box3 box = wall.viewBox();
        // Tries the middle of the wall in the top pane: a wall that is not displayed can't be
        // touched.
        return touchedAt(PaneTop, pixel(PaneTop, (box.min + box.max) / 2.0)).has_value();
    };
    EXPECT_TRUE(isInSight(below) && isInSight(above));
    RX_UICTL::SelectPlacementLayer(lower);
    EXPECT_TRUE(isInSight(below));
    EXPECT_FALSE(isInSight(above));

    View upstairs = currentView();
    // 1600 above the upper storey's foot at 2700. The lower storey is still the one being drawn
    // on, so the upper wall can come into sight just through the height of the eye.
    upstairs.eye.z = 4300;
    Qmi_SetView(0, 0, upstairs);
    RX_UICTL::ChangeMode(ModeWalkThrough);
    EXPECT_TRUE(isInSight(above)) << "the plan follows the walker";
}

TEST_F(ShapeCreation, WallsEndWhereTheHouseAroundThemAsks)
{
    RX_MAIN::ResetLayerCombos(FloorLayers);
    const auto topOf = [this](const Vec3 &from, const Vec3 &to) {
        draw(Wall, PaneTop, from, to);
        return PRT_ALOC::Selected().at(0).viewBox().max.z;
    };
    const int upper = addBox({0, 2000, 2900}, {4000, 4000, 100});
    Qmi_SetPartsLayerDispSW(upper, true);
    emit events().sceneChanged();
    // Below and above the default of 2700, so the wall must be shortened as well as lengthened to
    // the underside. The box covers x from -2000 to 2000; the wall at x = 3000 misses it and keeps
    // the default.
    for (const double height : {2500, 2900, 3300}) {
        Qmi_SetPartsOffset(upper, {.position = {0, 2000, height}});
        EXPECT_NEAR(topOf({-1000, 1000, 0}, {1000, 1000, 0}), height, 1e-6);
        EXPECT_NEAR(topOf({-2000, 0, 0}, {-2000, 3000, 0}), height, 1e-6) << "on its edge";
        EXPECT_NEAR(topOf({3000, 0, 0}, {3000, 3000, 0}), 2700, 1e-6) << "beside it";
    }

    // 50 mm of floor, and walls up to 2450.
    const int room = Qmi_LoadFile(0, libraryFolder() + u"/PARTS/Kagu/17部屋/洋室6畳.q3d"_s);
    Qmi_SetPartsOffset(room, {.position = {-6000, -4000, 0}});
    const Box3 box = SceneObject::Part(room).viewBox();
    // The room's edges don't lie on the grid. Without it a pixel meets them only roughly, which is
    // enough as only heights are compared.
    Qmi_SetGridMode(0);
    const double middle = (box.min.y + box.max.y) / 2, beyond = box.max.x + 2000;
    EXPECT_NEAR(topOf({-6500, middle, 0}, {-5500, middle, 0}), box.max.z, 1) << "within";
    EXPECT_NEAR(topOf({box.max.x, box.max.y, 0}, {beyond, box.max.y, 0}), box.max.z, 1);
    // Starts where the previous wall ended, away from the room, and takes over its height. The one
    // drawn 1000 further on touches neither and gets the default.
    EXPECT_NEAR(topOf({beyond, box.max.y, 0}, {beyond, box.min.y, 0}), box.max.z, 1) << "goes on";
    EXPECT_NEAR(topOf({beyond + 1000, box.max.y, 0}, {beyond + 1000, box.min.y, 0}), 2700, 1);
}

TEST_F(ShapeCreation, InTheGardenOfAHouseTheyStandOnTheLawn)
{
    for (const auto &[house, lawn] : {std::pair{u"二階建ての家"_s, -400}, {u"マンション"_s, -5900}}) {
        ASSERT_TRUE(CommandForm::OpenFile(generatedFolder() + u"/samples/"_s + house + u".q3d"_s, OpenAs::Document));
        const Vec3 from(-3000, -4000, lawn), to(-1000, -3000, lawn);
        for (const int in : {PaneTop, PanePerspective}) {
            Qmi_SetTheCenter(from);
            Qmi_SetUnitFactor(2500);
            // The eye looks straight at the first corner: 1000 times the direction (0, 3, -8)
            // leads from it to that point. The view has to be set before draw(), which turns the
            // points into pixels.
            Qmi_SetView(0, 0, {.eye = from + Vec3(0, -3000, 8000), .direction = {0, 3, -8}, .name = {}});
            draw(Slab, in, from, to);
            const Box3 box = PRT_ALOC::Selected().at(0).viewBox();
            EXPECT_NEAR(glm::distance(box.min, from) + glm::distance(box.max, to + Vec3(0, 0, 100)), 0, 1e-3)
                << house.toStdString() << " in pane " << in;
            // Otherwise the slab for the next pane would be drawn on top of this one.
            undoSteps();
        }
        draw(Slab, PaneTop, {1000, 1000, 0}, {2000, 2000, 0});
        EXPECT_NEAR(PRT_ALOC::Selected().at(0).viewBox().min.z, 0, 1e-3) << "indoors";
        const auto drawnWall = [this](const Vec3 &start, const Vec3 &end) {
            draw(Wall, PaneTop, start, end);
            return PRT_ALOC::Selected().at(0).viewBox();
        };
        const Box3 fence = drawnWall({-2500, 2000, 0}, {0, 2000, 0});
        EXPECT_NEAR(fence.min.z, lawn, 1) << "up to the house";
        EXPECT_NEAR(fence.max.z, lawn + 2700, 1);
        // The rooms meet at multiples of 455: 3185 is 7, 4095 is 9 and 5460 is 12 times that. The
        // old interval is put back for the next house.
        Qmi_SetGridInterval(455.0 * g_GridDivision);
        EXPECT_NEAR(drawnWall({3185, 5460, 0}, {4095, 5460, 0}).min.z, 0, 1e-3) << "where two rooms meet";
        Qmi_SetGridInterval(500.0 * g_GridDivision);
    }
}

TEST_F(ShapeCreation, AtTheOpenEdgeOfAFloorTheyStandOnThat)
{
    ASSERT_TRUE(CommandForm::OpenFile(generatedFolder() + u"/samples/平屋の家.q3d"_s, OpenAs::Document));
    Qmi_SetTheCenter({1820, 0, 0});
    Qmi_SetUnitFactor(4000);
    Qmi_SetGridInterval(910.0 * g_GridDivision);
    // Each trial is undone, so that none of them becomes something for the next to stand on or
    // join, and the deletion further down remains in force.
    const auto footOf = [this](int kind, const Vec3 &from, const Vec3 &to) {
        draw(kind, PaneTop, from, to);
        const double foot = PRT_ALOC::Selected().at(0).viewBox().min.z;
        undoSteps();
        return std::round(foot);
    };
    const Vec3 west(0, 0, 0), east(3640, 0, 0), garden(3640, -910, 0);
    EXPECT_EQ(footOf(Slab, west, garden), -390) << "a terrace, on the gravel";
    // Kept in a variable, as the iterator found in it is used further on.
    const std::vector<WholeWall> walls = wallsWithin(0);
    const auto outer = std::ranges::find_if(
        walls, [](const WholeWall &wall) { return glm::distance(wall.placement.position, Vec3(1780, -40, -50)) < 1; });
    ASSERT_NE(outer, walls.end());
    PRT_ALOC::Select({SceneObject::Shape(outer->model, outer->pieces[0])});
    choose("DeleteMenu");
    EXPECT_EQ(footOf(Wall, west, east), 0) << "the outer wall anew";
    // The same drag as for the terrace, which stood at -390. With the outer wall gone the floor's
    // edge is open, and the slab continues it at 0.
    EXPECT_EQ(footOf(Slab, west, garden), 0) << "the floor goes on";
    EXPECT_EQ(footOf(Wall, {1820, 0, 0}, {1820, -1820, 0}), -390) << "a garden wall";
}

TEST_F(ShapeCreation, MakesNothingWithoutVolumeOrAfterEscape)
{
    // One side of the base is zero here; in the next case the base is fine, but the click on its
    // own plane gives no height.
    draw(Box, PaneTop, {0, 0, 0}, {3000, 0, 0});
    draw(Box, PanePerspective, {0, 0, 0}, {3000, 2000, 0});
    clickAt({3000, 2000, 0});
    for (const int in : {PaneTop, PanePerspective})
        drag(in, pixel(in, {0, 0, 0}), pixel(in, {0, 0, 0}) + QPoint(5, 4)); // a slip, however much it measures there
    QTest::mousePress(pane(PaneTop), Qt::LeftButton, {}, pixel(PaneTop, {0, 0, 0}));
    moveMouse(PaneTop, pixel(PaneTop, {3000, 2000, 0}), Qt::LeftButton);
    // Pressed in the middle of the drag, Escape drops the shape, and the release that follows must
    // not create it after all.
    QTest::keyClick(pane(PaneTop), Qt::Key_Escape);
    QTest::mouseRelease(pane(PaneTop), Qt::LeftButton, {}, pixel(PaneTop, {3000, 2000, 0}));
    EXPECT_EQ(status(), u"形状作成を中止しました"_s);
    EXPECT_TRUE(sceneIsEmpty());
    EXPECT_EQ(g_UndoInfo.UndoType(), QME_UNDO_NONE);

    // A plain click without a drag is what leaves the tool.
    click(PaneTop, {40, 80});
    EXPECT_EQ(g_MainMode, ModeSelect);
    EXPECT_FALSE(window->actions()["ModelCreate(4)"]->isChecked());
}

TEST_F(ShapeCreation, ShowsHandlesOnlyOnceTheyWorkAndSaysWhatHappened)
{
    const auto handles = [] { return engine::selectionHandles(*engine::selectionFrame(), PaneTop).size(); };
    window->activateWindow(); // for the key
    ASSERT_TRUE(QTest::qWaitForWindowActive(window.get()));
    draw(Box, PaneTop, {0, 0, 0}, {3000, 2000, 0});
    // The box is already selected, but while the tool is active a drag would draw, not pull a
    // handle.
    EXPECT_EQ(handles(), 0u);
    // 200 is less than half the grid of 500, so both ends snap to the same point and no shape
    // results; the message names the grid's interval.
    drag(PaneTop, pixel(PaneTop, {4000, 0, 0}), pixel(PaneTop, {4200, 200, 0}));
    EXPECT_TRUE(status().contains(u"500.0 mm"_s)) << status().toStdString();
    // With no drag under way, Escape ends the tool itself, hence another message than for an
    // aborted drag.
    QTest::keyClick(pane(PaneTop), Qt::Key_Escape);
    EXPECT_EQ(status(), u"形状作成を終了し、選択に戻りました"_s);
    EXPECT_GT(handles(), 0u);
}

TEST(CreationSettings, AreKeptInMetresAndSurviveDamage)
{
    // Three kinds of damage: text that is no number, an empty value and a number out of range.
    // Each has to fall back to its default.
    setSetting("Environment", "WallDefaultHeight", u"abc"_s);
    setSetting("Environment", "FloorDefaultHeight", QString());
    setSetting("Environment", "ModelDefaultHeightSW", 9);
    MDL_MAIN::LoadCreationDefaults();
    EXPECT_EQ(g_CreationDefaults, ShapeCreationDefaults());
    // Loading alone has already written the default back, 100 mm as 0.1 m.
    EXPECT_EQ(settingText("Environment", "FloorDefaultHeight"), u"0.1"_s);
    MDL_MAIN::SaveCreationDefaults();
    EXPECT_EQ(settingText("Environment", "WallDefaultHeight"), u"2.7"_s);
}
