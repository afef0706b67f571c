// A storey that is raised takes the house along, and only storeys stand on walls.
#include "controls/numberedit.h"
#include "engine/files.h"
#include "engine/pickoptions.h"
#include "main/core/house.h"
#include "main/core/placement.h"
#include "main/furnishing/cargo.h"
#include "main/furnishing/partfile.h"
#include "main/materials/dressing.h"
#include "main/navigation/navigation.h"
#include "main/output/viewpicture.h"
#include "main/parts/allocateform.h"
#include "main/tests/designer.h"
#include "main/uistate/layers.h"
#include "platform/library.h"

#include <QInputDialog>
#include <QMessageBox>

namespace
{
class Storeys : public Designer
{
public:
    void SetUp() override
    {
        setSetting("Environment", "PartsLayerMode", FloorLayers);
        setSetting("Others", "InputPrompt", 0);
        setSetting("PropView", "PropView", 0);
        Designer::SetUp();
    }

    int addLayer(const QString &name)
    {
        answerNextDialog([name](QDialog &dialog) {
            static_cast<QInputDialog &>(dialog).setTextValue(name);
            dialog.accept();
        });
        choose("CreateChildPartsMenu");
        return g_PlacementLayer;
    }
    static SceneObject add(int part, ShapeKind kind, const Vec3 &position, const Vec3 &size, double turn = 0)
    {
        int model = Qmi_GetPartsModelIndex(part);
        if (model < 0)
            Qmi_AddModel(part, model = Qmi_CreateModel());
        const SceneObject object = SceneObject::Shape(model, Qmi_CreateShape(model, kind));
        object.setPlacement({position, {0, 0, turn}, size});
        return object;
    }
    /// 9100 by 7280, with a floor of 100.
    static void drawRooms(int storey)
    {
        add(storey, ShapeKind::Box, {0, 0, 0}, {9100, 7280, 100});
        for (const int side : {-1, 1}) {
            add(storey, ShapeKind::Wall, {0, side * 3640, 0}, {9220, 120, 2700});
            add(storey, ShapeKind::Wall, {side * 4550, 0, 0}, {7160, 120, 2700}, 90);
        }
    }
    /// As a user types the height of a layer into its property window.
    void typeHeight(int part, double height)
    {
        PRT_ALOC::SelectPart(part);
        choose("EditAttributeSubMenu(0)");
        auto *field = window->findChild<NumberEdit *>(u"LocateText(2)"_s);
        field->setFocus();
        field->selectAll();
        QTest::keyClicks(field, QString::number(height));
        QTest::keyClick(field, Qt::Key_Return);
        if (auto *form = window->findChild<Prt_AllocateForm *>())
            form->accept();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    static Box3 boxOf(int part) { return SceneObject::Part(part).viewBox(); }
};
} // namespace

TEST_F(Storeys, OnlyWhatIsAStoreyByItsNameStandsOnTheWalls)
{
    drawRooms(addLayer(u"1階"_s));
    const struct {
        const char *name;
        double height;
    } cases[] = {{"庭", 0},      {"物置", 0},      {"フェンス", 0}, {"階段", 0}, {"２階", 2700},    {"2F", 2700},
                 {"屋根", 2700}, {"ロフト", 2700}, {"1階", 0},      {"１Ｆ", 0}, {"1階屋根", 2700}, {"11階", 2700}};
    for (const auto &[name, height] : cases) {
        const int part = addLayer(QString::fromUtf8(name));
        EXPECT_NEAR(SceneObject::Part(part).placement().position.z, height, 1e-6) << name;
        EXPECT_EQ(EditSelection.CurrentParts, 0) << name;
    }
}

TEST_F(Storeys, InASampleHouseDoorsAndTheLowerRoofStayWhileTheWallsAreStretched)
{
    ASSERT_EQ(Qmi_LoadFile(-1, samplesFolder() + u"/二階建ての家.q3d"_s), 0);
    emit events().documentReplaced();
    const auto named = [](const QString &name) {
        int part = 0;
        while (part >= 0 && Qmi_GetPartsName(part) != name)
            part = Qmi_GetNextPartsIndex(part);
        return part;
    };
    const int lower = named(u"1階外壁"_s), upper = named(u"2階外壁"_s);
    const auto heights = [&] {
        const WholeWall wall = wallsWithin(lower).front();
        std::vector<double> all{SceneObject::Shape(wall.model, wall.pieces.front()).viewBox().max.z, boxOf(upper).min.z,
                                boxOf(named(u"2階屋根"_s)).min.z, boxOf(named(u"1階屋根"_s)).min.z};
        for (const int fitting : fittingsIn(SceneObject::Part(lower)))
            all.push_back(boxOf(fitting).max.z);
        for (const WholeWall &outer : wallsWithin(lower))
            if (const Box3 box = SceneObject::Shape(outer.model, outer.pieces.front()).viewBox();
                box.min.z < -40 && box.max.x < 3800) // under the lower roof
                all.push_back(box.max.z);
        return all;
    };
    const std::vector<double> before = heights();
    typeHeight(upper, SceneObject::Part(upper).placement().position.z + 100);
    const std::vector<double> now = heights();
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_NEAR(now[i] - before[i], i < 3 ? 100 : 0, 0.01) << i;
}

TEST_F(Storeys, ASampleHouseStaysClosedBesideItsLowerRoofAndAroundItsStairs)
{
    ASSERT_EQ(Qmi_LoadFile(-1, samplesFolder() + u"/二階建ての家.q3d"_s), 0);
    emit events().documentReplaced();
    int upper = 0;
    while (Qmi_GetPartsName(upper) != u"2階外壁")
        upper = Qmi_GetNextPartsIndex(upper);
    const auto face = [](const Vec3 &from, const Vec3 &way) {
        const auto hits = wholeHouseAlong({from, way});
        return hits.empty() ? HUGE_VAL : hits.front().distance;
    };
    const Box3 walls = boxOf(upper);
    for (const double height : {3100, 2600, 2900, 4000, 2700, 2900}) {
        typeHeight(upper, height);
        for (double z = 2500; z < height + 1000; z += 45) {
            SCOPED_TRACE(std::to_string(height) + ", at " + std::to_string(z));
            EXPECT_NEAR(face({3600, -1000, z}, {0, 1, 0}), 920, 1);
            EXPECT_NEAR(face({3600, 8000, z}, {0, -1, 0}), 640, 1);
            if (z > 3950) {
                EXPECT_NEAR(face({3000, 4000, z}, {1, 0, 0}), 560, 1);
            }
            if (z < height) {
                EXPECT_LT(face({9110, 3500, z}, {-1, 0, 0}), 100);
            }
        }
    }
    EXPECT_NEAR(boxOf(upper).min.z, walls.min.z, 0.01);
}

TEST_F(Storeys, ARaisedStoreyTakesTheHouseAlongInOneStep)
{
    const int ground = addLayer(u"1階"_s);
    drawRooms(ground);
    const SceneObject ceiling = add(ground, ShapeKind::Box, {0, 0, 2600}, {8980, 7160, 100});
    const int upper = addLayer(u"2階"_s);
    drawRooms(upper);
    const int roof = addLayer(u"屋根"_s);
    add(roof, ShapeKind::Roof, {0, 0, 0}, {10000, 8000, 1800});
    const int loft = addLayer(u"ロフト"_s);
    add(loft, ShapeKind::Box, {-2050, 0, 0}, {5000, 7280, 100});
    add(loft, ShapeKind::Wall, {390, 0, 100}, {7160, 120, 400}, 90); // below the roof, which rests elsewhere
    Qmi_SetPartsOffset(loft, {.position = {0, 0, 4700}});
    const int stairs = addSteps({3000, 2000, 100}, {900, 2500, 2700}, 12),
              tree = addBox({9000, 0, 0}, {900, 900, 6000}), bed = addBox({1000, 0, 2800}, {1000, 2000, 500}),
              fridge = addBox({1000, 0, 100}, {600, 600, 1800});
    emit events().sceneChanged();

    const auto heights = [&] {
        std::vector<double> all;
        for (const int part : {ground, upper, roof, loft, stairs, tree, bed, fridge})
            for (const double z : {boxOf(part).min.z, boxOf(part).max.z})
                all.push_back(std::round(z));
        all.push_back(std::round(ceiling.viewBox().min.z));
        return all;
    };
    const std::vector<double> before = heights();
    const auto expectAfter = [&](int storey, double height, const std::vector<double> &rises) {
        typeHeight(storey, height);
        const std::vector<double> now = heights();
        for (size_t i = 0; i < now.size(); ++i)
            EXPECT_EQ(now[i] - before[i], rises[i]) << storey << ", value " << i;
        choose("UndoMenu(0)");
        EXPECT_EQ(heights(), before);
    };
    //                        ground   upper   roof    loft    stairs  tree  bed     fridge ceiling
    expectAfter(upper, 2800, {0, 100, 100, 100, 100, 100, 100, 100, 0, 100, 0, 0, 100, 100, 0, 0, 100});
    expectAfter(upper, 2500, {0, -200, -200, -200, -200, -200, -200, -200, 0, -200, 0, 0, -200, -200, 0, 0, -200});
    expectAfter(loft, 4800, {0, 0, 0, 0, 0, 0, 100, 100, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    expectAfter(roof, 5500, {0, 0, 0, 100, 100, 100, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
}

TEST_F(Storeys, StairsReachTheNextFloorWhereverTheyComeFromAndWhenItIsRaised)
{
    const int ground = addLayer(u"1階"_s);
    drawRooms(ground);
    const QDir library(libraryFolder() + u"/PARTS/Stairs/16階段"_s);
    const auto topTread = [] {
        double top = 0;
        const int model = Qmi_GetPartsModelIndex(EditSelection.SelectedParts);
        for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
            if (Qmi_GetShapeName(model, shape).contains(u"踏み面"))
                top = std::max(top, SceneObject::Shape(model, shape).viewBox().max.z);
        return top;
    };
    const auto drop = [&](const QString &name) {
        RX_UICTL::SelectPlacementLayer(ground);
        Furnishing::partCargo(library.filePath(name))->drop({PaneTop, pixel(PaneTop, {})});
        EXPECT_NEAR(boxOf(EditSelection.SelectedParts).min.z, 100, 0.01);
    };
    Qmi_SetTheCenter({});
    Qmi_SetUnitFactor(4000);
    drop(u"直階段.q3d"_s);
    EXPECT_NEAR(topTread(), 2800, 0.1) << "where the next storey will be";
    choose("UndoMenu(0)");

    const int upper = addLayer(u"2階"_s);
    drawRooms(upper);
    for (const QString &name : library.entryList({u"*.q3d"_s})) {
        SCOPED_TRACE(name.toStdString());
        drop(name);
        EXPECT_NEAR(topTread(), 2800, 0.1);
        Furnishing::Mai_ChangeParts(library.filePath(u"箱型階段.q3d"_s));
        EXPECT_NEAR(topTread(), 2800, 0.1);
        const int stairs = EditSelection.SelectedParts;
        typeHeight(upper, 3100);
        EditSelection.SelectedParts = stairs;
        EXPECT_NEAR(topTread(), 3200, 0.1);
        for (int step = 0; step < 3; ++step)
            choose("UndoMenu(0)");
    }
}

TEST_F(Storeys, ARoofMakesRoomForAThirdStorey)
{
    drawRooms(addLayer(u"1階"_s));
    const int upper = addLayer(u"2階"_s);
    drawRooms(upper);
    const int roof = addLayer(u"屋根"_s);
    add(roof, ShapeKind::Roof, {0, 0, 0}, {10000, 8000, 1800});
    const int third = addLayer(u"3階"_s);
    drawRooms(third);
    typeHeight(roof, 8100);
    EXPECT_NEAR(boxOf(roof).min.z, 8100, 0.01);
    EXPECT_NEAR(boxOf(third).min.z, 5400, 0.01);
    EXPECT_NEAR(boxOf(upper).max.z, 5400, 0.01);
}

TEST_F(Storeys, WhenAStoreyIsDeletedWhatItBoreComesDownToItsPlace)
{
    const int ground = addLayer(u"1階"_s);
    drawRooms(ground);
    const int upper = addLayer(u"2階"_s);
    drawRooms(upper);
    const int roof = addLayer(u"屋根"_s);
    add(roof, ShapeKind::Roof, {0, 0, 0}, {10000, 8000, 1800});
    emit events().sceneChanged();
    const double height = boxOf(roof).min.z;
    for (const auto &[storey, other] : {std::pair(upper, ground), {ground, upper}}) {
        const double foot = boxOf(other).min.z;
        PRT_ALOC::SelectPart(storey);
        answerNextDialog([](QDialog &dialog) { static_cast<QMessageBox &>(dialog).button(QMessageBox::Yes)->click(); });
        choose("DeleteMenu");
        EXPECT_NEAR(boxOf(roof).min.z, height - 2700, 1);
        EXPECT_NEAR(boxOf(other).min.z, 0, 1);
        choose("UndoMenu(0)");
        EXPECT_NEAR(boxOf(roof).min.z, height, 1e-6);
        EXPECT_NEAR(boxOf(other).min.z, foot, 1e-6);
    }
}

TEST_F(Storeys, ThePlanShowsAWalkerWhereHeIsAlsoOnAGroundFloorThatIsNoLayer)
{
    drawRooms(0);
    const int upper = addLayer(u"2階"_s);
    drawRooms(upper);
    emit events().sceneChanged();
    for (const auto &[eye, storey] : {std::pair(1500, 0), {4200, upper}}) {
        Qmi_SetView(CurrentView, 0, {.eye = {0, 0, eye}, .direction = {0, 1, 0}});
        RX_UICTL::ChangeMode(ModeWalkThrough);
        const auto seen = touchedAt(PaneTop, pixel(PaneTop, {1000, 1000, 0}));
        EXPECT_EQ(seen ? seen->part : -1, storey);
        RX_UICTL::ChangeMode(ModeSelect);
    }
}

TEST_F(Storeys, InTheStepForCeilingsAPaperGoesUnderTheNextStoreyAndNotOntoItsFloor)
{
    const int ground = addLayer(u"1階"_s);
    drawRooms(ground);
    const int upper = addLayer(u"2階"_s);
    drawRooms(upper);
    addBox({0, 0, 100}, {2000, 2000, 700}, upper);
    emit events().sceneChanged();
    RX_UICTL::SelectPlacementLayer(ground);
    Mai_SelectNavi(u"INMT_CEIL"_s);
    Qmi_SetView(CurrentView, 0, {.eye = {0, -2000, 12000}, .direction = {0, 0.2, -1}});
    const QPoint middle = pane(PanePerspective)->rect().center();
    Furnishing::materialCargo(PaletteKind::Texture, {libraryFolder() + u"/TEXTURE/02床材/オーク床.qtb"_s}, false)
        ->drop({PanePerspective, middle});
    const int model = Qmi_GetPartsModelIndex(upper);
    const auto isPapered = [model](double from, double up) {
        for (const PickHit &hit : wholeHouseAlong({{500, 500, from}, {0, 0, up}}))
            if (hit.model == model)
                return wornMaterial(MaterialTarget::Face(model, hit.shape, hit.face)).file.contains(u"オーク床");
        return false;
    };
    EXPECT_TRUE(isPapered(1000, 1));
    EXPECT_FALSE(isPapered(5000, -1));
}

TEST_F(Storeys, ADrawnRoofIsShownAsTheUserChoosesForRoofsInEveryTab)
{
    const int ground = addLayer(u"1階"_s);
    drawRooms(ground);
    const int roof = addLayer(u"屋根"_s);
    add(roof, ShapeKind::Roof, {0, 0, 0}, {10000, 8200, 1800});
    emit events().sceneChanged();
    const auto look = [roof] { // from above into the house
        emit events().redraw(15);
        const auto seen = Qmi_Select(0, {{1000, 1000, 9000}, {0, 0, -1}}, {.pane = PanePerspective, .allLayers = true});
        const bool isThere = !seen.empty() && seen[0].part == roof;
        return !isThere                            ? HiddenLevelsLeftOut
               : isGhost(PanePerspective, seen[0]) ? HiddenLevelsTranslucent
                                                   : HiddenLevelsDrawn;
    };
    RX_UICTL::SelectPlacementLayer(0);
    EXPECT_EQ(look(), HiddenLevelsDrawn) << "until the user chooses";
    for (const int tab : {0, ground, roof})
        for (const HiddenLevelsMode mode : {HiddenLevelsDrawn, HiddenLevelsTranslucent, HiddenLevelsLeftOut}) {
            RX_UICTL::SelectPlacementLayer(tab);
            choose({"PartsDispModeSelect", mode});
            EXPECT_EQ(look(), tab == roof ? HiddenLevelsDrawn : mode) << "tab " << tab;
        }
}

TEST_F(Storeys, InThePlanOfAnUpperStoreyAllBelowIsPale)
{
    const int ground = addLayer(u"1階"_s);
    drawRooms(ground);
    add(ground, ShapeKind::Box, {0, -3640, 1000}, {1700, 300, 1100}); // juts out like the frame of a window
    drawRooms(addLayer(u"2階"_s));
    emit events().sceneChanged();
    const auto darkest = [](double from, double to) { // in the plan, 10 mm for each pixel
        const QImage plan = drawingOf({PaneTop}, {12000, 9000}, {1200, 900}).render();
        Box3 house;
        Qmi_GetCurrentBoundary(house);
        int ink = 255;
        for (double y = from; y < to; y += 10)
            ink = std::min(ink, qGray(plan.pixel(620, int(450 + ((house.min.y + house.max.y) / 2 - y) / 10))));
        return ink;
    };
    EXPECT_LT(darkest(-3730, -3670), 60);
    EXPECT_GT(darkest(-3820, -3750), 150);
    RX_UICTL::SelectPlacementLayer(ground);
    EXPECT_LT(darkest(-3820, -3750), 60);
}
