/*
 * Checks scene scripts by writing scenes and reading them back in both forms. fullScene supplies a
 * scene with many kinds of content for the round trip and for the damage test, while sceneOf wraps
 * a single root for the small cases. The other tests pin down the exact output of a default scene,
 * the texts of faults with their paths, and what a failed save leaves on disk.
 */
#include "engine/script/scenescript.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace
{
RXScene sceneOf(RXFrame root)
{
    RXScene scene;
    scene.SetRoot(std::move(root));
    return scene;
}

/// One of everything that a script can hold.
RXScene fullScene()
{
    const auto mesh = std::make_shared<engine::SurfaceMesh>(
        engine::SurfaceMesh{.vertices = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}},
                            .corners = {0, 1, 2, 3},
                            .ends = {4},
                            .groups = {2},
                            .inner = {false, true, false, false},
                            .textureCoordinates = {{0, 0}, {1, 0}, {1, 1}, {0, 0.5}}});
    const Section section{{{-1, -1}, true}, {{1, -1}, false}, {{0, 1}, false}};
    RXFrame part(u"家\n二階"_s);
    part.placement = {{1, 2, 3}, {10, 20, 240}, {1, 2, 0.5}};
    // Each shape is named after the index of its alternative, so the two sweeps share a name; the
    // round trip has to cope with that.
    for (const ShapeParameters &parameters : std::initializer_list<ShapeParameters>{
             PolyhedronParameter{{true, true}, mesh}, SphereParameter{3, 4, 80, -70, 10, 20, false}, BoxParameter(),
             CylinderParameter{0.5, 5, 1, 2, false}, PoleParameter{0.25, 6, false},
             RingParameter{0.75, 3, 4, 5, 6, 7, 8, false}, RevolveParameter{9, 1, 2, false, false, section},
             PullParameter{true, section}, SweepParameter{false, {{{0, 0, 0}, true}, {{0, 0, 9}, false}}, section},
             SweepParameter{false, {{{0, 0, 0}}, {{0, 9, 0}}}, section, {1, 0, 0}, {0, 0, 0}}, // of an older script
             WallParameter{2, 0.5, 0.25, 0.125, 0.75, false, true}, RoofParameter{1, 0.5, 0.25, 0.125, true}}) {
        RXPrimitiveShape shape;
        shape.name = u"形状%1"_s.arg(parameters.index());
        shape.parameters = parameters;
        part.AddShape(shape);
    }
    // Place 0 is the picture added to the scene further down. Setting the place checks nothing, so
    // the order does not matter as long as the texture is there before writing.
    part.shapes[0].texture = 0;
    // D takes the corners' own coordinates, which the mesh of this first shape brings along.
    part.shapes[0].wrap.mapping = 'D';
    part.shapes[1].texture = 0;
    part.shapes[1].wrap = {'C', 'Z', 'L', 100, 200, 'N', 'B', 'Y', 45, 5, 6, {{3, "x"}}};
    part.shapes[2].AddPartialWrap({{}, u"木.bmp"_s, 4});
    part.shapes[2].locks[0] = 2;
    part.shapes[2].blocks[300] = "floor plan";
    part.shown = false;
    part.layer = true;
    part.locks[2] = 0;
    // 65535 is the largest value that fits the quint16 entries.
    part.lists[1] = {7, 65535};
    part.gridLines[1] = {1.5, 2.5};
    part.workId = 0x10000009;
    part.workFlags = 8;
    part.tcdn = 3;
    part.ptpl = -4;
    // Zero, high bytes and a known length: without the 4 the array would end before its last byte.
    part.blocks[302] = QByteArray("\x01\xAB\xFF\0", 4);
    part.environmentMap = 0;
    part.action = RXActionUnit{2, 5, {{0, {}}, {2.5, {{1, 2, 3}, {0, 0, 90}, {1, 1, 1}}}}, {u"door.wav"_s, {}, {}, {}}};
    part.AddChild(RXFrame(u"子"_s));

    // The scene gets a copy of part, so changes to part after this line would not reach it.
    RXScene scene = sceneOf(part);
    scene.unit = 0;
    scene.AddPart(RXFrame(u"外構"_s));
    // The empty names here and below make the Add functions number the entries, which the round
    // trip checks with 新規光源1.
    scene.AddColor({{}, {1, 2, 3}, {4, 5, 6}, {7, 8, 9}, {10, 11, 12}, 13, 14, {{300, "color"}}});
    scene.AddTexture({u"木.bmp"_s, "picture", "material"});
    scene.AddLight({{}, true, 2, QByteArray(84, 'L')});
    scene.viewWidth = 100;
    scene.AddView({{}, {1, 2, 3}, {0, 1, 0}, 0, 5, 6000});
    scene.AddBack({1, 10, 20, 30, 2, u"空.jpg"_s, "sky"});
    scene.AddLead({{}, 1, {{{}, 2.25}, {{}, 1}}});
    scene.AddSensor({{}, {1, 2, 3}, {4, 5, 6}, 3});
    scene.gridLines[2] = {3000};
    scene.gridInterval = 910;
    // The middle thickness keeps its default of -1, so set and unset values stand side by side.
    scene.thicknesses[0] = scene.thicknesses[2] = 120;
    return scene;
}
} // namespace

TEST(SceneScript, DefaultSceneHasItsExactLinesAndBytes)
{
    const RXScene scene = sceneOf(RXFrame(u"R"_s));
    // "1 R" is the name with its length in front. The six zeros and three ones are the placement:
    // position and rotation at 0, size at 1.
    EXPECT_EQ(scene.Write(false),
              "9\r\nSHAP\r\nUNIT\r\n2\r\nPART\r\n1 R\r\n" + QByteArray("0.000000\r\n").repeated(6) +
                  QByteArray("1.000000\r\n").repeated(3) +
                  "PMID\r\n0\r\n0\r\nTCDN\r\n0\r\nPTPL\r\n0\r\nENVM\r\n0\r\n-1\r\n0\r\n0\r\n0\r\n0\r\n"
                  "ENVM\r\n0\r\n-1\r\n0\r\n0\r\nEXIT\r\n");
    // The 21 bytes are 9 in four bytes, two tags, the unit in two bytes, another tag, the length
    // of the name in two bytes and its one letter. The count is needed because of the zeros among
    // them.
    EXPECT_TRUE(scene.Write(true)->startsWith(QByteArray("\x09\0\0\0SHAPUNIT\x02\0PART\x01\0R", 21)));
}

TEST(SceneScript, EverythingComesBackFromBothForms)
{
    const RXScene scene = fullScene();
    for (const bool binary : {false, true}) {
        const std::optional<QByteArray> script = scene.Write(binary);
        ASSERT_TRUE(script);
        EXPECT_TRUE(isScript(*script));
        QString fault;
        const std::optional<RXScene> read = readScript(*script, &fault);
        ASSERT_TRUE(read) << fault.toStdString();
        // The scenes are compared through their binary scripts. Decimals lost in the text form
        // would show here, so the numbers in fullScene must get by with six.
        EXPECT_EQ(read->Write(true), scene.Write(true));
        EXPECT_EQ(read->root->name, u"家\n二階"_s);
        EXPECT_EQ(read->lights[0].name, u"新規光源1"_s);
        EXPECT_EQ(read->root->blocks.at(302), QByteArray("\x01\xAB\xFF\0", 4));
    }
    const QByteArray text = *scene.Write(false);
    EXPECT_TRUE(text.contains("\r\nDVBL\r\n302\r\n4\r\n01ABFF00\r\n"));
    // The name of the root contains a line end. It still reads because its length counts that as
    // one byte, whichever line ends the script has.
    EXPECT_TRUE(readScript(QByteArray(text).replace("\r\n", "\n"))) << "line ends of one byte";
}

TEST(SceneScript, RefusesToWriteWhatNobodyCouldRead)
{
    RXPull pull;
    pull.name = u"001"_s;
    RXFrame letter(u"A"_s), root(u"３Ｄ文字"_s);
    letter.AddShape(pull);
    root.AddChild(letter);

    RXFrame wrapped(u"B"_s);
    // letter already holds its own copy of pull, so its shape 001 stays without a section, while
    // wrapped gets one and fails later, at the texture name.
    pull.AddVertex(0, 0, false);
    pull.AddPartialWrap({});
    wrapped.AddShape(pull);

    RXScene lights = sceneOf(RXFrame());
    // resize goes past AddLight and leaves the lights without name or record. 17 is one more than
    // a scene may have, and the 16 written at the end show that the number alone was at fault.
    lights.lights.resize(17);

    const std::pair<RXScene, QString> cases[] = {
        {sceneOf(root), u"断面パラメータが未設定-> 001-> A-> ３Ｄ文字-> パーツセクション-> シーン"_s},
        {sceneOf(wrapped), u"テクスチャファイル名が未設定-> 001-> B-> パーツセクション-> シーン"_s},
        {RXScene(), u"ルートのパーツ階層がない-> パーツセクション-> シーン"_s},
        {lights, u"光源の数が多すぎる-> シーン"_s},
    };
    for (const auto &[scene, expected] : cases) {
        QString fault;
        EXPECT_FALSE(scene.Write(false, &fault));
        EXPECT_EQ(fault, expected);
    }
    lights.lights.resize(16);
    EXPECT_TRUE(lights.Write(false));
}

TEST(SceneScript, FailedSaveLeavesTheOldFileAndALog)
{
    QTemporaryDir folder;
    // The log is written under a bare name, so the current folder decides where it lands; the
    // script's relative path follows it as well.
    QDir::setCurrent(folder.path());
    RXScene scene = sceneOf(RXFrame(u"R"_s));
    ASSERT_TRUE(scene.Save(u"a.rxs"_s, false));
    // Without a root Write fails before the file is replaced, so the script of the first save must
    // still be readable.
    scene.root.reset();
    scene.errorLog = true;
    EXPECT_FALSE(scene.Save(u"a.rxs"_s, false));
    EXPECT_TRUE(QFile::exists(u"ScriptErr.log"_s));
    QFile file(u"a.rxs"_s);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_TRUE(readScript(file.readAll()));
    scene.SetRoot(RXFrame());
    EXPECT_TRUE(scene.Save(u"a.rxs"_s, true));
    // errorLog is still on, yet a save that succeeds removes the old log and writes none.
    EXPECT_FALSE(QFile::exists(u"ScriptErr.log"_s));
}

TEST(SceneScript, DamagedScriptsAreRefusedWithThePlace)
{
    for (const bool binary : {false, true}) {
        const QByteArray script = *fullScene().Write(binary);
        // Stops short of the end because a text that lacks only its last CR LF still reads. Length
        // 0 covers empty input.
        for (qsizetype length = 0; length < script.size() - 8; length += 7)
            ASSERT_FALSE(readScript(script.first(length))) << length;
        for (qsizetype i = 0; i < script.size(); ++i) { // any result will do, but no crash
            QByteArray damaged = script;
            // Flips one bit in each byte, moving on by one bit each time: bit 0 of byte 0, bit 1
            // of byte 9. In the text form the first flip turns the digit 9 into 8, so the text is
            // then read as binary.
            damaged[i] = char(damaged[i] ^ (1 << i % 8));
            readScript(damaged);
        }
    }
    QString fault;
    // CUBX is as long as CUBE, so only the kind of shape is wrong and the lines around it keep
    // their places.
    EXPECT_FALSE(readScript(fullScene().Write(false)->replace("CUBE", "CUBX"), &fault));
    // The line number is left open, since it shifts with the contents of fullScene. The name of
    // the root brings its line end into the message.
    EXPECT_THAT(
        fault.toStdString(),
        testing::MatchesRegex(u"[0-9]+行目: 形状の種類が不明-> 家\n二階-> パーツセクション-> シーン"_s.toStdString()));
}
