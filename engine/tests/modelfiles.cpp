/*
 * Packs scenes into model files, reads them back and compares the results, in memory as well as
 * through the engine's save and load calls. fullScene builds one richly filled scene on which four
 * of the five tests rest; fileOf reads packed bytes, and expectEqual reports differences table by
 * table with the help of Deep. Scene values sit behind pointers to const, so a test changes one by
 * copying it, altering the copy and setting it back in its table. The tests that go through the
 * engine need an EngineScope first, since the Qmi_ calls and scene() work on the engine that is
 * current.
 */
#include "engine/core/state.h"
#include "engine/data/shapekinds.h"
#include "engine/files/modelfile.h"
#include "engine/files/recordfields.h"
#include "engine/pictures.h"

#include <QBuffer>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace engine;
using namespace Qt::StringLiterals;

namespace
{
/// Compares values down to the last number, whatever they are made of.
struct Deep {
    // Two references are equal when both are null or when what they point to is equal. Comparing
    // the pointers would fail after a reload, as the values read are new objects.
    template <class T> static bool equal(const Ref<T> &a, const Ref<T> &b) { return a && b ? equal(*a, *b) : !a && !b; }
    template <class T> static bool equal(const std::vector<T> &a, const std::vector<T> &b) { return equalRange(a, b); }
    template <class K, class T> static bool equal(const std::map<K, T> &a, const std::map<K, T> &b)
    {
        return equalRange(a, b);
    }
    template <class K, class T> static bool equal(const std::pair<K, T> &a, const std::pair<K, T> &b)
    {
        return a.first == b.first && equal(a.second, b.second);
    }
    // The index of the variant is compared before the visit, because std::get would throw if b
    // held another alternative than a.
    static bool equal(const ShapeBody &a, const ShapeBody &b)
    {
        return a.kind == b.kind && a.size == b.size && a.parameters.index() == b.parameters.index() &&
               std::visit([&](const auto &x) { return equal(x, std::get<std::decay_t<decltype(x)>>(b.parameters)); },
                          a.parameters);
    }
    static bool equal(const PolyhedronParameter &a, const PolyhedronParameter &b)
    {
        return a.flags == b.flags && equal(a.mesh, b.mesh);
    }
    // A box has no parameters of its own to differ in; its size has already been compared in the
    // ShapeBody.
    static bool equal(const BoxParameter &, const BoxParameter &) { return true; }
    static bool equal(const Picture &a, const Picture &b) { return a.name == b.name && a.file == b.file; }
    static bool equal(const TextureUse &a, const TextureUse &b)
    {
        return a.texture == b.texture && equal(a.coordinates, b.coordinates);
    }
    // The casts pick the overload for TextureUse. Without them the call would choose this very
    // function again and never end.
    static bool equal(const FaceLook &a, const FaceLook &b)
    {
        return a.color == b.color && equal(static_cast<const TextureUse &>(a), static_cast<const TextureUse &>(b));
    }
    static bool equal(const LeadKey &a, const LeadKey &b) { return a.camera == b.camera && a.duration == b.duration; }
    // Takes whatever has no overload of its own: arrays go element by element, types with fields()
    // go field by field, and the rest uses ==. Numbers are therefore compared exactly, without a
    // tolerance, so a value that loses its last bits on the way through the file counts as
    // different.
    template <class T> static bool equal(const T &a, const T &b)
    {
        if constexpr (std::is_array_v<T>)
            return equalRange(a, b);
        else if constexpr (HasFields<T>)
            return std::apply(
                [&](const auto &...x) {
                    // Both tuples come from the same type and so have the same length, which lets
                    // the two packs expand side by side. The fold stops at the first field that
                    // differs.
                    return std::apply([&](const auto &...y) { return (equal(x, y) && ...); }, fields(b));
                },
                fields(a));
        else
            return a == b;
    }
    // Passing both ends to std::equal makes ranges of different length unequal instead of reading
    // past the shorter one. Maps come through here as well, as key and value pairs in key order.
    static bool equalRange(const auto &a, const auto &b)
    {
        return std::equal(std::begin(a), std::end(a), std::begin(b), std::end(b),
                          [](const auto &x, const auto &y) { return equal(x, y); });
    }
};
template <class T> void expectEqual(const Table<T> &a, const Table<T> &b, const char *name)
{
    // Runs to the larger of the two sizes, so that an entry that only one table has is noticed
    // too.
    for (int i = 0; i < std::max(a.size(), b.size()); ++i)
        EXPECT_TRUE(Deep::equal(a.ref(i), b.ref(i))) << name << " " << i;
}
// Compares all but the part switches, which the round trip test checks for itself. Models are not
// left to Deep as a whole, because the ids of their shapes may differ.
void expectEqual(const SceneData &a, const SceneData &b)
{
    expectEqual(a.parts, b.parts, "part");
    expectEqual(a.attributes, b.attributes, "attribute");
    expectEqual(a.colors, b.colors, "colour");
    expectEqual(a.textures, b.textures, "texture");
    expectEqual(a.lights, b.lights, "light");
    expectEqual(a.viewpoints, b.viewpoints, "viewpoint");
    expectEqual(a.leads, b.leads, "path");
    EXPECT_TRUE(Deep::equal(a.document, b.document));
    for (int i = 0; i < a.models.size(); ++i) {
        const ModelData *one = a.models.get(i), *other = b.models.get(i);
        // An assertion rather than an expectation: it leaves the function, and the lines below
        // dereference both pointers once one of them is known to be set. The count of shapes is
        // asserted for the same reason, before the loop indexes both lists.
        ASSERT_EQ(!one, !other);
        if (!one)
            continue;
        ASSERT_EQ(one->shapes.size(), other->shapes.size());
        for (size_t s = 0; s < one->shapes.size(); ++s) {
            ShapeData shape = *one->shapes[s];
            // The copy takes over the id of its counterpart, so that the comparison covers the
            // rest of the shape but not the id.
            shape.id = other->shapes[s]->id;
            EXPECT_TRUE(Deep::equal(shape, *other->shapes[s])) << "shape " << s;
        }
        EXPECT_TRUE(one->name == other->name && one->attribute == other->attribute &&
                    Deep::equal(one->motion, other->motion));
    }
}

template <class T> Ref<T> ref(T value) { return std::make_shared<const T>(std::move(value)); }

QByteArray samplePicture(QColor color)
{
    QImage image(40, 30, QImage::Format_RGB888);
    image.fill(color);
    return bitmapFile(image);
}

/// A scene with one of everything that a file keeps.
SceneData fullScene()
{
    // The slots filled below are chosen with gaps, such as lights from 1 and leads from 2, so
    // numbers that were closed up on the way through the file would show. References between the
    // tables are plain slot numbers.
    SceneData scene = newScene();
    ColorRecord record;
    record.base = {0.1, 0.2, 0.3};
    record.opacity = 0.35;
    record.mirrorFlag = 1;
    // The name holds a bar and a character that takes two UTF-16 units, so a name that is split or
    // cut inside a character does not come back equal.
    scene.colors.set(1, ref(ColorData{u"赤|🎨"_s, record, {{300, "material"}}}));

    TextureData wood;
    wood.name = u"木目.bmp"_s;
    wood.picture = std::make_shared<const Picture>(wood.name, samplePicture(Qt::red));
    wood.mapping = {5, 1, 250, 300, 3, 2, 90};
    wood.offset = {12, 13};
    wood.surface = {2, 0.5, 1.33, 0.25};
    wood.specular = {0.3, 0.4, 0.5};
    wood.emission = {0, 0.1, 0};
    wood.highlight = 0.7;
    wood.bumpKind = 2;
    wood.bumpValue = 0.125;
    wood.blocks = {{300, "wood"}};
    scene.textures.set(0, ref(wood));

    SurfaceMesh mesh;
    mesh.vertices = {{0, 0, 0}, {100.1, 0, 0}, {100, 100, 0}, {0, 100, 0}, {0, 0, 50}};
    // One face with four corners and one with three make seven corners. The lists of inner edges
    // and of texture coordinates below therefore have seven entries each, one per corner and not
    // one per vertex, of which there are five.
    mesh.add({0, 1, 2, 3}, 0);
    mesh.add({0, 1, 4}, 1);
    mesh.inner = {false, true, false, false, false, false, true};
    mesh.textureCoordinates = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}, {0.3, 0}, {0, 0.5}};
    const Section section{{{-1, -1}, true}, {{1, -1}, false}, {{0, 1}, false}};
    // Twelve bodies, each kind paired with the parameter type that belongs to it; the plugin shape
    // carries a mesh as the polyhedron does. The test that loads a part counts these twelve
    // shapes, so a new row here needs a new number there.
    const std::pair<ShapeKind, ShapeParameters> bodies[] = {
        {ShapeKind::Polyhedron, PolyhedronParameter{{true, true}, ref(mesh)}},
        {ShapeKind::Sphere, SphereParameter{3, 4, 80, -70, 10, 20, false}},
        {ShapeKind::Box, BoxParameter()},
        {ShapeKind::Cylinder, CylinderParameter{0.5, 5, 1, 2, false}},
        {ShapeKind::Pole, PoleParameter{0.25, 6, false}},
        {ShapeKind::Ring, RingParameter{0.75, 3, 4, 5, 6, 7, 8, false}},
        {ShapeKind::Revolve, RevolveParameter{9, 1, 2, false, false, section}},
        {ShapeKind::Pull, PullParameter{false, section}},
        {ShapeKind::Sweep, SweepParameter{false, {{{0, 0, 0}, true}, {{0, 0, 9}, false}}, section}},
        {ShapeKind::Wall, WallParameter{2, 0.5, 0.25, 0.125, 0.75, false, true}},
        {ShapeKind::Roof, RoofParameter{1, 0.5, 0.25, 0.125, true}},
        {ShapeKind::Plugin, PolyhedronParameter{{}, ref(mesh)}},
    };
    ModelData model;
    model.name = u"インスタンスグループ1"_s;
    std::vector<ShapeData> shapes;
    for (const auto &[kind, parameters] : bodies) {
        ShapeData &shape = shapes.emplace_back();
        shape.name = u"形状 %1"_s.arg(int(kind));
        shape.placement = {{1.1, 2, 3}, {0, 0, 240}, {1000, 2000, 3000}};
        // A roof takes the scale of its placement as its size, the other kinds 1, 2, 3. Kinds for
        // which dependsOnSize is false get 1 in every direction instead.
        const Vec3 size = kind == ShapeKind::Roof ? shape.placement.scale : Vec3(1, 2, 3);
        shape.body = std::make_shared<const ShapeBody>(kind, parameters, dependsOnSize(kind) ? size : Vec3(1));
        // Spreads the colours over -1, 0 and 1: a kind with the number 5 leaves the remainder 2
        // and gets colour 1.
        shape.color = int(kind) % 3 - 1;
    }
    // The second row of the table, the sphere, takes the optional fields. The reference points
    // into the vector, so nothing may be added to shapes while it is in use.
    ShapeData &textured = shapes[1];
    // The highest of the 32 bits is set, which shows whether the value survives without being cut
    // or changed in sign.
    textured.option = 0xFE000001;
    textured.texture = {0, ref(TextureCoordinates{true, true, {{0, 1}, {2, 3.3}}, {}, {}, {}, {2, 3}})};
    textured.faceLooks[1] = {
        {0, ref(TextureCoordinates{
                false, false, {}, wood.mapping, {1, 2}, PartTarget{glm::dmat4(2), {{0, 0, 0}, {1, 2, 3}}}, {1, 1}})}};
    textured.faceLooks[2].color = 1;
    // The entry for 3 holds nothing but defaults. It still has to come back, as maps with a
    // different number of entries are unequal.
    textured.solidLooks = {{2, {{0, {}}, 1}}, {3, {}}};
    textured.locks[1] = 4;
    textured.plugin = ref(PluginData{{3, u"３Ｄ文字"_s, u"text3d"_s}, "parameters"});
    textured.anchorUrl = u"http://example.jp"_s;
    textured.inlineNumber = 4;
    textured.blocks = {{301, "wall"}};
    for (const ShapeData &shape : shapes)
        model.shapes.push_back(ref(shape));
    model.motion = ref(MotionData{MotionEnd::ThereAndBack,
                                  7,
                                  {{0, {}, {}, {1, 1, 1}}, {1.5, {1, 2, 3}, {0, 0, 90}, {1, 1, 1}}},
                                  true,
                                  {u"a.wav"_s, {}, {}, u"d.wav"_s}});
    model.attribute = 0;
    scene.attributes.set(
        0, ref(AttributeData{true, {u"椅子"_s, u"X-1"_s, u"1000"_s, u"備考"_s}, true, u"メーカー"_s, {u"a.pdf"_s}}));
    scene.models.set(0, ref(model));

    PartData root;
    root.name = u"家"_s;
    root.children = {1, 3};
    root.blocks = {{332, "sun"}, {309, QByteArray(1000, 'x')}};
    // The length is given because the bytes end in zeros; without it the array would stop at the
    // first of them.
    root.headerBlocks = {{4, QByteArray("\x5F\x29\0\0", 4)}};
    scene.parts.set(0, ref(root));
    // Part 1 is the chair below the root, part 2 its child with the same model, and part 3 a
    // second child of the root. The route and the first sensor point to part 2, so both must
    // follow when the chair is loaded under new numbers. The lit part 3 lies outside the chair's
    // own branch.
    PartData chair;
    chair.parent = 0;
    chair.children = {2};
    chair.name = u"椅子"_s;
    chair.placement = {{1, 2, 3}, {0, 0, -120}, {1, 1, 0.3}};
    chair.model = 0;
    chair.visibleGroup = 2;
    chair.layer = true;
    chair.workId = 0x10000009;
    chair.workFlags = int(0xFA000008);
    chair.environmentMap = 0;
    chair.route = {2, 0};
    chair.sensors = {{u"感知"_s, {1, 2, 3}, {4, 5, 6}, SensorAction::Hide, 2}, {}};
    chair.poseTime = 1.25;
    chair.poseShown = true;
    chair.litParts = {3};
    chair.lightEffectLayer = 0;
    chair.wizard = ref(PluginData{{2, u"間取り"_s, {}}, "floor plan"});
    chair.anchorText = u"説明"_s;
    chair.inlineUrl = u"part.wrl"_s;
    chair.planSymbol = {{1, QByteArray(56, 's')}};
    chair.gridLines[2] = {100, 200};
    chair.tcdn = 1;
    chair.ptpl = 2;
    chair.scriptLists[0] = {3, 65535};
    chair.blocks = {{302, "id"}};
    chair.headerBlocks = {{320, "thumbnail"}};
    scene.parts.set(1, ref(chair));
    PartData copy;
    copy.parent = 1;
    copy.model = 0;
    scene.parts.set(2, ref(copy));
    PartData last;
    last.parent = 0;
    scene.parts.set(3, ref(last));
    // Only part 2 gets switches. For the other three the round trip test expects default ones from
    // the file.
    scene.switches.set(2, ref(PartSwitches{0, {0, 4, 7}}));

    scene.lights.set(
        1, ref(LightData{u"補助光源"_s,
                         {{1, 1, 1}, {}, {0, 0, -1}, {1, 2, 3}, 0.5, 90, 5, 6, 45, {1, 2, 3}, LightKind::Spot},
                         true,
                         3,
                         -1}));
    CameraData camera;
    camera.view = {{1, 2, 3}, {0, 1, 0}, 50, 5, 777, u"玄関"_s, 180};
    camera.angles = {270, -60, {9, 8, 7}, 50, 5, 777, {}};
    camera.anglesKnown = true;
    camera.projection = 1;
    camera.width = 4000;
    scene.viewpoints.set(0, ref(camera));
    scene.leads.set(2, ref(LeadData{1, {ref(LeadKey{camera, 2.5})}, {{1.5, 1}, {-1, -1}}, {{1, 0.5, true}}, {{2, 1}}}));
    DocumentData document = *scene.document;
    document.camera = camera;
    document.center = {1, 2, 3};
    document.unitFactor = 500;
    document.background = {1, 2, u"空.jpg"_s};
    document.backPicture = std::make_shared<const Picture>(u"空.jpg"_s, samplePicture(Qt::blue));
    document.gridLines[0] = {910};
    document.gridInterval = 455;
    document.thicknesses[1] = 120;
    scene.document = ref(document);
    return scene;
}

// The buffer works on the local copy of the bytes and does not own it, so the whole reading has to
// be over before this function returns.
SceneFile fileOf(QByteArray bytes)
{
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    return readModelFile(buffer);
}
// Shared by the calls of packModelFile, so that two packings of the same scene can be compared
// byte for byte.
const QImage picture(200, 150, QImage::Format_RGB888);
} // namespace

TEST(ModelFiles, ASweepOfAnOlderFileKeepsTheWayItStood)
{
    const SweepParameter rail{true, {{{0, 0, 0}}, {{9, 0, 0}}}, {{{-1, -1}}, {{1, -1}}, {{0, 1}}}};
    RecordWriter file;
    file.begin("BODY");
    // Writes only these three fields, so the record ends before SweepParameter is complete, as a
    // shorter one from an older file would.
    file(rail.closed, rail.path, rail.section);
    file.end();
    QByteArrayView bytes = file.bytes();
    SweepParameter read;
    Record::take(bytes)(read);
    EXPECT_EQ(read.path, rail.path);
    EXPECT_FALSE(read.standsUpright());
    // The box is measured in units of the size, hence the factor 100, the third size. The sweep
    // from the short record stands 40 high, the first size, and the one made here 300, the second.
    const auto heightOf = [](const SweepParameter &sweep) {
        const Box3 box = ShapeBody(ShapeKind::Sweep, sweep, {40, 300, 100}).surface().box;
        return (box.max.z - box.min.z) * 100;
    };
    EXPECT_NEAR(heightOf(read), 40, 1e-6);
    EXPECT_NEAR(heightOf(rail), 300, 1e-6);
}

TEST(ModelFiles, WhatAFaceOfAnOlderFileWearsAsAPictureOfOneColourIsAColour)
{
    SceneData scene = fullScene();
    QImage plain(8, 8, QImage::Format_RGB888), spotted(8, 8, QImage::Format_RGB888);
    plain.fill(Qt::red);
    spotted.fill(Qt::red);
    spotted.setPixelColor(5, 5, Qt::blue);
    ShapeData shape = *scene.models.get(0)->shapes[0];
    // Texture 1 is red throughout, texture 2 has a single blue pixel. Each is worn by the face of
    // the same number, so one reading shows both outcomes.
    for (const auto &[number, image] : {std::pair(1, plain), {2, spotted}}) {
        TextureData texture;
        texture.name = u"赤.bmp"_s;
        texture.picture = std::make_shared<const Picture>(texture.name, bitmapFile(image));
        texture.surface = {1, 0.5, 1, 0};
        scene.textures.set(number, ref(texture));
        shape.faceLooks[number] = {{number, {}}};
    }
    ModelData model = *scene.models.get(0);
    model.shapes[0] = ref(shape);
    scene.models.set(0, ref(model));

    const SceneData read = fileOf(packModelFile(scene, 0, picture, {}, 0)).scene;
    const auto &looks = read.models.get(0)->shapes[0]->faceLooks;
    // The plain picture is gone from the face. In its place stands a colour named after the
    // picture without its ending, with the picture's red as base and an opacity of 0.5 from the
    // second surface value.
    EXPECT_EQ(looks.at(1).texture, -1);
    const ColorData *color = read.colors.get(looks.at(1).color);
    ASSERT_TRUE(color);
    EXPECT_EQ(color->name, u"赤"_s);
    EXPECT_EQ(color->record.base, (Color3{1, 0, 0}));
    EXPECT_EQ(color->record.opacity, 0.5);
    EXPECT_GE(looks.at(2).texture, 0) << "a picture";
}

TEST(ModelFiles, EverythingComesBackAndSavesTheSameAgain)
{
    const SceneData scene = fullScene();
    const QByteArray bytes = packModelFile(scene, 0, picture, u"覚え書き"_s, 2);
    const SceneFile file = fileOf(bytes);
    EXPECT_EQ(file.head.comment, u"覚え書き"_s);
    EXPECT_EQ(file.head.saveOption, 2);
    EXPECT_EQ(file.version, 13u);
    expectEqual(file.scene, scene);
    // Where the scene has no switches the file must still give an entry for the part, equal to the
    // default; the line below dereferences it for all four parts.
    for (int part = 0; part < 4; ++part) {
        const PartSwitches *kept = scene.switches.get(part);
        const PartSwitches expected = kept ? *kept : PartSwitches(), &read = *file.scene.switches.get(part);
        EXPECT_TRUE(read.display == expected.display && std::equal(read.locks, read.locks + 3, expected.locks)) << part;
    }
    // Packing what was read must give the identical bytes, which also catches differences that
    // expectEqual passes over.
    EXPECT_EQ(packModelFile(file.scene, 0, picture, u"覚え書き"_s, 2), bytes);
}

TEST(ModelFiles, APartComesWithAllItNeedsAndGoesWithTheUndoStep)
{
    QTemporaryDir folder;
    const QString path = folder.filePath(u"椅子.rxm"_s);
    Engine source;
    const EngineScope scope(source);
    source.state().open(fullScene());
    ASSERT_EQ(Qmi_SaveFile(1, path, {u"一脚"_s, {}, 1}), 0);

    Engine target;
    // From here on the Qmi_ calls and scene() mean the empty target, while the source stays alive
    // behind it.
    const EngineScope inTarget(target);
    const SceneData before = scene();
    Qmi_BeginRecord(21, u"パーツ配置"_s);
    LoadInfo info;
    const int part = Qmi_LoadFile(0, path, &info);
    ASSERT_GT(part, 0);
    EXPECT_EQ(info.name, u"椅子"_s);
    EXPECT_EQ(info.comment, u"一脚"_s);
    EXPECT_EQ(info.saveOption, 1);
    const PartData chair = *scene().parts.get(part);
    EXPECT_EQ(chair.headerBlocks.at(320), "thumbnail");
    EXPECT_EQ(chair.children.size(), 1u);
    EXPECT_EQ(scene().models.get(chair.model)->shapes.size(), 12u);
    // In the source the target was part 2. The loaded child has a number of its own, and the
    // sensor has to name that one.
    EXPECT_EQ(chair.sensors[0].target, chair.children[0]);
    EXPECT_EQ(scene().viewpoints.next(0), -1) << "views stay in the file";

    // Loads the file once more, this time below the part just loaded. Both loads fall into the
    // record begun above, so cancelling it has to take both back.
    const int second = Qmi_LoadFile(part, path);
    EXPECT_EQ(scene().models.get(scene().parts.get(second)->model)->shapes[2]->color,
              scene().models.get(chair.model)->shapes[2]->color)
        << "equal colours are used again";
    Qmi_CancelRecord();
    expectEqual(scene(), before);
}

TEST(ModelFiles, ASceneFileBecomesTheSceneAndFailuresLeaveIt)
{
    QTemporaryDir folder;
    const QString path = folder.filePath(u"家.q3d"_s);
    Engine engine;
    const EngineScope scope(engine);
    engine.state().open(fullScene());
    ASSERT_EQ(Qmi_SaveFile(-1, path, {}), 0);
    Qmi_Initialize();
    ASSERT_EQ(Qmi_LoadFile(-1, path), 0);
    expectEqual(scene(), fullScene());
    EXPECT_EQ(Qmi_GetLastFileVersion(), 13);

    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    const QByteArray bytes = file.readAll();
    // Nothing, a text and a bare picture are files of the wrong kind. A file that lacks its last
    // byte is damaged, one whose version byte says 14 instead of 13 is too new, and bytes behind
    // the end do no harm.
    const struct {
        QByteArray content;
        int code;
    } cases[] = {
        {{}, FileWrongKind},
        {"no picture at all, just a text of some length", FileWrongKind},
        {samplePicture(Qt::red), FileWrongKind},
        {bytes.chopped(1), FileDamaged},
        {QByteArray(bytes).replace(90054 + 8, 1, "\x0E"), FileTooNew},
        {bytes + "something behind it", 0},
    };
    for (const auto &[content, code] : cases) {
        // Truncating does not move the position, so without the seek the content would land behind
        // a gap. The flush hands it to the system before the load opens the same path.
        file.resize(0);
        file.seek(0);
        file.write(content);
        file.flush();
        EXPECT_EQ(Qmi_LoadFile(-1, path), code);
        // Holds after every case: a failed load leaves the scene as it was, and the last one
        // brings the same scene again.
        expectEqual(scene(), fullScene());
    }
    EXPECT_EQ(Qmi_LoadFile(0, folder.filePath(u"missing.q3d"_s)), FileUnreadable);
}
