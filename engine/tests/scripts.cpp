/*
 * Writes scenes as scripts, loads them again and checks what arrives in the engine's state. A test
 * fills the fixture's RXScene, Write() turns it into text or binary, and a load call reads that
 * into a part, the whole scene (-1) or the shape of a plug-in. Colours and textures have to be
 * added before the shapes that use them, since AddColor and AddTexture hand back the numbers that
 * the shapes carry.
 */
#include "engine/core/state.h"
#include "engine/lights/scenelights.h"
#include "engine/script/scenescript.h"
#include "engine/tests/inengine.h"

using namespace engine;

namespace
{
class Scripts : public InEngine
{
protected:
    RXScene script;

    static RXPrimitiveShape box(const Placement &placement, int color = -1)
    {
        RXPrimitiveShape shape;
        shape.parameters = BoxParameter();
        shape.placement = placement;
        shape.color = color;
        return shape;
    }
    static Box3 boxOf(int part)
    {
        Box3 box;
        Qmi_GetPartsBoundary(part, BoxFrame::Parent, box);
        return box;
    }
};

TEST_F(Scripts, PartsComeInMillimetresWithAllTheyCarry)
{
    RXFrame house(u"家"_s), door(u"ドア"_s);
    house.workId = 0x10000009;
    house.placement.position = {1, 0, 0};
    house.layer = true;
    // A level1 of 51 out of 255 arrives as an opacity of 0.2. The wall is 4 long and centred on
    // the house's x of 1, which gives -1000 to 3000 in millimetres.
    RXPrimitiveShape wall =
        box({.scale = {4, 0.125, 2}}, script.AddColor({.name = u"白"_s, .level1 = 51, .blocks = {}}));
    // The folder is dropped on loading and wood.png remains as the name; the bytes of the picture
    // travel inside the script.
    wall.texture = script.AddTexture({u"C:\\素材\\wood.png"_s, contentOf(pictureFile(u"a.png"_s, Qt::red)), {}});
    wall.wrap = {.mapping = 'B', .size = 'L', .width = 0.5, .height = 0.25, .mirror = 'V', .blocks = {}};
    wall.blocks[301] = "wall";
    RXPrimitiveShape rail = box({{0, 0, 1}, {0, 0, 90}, {0.5, 0.5, 1}});
    // The path counts in the house's coordinates, so the rail ends at 3000 although it is placed
    // at height 1. Its section runs from -1 to 1 at a size of 0.5, hence 250 to either side in y.
    rail.parameters = SweepParameter{true, {{{0, 0, 0}}, {{0, 0, 3}}}, {{{-1, -1}}, {{1, -1}}, {{0, 1}}}};
    RXPartialWrap end;
    // No picture of this name exists, so this wrap is the one entry expected among the unloaded
    // images.
    end.texture = u"lost.png"_s;
    end.face = 1;
    rail.AddPartialWrap(end);
    house.shapes = {wall, rail};
    door.shown = false;
    door.locks[1] = 4;
    door.action = RXActionUnit{2, 3, {{0, {}}, {1, {{0.75, 0, 0}}}}, {}};
    house.AddChild(door);
    script.SetRoot(house);
    script.AddPart(RXFrame(u"門"_s));
    script.AddView({});

    // Text and binary must give the same result. The parts of the first round stay in the scene,
    // yet the list of unloaded images must again hold just one entry.
    for (const bool binary : {false, true}) {
        const int holder = Qmi_CreateChildParts(0);
        ASSERT_EQ(Qmi_LoadScriptFromMemory(holder, *script.Write(binary)), 0);
        ASSERT_EQ(Qmi_GetChildPartsNum(holder), 2);
        const int part = Qmi_GetChildPartsIndex(holder, 0), model = modelOf(part),
                  leaf = Qmi_GetChildPartsIndex(part, 0);
        EXPECT_THAT(boxOf(part).min, isAt({-1000, -250, 0}));
        EXPECT_THAT(boxOf(part).max, isAt({3000, 250, 3000}));
        EXPECT_TRUE(Qmi_GetPartsLayerDispSW(part));
        EXPECT_EQ(scene().parts.get(part)->workId, 0x10000009);
        EXPECT_EQ(scene().parts.get(leaf)->workId, -1);
        EXPECT_EQ(scene().switches.get(leaf)->display, 0);
        EXPECT_EQ(scene().switches.get(leaf)->locks[1], 4);
        EXPECT_EQ(scene().colors.get(Qmi_GetShapeColor(model, 0))->record.opacity, 0.2);
        EXPECT_EQ(Qmi_GetShapeColor(model, 1), -1);
        const TextureData &wood = *scene().textures.get(Qmi_GetShapeTexture(model, 0));
        EXPECT_EQ(wood.name, u"wood.png"_s);
        // The letters for mapping, size and mirror arrive as numbers, and the lengths 0.5 and 0.25
        // as 500 and 250.
        EXPECT_EQ(wood.mapping, (TextureMapping{7, 2, 500, 250, 1, 2, 0}));
        QByteArray block;
        EXPECT_EQ(Qmi_GetShapeExtendBlockData(model, 0, 301, block), 4);
        MotionKey key;
        Qmi_GetActionOffset(modelOf(leaf), 1, key);
        EXPECT_EQ(key.position.x, 750);
        ASSERT_EQ(Qmi_GetUnloadedImages().size(), 1u);
        EXPECT_EQ(Qmi_GetUnloadedImages()[0].texture, Qmi_GetPrimitiveTexture(model, 1, 1));
    }
    // The script does hold a view, but loading into a part leaves it out.
    EXPECT_TRUE(Qmi_GetViewNames(1).empty());
}

TEST_F(Scripts, OnlyTheWholeSceneTakesLightsViewsAndBackground)
{
    script.SetRoot(RXFrame());
    script.AddLight({{},
                     true,
                     1,
                     packLight({.diffuse = {},
                                .ambient = {},
                                .direction = {},
                                .location = {0, 0, 2},
                                .attenuation = {},
                                .kind = LightKind::Point})});
    // An angle of 0 must come back as projection mode 1.
    script.AddView({.name = {}, .eye = {1, 2, 3}, .angle = 0});
    script.AddLead({u"散歩"_s, 1, {{{}, 2}, {{}, 1}}});
    script.AddSensor({});
    script.AddBack({1, 10, 20, 30, 1, u"sky.png"_s, {}});
    // The background carries a name but no bytes, so its picture must lie in the script's folder
    // before the script is loaded.
    pictureFile(u"sky.png"_s, Qt::blue);
    ASSERT_EQ(Qmi_LoadScript(-1, write(u"a.rxs"_s, *script.Write(false))), 0);

    EXPECT_EQ(scene().lights.get(1)->record.location.z, 2000);
    EXPECT_EQ(Qmi_GetProjectionMode(1, Qmi_GetViewNames(1).at(0).index), 1);
    EXPECT_EQ(Qmi_GetViewNames(2).at(0).name, u"散歩"_s);
    EXPECT_EQ(Qmi_GetSensorNum(0), 1);
    EXPECT_EQ(Qmi_GetBackColor(3), QColor(10, 20, 30));
    EXPECT_EQ(Qmi_GetBackImageSize(), QSize(8, 4));
}

TEST_F(Scripts, ARefusedScriptLeavesNothingBehind)
{
    RXFrame part;
    // The second box asks for colour 1, while the script holds a single colour, number 0.
    part.shapes = {box({}, script.AddColor({})), box({}, 1)};
    script.SetRoot(RXFrame());
    script.AddPart(part);
    // A copy of the whole state from before the four refused loads; comparing against it also
    // reveals a scene that was loaded halfway.
    const SceneData before = scene();
    EXPECT_EQ(Qmi_LoadScriptFromMemory(0, *script.Write(true)), FileDamaged);
    EXPECT_EQ(Qmi_LoadScriptFromMemory(0, script.Write(false)->chopped(30)), FileDamaged);
    EXPECT_EQ(Qmi_LoadScriptFromMemory(0, "BM"), FileWrongKind);
    EXPECT_EQ(Qmi_LoadScript(0, folder.path()), FileUnreadable);
    EXPECT_TRUE(scene().isSame(before));
}

TEST_F(Scripts, APluginsResultBecomesOneShapeInItsColours)
{
    // With unit 0 lengths are taken as they stand, so a box of 100 stays 100; the default unit
    // multiplies by 1000.
    script.unit = 0;
    RXFrame word, letter;
    // Mirroring in x leaves the box at 450 to 550, as it is symmetric about its own middle.
    letter.placement = {{500, 0, 0}, {0, 0, 0}, {-1, 1, 1}};
    letter.AddShape(
        box({.scale = {100, 100, 100}}, script.AddColor({.name = {}, .color1 = {0, 0, 255}, .blocks = {}})));
    word.AddShape(box({.scale = {100, 100, 100}}, script.AddColor({.name = {}, .color1 = {255, 0, 0}, .blocks = {}})));
    word.AddChild(letter);
    script.SetRoot(word);
    const QString file = write(u"~RXPLG.RXS"_s, *script.Write(false));
    const int part = addPart(), model = modelOf(part), shape = Qmi_CreateShape(model, ShapeKind::Plugin);

    // The second run must replace the result of the first: two face groups remain, not four.
    for (int run = 0; run < 2; ++run)
        ASSERT_EQ(Qmi_LoadPluginScript(model, shape, file), 0);
    // This refused file must leave the earlier result in place, which the checks below then read.
    EXPECT_LT(Qmi_LoadPluginScript(model, shape, write(u"bad.rxs"_s, "9\n")), 0);
    EXPECT_EQ(boxOf(part), (Box3{{-50, -50, 0}, {550, 50, 100}}));
    EXPECT_EQ(Qmi_GetPrimitiveListNum(model, shape), 2);
    // The shape itself takes the red of the outer frame, and the child's blue goes to face group
    // 1, although blue was added to the script first.
    EXPECT_EQ(scene().colors.get(Qmi_GetShapeColor(model, shape))->record.base, (Color3{1, 0, 0}));
    EXPECT_EQ(scene().colors.get(Qmi_GetFaceLook(model, shape, 1).color)->record.base, (Color3{0, 0, 1}));
}
} // namespace
