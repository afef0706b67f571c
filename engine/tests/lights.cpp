/*
 * Checks how lights turn angles into directions, follow the part they are attached to, reach other
 * parts, and survive being packed into blocks and light files. The tests use the public functions
 * and also look straight into the scene data. Lights are made and changed first and then read anew
 * through record(), so the expectations see what the engine works out at that moment. Places and
 * angles read this way are those of the scene, while the functions that take a lamp work in the
 * lamp's own axes.
 */
#include "engine/core/state.h"
#include "engine/lights/scenelights.h"
#include "engine/scene/tree.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace engine;

namespace
{
class Lights : public testing::Test
{
protected:
    Engine engine;

    static int addPartAt(int parent, Placement placement)
    {
        PartData part;
        part.placement = placement;
        return addPart(state().history, parent, part);
    }
    static LightRecord record(int light)
    {
        LightRecord r;
        EXPECT_EQ(Qmi_GetLight(light, r), 0);
        return r;
    }
    static void expectNear(const Vec3 &a, const Vec3 &b, double tolerance = 1e-6)
    {
        EXPECT_LT(glm::distance(a, b), tolerance) << a.x << ' ' << a.y << ' ' << a.z;
    }
    static int addLight(LightKind kind, Vec3 location, double elevation, double azimuth)
    {
        const int light = Qmi_CreateLight();
        LightRecord r;
        r.kind = kind;
        r.location = location;
        r.elevation = elevation;
        r.azimuth = azimuth;
        EXPECT_EQ(Qmi_SetLight(light, r, QStringLiteral("スポット")), 0);
        return light;
    }
};
} // namespace

TEST_F(Lights, AnglesDecideAndComeBack)
{
    const int light = addLight(LightKind::Parallel, {}, 35, 240);
    EXPECT_EQ(record(light).azimuth, 240);
    // Elevation and azimuth say where the light comes from, and the direction points the other
    // way, hence the minus.
    const double e = glm::radians(35.0), a = glm::radians(240.0);
    expectNear(record(light).direction, -Vec3(cos(e) * cos(a), cos(e) * sin(a), sin(e)));
    LightRecord r;
    setDirection(r, {0, -1, -1});
    EXPECT_EQ(r.elevation, 45);
    EXPECT_EQ(r.azimuth, 90);
    // So short a vector counts as no direction. Taken at its word it points up, which would give
    // an elevation of -90.
    setDirection(r, {0, 0, 0.00001});
    EXPECT_EQ(r.elevation, 0);
    EXPECT_LT(Qmi_SetLight(-1, r, {}), 0);
}

TEST_F(Lights, TheAmbientShareHasTheColourOfTheLight)
{
    LightRecord r;
    // The diffuse colour is first scaled to a strongest channel of 1, so (0.4, 0.2, 0) becomes (1,
    // 0.5, 0). The ratio of 0.5 then gives (0.5, 0.25, 0).
    r.diffuse = {0.4, 0.2, 0};
    r.ambientRatio = 0.5;
    EXPECT_EQ(ambientPart(r), (Color3{0.5, 0.25, 0}));
}

TEST_F(Lights, ALampCarriesItsLightAlong)
{
    // The room is turned by 90 degrees, so the lamp stands at (500, 0, 2000). The light is 500
    // further along X, which in the lamp's own axes is (0, -500, 0).
    const int room = addPartAt(0, {{1000, 0, 0}, {0, 0, 90}, {1, 1, 1}});
    const int lamp = addPartAt(room, {{0, 500, 2000}, {}, {1, 1, 1}});
    const int light = addLight(LightKind::Spot, {1000, 0, 2000}, 30, 60);
    ASSERT_EQ(Qmi_SetLightParts(light, lamp), 0);
    expectNear(record(light).location, {1000, 0, 2000}); // it keeps its place
    EXPECT_EQ(record(light).azimuth, 60);
    Vec3 relative;
    Qmi_GetPartsLightLocation(lamp, relative);
    expectNear(relative, {0, -500, 0});

    // The lamp moves to (1000, 500, 2000), and the light, at (0, -500, 0) from it, comes out at
    // its old place. Only the azimuth shows the turn: 60 - 90 = -30.
    edit(&SceneData::parts, room, [](PartData &part) { part.placement.rotation.z = 0; });
    EXPECT_EQ(record(light).azimuth, -30);
    expectNear(record(light).location, {1000, 0, 2000});

    Vec3 direction;
    ASSERT_EQ(Qmi_SetPartsLightDirection(lamp, 90, 0, direction), 0);
    expectNear(direction, {0, 0, -1});
    EXPECT_EQ(record(light).elevation, 90);

    const int second = Qmi_CreateLight(); // takes the place of the first
    ASSERT_EQ(Qmi_SetLightParts(second, lamp), 0);
    EXPECT_EQ(Qmi_GetLightParts(second), lamp);
    EXPECT_LT(Qmi_GetLight(light, *std::make_unique<LightRecord>()), 0);
    EXPECT_LT(Qmi_SetLightParts(0, lamp), 0);
    // Light 0 belongs to no part and goes out, while the light on the lamp, switched on below,
    // stays on through the second call.
    Qmi_OffAllLights();
    EXPECT_FALSE(Qmi_GetLightSwitch(0));
    Qmi_SetLightPartsSwitch(lamp, true);
    Qmi_OffAllLights();
    EXPECT_EQ(Qmi_GetLightPartsSwitch(lamp), 1);

    // Removing the room takes the lamp and its light along in one step, and undoing it must bring
    // the light back under the same index.
    state().history.begin(11, {});
    removeTree(state().history, room);
    state().history.end();
    EXPECT_EQ(Qmi_GetNextLightIndex(0), -1);
    state().history.undo(1);
    EXPECT_EQ(Qmi_GetPartsLightIndex(lamp), second);
}

TEST_F(Lights, AFlattenedLampDoesNotLoseItsLight)
{
    // A scale of 0 in Z cannot be inverted, so the light cannot keep its place relative to the
    // lamp and goes to the lamp itself.
    const int lamp = addPartAt(0, {{500, 0, 0}, {}, {1, 1, 0}}), light = addLight(LightKind::Point, {}, 0, 0);
    EXPECT_EQ(Qmi_SetLightParts(light, lamp), 0);
    expectNear(record(light).location, {500, 0, 0});
    EXPECT_EQ(Qmi_SetPartsLightLocation(lamp, {10, 20, 30}), 0);
    // The record read here is flattened and has lost the height of 30. Writing it back must not
    // overwrite what the lamp holds, since the height has to reappear below.
    EXPECT_EQ(Qmi_SetLight(light, record(light), {}), 0);
    editPart(lamp, [](PartData &part) { part.placement = {}; });
    expectNear(record(light).location, {10, 20, 30});
}

TEST_F(Lights, APartsLightReachesEverythingUnlessItIsForItsLevelOnly)
{
    const int floor = addPartAt(0, {}), room = addPartAt(floor, {}), lamp = addPartAt(room, {}),
              other = addPartAt(floor, {});
    const int light = Qmi_CreateLight();
    Qmi_SetLightParts(light, lamp);
    // Without a layer set the light reaches everything, and with layer 0 just the lamp and the
    // part above it. Linking `other`, which hangs beside the room, widens this to everything until
    // the links are cleared.
    const auto reach = [&](bool layers) { return lightReach(scene(), *scene().lights.get(light), layers); };
    EXPECT_TRUE(reach(true).everything);
    Qmi_SetPartsLightEffectLayer(lamp, 0);
    EXPECT_FALSE(reach(true).everything);
    EXPECT_EQ(reach(false).parts, (std::vector{lamp, room}));
    EXPECT_EQ(Qmi_AddEffectiveLightParts(other, lamp), 0);
    EXPECT_EQ(Qmi_AddLightRefParts(lamp, other), 0);
    EXPECT_TRUE(reach(false).everything) << "its room is that of the floor plan";
    EXPECT_EQ(Qmi_GetLinkedPartsLightList(other), std::vector{light});
    Qmi_ClearLightPartsLink(lamp);
    EXPECT_FALSE(reach(false).everything);
    EXPECT_TRUE(lightReach(scene(), *scene().lights.get(0), true).everything);
}

TEST_F(Lights, PartsDescribeTheirLightAndShadowsInBlocks)
{
    const int part = addPartAt(0, {});
    PartsLightInfo info, read;
    EXPECT_LT(Qmi_GetExtendLightInfoEx(part, read), 0);
    info.light.diffuse = {0.5, 0.25, 0};
    info.light.spotAngle = 45;
    info.light.kind = LightKind::Spot;
    info.effectLayer = 1;
    info.castsShadow = true;
    ASSERT_EQ(Qmi_SetExtendLightInfoEx(part, info), 0);
    const QByteArray block = scene().parts.get(part)->blocks.at(330);
    EXPECT_EQ(block.size(), 100);
    // The length has to be given, as the string would otherwise end at its first zero byte. The
    // last four bytes are the red share 0.5 as a little-endian float.
    EXPECT_EQ(block.left(8), QByteArray("\2\0\0\0\0\0\0\x3F", 8));
    EXPECT_EQ(block.mid(84), QByteArray("\2\0\0\0\1\0\0\0\0\0\0\0\1\0\0\0", 16));
    ASSERT_EQ(Qmi_GetExtendLightInfoEx(part, read), 0);
    EXPECT_TRUE(read.light == info.light);
    EXPECT_TRUE(read.castsShadow && !read.on && read.effectLayer == 1);
    EXPECT_FALSE(unpackPartsLight(block.left(99), read));

    // Both flags start as true to show that a failed read resets them.
    PartsRenderInfo shadows{true, true};
    EXPECT_LT(Qmi_GetExtendRenderInfoEx(part, shadows), 0);
    EXPECT_FALSE(shadows.noShadowOnOthers || shadows.noShadowOnSelf);
    Qmi_SetExtendRenderInfoEx(part, {false, true});
    EXPECT_EQ(scene().parts.get(part)->blocks.at(331), QByteArray("\1\0\0\0\0\0\0\0\1\0\0\0", 12));
}

TEST_F(Lights, AParallelLightIsDraggedAroundTheScene)
{
    const int light = addLight(LightKind::Parallel, {}, 0, 0); // from +X
    const Vec3 symbol = lightSymbolPlace(record(light));
    expectNear(symbol / glm::length(symbol), {1, 0, 0});
    // Dragged along Y by its own distance s from the origin, the symbol goes from (s, 0, 0) to (s,
    // s, 0), which lies at 45 degrees.
    Qmi_MoveLight(2, light, {0, symbol.x, 0}, {0, 0, 0});
    EXPECT_EQ(record(light).azimuth, 45);
    View view;
    ASSERT_EQ(Qmi_GetLightView(light, view), 0);
    expectNear(view.eye + view.direction * view.distance, {0, 0, 0});

    const int lamp = addLight(LightKind::Point, {1, 2, 3}, 10, 20);
    Qmi_MoveLight(2, lamp, {10, 10, 0}, {5, 5, 0});
    expectNear(record(lamp).location, {6, 7, 3});
    EXPECT_EQ(record(lamp).azimuth, 20);
    EXPECT_LT(Qmi_GetLightView(lamp, view), 0);
}

TEST_F(Lights, ALightFileGivesTheSameLightsBack)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("復元.ql0"));
    const int lamp = addPartAt(0, {}), plain = addPartAt(0, {});
    // 1/3 and 35.1 have no exact binary value, so they show whether the file keeps enough digits.
    addLight(LightKind::Parallel, {1 / 3.0, 0, 0}, 35.1, 240);
    Qmi_SetLightName(1, QStringLiteral(" 居間🏠=\""));
    Qmi_SetLightParts(addLight(LightKind::Spot, {10, 20, 30}, 1, 2), lamp);
    Qmi_SetLightParts(addLight(LightKind::Point, {}, 0, 0), plain);
    Qmi_SetExtendLightInfoEx(lamp, {});
    const auto lights = [] {
        std::vector<LightData> all;
        for (int i = scene().lights.next(0); i >= 0; i = scene().lights.next(i + 1))
            all.push_back(*scene().lights.get(i));
        // Loading may number the lights anew, so they are compared in the order of their parts.
        // The sort is stable to keep the order of lights that have no part to tell them apart.
        std::stable_sort(all.begin(), all.end(), [](auto &a, auto &b) { return a.part < b.part; });
        return all;
    };
    const std::vector<LightData> before = lights();
    ASSERT_EQ(Qmi_SaveLightFile(path), 0);

    Qmi_SetLightSwitch(0, false);
    Qmi_DelLight(1);
    Qmi_DelLight(Qmi_GetPartsLightIndex(lamp));
    Qmi_CreateLight();
    ASSERT_EQ(Qmi_LoadLightFile(path), 0);
    const std::vector<LightData> after = lights();
    ASSERT_EQ(after.size(), before.size());
    for (size_t i = 0; i < after.size(); ++i)
        EXPECT_TRUE(same(after[i], before[i])) << i;
    PartsLightInfo info;
    Qmi_GetExtendLightInfoEx(lamp, info);
    EXPECT_EQ(info.light.kind, LightKind::Spot);
}

TEST_F(Lights, ALightFileLeavesTheLampsOfOtherDesignsAlone)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("夜.qlt"));
    const int lamp = addPartAt(0, {});
    const auto name = [lamp](const char16_t *part, const char16_t *light) {
        Qmi_SetPartsName(lamp, QString::fromUtf16(part));
        Qmi_SetLightName(Qmi_GetPartsLightIndex(lamp), QString::fromUtf16(light));
    };
    Qmi_SetExtendLightInfoEx(lamp, {});
    Qmi_SetLightParts(addLight(LightKind::Spot, {10, 20, 30}, 1, 2), lamp);
    name(u"シーリング", u"居間 シーリング");
    ASSERT_EQ(Qmi_SaveLightFile(path), 0);
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    // Renaming the key gives a file that does not tell the names of its parts, which leaves the
    // light's name to go by.
    const QByteArray present = file.readAll(), before = QByteArray(present).replace("PartName", "Unknown");

    // In the older file an equal light name is enough (third case), and so is an equal last word
    // (second). リング is merely the end of the word シーリング and does not count.
    const struct {
        const char16_t *part, *light;
        bool same, sameInOlderFile;
    } cases[] = {
        {u"シーリング", u"居間 シーリング", true, true},
        {u"シーリング", u"寝室 シーリング", true, true},
        {u"スタンド", u"居間 シーリング", false, true},
        {u"スタンド", u"寝室 スタンド", false, false},
        {u"リング", u"リング", false, false},
    };
    for (const auto &[part, light, same, sameInOlderFile] : cases)
        for (const bool older : {false, true}) {
            QFile written(path);
            ASSERT_TRUE(written.open(QFile::WriteOnly) && written.write(older ? before : present) > 0);
            written.close();
            name(part, light);
            // The file was saved with the lamp off, so a lamp that is still on after loading was
            // left alone.
            Qmi_SetLightPartsSwitch(lamp, true);
            ASSERT_EQ(Qmi_LoadLightFile(path), 0);
            EXPECT_EQ(Qmi_GetLightPartsSwitch(lamp) == 0, older ? sameInOlderFile : same)
                << QString::fromUtf16(part).toStdString() << older;
        }

    for (const char *house : {"this", "another"}) { // the same lamp has the same number there
        Qmi_SetPartsExtendBlockDataEx(0, DesignIdBlock, house);
        if (std::string_view(house) == "this") {
            ASSERT_EQ(Qmi_SaveLightFile(path), 0);
        }
        // The switch is set to the opposite of what the file holds, so it comes back only if the
        // load reaches the lamp. In the second turn the file is still that of the first house.
        const bool on = Qmi_GetLightPartsSwitch(lamp);
        Qmi_SetLightPartsSwitch(lamp, !on);
        ASSERT_EQ(Qmi_LoadLightFile(path), 0);
        EXPECT_EQ(Qmi_GetLightPartsSwitch(lamp) == on, std::string_view(house) == "this");
    }
}

TEST_F(Lights, FilesOfOtherProgramsTellAnglesAndAmbientLightByVectors)
{
    const QTemporaryDir folder;
    const auto load = [&](const char *text) {
        QFile file(folder.filePath(QStringLiteral("a.qlt")));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
        file.close();
        return Qmi_LoadLightFile(file.fileName());
    };
    // Case and spaces around the equals sign make no difference. The missing third diffuse value
    // and the x count as 0, but the mean is still taken over three channels and rounded to two
    // digits.
    EXPECT_EQ(
        load("[qlt]\r\nnumber = 1\r\n[LIGHT0]\r\nDirection = 0, -1, -1\r\ndiffuse=0.8,0.4\r\nAmbient=0.4,0.2,x\r\n"),
        0);
    EXPECT_EQ(record(0).elevation, 45);
    EXPECT_EQ(record(0).azimuth, 90);
    EXPECT_EQ(record(0).ambientRatio, 0.27); // (0.4 / 1 + 0.2 / 0.5) / 3
    EXPECT_EQ(Qmi_GetLightName(0), QStringLiteral("光源0"));
    EXPECT_TRUE(Qmi_GetLightSwitch(0));
    // No content, no light section, no header and a count of 0 are each refused, and the check
    // after the loop shows that the light loaded before stays.
    for (const char *text : {"", "[QLT]\nnumber=1\n", "[Light0]\nName=a\n", "[QLT]\nnumber=0\n[Light0]\nName=a\n"})
        EXPECT_LT(load(text), 0) << text;
    EXPECT_EQ(Qmi_GetLightName(0), QStringLiteral("光源0"));
}
