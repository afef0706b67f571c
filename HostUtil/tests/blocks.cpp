#include "HostUtil/extendblocks.h"
#include "HostUtil/partsinfo.h"
#include "HostUtil/scenerecords.h"
#include "HostUtil/walldisplay.h"
#include "engine/packed.h"
#include "engine/shapes/shapeedit.h"
#include "platform/files.h"

#include <QTemporaryDir>
#include <gmock/gmock.h>

using namespace engine;
using namespace Qt::StringLiterals;

namespace
{

template <class... T> QByteArray packed(T... values)
{
    QByteArray bytes;
    (bytes.append(reinterpret_cast<const char *>(&values), sizeof values), ...);
    return bytes;
}

class Blocks : public testing::Test
{
protected:
    void SetUp() override { Qmi_Initialize(); }

    static int addPart(const Vec3 &position = {}, int parent = 0)
    {
        const int part = Qmi_CreateChildParts(parent), model = Qmi_CreateModel();
        Qmi_AddModel(part, model);
        Qmi_CreateShape(model, ShapeKind::Box);
        Qmi_SetPartsOffset(part, {.position = position});
        return part;
    }
    static int addWall(double y, double facingY, int region, int code, int element = 0, int opening = 99,
                       int parent = 0)
    {
        const int part = addPart({0, y, 0}, parent);
        editShape(Qmi_GetPartsModelIndex(part), 0, [&](ShapeData &shape) {
            shape.blocks[300] = packed(0, 0, region, element, 0, 0);
            shape.blocks[301] = packed(56, 0, 0, 0, 0.0, facingY, 0.0, 0, code, 1, 0, 0, opening);
        });
        return part;
    }
    static quint32 option(int part)
    {
        quint32 word = 0;
        Qmi_GetShapeOption(Qmi_GetPartsModelIndex(part), 0, word);
        return word;
    }
    static void lookFrom(double y)
    {
        View view;
        view.eye = {0, y, 0};
        view.direction = {0, y > 0 ? -1 : 1, 0};
        Qmi_SetView(0, 0, view);
    }

    Engine engine;
    EngineScope scope{engine};
};

constexpr quint32 Hidden = 0x1000000;

TEST_F(Blocks, CopiesLeaveTheTargetAloneWithoutASource)
{
    const int a = addPart(), b = addPart();
    Qmi_SetPartsExtendBlockDataEx(b, 321, "old");
    EXPECT_EQ(copyPartsExtendBlockDataEx(321, a, b), 0);
    EXPECT_FALSE(copyExPartsInfoHeadToParts(b));
    EXPECT_EQ(ReadPartsExtendBlock(b, 321), "old");

    EXPECT_EQ(copyPartsExtendBlockDataEx(321, b, a), 3);
    EXPECT_TRUE(copyExPartsInfoToHeadEx(a, 321));
    Qmi_SetPartsExtendBlockDataEx(a, 321, "other");
    EXPECT_TRUE(copyExPartsInfoHeadToParts(a));
    EXPECT_EQ(ReadPartsExtendBlock(a, 321), "old");
}

TEST_F(Blocks, PartsInformationKeepsItsLayoutAndFallsBackOnTheAttributes)
{
    const int part = addPart();
    EXPECT_FALSE(SetExtendPartsInfo(part, {}));
    EXPECT_FALSE(ReadExtendPartsInfo(part));
    ASSERT_TRUE(SetExtendPartsInfo(part, {u""_s, u"a"_s, u"机"_s}));
    EXPECT_EQ(ReadPartsExtendBlock(part, 321).toHex(), "010000001a000000"
                                                       "0100000000"
                                                       "020000006100"
                                                       "030000008af700");

    const int attribute = Qmi_CreateAttribute();
    Qmi_SetAttribute(attribute, {u"椅子"_s, {}, {}, {}}, true);
    Qmi_AddAttribute(Qmi_GetPartsModelIndex(part), attribute);
    Qmi_SetPartsExtendBlockDataEx(part, 322, packed(1, 0, 2.5).leftJustified(232, '\0'));
    const ExtendPartsInfo info = ReadExtendPartsInfo(part).value();
    EXPECT_EQ(GetExtendPartsInfo(info, 3), u"机"_s);
    EXPECT_EQ(GetExtendPartsInfo(info, 1), u""_s);
    EXPECT_EQ(GetExtendPartsInfoVar(info, 1), u"椅子"_s);
    EXPECT_EQ(GetExtendPartsInfo(info, PartsAttributeId(322, 2)), u"2.500000"_s);
    EXPECT_EQ(GetExtendPartsInfoVar(info, PartsAttributeId(322, 1)), 1);
}

TEST_F(Blocks, BlocksThatAreCutShortCountAsAbsent)
{
    const QByteArray view = packed(0, 1.f, 2.f, 3.f, 0.f, 1.f, 0.f, 50.f, 0.f, 900.f, quint16(3)) + "LDK";
    Qmi_SetPartsExtendBlockDataEx(0, 307, view);
    EXPECT_EQ(GetPartsView(0), (View{{1, 2, 3}, {0, 1, 0}, 50, 0, 900, u"LDK"_s}));
    Qmi_SetPartsExtendBlockDataEx(0, 307, view.chopped(1));
    EXPECT_FALSE(GetPartsView(0));

    SetExtendSunnyInfo({5, 2, 36000});
    EXPECT_EQ(ReadPartsExtendBlock(0, 332), packed(1, 20, 5, 2, 36000));
    EXPECT_EQ(GetExtendSunnyInfo(), (SunnyInfo{5, 2, 36000}));
    Qmi_SetPartsExtendBlockDataEx(0, 332, packed(1, 20, 5, 2));
    EXPECT_FALSE(GetExtendSunnyInfo());

    for (const int count : {-8, 1 << 30}) {
        Qmi_SetPartsExtendBlockDataEx(0, 321, packed(1, 100, count, 0));
        EXPECT_FALSE(ReadExtendPartsInfo(0));
    }
}

TEST_F(Blocks, TheBackgroundPictureComesBackInsideTheFolderWhateverItsName)
{
    const QTemporaryDir from, to;
    replaceFile(from.filePath(u"庭.qbp"_s), "picture");
    ASSERT_TRUE(SetExtendBackImage(from.filePath(u"庭.qbp"_s)));
    EXPECT_FALSE(SetExtendBackImage(from.filePath(u"missing"_s)));
    EXPECT_EQ(ReadPartsExtendBlock(0, 340).size(), 6 + 7 + 17);
    EXPECT_EQ(GetExtendBackImage(to.path()), to.filePath(u"庭.qbp"_s));
    EXPECT_EQ(QFileInfo(to.filePath(u"庭.qbp"_s)).size(), 7);

    const std::pair<QString, QString> names[] = {
        {u"../up"_s, to.filePath(u"up"_s)}, {u"..\\..\\up"_s, to.filePath(u"up"_s)}, {u".."_s, {}}, {u"a/"_s, {}}};
    for (const auto &[stored, path] : names) {
        Qmi_SetPartsExtendBlockDataEx(0, 340, PackedWriter().countedText(stored).counted("x").block());
        EXPECT_EQ(GetExtendBackImage(to.path()), path);
    }
}

TEST_F(Blocks, BitOperationsTouchOnlyTheMask)
{
    const int part = addPart(), child = addPart({}, part);
    using enum BitOperation;
    for (const auto &[operation, result] :
         {std::pair{Assign, 0b11010u}, {Set, 0b11110u}, {Clear, 0b10100u}, {Keep, 0b11000u}, {Toggle, 0b10110u}}) {
        Qmi_SetShapeOption(Qmi_GetPartsModelIndex(child), 0, 0b11100);
        EXPECT_EQ(SetShapeAttributes(part, -1, 0b101010, operation, 0b1111, true), 2);
        EXPECT_EQ(option(child), result) << int(operation);
    }
    EXPECT_EQ(SetShapeAttributes(part, 1, 1, Set, 1, false), 0);
    EXPECT_EQ(SetShapeAttributes(-1, -1, 1, Set, 1, true), 0);
}

TEST_F(Blocks, WallsBetweenEyeAndRoomAreMarkedWithTheirWindows)
{
    const int outside = addWall(-2000, -1, -1, 0, 0, 7), lining = addWall(-1900, 1, 3, -1),
              back = addWall(2000, 1, -1, 0);
    const int partition = addWall(0, 1, 3, 4), fixed = addWall(-2000, -1, -1, 0, 12), plain = addPart();
    const int window = addPart(), glass = addPart({}, window);
    Qmi_SetPartsExtendBlockDataEx(window, 302, packed(7));
    const auto marked = [&](quint32 flags) {
        SetDispAttrToWalls(0, -1, Hidden, flags);
        std::vector<int> parts;
        std::ranges::copy_if(std::array{outside, lining, back, partition, fixed, plain, glass},
                             std::back_inserter(parts), [](int part) { return option(part) == Hidden; });
        return parts;
    };
    lookFrom(-9000);
    EXPECT_THAT(marked(0x10001), testing::ElementsAre(outside, lining, glass));
    lookFrom(9000);
    EXPECT_THAT(marked(0x10001), testing::ElementsAre(back));
    EXPECT_THAT(marked(0x100FF), testing::ElementsAre(outside, lining, back, partition, glass));
    EXPECT_THAT(marked(0xFFFFFFFF), testing::IsEmpty());
}

TEST_F(Blocks, WallsOfATurnedHouseFaceTheWayTheyAreTurned)
{
    const int house = Qmi_CreateChildParts(0);
    const int front = addWall(-2000, -1, -1, 0, 0, 99, house), back = addWall(2000, 1, -1, 0, 0, 99, house);
    Qmi_SetPartsOffset(house, {.rotation = {0, 0, 180}});
    lookFrom(-9000);
    SetDispAttrToWalls(0, -1, Hidden, FacingWalls);
    EXPECT_EQ(option(front), 0u);
    EXPECT_EQ(option(back), Hidden);
}

} // namespace
