// What was cut or copied goes along into the next designs.

#include "main/parts/clipboard.h"
#include "engine/files.h"
#include "engine/materials.h"
#include "engine/motion.h"
#include "engine/placement.h"
#include "main/commands/document.h"
#include "main/commands/documentfile.h"
#include "main/core/dividedwall.h"
#include "main/core/holding.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/lights/lamps.h"
#include "main/mainwindow/statusbar.h"
#include "main/parts/moving.h"
#include "main/tests/designer.h"
#include "main/uistate/layers.h"
#include "platform/library.h"
#include "tests/harness/answers.h"

#include <QScopedValueRollback>
#include <QTemporaryDir>

namespace
{

class Copies : public Designer
{
protected:
    static int lampsInScene()
    {
        int lamps = 0;
        for (int part = Qmi_GetTopPartsIndex(); part >= 0; part = Qmi_GetNextPartsIndex(part))
            lamps += Qmi_GetPartsLightIndex(part) >= 0;
        return lamps;
    }
    static Vec3 middleOf(const SceneObject &thing)
    {
        const Box3 box = thing.viewBox();
        return (box.min + box.max) / 2.0;
    }
    /// In a sample house, on the roof that is there.
    static SceneObject layPanel(const QString &house, const Vec3 &place, double turn)
    {
        CommandForm::OpenFile(samplesFolder() + u'/' + house + u".q3d"_s, OpenAs::Document);
        RX_UICTL::ChangeMode(ModeSelect);
        const PickHit roof = wholeHouseAlong({place + Vec3(0, 0, 20'000), {0, 0, -1}}).at(0);
        const SceneObject panel =
            SceneObject::Part(Qmi_LoadFile(roof.part, libraryFolder() + u"/PARTS/Setsubi/10家電/太陽光パネル.q3d"_s));
        Placement turned = panel.placement();
        turned.rotation.z += turn;
        panel.setPlacement(turned);
        lieOn(panel, roof.point, roof.normal);
        PRT_ALOC::Select({panel});
        return panel;
    }
    static bool isFree(const SceneObject &panel) { return liesWhole(panel, {}, {&panel, 1}); }
    /// A design in a file, whose parts lie 10 m aside.
    QString neighbour()
    {
        FileNew();
        for (int i = 0; i < 5; ++i)
            addBox({10000.0 + 1000 * i, 0, 0});
        EXPECT_EQ(Qmi_SaveFile(0, folder.filePath(u"b.q3d"_s), {}), 0);
        return folder.filePath(u"b.q3d"_s);
    }
    QTemporaryDir folder;
};

TEST_F(Copies, TheKeyTellsWhyNothingIsCopied)
{
    RX_UICTL::ChangeMode(ModeSelect);
    PRT_ALOC::Select({SceneObject::Part(addBox({0, 0, 0})), SceneObject::Part(addBox({2000, 0, 0}))});
    QTest::keyClick(pane(PaneTop), Qt::Key_C, Qt::ControlModifier);
    EXPECT_TRUE(window->status().text(StatusPanel::Message).contains(u"1つだけ"));
}

TEST_F(Copies, ComeWithEverythingIntoNewAndOpenedDesigns)
{
    const QString other = neighbour();
    FileNew();
    RX_UICTL::ChangeMode(ModeSelect);
    const int cabinet = addBox({1000, 500, 0}, {800, 400, 900}), door = addBox({0, -20, 0}, {400, 20, 900}, cabinet);
    const int lamp = addBox({0, 0, 900}, Vec3(100), cabinet);
    PartsLightInfo info;
    info.light.kind = LightKind::Point;
    info.on = true;
    Qmi_SetExtendLightInfoEx(lamp, info);
    Qmi_addActionRoute(cabinet, door);
    const int red = Qmi_CreateColor();
    Qmi_SetColor(red, {.base = {1, 0, 0}}, u"赤"_s);
    Qmi_SetShapeColor(Qmi_GetPartsModelIndex(door), 0, red);

    for (const char *command : {"CopyMenu(0)", "CutMenu"}) {
        PRT_ALOC::SelectPart(Qmi_GetChildPartsIndex(0, 0));
        choose(command);
        for (const bool opened : {false, true, false}) {
            opened ? void(CommandForm::OpenFile(other, OpenAs::Document)) : FileNew();
            RX_UICTL::ChangeMode(ModeSelect);
            const int before = Qmi_GetChildPartsNum(0);
            for (const int pasted : {1, 2}) {
                choose("PasteMenu");
                const int copy = EditSelection.SelectedParts, leaf = Qmi_GetChildPartsIndex(copy, 0);
                EXPECT_EQ(Qmi_GetChildPartsNum(0), before + pasted);
                EXPECT_EQ(Qmi_GetActionRoute(copy), std::vector{leaf});
                EXPECT_EQ(lampsInScene(), pasted) << command;
                ColorRecord color;
                QString name;
                Qmi_GetColor(Qmi_GetShapeColor(Qmi_GetPartsModelIndex(leaf), 0), color, name);
                EXPECT_EQ(name, u"赤"_s);
            }
        }
    }
}

TEST_F(Copies, KeepTheirPlaceWhereTheOtherHouseIsAndComeToTheMiddleOfThePlanElsewhere)
{
    const QString other = neighbour();
    for (const bool isThere : {true, false}) {
        FileNew();
        RX_UICTL::ChangeMode(ModeSelect);
        const int storey = Qmi_CreateChildParts(0);
        Qmi_SetPartsOffset(storey, {.position = {5000, 0, 2900}});
        PRT_ALOC::SelectPart(addBox({isThere ? 7000.0 : 100000.0, 100, 0}, Vec3(200), storey));
        choose("CopyMenu(0)");
        ASSERT_TRUE(CommandForm::OpenFile(other, OpenAs::Document));
        RX_UICTL::ChangeMode(ModeSelect);
        const double centre = Qmi_GetTheCenter().x;
        choose("PasteMenu");
        const Vec3 place = PRT_ALOC::Selected().at(0).placement().position;
        EXPECT_NEAR(place.x, isThere ? 12000 : centre, 1e-6);
        EXPECT_NEAR(place.z, 0, 1e-6) << "on the floor";
    }
}

TEST_F(Copies, OfABedStandBesideItInItsRoom)
{
    enum { Wall = 1 };
    constexpr double Half = 1800;
    FileNew();
    Qmi_SetTheCenter(Vec3(0));
    Qmi_SetUnitFactor(2000);
    const Vec3 corners[] = {{-Half, -Half, 0}, {Half, -Half, 0}, {Half, Half, 0}, {-Half, Half, 0}};
    for (int i = 0; i < 4; ++i) {
        choose({"ModelCreate", Wall});
        drag(PaneTop, pixel(PaneTop, corners[i]), pixel(PaneTop, corners[(i + 1) % 4]));
    }
    RX_UICTL::ChangeMode(ModeSelect);
    const int model = Qmi_GetPartsModelIndex(0), cellar = Qmi_CreateShape(model, ShapeKind::Wall);
    SceneObject::Shape(model, cellar).setPlacement({{0, 0, -1000}, {0, 0, 45}, {5000, 120, 900}});
    for (const Vec3 &corner : corners) {
        const Vec3 size(900, 1500, 400), place = corner * 0.9 - size * Vec3(glm::greaterThan(corner, Vec3(0)));
        const int bed = addBox({place.x, place.y, 0}, size);
        PRT_ALOC::SelectPart(bed);
        choose("CopyMenu(0)");
        std::vector<Vec3> places{PRT_ALOC::Selected().at(0).viewBox().min};
        for (int i = 0; i < 3; ++i) {
            choose("PasteMenu");
            const Box3 copy = PRT_ALOC::Selected().at(0).viewBox();
            EXPECT_TRUE(copy.min.x > -Half && copy.min.y > -Half && copy.max.x < Half && copy.max.y < Half)
                << corner.x << ' ' << corner.y << ": " << copy.min.x << ' ' << copy.min.y;
            for (const Vec3 &other : places)
                EXPECT_GT(glm::distance(copy.min, other), 800);
            places.push_back(copy.min);
        }
        ASSERT_TRUE(undoSteps(3));
        Qmi_DeleteParts(bed);
    }
    EXPECT_EQ(Qmi_GetShapeNum(model), 5);
}

TEST_F(Copies, OfWhatFillsItsRoomAreThereToo)
{
    const int model = Qmi_CreateModel();
    Qmi_AddModel(0, model);
    for (const double turn : {0, 90, 180, 270}) {
        const Vec3 place = rotationMatrix({0, 0, turn}) * Vec3(0, 900, 0);
        SceneObject::Shape(model, Qmi_CreateShape(model, ShapeKind::Wall))
            .setPlacement({place, {0, 0, turn}, {1920, 120, 2400}});
    }
    PRT_ALOC::SelectPart(addBox({0, 0, 0}, {1680, 1680, 2000}));
    choose("CopyMenu(0)");
    choose("PasteMenu");
    const Vec3 place = PRT_ALOC::Selected().at(0).placement().position;
    EXPECT_GT(glm::length(place), 50) << "nobody sees that there are two";
    EXPECT_LT(glm::length(place), 400);
    for (int copy = 0; copy < 20; ++copy)
        choose("PasteMenu");
    EXPECT_TRUE(isBetweenWalls(middleOf(PRT_ALOC::Selected().at(0))));
}

TEST_F(Copies, OfWhatFillsItsRoomStandBesideThePartitionsOfAnotherStorey)
{
    const int lower = Qmi_CreateChildParts(0), upper = Qmi_CreateChildParts(0);
    Qmi_SetPartsOffset(upper, {.position = {0, 0, 2900}});
    const auto addWall = [](int storey, const Vec3 &middle, double turn) {
        if (Qmi_GetPartsModelIndex(storey) < 0)
            Qmi_AddModel(storey, Qmi_CreateModel());
        const int model = Qmi_GetPartsModelIndex(storey);
        SceneObject::Shape(model, Qmi_CreateShape(model, ShapeKind::Wall))
            .setPlacement({middle, {0, 0, turn}, {6000, 120, 2400}});
    };
    for (const double side : {-900, 900}) {
        addWall(lower, {side, 0, 0}, 90);
        addWall(lower, {0, side, 0}, 0);
    }
    addWall(upper, {500, 0, 0}, 90);
    PRT_ALOC::SelectPart(addBox({0, 0, 0}, {1680, 1680, 2000}, lower));
    choose("CopyMenu(0)");
    const QScopedValueRollback tabs(g_LayerMode, FloorLayers);
    const QScopedValueRollback tab(g_PlacementLayer, upper);
    choose("PasteMenu");
    const Box3 copy = PRT_ALOC::Selected().at(0).viewBox();
    EXPECT_NEAR(copy.min.z, 2900, 1);
    EXPECT_TRUE(copy.max.x < 441 || copy.min.x > 559) << copy.min.x;
}

TEST_F(Copies, OfSolarPanelsLieWholeOnTheirRoofBesideEachOther)
{
    const struct {
        QString house;
        Vec3 place;
        double turn;
        int room; // for so many at least
    } cases[] = {{u"二階建ての家"_s, {6900, 1600, 0}, 0, 8},
                 {u"二階建ての家"_s, {6900, 5800, 0}, 90, 6},
                 {u"二階建ての家"_s, {1500, 3700, 0}, 90, 6},
                 {u"平屋の家"_s, {5400, 1000, 0}, 0, 10},
                 {u"平屋の家"_s, {860, 4000, 0}, 90, 6}};
    for (const auto &[house, place, turn, room] : cases) {
        SCOPED_TRACE(testing::Message() << house.toStdString() << ' ' << place.x << ' ' << place.y);
        const SceneObject first = layPanel(house, place, turn);
        choose("CopyMenu(0)");
        const std::vector<int> storeys = childrenOf(0);
        const auto other = std::ranges::find_if(storeys, [&](int part) { return !isPartWithin(first.part, part); });
        const QScopedValueRollback tabs(g_LayerMode, FloorLayers);
        const QScopedValueRollback tab(g_PlacementLayer, *other);
        std::vector<SceneObject> panels{first};
        for (int copy = 1; copy < room + 6; ++copy) {
            choose("PasteMenu");
            panels.push_back(PRT_ALOC::Selected().at(0));
            EXPECT_TRUE(liesWhole(panels.back(), {}, panels)) << copy;
            EXPECT_TRUE(copy >= room || isFree(panels.back())) << copy;
        }
    }
}

TEST_F(Copies, OfASolarPanelLieOnTheRoofOfTheNextDesign)
{
    layPanel(u"二階建ての家"_s, {6900, 1600, 0}, 0);
    choose("CopyMenu(0)");
    ASSERT_TRUE(CommandForm::OpenFile(samplesFolder() + u"/平屋の家.q3d"_s, OpenAs::Document));
    for (int copy = 0; copy < 3; ++copy) {
        choose("PasteMenu");
        EXPECT_TRUE(isFree(PRT_ALOC::Selected().at(0))) << copy;
    }
    FileNew();
    choose("PasteMenu");
    const Box3 box = PRT_ALOC::Selected().at(0).viewBox();
    EXPECT_NEAR(box.min.z, 0, 1);
    EXPECT_LT(box.max.z, 100) << "level on the bare ground";
}

TEST_F(Copies, OfAWallLandAsAWholeAndAreWallsOfTheirOwn)
{
    const auto walls = [] {
        std::vector<std::tuple<int, Placement, std::vector<WallOpening>>> all;
        for (const WholeWall &wall : wallsWithin(0))
            if (PRT_ALOC::Selected() != std::vector{SceneObject::Shape(wall.model, wall.pieces[0])})
                all.emplace_back(wall.part, wall.placement, wall.openings);
        return all;
    };
    const QString room = libraryFolder() + u"/PARTS/Kagu/17部屋/洋室8畳.q3d"_s;
    const std::pair<std::function<void()>, int> houses[] = {
        {[] { Qmi_LoadFile(-1, samplesFolder() + u"/二階建ての家.q3d"_s); }, 7},
        {[&] {
             FileNew();
             for (const double x : {0, 3760})
                 SceneObject::Part(Qmi_LoadFile(0, room)).setPlacement({.position = {x, 0, 0}});
         },
         1}};
    for (const auto &[make, step] : houses) {
        make();
        emit events().documentReplaced();
        PRT_ALOC::Select({});
        const auto before = walls();
        const std::vector<WholeWall> sources = wallsWithin(0);
        for (size_t i = 0; i < sources.size(); i += step) {
            const SceneObject source = SceneObject::Shape(sources[i].model, sources[i].pieces[0]);
            SCOPED_TRACE(testing::Message() << Qmi_GetPartsName(sources[i].part).toStdString() << ' ' << source.shape);
            PRT_ALOC::Select({source});
            choose("CopyMenu(0)");
            choose("PasteMenu");
            const SceneObject copy = PRT_ALOC::Selected().at(0);
            EXPECT_NEAR(copy.placement().scale.x, source.placement().scale.x, 250); // the ends are at other walls
            const std::vector<int> fittings = fittingsIn(copy);
            EXPECT_EQ(fittings.size(), fittingsIn(source).size());
            for (const int fitting : fittings)
                EXPECT_TRUE(standsInItsHoles(SceneObject::Part(fitting)));
            Movement movement; // until it nearly touches the wall again
            movement.begin(u"移動"_s);
            movement.shift((source.viewBox().min - copy.viewBox().min) * 0.8);
            movement.commit();
            const auto now = walls(); // with those that are back to back with the copy
            EXPECT_TRUE(
                std::ranges::all_of(before, [&](const auto &wall) { return std::ranges::count(now, wall) > 0; }));
            choose("DeleteMenu");
            EXPECT_TRUE(walls() == before);
        }
    }
}

TEST_F(Copies, KeepTheirSizeInsideAResizedPart)
{
    const int shelf = addBox({0, 0, 0}), board = addBox({2000, 0, 0}, {500, 300, 20});
    Qmi_SetPartsOffset(shelf, {.scale = {2, 1, 1}});
    RX_UICTL::ChangeMode(ModeSelect);
    for (const SceneObject &source : {SceneObject::Part(board), SceneObject::Shape(Qmi_GetPartsModelIndex(board), 0)}) {
        Mai_DispSelectLevel(source.isShape() ? board : 0);
        PRT_ALOC::Select({source});
        choose("CopyMenu(0)");
        Mai_DispSelectLevel(shelf);
        choose("PasteMenu");
        const Box3 box = PRT_ALOC::Selected().at(0).viewBox();
        EXPECT_LT(glm::distance(box.max - box.min, Vec3(500, 300, 20)), 1e-6);
    }
}

TEST_F(Copies, WhatWasCutAndNeverPastedIsNotLostWithoutAWord)
{
    const int lost = addBox({0, 0, 0});
    Qmi_SetPartsName(lost, u"桐たんす"_s);
    PRT_ALOC::SelectPart(lost);
    choose("CutMenu");
    EXPECT_TRUE(Clipboard::whatWouldBeLost().contains(u"桐たんす"_s));
    choose("UndoMenu(0)");
    EXPECT_EQ(Clipboard::whatWouldBeLost(), QString());
    choose("UndoMenu(1)");
    FileNew();
    RX_UICTL::ChangeMode(ModeSelect);
    PRT_ALOC::SelectPart(addBox({0, 0, 0}));
    {
        const Answers user{[](QWidget &question) {
            EXPECT_TRUE(textsOf(question).contains(u"桐たんす"_s));
            static_cast<QDialog &>(question).reject();
        }};
        choose("CopyMenu(0)");
    }
    choose("PasteMenu");
    EXPECT_EQ(Qmi_GetPartsName(EditSelection.SelectedParts), u"桐たんす"_s);
    choose("CopyMenu(0)"); // without a question
    EXPECT_EQ(Clipboard::whatWouldBeLost(), QString());
}

} // namespace
