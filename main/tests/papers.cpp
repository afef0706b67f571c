// Paper stays in the room where it is dropped.
#include "controls/numberedit.h"
#include "engine/files.h"
#include "engine/scene.h"
#include "engine/walls.h"
#include "main/core/house.h"
#include "main/core/placement.h"
#include "main/core/wallends.h"
#include "main/furnishing/cargo.h"
#include "main/materials/colortable.h"
#include "main/materials/dressing.h"
#include "main/navigation/navigation.h"
#include "main/palette/dropsettings.h"
#include "main/parts/picking.h"
#include "main/shapes/shapevalues.h"
#include "main/tests/designer.h"
#include "main/views/displaymodes.h"
#include "platform/library.h"
#include "tests/harness/answers.h"

namespace
{
const QString Oak = u"/TEXTURE/02床材/オーク床.qtb"_s, Terrazzo = u"/TEXTURE/04タイル/テラゾー.qtb"_s,
              Tatami = u"/TEXTURE/03畳/青畳.qtb"_s, Red = u"/COLOR/01基本色/赤.rxc"_s,
              Blue = u"/COLOR/01基本色/青.rxc"_s, Glass = u"/COLOR/04ガラス/すりガラス.rxc"_s;

constexpr Vec3 South(0, -1, 0), North(0, 1, 0), East(1, 0, 0), West(-1, 0, 0);

class Papers : public Designer
{
protected:
    int model = -1;

    void SetUp() override
    {
        setSetting("Others", "InputPrompt", 0);
        setSetting("PropView", "PropView", 0);
        Designer::SetUp();
        model = Qmi_CreateModel();
        Qmi_AddModel(0, model);
    }
    void draw(const glm::dvec2 &from, const glm::dvec2 &to) const
    {
        WallEnds ends;
        const SceneObject wall = SceneObject::Shape(model, Qmi_CreateShape(model, ShapeKind::Wall));
        const glm::dvec2 way = to - from;
        wall.setPlacement({Vec3((from + to) / 2.0, 0),
                           {0, 0, glm::degrees(std::atan2(way.y, way.x))},
                           {glm::length(way), 120, 2400}});
        ends.settle();
    }
    /// 8 by 5 m, with a partition at 3 m.
    void drawHouse() const
    {
        draw({0, 0}, {8000, 0});
        draw({8000, 0}, {8000, 5000});
        draw({8000, 5000}, {0, 5000});
        draw({0, 5000}, {0, 0});
        draw({3000, 0}, {3000, 5000});
        emit events().documentReplaced();
    }
    PickHit lookAt(const Vec3 &eye, const Vec3 &direction)
    {
        Qmi_SetView(CurrentView, 0, {.eye = eye, .direction = direction});
        return touchedAt(PanePerspective, pane(PanePerspective)->rect().center()).value_or(PickHit());
    }
    /// The partition is moved there; only the room before it wears the paper, up to there.
    void expectPaperToGoAlong(WallEnds &ends, const SceneObject &partition, double x)
    {
        Placement to = partition.placement();
        to.position.x = x;
        partition.setPlacement(to);
        ends.settle();
        EXPECT_TRUE(isPapered({x - 100, 2500, 2200}, South));
        EXPECT_FALSE(isPapered({x + 100, 2500, 2200}, South));
        EXPECT_FALSE(isPapered({x - 100, -2500, 2200}, North));
    }
    void drop(const Vec3 &eye, const Vec3 &direction, const QString &file = Oak)
    {
        lookAt(eye, direction);
        Furnishing::materialCargo(file.endsWith(u"rxc") ? PaletteKind::Color : PaletteKind::Texture,
                                  {libraryFolder() + file}, false)
            ->drop({PanePerspective, pane(PanePerspective)->rect().center()});
    }
    bool isPapered(const Vec3 &eye, const Vec3 &direction)
    {
        const PickHit hit = lookAt(eye, direction);
        const WornMaterial worn = wornMaterial(MaterialTarget::Face(hit.model, hit.shape, hit.face));
        return worn.texture >= 0 || worn.color > 0;
    }
    /// The name of the colour or the picture that shows there.
    std::string materialAt(const Vec3 &eye, const Vec3 &direction)
    {
        const PickHit hit = lookAt(eye, direction);
        const WornMaterial worn = wornMaterial(MaterialTarget::Face(hit.model, hit.shape, hit.face));
        ColorRecord record;
        QString name = QFileInfo(worn.file).completeBaseName();
        if (worn.texture < 0)
            Qmi_GetColor(worn.color, record, name);
        return name.toStdString();
    }
};

TEST_F(Papers, StayInTheRoomThoughTheWallRunsOnPastAPartition)
{
    drawHouse();
    for (const QString &file : {Oak, Red}) {
        drop({1500, 2500, 1200}, South, file);
        EXPECT_TRUE(isPapered({500, 2500, 1200}, South));
        EXPECT_TRUE(isPapered({2800, 2500, 1200}, South));
        EXPECT_FALSE(isPapered({3200, 2500, 1200}, South));
        EXPECT_FALSE(isPapered({6000, 2500, 1200}, South));
        EXPECT_FALSE(isPapered({1500, 2500, 1200}, North));
        EXPECT_FALSE(isPapered({1500, -2500, 1200}, North));
        EXPECT_FALSE(isPapered({1500, 0, 5000}, {0, 0.001, -1}));
        EXPECT_EQ(wallsWithin(0).size(), 5u);
        choose("UndoMenu(0)");
    }
}

TEST_F(Papers, WhatWasGivenAColourHasItForWhoeverAsks)
{
    const Vec3 here(1500, 2500, 1200);
    drawHouse();
    choose("EditModeMenu");
    drop(here, South, Red);
    EXPECT_EQ(materialAt(here, South), "赤");
    EXPECT_EQ(std::ranges::count(COL_MAIN::LoadColorList(), u"赤"_s, &ColorTableEntry::Name), 1) << "in use";

    click(PanePerspective, pane(PanePerspective)->rect().center());
    const Answers user{[&](QWidget &dialog) {
        EXPECT_TRUE(std::ranges::any_of(dialog.findChildren<QLineEdit *>(),
                                        [](const QLineEdit *field) { return field->text() == u"赤"; }));
        clickButton(dialog, u"OK"_s);
    }};
    choose("EditAttributeSubMenu(1)");
    EXPECT_EQ(materialAt(here, South), "赤");
    EXPECT_NE(materialAt(here, North), "赤");

    const QTemporaryDir folder;
    const QString file = folder.filePath(u"house.q3d"_s);
    ASSERT_GE(Qmi_SaveFile(0, file, {}), 0);
    ASSERT_GE(Qmi_LoadFile(-1, file), 0);
    emit events().documentReplaced();
    EXPECT_EQ(materialAt(here, South), "赤");
    EXPECT_NE(materialAt({6000, 2500, 1200}, South), "赤");
}

TEST_F(Papers, WhatOneSeesThroughOnOneSideIsSeenThroughOnBoth)
{
    drawHouse();
    const auto isGlass = [this](double place, int face) {
        return Qmi_GetFaceOpacity(model, pieceAt(wholeWall(0, 0), place), face) < 1;
    };
    for (const QString &file : {Glass, Red}) { // and who paints glass paints both sides of it
        drop({1500, 2500, 1200}, South, file);
        for (const int face : {WallFront, WallBack}) {
            EXPECT_EQ(isGlass(0.2, face), file == Glass);
            EXPECT_FALSE(isGlass(0.8, face)) << "that of the next room";
        }
    }
}

TEST_F(Papers, WhenGlassGoesFromOneSideTheOtherIsWhatItWasBefore)
{
    const struct {
        std::function<void()> build;
        Vec3 inside, outwards, outside;
    } houses[] = {{[this] { drawHouse(); }, {1500, 2500, 1200}, South, {1500, -2500, 1200}},
                  {[] {
                       ASSERT_GE(Qmi_LoadFile(-1, samplesFolder() + u"/二階建ての家.q3d"_s), 0);
                       emit events().documentReplaced();
                   },
                   {9500, 5500, 1900},
                   East,
                   {12500, 5500, 1900}}};
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"house.q3d"_s);
    for (const auto &[build, inside, outwards, outside] : houses) {
        build();
        drop(outside, -outwards, Terrazzo);
        for (const QString &paper : {Red, Oak}) {
            SCOPED_TRACE(paper.toStdString() + std::to_string(inside.x));
            drop(inside, outwards, Glass);
            EXPECT_EQ(materialAt(outside, -outwards), "すりガラス");
            ASSERT_GE(Qmi_SaveFile(0, file, {}), 0);
            ASSERT_GE(Qmi_LoadFile(-1, file), 0);
            drop(inside, outwards, paper);
            EXPECT_EQ(materialAt(inside, outwards), QFileInfo(paper).completeBaseName().toStdString());
            EXPECT_TRUE(materialAt(outside, -outwards).starts_with("テラゾー"));
        }
        drop(inside, outwards, Glass);
        drop(outside, -outwards, Blue);
        EXPECT_EQ(materialAt(inside, outwards), "オーク床");
    }
}

TEST_F(Papers, AWallThatIsMadeClearInADialogIsSeenThroughAndSolidAgain)
{
    const auto type = [](QWidget &dialog, const QString &percent) {
        for (auto *field : dialog.findChildren<NumberEdit *>())
            if (field->accessibleName().startsWith(u"透明度"_s)) {
                field->selectAll();
                field->insert(percent);
                field->check();
            }
        clickButton(dialog, u"OK"_s);
    };
    const auto isSeenThrough = [](const Vec3 &eye, const Vec3 &direction) {
        constexpr double Thickest = 300;
        const std::vector<PickHit> hits = wholeHouseAlong({eye, glm::normalize(direction)});
        return std::ranges::all_of(hits, [&](const PickHit &hit) {
            return hit.distance > hits[0].distance + Thickest || Qmi_GetFaceOpacity(hit.model, hit.shape, hit.face) < 1;
        });
    };
    const struct {
        std::function<void()> build;
        Vec3 eye, way, next; // `next`: in the next room, before the same wall, or before the end of another one
    } houses[] = {{[this] { drawHouse(); }, {1500, 2500, 1200}, South, {6000, 2500, 1200}},
                  {[] {
                       ASSERT_GE(Qmi_LoadFile(-1, samplesFolder() + u"/二階建ての家.q3d"_s), 0);
                       emit events().documentReplaced();
                   },
                   {6400, 1900, 1700},
                   {0.1, 1, 0},
                   {6400, 1900, 4500}},
                  {[] {
                       ASSERT_GE(Qmi_LoadFile(-1, samplesFolder() + u"/平屋の家.q3d"_s), 0);
                       emit events().documentReplaced();
                   },
                   {6500, 4400, 2100},
                   East,
                   {6500, 3609, 2100}}};
    for (const auto &[build, eye, way, next] : houses) {
        build();
        choose("EditModeMenu");
        for (const bool texture : {true, false}) {
            drop(eye, way);
            for (const bool isClear : {true, false}) {
                SCOPED_TRACE(testing::Message() << eye.x << ' ' << texture << isClear);
                PRT_ALOC::EndAllocation();
                lookAt(eye, way);
                click(PanePerspective, pane(PanePerspective)->rect().center());
                const Answers::Answer glass = [&](QWidget &dialog) { type(dialog, isClear ? u"60"_s : u"0"_s); };
                if (texture) {
                    const Answers user{[](QWidget &dialog) { clickButton(dialog, u"透明・鏡面"_s); }, glass};
                    choose("EditAttributeSubMenu(2)");
                } else {
                    const Answers user{glass};
                    choose("EditAttributeSubMenu(1)");
                }
                EXPECT_EQ(isSeenThrough(eye, way), isClear);
                EXPECT_FALSE(isSeenThrough(next, way));
            }
            EXPECT_EQ(materialAt(eye, way), "オーク床");
        }
    }
}

TEST_F(Papers, GlassEndsAtACornerThatStandsOutIntoTheRoom)
{
    const glm::dvec2 corners[] = {{0, 0}, {6000, 0}, {6000, 3000}, {3000, 3000}, {3000, 6000}, {0, 6000}};
    for (int i = 0; i < 6; ++i)
        draw(corners[i], corners[(i + 1) % 6]);
    emit events().documentReplaced();
    const struct {
        Vec3 eye, way;
        int wall;
    } sides[] = {{{4500, 1500, 1200}, North, 2}, {{1500, 4500, 1200}, East, 3}};
    const auto isGlass = [&](int side) {
        const WholeWall wall = wholeWall(0, sides[side].wall);
        return std::ranges::any_of(std::array{WallFront, WallBack, WallLeft, WallRight},
                                   [&](int face) { return Qmi_GetFaceOpacity(model, wall.pieces.front(), face) < 1; });
    };
    for (const int first : {0, 1}) {
        const auto &[eye, way, wall] = sides[first];
        const auto &[otherEye, otherWay, otherWall] = sides[1 - first];
        drop(eye, way, Glass);
        EXPECT_EQ(std::pair(isGlass(first), isGlass(1 - first)), std::pair(true, false));
        drop(otherEye, otherWay, Glass);
        drop(eye, way, Oak);
        EXPECT_EQ(std::pair(isGlass(first), isGlass(1 - first)), std::pair(false, true));
        drop(otherEye, otherWay, Oak);
        EXPECT_FALSE(isGlass(0) || isGlass(1));
    }
}

TEST_F(Papers, ARoomThatIsDressedAsAWholeLeavesNoStripAtItsCorners)
{
    // The living room's wall ends in the plane of the kitchen's, and both rooms are open to each other.
    ASSERT_GE(Qmi_LoadFile(-1, samplesFolder() + u"/マンション.q3d"_s), 0);
    emit events().documentReplaced();
    choose("EditModeMenu");
    const Vec3 kitchen(1500, 5000, 2100), living(2520, 2120, 2100), end(1500, 3586, 2100);
    const QString pack = libraryFolder() + u"/Changer/内装/03ｴﾚｶﾞﾝﾄ/エレガントA.bmp"_s;
    dropSettings().colorTarget = DropSettings::WholePart;
    for (const Vec3 &room : {kitchen, living})
        for (const bool isPack : {true, false}) {
            const std::string before = materialAt(kitchen, East);
            if (isPack) {
                lookAt(room, {0, 0.001, -1});
                Furnishing::packCargo(PaletteKind::InteriorPack, pack)
                    ->drop({PanePerspective, pane(PanePerspective)->rect().center()});
            } else {
                drop(room, West, Red);
            }
            EXPECT_EQ(materialAt(kitchen, East) != before, room == kitchen);
            EXPECT_EQ(materialAt(end, East), materialAt(kitchen, East)) << room.x << ' ' << isPack;
            choose("UndoMenu(0)");
        }
    dropSettings().colorTarget = DropSettings::Shape;
}

TEST_F(Papers, TheEndsAroundACornerChangeWithTheirSideInBothDialogs)
{
    drawHouse();
    choose("EditModeMenu");
    const Vec3 places[] = {{1500, -2500, 1200}, {7000, -2500, 1200}, {8030, -2500, 1200}}; // the last is an end
    const auto edit = [&](const char *command, auto &&change) {
        PRT_ALOC::EndAllocation();
        lookAt(places[0], North);
        click(PanePerspective, pane(PanePerspective)->rect().center());
        const Answers user{[&](QWidget &dialog) {
            change(dialog);
            clickButton(dialog, u"OK"_s);
        }};
        choose(command);
    };
    const std::string bare = materialAt(places[2], North);
    drop(places[0], North, Oak);
    EXPECT_EQ(materialAt(places[2], North), "オーク床");
    edit("EditAttributeSubMenu(2)", [](QWidget &dialog) { clickButton(dialog, u"解除"_s); });
    for (const Vec3 &place : places)
        EXPECT_EQ(materialAt(place, North), bare) << place.x;
    drop(places[0], North, Red);
    edit("EditAttributeSubMenu(1)", [](QWidget &dialog) {
        for (auto *name : dialog.findChildren<QLineEdit *>())
            if (name->text() == u"赤") {
                name->selectAll();
                name->insert(u"赤い壁"_s);
            }
    });
    for (const Vec3 &place : places)
        EXPECT_EQ(materialAt(place, North), "赤い壁") << place.x;
}

TEST_F(Papers, SidingGoesUpIntoTheGableFromWhicheverOfThemItIsDroppedOn)
{
    const QString brick = u"/TEXTURE/05外壁/赤レンガ.qtb"_s;
    ASSERT_GE(Qmi_LoadFile(-1, samplesFolder() + u"/二階建ての家.q3d"_s), 0);
    emit events().documentReplaced();
    Mai_SelectNavi(u"EXMT_EXTR"_s);
    const Vec3 wall(-6000, 3640, 4500), gable(-6000, 3640, 6300), below(20000, 5000, 2000);
    for (const Vec3 &eye : {wall, gable}) {
        drop(eye, East, brick);
        EXPECT_EQ(materialAt(wall, East), "赤レンガ");
        EXPECT_EQ(materialAt(gable, East), "赤レンガ");
        EXPECT_NE(materialAt(below, West), "赤レンガ") << "of the other storey";
        choose("UndoMenu(0)");
    }
}

TEST_F(Papers, ARoomThatIsPaintedAsAWholeKeepsItsFurniture)
{
    ASSERT_GE(Qmi_LoadFile(-1, samplesFolder() + u"/平屋の家.q3d"_s), 0);
    emit events().documentReplaced();
    dropSettings().colorTarget = DropSettings::WholePart;
    const auto countOf = [](bool things) {
        int red = 0;
        QString name;
        ColorRecord record;
        for (int part = 0; part >= 0; part = Qmi_GetNextPartsIndex(part))
            for (int model = Qmi_GetPartsModelIndex(part), shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
                if (Qmi_GetColor(Qmi_GetShapeColor(model, shape), record, name) >= 0 && name == u"赤")
                    red += isThing(SceneObject::Part(part)) == things;
        return red;
    };
    const int before = countOf(true);
    drop({1500, 5000, 1200}, {0, 0.001, -1}, Red);
    dropSettings().colorTarget = DropSettings::Shape;
    EXPECT_EQ(countOf(true), before);
    EXPECT_GT(countOf(false), 5) << "floor, walls and ceiling";
}

TEST_F(Papers, AColourCoversWhatIsDrawnWholeUnlessItPartsRooms)
{
    const Vec3 down(0, 0.001, -1), up(0, 0.001, 1);
    const int deck = Qmi_CreateShape(model, ShapeKind::Box);
    Qmi_SetShapeOffset(model, deck, {{4000, -4000, 2400}, Vec3(0), {3000, 3000, 100}});
    emit events().documentReplaced();
    drop({4000, -4000, 5000}, down, Red);
    EXPECT_EQ(materialAt({4000, -4000, 1200}, up), "赤");
    EXPECT_EQ(materialAt({4000, -8000, 2450}, North), "赤");
    drawHouse();
    const int slab = Qmi_CreateShape(model, ShapeKind::Box);
    Qmi_SetShapeOffset(model, slab, {{4000, 2500, 2400}, Vec3(0), {8120, 5120, 100}});
    emit events().documentReplaced();
    drop({1500, 2500, 5000}, down, Red);
    EXPECT_EQ(materialAt({1500, 2500, 5000}, down), "赤");
    EXPECT_NE(materialAt({1500, 2500, 1200}, up), "赤");
}

TEST_F(Papers, TheDialogOfAWallShowsItWholeWhateverItWears)
{
    drawHouse();
    drop({1500, 2500, 1200}, South);
    const Placement placement = SceneObject::Shape(model, 0).placement();
    EditedShape edited(model, 0);
    ShapeValues values = edited.values();
    EXPECT_NEAR(values.placement.scale.x, 8120, 1e-3);
    std::get<WallParameter>(values.parameters) = {DoorOpening, 0.1, 0.8, 0.6, 0};
    edited.write(values);
    const WholeWall wall = wholeWall(0, 0);
    ASSERT_EQ(wall.openings.size(), 1u);
    EXPECT_NEAR(wall.openings[0].left, 0.6, 1e-6);
    EXPECT_LT(glm::distance(wall.placement.scale, placement.scale), 1e-6);
    EXPECT_NEAR(std::get<WallParameter>(EditedShape(model, 0).values().parameters).openingLeft, 0.6, 1e-6);
    EXPECT_TRUE(isPapered({1500, 2500, 1200}, South));
    EXPECT_FALSE(isPapered({7000, 2500, 1200}, South));
}

TEST_F(Papers, GoWithThePartitionAtWhichTheyEnd)
{
    drawHouse();
    setWallOpenings(wholeWall(0, 0), {{0.3, 0.45, 0.3, 0.6}});
    drop({500, 2500, 2200}, South);
    const SceneObject partition = SceneObject::Shape(model, 4);
    const Placement start = partition.placement();
    WallEnds ends({partition});
    for (const double way : {-900.0, 2000.0, 900.0}) {
        SCOPED_TRACE(way);
        expectPaperToGoAlong(ends, partition, start.position.x + way);
        EXPECT_EQ(wholeWall(0, 0).openings.size(), 1u);
    }
}

TEST_F(Papers, GoWithAPartitionFromOneWallToTheNextInLineWithIt)
{
    draw({0, 0}, {3000, 0});
    draw({8000, 0}, {3000, 0});
    draw({8000, 0}, {8000, 5000});
    draw({8000, 5000}, {0, 5000});
    draw({0, 5000}, {0, 0});
    draw({3000, 0}, {3000, 5000});
    emit events().documentReplaced();
    drop({500, 2500, 2200}, South);
    const SceneObject partition = SceneObject::Shape(model, 5);
    const Placement start = partition.placement();
    WallEnds ends({partition});
    for (const double way : {-900.0, 2000.0, 0.0}) {
        SCOPED_TRACE(way);
        expectPaperToGoAlong(ends, partition, start.position.x + way);
    }
}

TEST_F(Papers, AFloorThatRunsOnBelowAPartitionIsCoveredRoomByRoom)
{
    drawHouse();
    const int slab = Qmi_CreateShape(model, ShapeKind::Box);
    Qmi_SetShapeOffset(model, slab, {{4000, 2500, -100}, Vec3(0), {8120, 5120, 100}});
    const Vec3 down(0, 0.001, -1);
    for (const QString &file : {Oak, Red}) {
        drop({1500, 2500, 1200}, down, file);
        for (const Vec3 &corner : {Vec3(100, 100, 1200), Vec3(2900, 4900, 1200), Vec3(100, 4900, 1200)})
            EXPECT_TRUE(isPapered(corner, down));
        EXPECT_FALSE(isPapered({3100, 2500, 1200}, down));
        EXPECT_FALSE(isPapered({4000, -3000, -50}, North));
        drop({6000, 2500, 1200}, down, file);
        EXPECT_NE(lookAt({1500, 2500, 1200}, down).face, lookAt({6000, 2500, 1200}, down).face);
        EXPECT_EQ(Qmi_GetShapeNum(model), slab + 1);
        choose("UndoMenu(0)");
        choose("UndoMenu(0)");
        EXPECT_EQ(Qmi_GetShapeType(model, slab), int(ShapeKind::Box));
    }
}

TEST_F(Papers, TheFloorBelowAHiddenWallIsOfTheNearestRoom)
{
    drawHouse();
    setWallOpenings(wholeWall(0, 4), {{0.4, 0.6, 0, 0.9}}); // a passage between the rooms
    const int slab = Qmi_CreateShape(model, ShapeKind::Box);
    Qmi_SetShapeOffset(model, slab, {{4000, 2500, -100}, Vec3(0), {8120, 5120, 100}});
    emit events().documentReplaced();
    WallDispModeSelect_CB(WallsHidden);
    const Vec3 down(0, 0.001, -1), small(1500, 2500, 5000), large(6000, 2500, 5000);
    const struct {
        glm::dvec2 place;
        bool isOfSmall;
    } drops[] = {{{1500, -40}, true}, {{-40, -40}, true},   {{6000, 5040}, false}, {{8040, 100}, false},
                 {{2960, 500}, true}, {{3040, 500}, false}, {{2960, 2500}, true},  {{3040, 2500}, false},
                 {{2950, -40}, true}, {{3050, 5040}, false}};
    for (const QString &file : {Oak, Red})
        for (const auto &[place, isOfSmall] : drops) {
            SCOPED_TRACE(testing::Message() << file.toStdString() << " at " << place.x << ' ' << place.y);
            drop(Vec3(place, 5000), down, file);
            EXPECT_TRUE(isPapered(Vec3(place, 5000), down));
            EXPECT_EQ(isPapered(small, down), isOfSmall);
            EXPECT_EQ(isPapered(large, down), !isOfSmall);
            choose("UndoMenu(0)");
        }
}

TEST_F(Papers, APartitionDividesTheFloorAndTheCeilingOfAReadyRoom)
{
    const struct {
        QString file;
        glm::dvec2 from, to, here, there;
    } rooms[] = {{libraryFolder() + u"/PARTS/Kagu/17部屋/洋室6畳.q3d"_s, {-1800, 0}, {1800, 0}, {0, -700}, {0, 700}},
                 {samplesFolder() + u"/平屋の家.q3d"_s, {0, 5900}, {3600, 5900}, {1500, 5000}, {1500, 7000}}};
    const auto worn = [](const glm::dvec2 &place, double way) {
        const auto hits = wholeHouseAlong({Vec3(place, 1200), {0, 0, way}});
        const auto slab = std::ranges::find_if(hits, RX_SELECT::IsOfBuilding);
        return slab == hits.end()
                   ? QString()
                   : wornMaterial(MaterialTarget::Face(slab->model, slab->shape, slab->face)).file.section(u'/', -1);
    };
    for (const auto &[file, from, to, here, there] : rooms)
        for (const double way : {-1.0, 1.0}) {
            ASSERT_GE(Qmi_LoadFile(-1, file), 0);
            emit events().documentReplaced();
            drop(Vec3(here, 1200), {0, 0.001, way});
            EXPECT_EQ(worn(there, way), worn(here, way)) << "one room";
            model = Qmi_CreateModel();
            Qmi_AddModel(Qmi_CreateChildParts(0), model);
            draw(from, to);
            drop(Vec3(here, 1200), {0, 0.001, way}, Terrazzo);
            EXPECT_EQ(worn(here, way), u"テラゾー.qtb"_s);
            EXPECT_EQ(worn(there, way), u"オーク床.qtb"_s);
        }
}

TEST_F(Papers, TatamiAreMadeToFitTheirRoom)
{
    drawHouse();
    const int slab = Qmi_CreateShape(model, ShapeKind::Box);
    Qmi_SetShapeOffset(model, slab, {{4000, 2500, -100}, Vec3(0), {8120, 5120, 100}});
    emit events().documentReplaced();
    const Vec3 down(0, 0.001, -1);
    WallDispModeSelect_CB(WallsHidden);
    for (const Vec3 &eye : {Vec3(1500, 2500, 5000), Vec3(1500, -40, 5000), Vec3(-40, -40, 5000)}) { // also below walls
        drop(eye, down, Tatami);
        const PickHit floor = lookAt({1500, 2500, 5000}, down);
        const int texture = Qmi_GetPrimitiveTexture(floor.model, floor.shape, floor.face);
        TextureMapping mapping;
        ASSERT_EQ(Qmi_GetTextureInfo(texture, mapping), 0);
        EXPECT_NEAR(mapping.a, 3000 - 120, 1);
        EXPECT_NEAR(mapping.b, 5000 - 120, 1);
        EXPECT_TRUE(Qmi_GetTextureName(texture).startsWith(u"青畳"));
        choose("UndoMenu(0)");
    }
}

TEST_F(Papers, ARoomThatWasMadeLargerGetsMoreTatamiAndNoLargerOnes)
{
    const int room = Qmi_CreateChildParts(0);
    ASSERT_GE(Qmi_LoadFile(room, libraryFolder() + u"/PARTS/Kagu/17部屋/和室6畳.q3d"_s), 0);
    std::vector<double> widths;
    for (const double scale : {1.0, 1.5}) {
        Qmi_SetPartsOffset(room, {Vec3(0), Vec3(0), {scale, 1, 1}});
        emit events().documentReplaced();
        drop({300, 300, 1200}, {0, 0.001, -1}, Tatami);
        const PickHit floor = lookAt({300, 300, 1200}, {0, 0.001, -1});
        const int own = Qmi_GetPrimitiveTexture(floor.model, floor.shape, floor.face);
        TextureMapping mapping;
        Qmi_GetTextureInfo(own >= 0 ? own : Qmi_GetShapeTexture(floor.model, floor.shape), mapping);
        widths.push_back(mapping.a);
    }
    EXPECT_NEAR(widths[1], 1.5 * widths[0], 20);
}

TEST_F(Papers, InTheStepForWallsOneDropPapersTheWholeRoom)
{
    drawHouse();
    for (const QString &file : {Oak, Red}) {
        SCOPED_TRACE(file.toStdString());
        Mai_SelectNavi(u"INMT_WALL"_s);
        WallDispModeSelect_CB(WallsShown);
        drop({1500, 2500, 1200}, South, file);
        for (const Vec3 &way : {South, North, East, West}) {
            EXPECT_TRUE(isPapered({1500, 2500, 1200}, way));
            EXPECT_FALSE(isPapered({5500, 2500, 1200}, way));
            EXPECT_FALSE(isPapered(Vec3(4000, 2500, 1200) - way * 9000.0, way));
        }
        choose("UndoMenu(0)");

        Mai_SelectNavi(u"EXMT_EXTR"_s);
        WallDispModeSelect_CB(WallsShown);
        drop({1500, -2500, 1200}, North, file);
        for (const Vec3 &way : {South, North, East, West}) {
            EXPECT_FALSE(isPapered({1500, 2500, 1200}, way));
            EXPECT_FALSE(isPapered({5500, 2500, 1200}, way));
            EXPECT_TRUE(isPapered(Vec3(4000, 2500, 1200) - way * 9000.0, way));
        }
        for (const double x : {-30.0, 30.0, 7970.0, 8030.0}) // the ends of the walls around the corner
            EXPECT_TRUE(isPapered({x, -2500, 1200}, North));
        choose("UndoMenu(0)");
    }
}

TEST_F(Papers, InTheStepsForARoomAColourCoversTheSameAsAPattern)
{
    const struct {
        QString file;
        Vec3 eye;
    } rooms[] = {{libraryFolder() + u"/PARTS/Kagu/17部屋/洋室6畳.q3d"_s, {300, 300, 1200}},
                 {samplesFolder() + u"/平屋の家.q3d"_s, {1500, 5000, 1200}},
                 {samplesFolder() + u"/二階建ての家.q3d"_s, {1500, 5000, 1200}}};
    const struct {
        QString step;
        Vec3 way;
    } steps[] = {{u"INMT_WALL"_s, West}, {u"INMT_FLOR"_s, {0, 0.001, -1}}, {u"INMT_CEIL"_s, {0, 0.001, 1}}};
    const auto looks = [] { // of every face in the design
        std::vector<std::pair<int, QString>> looks;
        for (const MaterialTarget &shape : shapesOf(MaterialTarget::Part(0)))
            for (int face = 0; face < Qmi_GetPrimitiveListNum(shape.model, shape.shape); ++face) {
                const WornMaterial worn = wornMaterial(MaterialTarget::Face(shape.model, shape.shape, face));
                looks.emplace_back(worn.texture < 0 ? worn.color : 0, worn.file);
            }
        return looks;
    };
    for (const auto &[file, eye] : rooms) {
        ASSERT_GE(Qmi_LoadFile(-1, file), 0);
        emit events().documentReplaced();
        for (const auto &[step, way] : steps) {
            SCOPED_TRACE((file + u' ' + step).toStdString());
            Mai_SelectNavi(step);
            WallDispModeSelect_CB(WallsShown);
            const auto before = looks();
            std::vector<std::vector<bool>> changed;
            for (const QString &material : {Oak, Red}) {
                drop(eye, way, material);
                const auto after = looks();
                ASSERT_EQ(after.size(), before.size());
                std::ranges::transform(before, after, std::back_inserter(changed.emplace_back()), std::not_equal_to());
                choose("UndoMenu(0)");
                EXPECT_EQ(looks(), before) << "one step of undo";
            }
            EXPECT_GE(std::ranges::count(changed[0], true), way == West ? 4 : 1);
            EXPECT_EQ(changed[0], changed[1]);
        }
    }
}

TEST_F(Papers, InTheStepForWallsTheRoomOnTopKeepsItsOwn)
{
    for (const double height : {50, 2500}) // the walls of the upper one begin where those of the lower one end
        SceneObject::Part(Qmi_LoadFile(0, libraryFolder() + u"/PARTS/Kagu/17部屋/洋室6畳.q3d"_s))
            .setPlacement({.position = {0, 0, height}});
    emit events().documentReplaced();
    Mai_SelectNavi(u"INMT_WALL"_s);
    WallDispModeSelect_CB(WallsShown);
    const auto wears = [this](double height, const Vec3 &way) {
        const PickHit hit = lookAt({600, 300, height}, way);
        return Oak.endsWith(u'/' +
                            wornMaterial(MaterialTarget::Face(hit.model, hit.shape, hit.face)).file.section(u'/', -1));
    };
    for (const double dropped : {1200, 3700}) {
        drop({600, 300, dropped}, West);
        for (const Vec3 &way : {North, East, West})
            for (const double height : {300, 2300, 2700, 4700})
                EXPECT_EQ(wears(height, way), (height < 2450) == (dropped < 2450)) << height << " from " << dropped;
        choose("UndoMenu(0)");
    }
}

TEST_F(Papers, InTheStepForWallsOneDropReachesTheEndsThatStandOutIntoTheRoom)
{
    drawHouse();
    draw({1500, 0}, {1500, 1500}); // a partition
    draw({0, 4000}, {1000, 4000}); // a shaft in the corner
    draw({1000, 4000}, {1000, 5000});
    emit events().documentReplaced();
    Mai_SelectNavi(u"INMT_WALL"_s);
    WallDispModeSelect_CB(WallsShown);
    drop({2200, 2500, 1200}, East);
    EXPECT_TRUE(isPapered({1500, 2500, 1200}, South));
    for (const double x : {100.0, 500.0, 970.0, 1030.0})
        EXPECT_TRUE(isPapered({x, 2500, 1200}, North)) << x;
    for (const double y : {3970.0, 4030.0, 4900.0})
        EXPECT_TRUE(isPapered({2200, y, 1200}, West)) << y;
    EXPECT_FALSE(isPapered({500, 4500, 1200}, South));
    EXPECT_FALSE(isPapered({3500, 2500, 1200}, West));
}

TEST_F(Papers, InTheStepsForFloorsAndCeilingsOneDropCoversTheWholeRoom)
{
    drawHouse();
    for (const double height : {-100.0, 2400.0})
        for (const double y : {1250.0, 3750.0}) // two slabs in each room
            Qmi_SetShapeOffset(model, Qmi_CreateShape(model, ShapeKind::Box),
                               {{4000, y, height}, Vec3(0), {8120, 2500, 100}});
    const int bed = addBox({1500, 3500, 0}, {1400, 2000, 500});
    emit events().documentReplaced();
    const auto covered = [&](double up) {
        std::vector<int> corners;
        for (const Vec3 &place :
             {Vec3(300, 300, 1200), Vec3(2700, 4700, 1200), Vec3(3300, 300, 1200), Vec3(7700, 4700, 1200)})
            corners.push_back(isPapered(place, {0, 0.001, up}));
        return corners;
    };
    const std::vector<int> none{0, 0, 0, 0}, all{1, 1, 0, 0};
    for (const QString &file : {Oak, Red}) {
        Mai_SelectNavi(u"INMT_FLOR"_s);
        drop({500, 500, 1200}, {0, 0.001, -1}, file);
        EXPECT_EQ(std::pair(covered(-1), covered(1)), std::pair(all, none));
        choose("UndoMenu(0)");
    }

    Mai_SelectNavi(u"INMT_CEIL"_s);
    for (const Vec3 &place :
         {Vec3(500, 500, 1200), Vec3(1500, 3500, 1200), Vec3(-3000, 500, 1200)}) // floor, bed, ground
        drop(place, {0, 0.001, -1});
    drop({500, 500, 1200}, South);
    EXPECT_EQ(g_UndoInfo.UndoType(), QME_UNDO_NONE);
    drop({500, 500, 1200}, {0, 0.001, 1});
    EXPECT_EQ(std::pair(covered(-1), covered(1)), std::pair(none, all));
    choose("UndoMenu(0)");
    Furnishing::materialCargo(PaletteKind::Texture, {libraryFolder() + Oak}, false)
        ->drop({PaneTop, pixel(PaneTop, SceneObject::Part(bed).viewBox().min)});
    EXPECT_EQ(std::pair(covered(-1), covered(1)), std::pair(none, all)) << "in the plan";
}

TEST_F(Papers, InTheStepsForFloorsAndCeilingsNoPieceStaysBareHoweverNarrowItIs)
{
    drawHouse();
    constexpr double Borders[] = {0, 900, 1050, 3000};
    for (const double height : {-100.0, 2400.0})
        for (int i = 0; i < 3; ++i)
            Qmi_SetShapeOffset(
                model, Qmi_CreateShape(model, ShapeKind::Box),
                {{(Borders[i] + Borders[i + 1]) / 2, 2500, height}, {}, {Borders[i + 1] - Borders[i], 5000, 100}});
    emit events().documentReplaced();
    for (const double way : {-1, 1}) {
        Mai_SelectNavi(way < 0 ? u"INMT_FLOR"_s : u"INMT_CEIL"_s);
        drop({500, 500, 1200}, {0, 0.001, way});
        for (const double x : {500, 970, 2000}) {
            EXPECT_TRUE(isPapered({x, 2500, 1200}, {0, 0.001, way})) << x << " towards " << way;
            EXPECT_FALSE(isPapered({x, 2500, 1200}, {0, 0.001, -way})) << x << " towards " << -way;
        }
        choose("UndoMenu(0)");
    }
}

TEST_F(Papers, CtrlTShowsAndChangesTheSideThatWasClickedAsFarAsTheRoomGoes)
{
    drawHouse();
    choose("EditModeMenu");
    drop({1500, 2500, 1200}, South);
    drop({6000, 2500, 1200}, South, Terrazzo);
    const auto edit = [&](const Vec3 &eye, const Vec3 &way, const QString &shown, const QString &typed) {
        PRT_ALOC::EndAllocation();
        lookAt(eye, way);
        click(PanePerspective, pane(PanePerspective)->rect().center());
        const Answers user{[&](QWidget &dialog) {
            for (QLineEdit *field : dialog.findChildren<QLineEdit *>())
                if (field->accessibleName().startsWith(u"ファイル名")) {
                    EXPECT_EQ(field->text().toStdString(), shown.toStdString());
                    field->setText(typed);
                    emit field->editingFinished();
                }
            clickButton(dialog, u"OK"_s);
        }};
        choose("EditAttributeSubMenu(2)");
    };
    const QString oak = QFileInfo(Oak).fileName(), terrazzo = QFileInfo(Terrazzo).fileName();
    edit({6000, 2500, 1200}, South, terrazzo, libraryFolder() + Oak);
    edit({500, 2500, 1200}, South, oak, libraryFolder() + Terrazzo);
    edit({6000, -2500, 1200}, North, {}, libraryFolder() + Terrazzo);
    const auto paperAt = [&](const Vec3 &eye, const Vec3 &way) {
        const PickHit hit = lookAt(eye, way);
        return QFileInfo(wornMaterial(MaterialTarget::Face(hit.model, hit.shape, hit.face)).file).completeBaseName();
    };
    for (const double x : {500.0, 2800.0})
        EXPECT_EQ(paperAt({x, 2500, 1200}, South), QFileInfo(Terrazzo).completeBaseName()) << x;
    for (const double x : {3200.0, 7500.0})
        EXPECT_EQ(paperAt({x, 2500, 1200}, South), QFileInfo(Oak).completeBaseName()) << x;
    for (const double x : {500.0, 7500.0})
        EXPECT_EQ(paperAt({x, -2500, 1200}, North), QFileInfo(Terrazzo).completeBaseName()) << x;
    EXPECT_FALSE(isPapered({1500, 2500, 1200}, North));
}

TEST_F(Papers, ACopiedWallLooksLikeItsOriginalOnAllSides)
{
    drawHouse();
    drop({1500, 2500, 1200}, South);
    drop({6000, 2500, 1200}, South, Terrazzo);
    drop({6000, -2500, 1200}, North);
    setWallOpenings(wholeWall(0, 0), {{0.1, 0.2, 0.3, 0.6}, {0.7, 0.8, 0, 0.8}});
    const auto looks = [](const WholeWall &wall) {
        std::vector<std::string> looks;
        for (double place = 0.05; place < 1; place += 0.1)
            for (int face = 0; face < 7; ++face)
                looks.push_back(
                    wornMaterial(MaterialTarget::Face(wall.model, pieceAt(wall, place), face)).file.toStdString());
        return looks;
    };
    PRT_ALOC::SelectShape(model, 0);
    choose("CopyMenu(0)");
    for (int copy = 0; copy < 2; ++copy) {
        choose("PasteMenu");
        ASSERT_EQ(PRT_ALOC::Selected().size(), 1u);
        const WholeWall original = wholeWall(0, 0), pasted = wholeWall(0, PRT_ALOC::Selected()[0].shape);
        EXPECT_NE(pasted.pieces, original.pieces);
        EXPECT_EQ(looks(pasted), looks(original));
        EXPECT_EQ(pasted.openings.size(), 2u);
    }
}

} // namespace
