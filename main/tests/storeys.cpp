// A storey that is raised takes the house along, and only storeys stand on walls.
#include "controls/numberedit.h"
#include "controls/tabstrip.h"
#include "engine/files.h"
#include "engine/pickoptions.h"
#include "main/commands/document.h"
#include "main/commands/documentfile.h"
#include "main/commands/imports.h"
#include "main/core/holding.h"
#include "main/core/house.h"
#include "main/core/placement.h"
#include "main/foundation/grid.h"
#include "main/furnishing/cargo.h"
#include "main/furnishing/partfile.h"
#include "main/mainwindow/statusbar.h"
#include "main/materials/dressing.h"
#include "main/navigation/navigation.h"
#include "main/output/viewpicture.h"
#include "main/parts/allocateform.h"
#include "main/tests/designer.h"
#include "main/uistate/layers.h"
#include "platform/library.h"

#include <QInputDialog>
#include <QMessageBox>
#include <QTemporaryDir>
#include <map>

namespace
{
// Builds houses of layers under part 0, drawn or opened from files, and changes them through
// menus, typed heights and clicks. heights() gives a picture of the whole house, which tests
// compare before and after to see that a change was taken back completely.
class Storeys : public Designer
{
public:
    void SetUp() override
    {
        // These have to be stored before the base class sets up, so that whatever it reads of them
        // is already in force.
        setSetting("Environment", "PartsLayerMode", FloorLayers);
        setSetting("Others", "InputPrompt", 0);
        setSetting("PropView", "PropView", 0);
        Designer::SetUp();
    }

    int addLayer(const QString &name)
    {
        // The dialog opens within choose(), so the answer has to be ready before. The new layer
        // becomes the chosen one, which is how its index is found.
        answerNextDialog([name](QDialog &dialog) {
            static_cast<QInputDialog &>(dialog).setTextValue(name);
            dialog.accept();
        });
        choose("CreateChildPartsMenu");
        return g_PlacementLayer;
    }
    static SceneObject add(int part, ShapeKind kind, const Vec3 &position, const Vec3 &size, double turn = 0)
    {
        // Makes the part's model together with its first shape; a negative index tells that there
        // is none yet. The position counts from the part, so a roof added at 0 goes up with its
        // layer.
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
        // The long walls measure 9220, which is 9100 and one thickness of 120, and cover the
        // corners; the short ones measure 7160, which is 7280 less 120, and fit between them. The
        // corners are therefore closed without overlap.
        for (const int side : {-1, 1}) {
            add(storey, ShapeKind::Wall, {0, side * 3640, 0}, {9220, 120, 2700});
            add(storey, ShapeKind::Wall, {side * 4550, 0, 0}, {7160, 120, 2700}, 90);
        }
    }
    /// As a user types the height of a layer into its property window.
    void typeHeight(int part, double height) { changeHeight(part, Place, height - heightIn(part, Place)); }
    double heightIn(int part, const char *name)
    {
        double height = 0;
        inWindowOf(part, name, [&](NumberEdit &field) { height = field.value(); });
        return height;
    }
    void changeHeight(int part, const char *name, double by)
    {
        // The sum of the shown value and `by` is typed over the selected text key by key, and
        // Return enters it.
        inWindowOf(part, name, [by](NumberEdit &field) {
            const QString height = QString::number(field.value() + by);
            field.setFocus();
            field.selectAll();
            QTest::keyClicks(&field, height);
            QTest::keyClick(&field, Qt::Key_Return);
        });
    }
    void inWindowOf(int part, const char *name, const std::function<void(NumberEdit &)> &act)
    {
        // Selecting the part makes it the subject of the window, so callers that need the former
        // selection must put it back.
        PRT_ALOC::SelectPart(part);
        choose("EditAttributeSubMenu(0)");
        act(*window->findChild<NumberEdit *>(QLatin1String(name)));
        if (auto *form = window->findChild<Prt_AllocateForm *>())
            form->accept();
        // A closed window may be waiting for the event loop to delete it. Sending these events at
        // once keeps the next findChild() from meeting the old window and its fields.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    void chooseTab(const char *caption)
    {
        Tab3DKV3 &tabs = window->floorTab();
        int tab = 0;
        // Without a match the search ends at TabCount(), where there is no tab, so the caption
        // must be one that is shown.
        while (tab < tabs.TabCount() && tabs.TabCaption(tab).trimmed() != QString::fromUtf8(caption))
            ++tab;
        QTest::mouseClick(&tabs, Qt::LeftButton, {}, tabs.tabRect(tab).center());
    }
    static constexpr const char *Place = "LocateText(2)", *Size = "sizeText(2)";
    static Box3 boxOf(int part) { return SceneObject::Part(part).viewBox(); }
    static int named(const QString &name, int after = 0)
    {
        // The search begins behind `after`, so a part of a second house is found by giving that
        // house. A negative result means that no part from there on has the name.
        int part = Qmi_GetNextPartsIndex(after);
        while (part >= 0 && Qmi_GetPartsName(part) != name)
            part = Qmi_GetNextPartsIndex(part);
        return part;
    }
    static void open(const QString &file)
    {
        // Qmi_LoadFile() fills the engine; the signal tells the rest of the program that the
        // document is another one.
        ASSERT_EQ(Qmi_LoadFile(-1, file), 0);
        emit events().documentReplaced();
    }
    /// The feet and tops of all shapes and placed parts, by their names and places in the plan.
    static std::multimap<std::string, glm::dvec2> heights(int part = 0, const std::string &path = {})
    {
        std::multimap<std::string, glm::dvec2> all;
        const auto add = [&](const SceneObject &object) {
            const Box3 box = object.viewBox();
            // The place in whole millimetres is part of the key, so something that slipped
            // sideways shows up as a difference as well. Two shapes may share name and place,
            // hence the multimap.
            const QString place =
                u"%1 at %2 %3"_s.arg(object.name()).arg(std::lround(box.min.x)).arg(std::lround(box.min.y));
            all.insert(
                {path + place.toStdString(), {std::round(box.min.z * 10) / 10, std::round(box.max.z * 10) / 10}});
        };
        const int model = Qmi_GetPartsModelIndex(part);
        for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
            add(SceneObject::Shape(model, shape));
        // Things are taken as a whole, while other children, such as layers, are entered and add
        // their name to the path: a wall in 1階 is found under 1階/.
        for (int i = 0; i < Qmi_GetChildPartsNum(part); ++i)
            if (const SceneObject child = SceneObject::Part(Qmi_GetChildPartsIndex(part, i)); isThing(child))
                add(child);
            else
                all.merge(heights(child.part, path + child.name().toStdString() + '/'));
        return all;
    }
};
} // namespace

TEST_F(Storeys, WhatWasBuiltBeforeItsStoreyHadATabIsSelectedThere)
{
    // Ending the allocation first makes the click a fresh one. Without it a second click on the
    // same spot would go on to what lies beneath, as the end of the test does on purpose.
    const auto takenAt = [this](const Vec3 &place) {
        PRT_ALOC::EndAllocation();
        Qmi_SetTheCenter(Vec3(0));
        Qmi_SetUnitFactor(4000);
        click(PaneTop, pixel(PaneTop, place));
        return PRT_ALOC::Selected();
    };
    const int room = Qmi_LoadFile(0, libraryFolder() + u"/PARTS/Kagu/17部屋/LDK16畳.q3d"_s);
    const SceneObject below[] = {SceneObject::Part(room), add(0, ShapeKind::Box, {0, 0, -100}, {20000, 16000, 100})};
    emit events().documentReplaced();
    const int ground = addLayer(u"1階"_s), upper = addLayer(u"2階"_s);
    const int above = Qmi_LoadFile(upper, libraryFolder() + u"/PARTS/Kagu/17部屋/LDK16畳.q3d"_s);
    emit events().sceneChanged();
    choose("EditModeMenu");
    // Both places lie on the slab of 20000 by 16000, but the second is outside the room. On the
    // tab of the ground storey the room is taken although it belongs to no layer, and the slab is
    // not.
    const Vec3 inside(500, 500, 0), lawn(4500, 0, 0);
    RX_UICTL::SelectPlacementLayer(ground);
    EXPECT_EQ(takenAt(inside), std::vector{below[0]});
    EXPECT_TRUE(takenAt(lawn).empty());
    RX_UICTL::SelectPlacementLayer(upper);
    EXPECT_EQ(takenAt(inside), std::vector{SceneObject::Part(above)});
    RX_UICTL::SelectPlacementLayer(0);
    EXPECT_EQ(takenAt(inside), std::vector{SceneObject::Part(above)});
    for (int i = 0; i < 2; ++i) // by its floor to the room below
        click(PaneTop, pixel(PaneTop, inside));
    EXPECT_EQ(PRT_ALOC::Selected(), std::vector{below[0]});
}

TEST_F(Storeys, WhoStandsBelowAReadyRoomSeesHisCeilingAndWhoIsInItItsFloor)
{
    const QString rooms = libraryFolder() + u"/PARTS/Kagu/17部屋/"_s;
    const int room = Qmi_LoadFile(0, rooms + u"LDK16畳.q3d"_s), upper = addLayer(u"2階"_s),
              above = Qmi_LoadFile(upper, rooms + u"洋室8畳.q3d"_s);
    const Vec3 eye(800, 500, 1500), up(0, 0, 1);
    for (const double lifted : {0, 50}) { // put there by hand, it stands on the walls
        SceneObject::Part(above).shift(up * lifted);
        // From 1500 upwards the lower room must come first, so its ceiling counts and not the
        // floor above. From 2400 higher, at 3900, the way down must meet the upper room first.
        EXPECT_TRUE(isPartWithin(wholeHouseAlong({eye, up}).at(0).part, room));
        EXPECT_TRUE(isPartWithin(wholeHouseAlong({eye + up * 2400.0, -up}).at(0).part, above));
    }
}

TEST_F(Storeys, TheCeilingOfAReadyRoomIsOpenWithTheFloorAboveWhileStairsLeadUp)
{
    const SceneObject room = SceneObject::Part(Qmi_LoadFile(0, libraryFolder() + u"/PARTS/Kagu/17部屋/LDK16畳.q3d"_s));
    const int upper = addLayer(u"2階"_s);
    const SceneObject stairs =
        SceneObject::Part(Qmi_LoadFile(0, libraryFolder() + u"/PARTS/Stairs/16階段/U字階段.q3d"_s));
    const Box3 hole = stairs.viewBox();
    const Vec3 middle = (hole.min + hole.max) / 2.0;
    // Looks up from 100 below the top of the room and leaves the stairs themselves out, so an
    // empty result means that neither ceiling nor floor is in the way.
    const auto isOpen = [&](double aside) {
        return wholeHouseAlong({{middle.x + aside, middle.y, room.viewBox().max.z - 100}, {0, 0, 1}}, {&stairs, 1})
            .empty();
    };
    EXPECT_FALSE(isOpen(0)) << "nothing is above yet";
    for (const double side : {-1, 1}) {
        // Four slabs leave a hole the size of the stairs' box. A slab 4000 wide, whose middle is
        // half the hole's width and 2000 away, ends at the hole's edge.
        add(upper, ShapeKind::Box, {middle.x + side * (hole.max.x - middle.x + 2000), middle.y, 0}, {4000, 5000, 100});
        add(upper, ShapeKind::Box, {middle.x, middle.y + side * (hole.max.y - middle.y + 1000), 0},
            {hole.max.x - hole.min.x, 2000, 100});
    }
    EXPECT_TRUE(isOpen(0));
    EXPECT_FALSE(isOpen(hole.max.x - middle.x + 100));
    // The floor above still has its hole, but without stairs the ceiling of the room must be
    // closed again.
    Qmi_DeleteParts(stairs.part);
    EXPECT_FALSE(isOpen(0));
}

TEST_F(Storeys, WhatIsDrawnGoesWhereTheChosenTabSays)
{
    const auto chosen = [this] { return window->floorTab().tabText(window->floorTab().currentIndex()).trimmed(); };
    // Four ways in which the chosen layer stops being a storey with a tab. After each of them the
    // tab that is shown and the part that takes new shapes must agree, with 全体 standing for part
    // 0.
    const std::pair<const char *, std::function<void(int)>> ways[] = {
        {"off the bar", [](int part) { Qmi_SetPartsLayerDispSW(part, false); }},
        {"with a name of no storey", [](int part) { Qmi_SetPartsName(part, u"　机"_s); }},
        {"into another part", [](int part) { Qmi_MoveParts(part, named(u"1階"_s)); }},
        {"deleted", [](int part) { Qmi_DeleteParts(part); }}};
    drawRooms(addLayer(u"1階"_s));
    for (const auto &[way, take] : ways) {
        SCOPED_TRACE(way);
        const int table = addLayer(u"机"_s);
        EXPECT_TRUE(chosen().startsWith(u"机"_s));
        take(table);
        emit events().sceneChanged();
        const int target = MDL_MAIN::GetAllocateParts();
        EXPECT_EQ(chosen(), target == 0 ? u"全体"_s : Qmi_GetPartsName(target));
    }
}

TEST_F(Storeys, OnlyWhatIsAStoreyByItsNameStandsOnTheWalls)
{
    drawRooms(addLayer(u"1階"_s));
    // 2700 is the height of the walls of 1階. The name alone decides: full-width digits count like
    // others, 1階屋根 is a roof in spite of its number, and 11階 mustn't be taken for 1階.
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
    open(samplesFolder() + u"/二階建ての家.q3d"_s);
    const int lower = named(u"1階外壁"_s), upper = named(u"2階外壁"_s);
    const auto heights = [&] {
        const WholeWall wall = wallsWithin(lower).front();
        // The first three values belong to what goes up by 100: the top of a wall below and the
        // feet of the upper storey and of its roof. What follows, the lower roof, the tops of the
        // fittings and the walls under that roof, must stay.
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
    open(samplesFolder() + u"/二階建ての家.q3d"_s);
    const int upper = named(u"2階外壁"_s);
    const auto face = [](const Vec3 &from, const Vec3 &way) {
        const auto hits = wholeHouseAlong({from, way});
        // A ray that meets nothing gives infinity, so a gap in the wall can't pass the comparison
        // with the distance.
        return hits.empty() ? HUGE_VAL : hits.front().distance;
    };
    const Box3 walls = boxOf(upper);
    // The last height is that of the house as it was opened, so the foot of the storey must be
    // back where it was.
    for (const double height : {3100, 2600, 2900, 4000, 2700, 2900}) {
        typeHeight(upper, height);
        // Scans the outside from 2500, below the foot of the upper storey, to 1000 above that foot
        // in steps of 45. From y -1000 a distance of 920 puts the face at -80, and from 8000 one
        // of 640 puts it at 7360, whatever the height of the storey.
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
        // Foot and top of eight parts in this order, and the foot of the ceiling as the
        // seventeenth value; the rows of `rises` below follow it.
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
        // One undo must take back the storey and what went with it.
        choose("UndoMenu(0)");
        EXPECT_EQ(heights(), before);
    };
    //                        ground   upper   roof    loft    stairs  tree  bed     fridge ceiling
    expectAfter(upper, 2800, {0, 100, 100, 100, 100, 100, 100, 100, 0, 100, 0, 0, 100, 100, 0, 0, 100});
    // From 2700 down to 2500: the tops of the lower walls and of the stairs come down while their
    // feet stay, the bed goes with its storey, and the tree and the fridge keep their heights.
    expectAfter(upper, 2500, {0, -200, -200, -200, -200, -200, -200, -200, 0, -200, 0, 0, -200, -200, 0, 0, -200});
    expectAfter(loft, 4800, {0, 0, 0, 0, 0, 0, 100, 100, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    // From 5400 to 5500: the fourth value is the top of the upper walls, which are stretched up to
    // the roof, while their foot and the loft stay.
    expectAfter(roof, 5500, {0, 0, 0, 100, 100, 100, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
}

TEST_F(Storeys, TheRoofOverALoftOfAFloorAloneGoesAlongWithAllWallsBelowIt)
{
    const struct {
        double middle, length, width;
    } floors[] = {{0, 9100, 7280}, {0, 8980, 7160}, {-2275, 4550, 7280}}; // on the walls, between them, over one half
    for (const auto &[middle, length, width] : floors) {
        FileNew();
        const int ground = addLayer(u"1階"_s);
        drawRooms(ground);
        const int loft = addLayer(u"ロフト"_s);
        add(loft, ShapeKind::Box, {middle, 0, 0}, {length, width, 100});
        const int roof = addLayer(u"屋根"_s);
        add(roof, ShapeKind::Roof, {0, 0, 0}, {10000, 8000, 1800});
        emit events().sceneChanged();
        const auto before = heights();
        typeHeight(loft, 3100);
        // The roof stands at 2700 like the loft and must rise with it to 3100, together with the
        // tops of the walls below, also over a loft that covers just one half.
        EXPECT_EQ(boxOf(roof).min.z, 3100) << length;
        for (const WholeWall &wall : wallsWithin(ground))
            EXPECT_NEAR(SceneObject::Shape(wall.model, wall.pieces.front()).viewBox().max.z, 3100, 1e-6) << length;
        typeHeight(loft, 2700);
        EXPECT_EQ(heights(), before) << length;
    }
}

TEST_F(Storeys, HeightsThatAreTypedBackGiveTheFormerHouseAlsoAfterSavingAndOpening)
{
    const struct {
        const char *house, *layer, *field;
        double by;
    } cases[] = {{"二階建ての家", "2階外壁", Place, -300}, {"二階建ての家", "2階インテリア", Place, 450},
                 {"二階建ての家", "1階外壁", Size, 250},   {"二階建ての家", "2階インテリア", Size, -200},
                 {"平屋の家", "1階屋根", Place, -200},     {"平屋の家", "1階インテリア", Place, 300},
                 {"マンション", "1階外壁", Place, 250},    {"マンション", "1階屋根", Place, 150}};
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"house.q3d"_s);
    for (const auto &[house, layer, field, by] : cases) {
        open(samplesFolder() + u'/' + QString::fromUtf8(house) + u".q3d"_s);
        const auto before = heights();
        changeHeight(named(QString::fromUtf8(layer)), field, by);
        // Makes sure that the typed height changed something, or the comparison below would prove
        // nothing.
        EXPECT_NE(heights(), before);
        ASSERT_EQ(Qmi_SaveFile(0, file, {}), 0);
        open(file);
        // The house comes from the file now, so what the change needs to be taken back must have
        // been saved with it. The layer is looked up by name again, since its index may be another
        // one.
        changeHeight(named(QString::fromUtf8(layer)), field, -by);
        EXPECT_EQ(heights(), before) << house << ' ' << layer;
    }
}

TEST_F(Storeys, WhatHangsBelowAStoreyStillDoesHoweverOftenThatIsLowered)
{
    open(samplesFolder() + u"/二階建ての家.q3d"_s);
    const auto before = heights();
    const int upper = named(u"2階外壁"_s);
    // The steps add up to 0, so the heights must be the first ones again at the end, after the
    // storey was as much as 1250 lower.
    for (const double by : {-650, -600, 700, -200, 750}) {
        changeHeight(upper, Place, by);
        const double ceiling = boxOf(named(u"2階インテリア"_s)).min.z;
        for (const QString &name : {u"エアコン"_s, u"額絵"_s}) {
            const SceneObject thing = SceneObject::Part(named(name));
            EXPECT_EQ(holdOf(thing).kind, Hold::OnWall) << name.toStdString() << " after " << by;
            EXPECT_LE(thing.viewBox().max.z, ceiling + 1) << name.toStdString() << " after " << by;
        }
    }
    EXPECT_EQ(heights(), before);
}

TEST_F(Storeys, WhatHangsGoesAlongAsItIsAndEachLampOnce)
{
    const int ground = addLayer(u"1階"_s);
    drawRooms(ground);
    const SceneObject lintel = add(ground, ShapeKind::Wall, {0, 0, 2250}, {8980, 120, 450}),
                      ceiling = add(ground, ShapeKind::Box, {0, 1830, 2600}, {8980, 3500, 100});
    const int upper = addLayer(u"2階"_s);
    drawRooms(upper);
    const int roof = addLayer(u"屋根"_s);
    add(roof, ShapeKind::Roof, {0, 0, 0}, {10000, 8000, 1800});
    add(roof, ShapeKind::Box, {0, 0, -100}, {8980, 7160, 100});
    // The lamp's top at 2600 touches the ceiling of the ground storey. The high lamp hangs in the
    // upper storey, where 2600 is the underside of the slab that the roof layer carries at -100.
    const int lamp = addBox({0, 1830, 2500}, {500, 500, 100}, ground),
              high = addBox({0, 0, 2500}, {500, 500, 100}, upper),
              table = addBox({0, 1000, 100}, {900, 900, 700}, upper);
    for (const int part : {lamp, high})
        Qmi_SetPartsVisibleGroup(part, GroupOnCeilings);
    emit events().sceneChanged();
    const auto feetAndTops = [&] {
        std::vector<double> all;
        for (const SceneObject &object : {lintel, ceiling, SceneObject::Part(lamp), SceneObject::Part(high),
                                          SceneObject::Part(table), SceneObject::Part(roof)})
            for (const double z : {object.viewBox().min.z, object.viewBox().max.z})
                all.push_back(std::round(z));
        return all;
    };
    const auto before = feetAndTops();
    const struct {
        int layer;
        const char *field;
        double by;
        std::vector<int> follow; // lintel, ceiling, lamp, high lamp, table, roof
    } cases[] = {{upper, Place, -400, {1, 1, 1, 1, 1, 1}}, {upper, Place, 250, {1, 1, 1, 1, 1, 1}},
                 {ground, Place, 300, {1, 1, 1, 1, 1, 1}}, {roof, Place, 200, {0, 0, 0, 1, 0, 1}},
                 {ground, Size, 300, {1, 1, 1, 1, 1, 1}},  {upper, Size, -250, {0, 0, 0, 1, 0, 1}}};
    for (const auto &[layer, field, by, follow] : cases) {
        changeHeight(layer, field, by);
        const auto now = feetAndTops();
        // Two values belong to one object, so i / 2 finds its factor. A lamp that was moved both
        // with its storey and with the ceiling would be off by a second `by`.
        for (size_t i = 0; i < now.size(); ++i)
            EXPECT_EQ(now[i] - before[i], follow[i / 2] * by) << layer << field << by << ", value " << i;
        changeHeight(layer, field, -by);
        EXPECT_EQ(feetAndTops(), before);
    }
}

TEST_F(Storeys, StairsReachTheNextFloorWhereverTheyComeFromAndWhenItIsRaised)
{
    const int ground = addLayer(u"1階"_s);
    drawRooms(ground);
    const QDir library(libraryFolder() + u"/PARTS/Stairs/16階段"_s);
    // Measures the highest tread and not the box of the stairs, since other shapes in the model
    // may reach higher.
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
    // No upper storey exists yet; 2800 is the wall height of 2700 and a floor of 100 on it.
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
        // typeHeight() has selected the storey, but topTread() reads the selected part.
        EditSelection.SelectedParts = stairs;
        EXPECT_NEAR(topTread(), 3200, 0.1);
        // Takes back the new height, the exchange and the drop, so the next stairs meet the same
        // house.
        for (int step = 0; step < 3; ++step)
            choose("UndoMenu(0)");
    }
}

TEST_F(Storeys, StairsAboveStairsStandOnTheFloorOfTheChosenStorey)
{
    const QDir library(libraryFolder() + u"/PARTS/Stairs/16階段"_s);
    const auto put = [&](const QString &name, const Vec3 &place) {
        Furnishing::partCargo(library.filePath(name))->drop({PaneTop, pixel(PaneTop, place)});
        return PRT_ALOC::Selected().at(0);
    };
    Qmi_SetTheCenter({});
    Qmi_SetUnitFactor(4000);
    const int ground = addLayer(u"1階"_s);
    drawRooms(ground);
    put(u"直階段.q3d"_s, {});
    const int upper = addLayer(u"2階"_s);
    for (const int storey : {upper, addLayer(u"3階"_s)}) { // with an opening of 1100 by 3600 in the floor
        drawRooms(storey);
        // Shape 0 is the floor that drawRooms() made. It becomes the left slab, from -4550 to
        // -550, the next one goes from 550 to 4550, and the two small ones begin at 1800 from the
        // middle.
        SceneObject::Shape(Qmi_GetPartsModelIndex(storey), 0).setPlacement({{-2550, 0, 0}, {}, {4000, 7280, 100}});
        add(storey, ShapeKind::Box, {2550, 0, 0}, {4000, 7280, 100});
        for (const int side : {-1, 1})
            add(storey, ShapeKind::Box, {0, side * 2720, 0}, {1100, 1840, 100});
    }
    for (const auto &[storey, floor] : {std::pair(upper, 2800), {ground, 100}})
        for (const QString &name : library.entryList({u"*.q3d"_s})) {
            SCOPED_TRACE(testing::Message() << name.toStdString() << " on " << floor);
            RX_UICTL::SelectPlacementLayer(storey);
            EXPECT_NEAR(put(name, {0, 300, 0}).viewBox().min.z, floor, 0.1) << "dropped";
            Furnishing::Mai_ChangeParts(library.filePath(u"箱型階段.q3d"_s));
            EXPECT_NEAR(PRT_ALOC::Selected().at(0).viewBox().min.z, floor, 0.1) << "exchanged";
            choose("DeleteMenu");
            // Dropped at x -2500, where the slab is, and dragged to the middle, where the upper
            // storey has an opening with the lower stairs beneath. The check of max.x makes sure
            // that the drag took place.
            const SceneObject dragged = put(name, {-2500, 300, 0});
            drag(PaneTop, pixel(PaneTop, {-2500, 300, 0}), pixel(PaneTop, {0, 300, 0}));
            EXPECT_GT(dragged.viewBox().max.x, 0);
            EXPECT_NEAR(dragged.viewBox().min.z, floor, 0.1) << "dragged";
            choose("DeleteMenu");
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
    // Roof and third storey both begin at 5400. At 8100, three times 2700, the roof leaves room
    // for the third storey, and the walls of the second mustn't be stretched after it.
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
    add(roof, ShapeKind::Box, {0, 0, -700}, {8000, 6000, 100}); // a ceiling hung lower
    emit events().sceneChanged();
    // This is the foot of the hung ceiling, 700 below the layer, and not that of the roof shape.
    // The layer still has to come down by one whole storey of 2700.
    const double height = boxOf(roof).min.z;
    // Deletes the upper storey in one round and the ground storey in the other; what remains must
    // stand at 0 in both.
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
    // An eye at 1500 is in the ground storey, whose shapes are in part 0 itself, and one at 4200,
    // 2700 higher, in the upper one. The plan must show the storey of the eye.
    for (const auto &[eye, storey] : {std::pair(1500, 0), {4200, upper}}) {
        Qmi_SetView(CurrentView, 0, {.eye = {0, 0, eye}, .direction = {0, 1, 0}});
        RX_UICTL::ChangeMode(ModeWalkThrough);
        const auto seen = touchedAt(PaneTop, pixel(PaneTop, {1000, 1000, 0}));
        EXPECT_EQ(seen ? seen->part : -1, storey);
        RX_UICTL::ChangeMode(ModeSelect);
    }
}

TEST_F(Storeys, WhatAWalkerPutsDownIsOfTheStoreyWhereHeIs)
{
    const int ground = addLayer(u"1階"_s);
    drawRooms(ground);
    drawRooms(addLayer(u"2階"_s));
    emit events().sceneChanged();
    // The eye is in the ground storey, while the layer that was added last, and so chosen, is 2階.
    // What he puts down must follow the eye.
    Qmi_SetView(CurrentView, 0, {.eye = {0, 0, 1500}, .direction = {0, 1, 0}});
    RX_UICTL::ChangeMode(ModeWalkThrough);
    Furnishing::partCargo(libraryFolder() + u"/PARTS/Kagu/01ﾘﾋﾞﾝｸﾞ/01ｿﾌｧ/2人掛けソファ.q3d"_s)
        ->drop({PanePerspective, pixel(PanePerspective, {0, 2500, 100})});
    EXPECT_EQ(Qmi_GetParentPartsIndex(EditSelection.SelectedParts), ground);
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
    // From 12000 the view goes down onto the box in the upper storey. The paper must pass by this
    // and reach the underside of the storey's floor.
    Qmi_SetView(CurrentView, 0, {.eye = {0, -2000, 12000}, .direction = {0, 0.2, -1}});
    const QPoint middle = pane(PanePerspective)->rect().center();
    Furnishing::materialCargo(PaletteKind::Texture, {libraryFolder() + u"/TEXTURE/02床材/オーク床.qtb"_s}, false)
        ->drop({PanePerspective, middle});
    const int model = Qmi_GetPartsModelIndex(upper);
    const auto isPapered = [model](double from, double up) {
        // The first hit on the storey's own model decides; hits of other models, such as the box
        // or the lower walls, are passed over. Up from 1000 this is the underside of the floor,
        // down from 5000 its top.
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
        // What comes first on the way down tells the mode: something other than the roof means
        // that it is left out, a ghost of it that it is translucent.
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
            // On its own tab the roof must be drawn in each of the modes; on the other tabs the
            // user's choice holds.
            EXPECT_EQ(look(), tab == roof ? HiddenLevelsDrawn : mode) << "tab " << tab;
        }
}

TEST_F(Storeys, AHouseIsWidenedWithItsFoundationAndItsWholeRoof)
{
    constexpr double Wider = -910;
    open(samplesFolder() + u"/二階建ての家.q3d"_s);
    Qmi_SetGridMode(0);
    const int outside = named(u"1階外壁"_s), roof = named(u"1階屋根"_s), ground = named(u"基礎"_s);
    const auto westSides = [](int part, const QString &name) {
        std::vector<double> sides;
        const int model = Qmi_GetPartsModelIndex(part);
        for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
            if (Qmi_GetShapeName(model, shape).startsWith(name))
                sides.push_back(SceneObject::Shape(model, shape).viewBox().min.x);
        return sides;
    };
    const std::vector<double> tiles = westSides(roof, {}), edges = westSides(ground, u"基礎"_s);
    ASSERT_EQ(edges.size(), 2u);
    // Picks the wall of this layer that lies wholly west of x 1; walls of parts within the layer
    // are passed over.
    for (const WholeWall &wall : wallsWithin(outside))
        if (const SceneObject west = SceneObject::Shape(wall.model, wall.pieces[0]);
            wall.part == outside && west.viewBox().max.x < 1) {
            PRT_ALOC::Select({west});
            Movement().shiftOverFloor({Wider, 0, 0});
        }
    for (size_t i = 0; i < edges.size(); ++i)
        EXPECT_NEAR(westSides(ground, u"基礎"_s)[i], edges[i] + Wider, 1);

    const SceneObject oneOfIt = SceneObject::Shape(Qmi_GetPartsModelIndex(roof), 0);
    oneOfIt.setLocked(false);
    PRT_ALOC::Select({oneOfIt});
    const Movement movement;
    // One shape of the roof is selected and resized, yet the west sides of all its shapes must
    // move by more than 728, which is 0.8 of 910.
    movement.resize(-1, {movement.viewBox().min.x + Wider, 0, 0});
    for (size_t i = 0; i < tiles.size(); ++i)
        EXPECT_LT(westSides(roof, {})[i], tiles[i] + 0.8 * Wider) << "shape " << i;
}

TEST_F(Storeys, ARoofWithItsCeilingStaysInSightOnItsOwnTab)
{
    drawRooms(addLayer(u"1階"_s));
    const int roof = addLayer(u"屋根"_s);
    add(roof, ShapeKind::Box, {0, 0, -100}, {9100, 7280, 100});
    add(roof, ShapeKind::Roof, {0, 0, 0}, {10000, 8200, 2500});
    emit events().sceneChanged();
    for (const HiddenLevelsMode mode : {HiddenLevelsTranslucent, HiddenLevelsLeftOut}) {
        choose({"PartsDispModeSelect", mode});
        emit events().redraw(15);
        // The ray comes from above and meets the roof before the ceiling in the same layer. On its
        // own tab the roof mustn't be a ghost in either mode.
        const auto seen = Qmi_Select(0, {{1000, 1000, 9000}, {0, 0, -1}}, {.pane = PanePerspective, .allLayers = true});
        ASSERT_FALSE(seen.empty());
        EXPECT_TRUE(isRoof(seen[0]) && !isGhost(PanePerspective, seen[0])) << mode;
    }
}

TEST_F(Storeys, TheHeightOfARaisedStoreyIsThatOfItsWalls)
{
    open(samplesFolder() + u"/二階建ての家.q3d"_s);
    const int walls = named(u"2階外壁"_s);
    changeHeight(walls, Place, 200);
    EXPECT_NEAR(heightIn(walls, Size), 2900, 1e-3);
    // Taken after the storey was raised, so the last comparison is with the raised house and not
    // with the one that was opened.
    const auto before = heights();
    changeHeight(walls, Size, 100);
    EXPECT_NEAR(heightIn(walls, Size), 3000, 1e-3);
    changeHeight(walls, Size, -100);
    EXPECT_EQ(heights(), before);
}

TEST_F(Storeys, ALoftIsLookedIntoFromItsTabWhereverItsRoofWasDrawn)
{
    for (const bool inOneTab : {false, true}) {
        Mai_Initialize();
        emit events().documentReplaced();
        drawRooms(addLayer(u"1階"_s));
        const int loft = addLayer(u"ロフト"_s);
        add(loft, ShapeKind::Box, {0, 0, 0}, {9100, 7280, 100});
        // The roof goes into a layer of its own in one round and into the loft's layer in the
        // other.
        add(inOneTab ? loft : addLayer(u"屋根"_s), ShapeKind::Roof, {0, 0, 0}, {10000, 8200, 2500});
        emit events().sceneChanged();
        RX_UICTL::SelectPlacementLayer(loft);
        const auto seesFloor = [loft] {
            emit events().redraw(15);
            // Ghosts are looked through. The first solid hit decides, and it must be of the loft
            // without being a roof, since both may be in one part.
            for (const PickHit &hit :
                 Qmi_Select(0, {{1000, 1000, 9000}, {0, 0, -1}}, {.pane = PanePerspective, .allLayers = true}))
                if (!isGhost(PanePerspective, hit))
                    return hit.part == loft && !isRoof(hit);
            return false;
        };
        for (const HiddenLevelsMode mode : {HiddenLevelsTranslucent, HiddenLevelsLeftOut, HiddenLevelsDrawn}) {
            choose({"PartsDispModeSelect", mode});
            // A roof that is drawn in full hides the floor; otherwise the look from above reaches
            // it.
            EXPECT_EQ(seesFloor(), mode != HiddenLevelsDrawn) << inOneTab << mode;
        }
        Mai_SelectNavi(u"INMT_FLOR"_s);
        EXPECT_TRUE(seesFloor()) << "in the step for floors";
        Mai_SelectNavi(u"EXTR_GRDN"_s);
        EXPECT_EQ(g_PlacementLayer, 0) << "the garden belongs to no storey";
        // Going back to a step inside the house must bring back the loft's tab, which the garden
        // had replaced by 0.
        Mai_SelectNavi(u"PRTS_FLOR"_s);
        EXPECT_EQ(g_PlacementLayer, loft);
    }
}

TEST_F(Storeys, ThePlanOfAnUpperStoreyShowsTheStairsThatLeadUpToIt)
{
    open(samplesFolder() + u"/二階建ての家.q3d"_s);
    const std::vector<Storey> all = storeys();
    const auto shown = [&](const Storey &storey) {
        RX_UICTL::SelectPlacementLayer(storey.part);
        // Looks down at the stairwell through all layers; stairs anywhere on this way count, even
        // below other shapes.
        const auto hits = Qmi_Select(0, {{9555, 3600, 9000}, {0, 0, -1}}, {.pane = PaneTop, .allLayers = true});
        return std::ranges::any_of(hits, [&](const PickHit &hit) { return isStairs(hit.part); });
    };
    for (const Storey &storey : all)
        EXPECT_TRUE(shown(storey)) << storey.name.toStdString();
}

TEST_F(Storeys, InThePlanOfAnUpperStoreyAllBelowIsPale)
{
    const int ground = addLayer(u"1階"_s);
    drawRooms(ground);
    add(ground, ShapeKind::Box, {0, -3640, 1000}, {1700, 300, 1100}); // juts out like the frame of a window
    drawRooms(addLayer(u"2階"_s));
    emit events().sceneChanged();
    const auto darkest = [](double from, double to) { // in the plan, 10 mm for each pixel
        // The picture has 1200 by 900 pixels, with the middle of the house in row 450. Rows count
        // downwards, so if the middle is at y -45, the wall's face at y -3700 is in row 815.
        const QImage plan = drawingOf({PaneTop}, {12000, 9000}, {1200, 900}).render();
        Box3 house;
        Qmi_GetCurrentBoundary(house);
        int ink = 255;
        for (double y = from; y < to; y += 10)
            ink = std::min(ink, qGray(plan.pixel(620, int(450 + ((house.min.y + house.max.y) / 2 - y) / 10))));
        return ink;
    };
    EXPECT_LT(darkest(-3730, -3670), 60);
    // The box juts out to -3790, beyond the face of the walls at -3700. It belongs to the storey
    // below and must be pale here, but dark once the tab of its own storey is chosen.
    EXPECT_GT(darkest(-3820, -3750), 150);
    RX_UICTL::SelectPlacementLayer(ground);
    EXPECT_LT(darkest(-3820, -3750), 60);
}

TEST_F(Storeys, ACopyLiesBesideItsStoreyWhateverTabIsChosen)
{
    const int ground = addLayer(u"1階"_s);
    drawRooms(ground);
    const int upper = addLayer(u"2階"_s);
    drawRooms(upper);
    emit events().sceneChanged();
    for (const int tab : {upper, ground, 0}) {
        RX_UICTL::SelectPlacementLayer(tab);
        PRT_ALOC::SelectPart(upper);
        choose("CopyMenu(0)");
        for (int copy = 1; copy <= 2; ++copy) {
            choose("PasteMenu");
            EXPECT_EQ(Qmi_GetParentPartsIndex(EditSelection.SelectedParts), 0);
            EXPECT_NEAR(boxOf(EditSelection.SelectedParts).min.z, 2700, 0.01);
            // Two storeys and the copies so far: a copy lies beside its storey under part 0 and
            // not inside the chosen one. Two undos then leave two storeys for the next tab.
            EXPECT_EQ(Qmi_GetChildPartsNum(0), 2 + copy);
            EXPECT_EQ(window->floorTab().TabCaption(1), u"2階（%1）"_s.arg(copy + 1));
        }
        choose("UndoMenu(0)");
        choose("UndoMenu(0)");
    }
}

TEST_F(Storeys, TakeNothingOfTheRoomBelowNorOfTheGarden)
{
    const struct {
        const char *house;
        std::function<int()> make; // gives the upper storey or room
        Vec3 room;                 // below it
    } houses[] = {{"drawn",
                   [this] {
                       drawRooms(addLayer(u"1階"_s));
                       const int upper = addLayer(u"2階"_s);
                       drawRooms(upper);
                       return upper;
                   },
                   {1000, 1000, 0}},
                  {"drawn on loose walls",
                   [this] {
                       drawRooms(0);
                       const int upper = addLayer(u"2階"_s);
                       drawRooms(upper);
                       return upper;
                   },
                   {1000, 1000, 0}},
                  {"ready rooms",
                   [] {
                       const QString room = libraryFolder() + u"/PARTS/Kagu/17部屋/洋室8畳.q3d"_s;
                       Qmi_LoadFile(0, room);
                       const int upper = Qmi_LoadFile(0, room);
                       SceneObject::Part(upper).shift({0, 0, 2450});
                       return upper;
                   },
                   {0, 0, 0}},
                  {"sample",
                   [] {
                       open(samplesFolder() + u"/二階建ての家.q3d"_s);
                       SceneObject::Part(named(u"2階外壁"_s)).setLocked(false);
                       return named(u"2階外壁"_s);
                   },
                   {6000, 2000, 0}}};
    const auto drop = [](const char *part, const Vec3 &place, double height) {
        // The base plane is global, so it is raised for this one drop and put back to 0 before
        // anything else uses it.
        g_BasePlane.z = height;
        Qmi_SetTheCenter(place);
        Furnishing::partCargo(libraryFolder() + u"/PARTS/"_s + QString::fromUtf8(part))
            ->drop({PaneTop, pixel(PaneTop, place)});
        g_BasePlane.z = 0;
        return EditSelection.SelectedParts;
    };
    QTimer agreeing;
    // Presses Yes on a message box whenever one is open, so gestures that ask and gestures that
    // don't can run through the same loop.
    agreeing.callOnTimeout([] {
        if (auto *question = qobject_cast<QMessageBox *>(QApplication::activeModalWidget()))
            question->button(QMessageBox::Yes)->click();
    });
    agreeing.start(1);
    const auto copy = [this] {
        choose("CopyMenu(0)");
        choose("PasteMenu");
    };
    const std::pair<const char *, std::function<void()>> gestures[] = {
        {"move", [] { Movement().shift({300, 200, 0}); }},
        {"turn", [] { Movement().turn(2, 90); }},
        {"copy", copy},
        {"cut", [this] { choose("CutMenu"); }},
        {"delete", [this] { choose("DeleteMenu"); }}};
    for (const auto &[house, make, room] : houses)
        for (const auto &[name, play] : gestures) {
            SCOPED_TRACE(testing::Message() << house << ", " << name);
            Mai_Initialize();
            emit events().documentReplaced();
            const int upper = make();
            emit events().sceneChanged();
            choose("EditModeMenu");
            RX_UICTL::SelectPlacementLayer(0);
            Qmi_SetUnitFactor(2500);
            const int lamp = drop("Shomei/14照明/01天井直付け/丸形シーリング.q3d", room, 10);
            // Where the upper storey has a tab, this is chosen before the bicycle is dropped,
            // though the place at x 13000 is outside the house. The chosen tab must not tie the
            // bicycle to the storey.
            if (Qmi_GetPartsLayerDispSW(upper))
                RX_UICTL::SelectPlacementLayer(upper);
            const int bicycle = drop("Exterior/21外構/02車･庭/自転車.q3d", {13000, 4000, 0}, 0);
            const Box3 hung = boxOf(lamp), stood = boxOf(bicycle);
            // The lamp must hang under the ceiling of the lower room to begin with, or the
            // gestures below would prove nothing about it.
            ASSERT_TRUE(hung.max.z > 2300 && hung.max.z < 2800);
            ASSERT_LT(stood.min.z, 10);
            PRT_ALOC::Select({SceneObject::Part(upper)});
            play();
            // Compares places and not indices, since cutting, deleting and pasting may renumber
            // the parts. Both corners together may be off by less than 0.1.
            const auto isThere = [](const Box3 &place) {
                int count = 0;
                for (int part = Qmi_GetNextPartsIndex(0); part >= 0; part = Qmi_GetNextPartsIndex(part))
                    count +=
                        glm::distance(boxOf(part).min, place.min) + glm::distance(boxOf(part).max, place.max) < 0.1;
                return count > 0;
            };
            EXPECT_TRUE(isThere(hung));
            EXPECT_TRUE(isThere(stood));
        }
}

TEST_F(Storeys, ABushAndALampInTheHallDecideNothingWhenAStoreyIsRaised)
{
    open(samplesFolder() + u"/二階建ての家.q3d"_s);
    choose("EditModeMenu");
    const int upper = named(u"2階外壁"_s), roof = named(u"2階屋根"_s);
    SceneObject::Part(upper).setLocked(false);
    const auto drop = [](const char *part, const Vec3 &place) {
        Qmi_SetTheCenter(place);
        Furnishing::partCargo(libraryFolder() + u"/PARTS/"_s + QString::fromUtf8(part))
            ->drop({PaneTop, pixel(PaneTop, place)});
        return EditSelection.SelectedParts;
    };
    std::vector<std::pair<int, double>> inGarden;
    for (const int tab : {named(u"2階インテリア"_s), upper, roof}) {
        RX_UICTL::SelectPlacementLayer(tab);
        // The tabs differ, but the bicycles are all dropped outside, 2000 apart, so that none
        // lands on another.
        const int bicycle = drop("Exterior/21外構/02車･庭/自転車.q3d", {13000, 2000.0 * double(inGarden.size()), 0});
        inGarden.emplace_back(bicycle, boxOf(bicycle).min.z);
    }
    RX_UICTL::SelectPlacementLayer(named(u"2階インテリア"_s));
    const int lamp = drop("Shomei/14照明/02吊ﾗｲﾄ/小型ペンダント.q3d", {9555, 3600, 0});
    const double top = boxOf(lamp).max.z;
    Placement low = SceneObject::Part(lamp).placement();
    // The lamp becomes four times as high and is then shifted so that its top stays at the
    // ceiling, which makes it hang far down into the stairwell.
    low.scale.z *= 4;
    SceneObject::Part(lamp).setPlacement(low);
    SceneObject::Part(lamp).shift({0, 0, top - boxOf(lamp).max.z});
    emit events().sceneChanged();
    const double height = SceneObject::Part(roof).placement().position.z;
    // The storey is moved back at the end of a round, so the three rises start from the same
    // house.
    for (const double rise : {1000, -300, 300}) {
        PRT_ALOC::Select({SceneObject::Part(upper)});
        Movement().shift({0, 0, rise});
        EXPECT_NEAR(SceneObject::Part(roof).placement().position.z, height + rise, 0.01);
        EXPECT_NEAR(boxOf(lamp).max.z, top + rise, 0.01);
        for (const auto &[bicycle, foot] : inGarden)
            EXPECT_NEAR(boxOf(bicycle).min.z, foot, 0.01) << rise;
        Movement().shift({0, 0, -rise});
    }
}

TEST_F(Storeys, TwoHousesSideBySideHaveStoreysOfTheirOwn)
{
    open(samplesFolder() + u"/二階建ての家.q3d"_s);
    choose("EditModeMenu");
    RX_UICTL::SelectPlacementLayer(named(u"2階インテリア"_s));
    // Read while a layer of the first house is chosen; it must still come in beside that house
    // under part 0.
    const int other = Mai_ReadRxFile(samplesFolder() + u"/平屋の家.q3d"_s);
    EXPECT_EQ(Qmi_GetParentPartsIndex(other), 0) << "in no storey of the first";
    SceneObject::Part(other).shift({25000, 0, 0});
    emit events().sceneChanged();
    Qmi_SetTheCenter({18000, 3000, 0});
    Qmi_SetUnitFactor(20000);
    // Both houses have a layer called 1階インテリア; the search for the second begins at `other` and so
    // finds that house's own.
    const struct {
        const char *tab;
        int rooms;
        Vec3 sofa;
    } storeys[] = {{"１階", named(u"1階インテリア"_s), {5000, 1700, 0}},
                   {"平屋の家 １階", named(u"1階インテリア"_s, other), {31000, 1500, 0}}};
    for (const auto &[caption, rooms, inside] : storeys) {
        chooseTab(caption);
        EXPECT_EQ(g_PlacementLayer, rooms);
        // A place is touched just when the chosen tab is of its own house. The lamp, however, must
        // go into the house that it is dropped on, under either tab.
        for (const auto &[_, seen, place] : storeys) {
            const auto hit = touchedAt(PaneTop, pixel(PaneTop, place));
            EXPECT_EQ(hit && isPartWithin(hit->part, seen), seen == rooms) << caption;
            Furnishing::partCargo(libraryFolder() + u"/PARTS/Shomei/14照明/01天井直付け/丸形シーリング.q3d"_s)
                ->drop({PaneTop, pixel(PaneTop, place)});
            EXPECT_TRUE(isPartWithin(EditSelection.SelectedParts, seen)) << "a lamp goes with its own house";
            choose("UndoMenu(0)");
        }
    }
}

TEST_F(Storeys, WhatIsDroppedWithATabIsWhereTheStatusBarSays)
{
    const Vec3 stairwell(9555, 4500, 0), garden(5000, -6000, 0);
    const struct {
        QString house;
        const char *tab;
        QString thing;
        Vec3 at;
        // These bound the height that is expected: a picture in the stairwell hangs at 3500 to
        // 4500, while a room dropped in the garden of マンション stands on the ground, some 5890 below
        // zero.
        double lowest, highest; // of its foot
        QString told;
    } cases[] = {
        {u"二階建ての家"_s, "２階", u"Shomei/14照明/01天井直付け/丸形シーリング"_s, stairwell, 5000, 5300,
         u"を２階に"_s},
        {u"二階建ての家"_s, "２階", u"Komono/11小物/額絵"_s, stairwell, 3500, 4500, u"を２階に"_s},
        {u"二階建ての家"_s, "２階", u"Kagu/17部屋/洋室8畳"_s, garden, -420, -380, u"を敷地に"_s},
        {u"二階建ての家"_s, "１階", u"Kagu/17部屋/洋室8畳"_s, garden, -1, 1, u"を敷地に"_s}, // level with the house
        {u"マンション"_s, "１階", u"Kagu/17部屋/洋室8畳"_s, garden, -5900, -5880, u"を敷地に"_s},
    };
    for (const auto &[house, tab, thing, at, lowest, highest, told] : cases) {
        ASSERT_TRUE(CommandForm::OpenFile(samplesFolder() + u'/' + house + u".q3d"_s, OpenAs::Document));
        chooseTab(tab);
        Qmi_SetTheCenter(at);
        Furnishing::partCargo(libraryFolder() + u"/PARTS/"_s + thing + u".q3d"_s)->drop({PaneTop, pixel(PaneTop, at)});
        const double foot = boxOf(EditSelection.SelectedParts).min.z;
        // The message names the storey or 敷地, the ground around the house, and has to agree with
        // where the foot really is.
        const QString said = window->status().text(StatusPanel::Message);
        EXPECT_TRUE(lowest <= foot && foot <= highest) << thing.toStdString() << foot;
        EXPECT_TRUE(said.contains(told)) << said.toStdString();
    }
}
