/*
 * Pairs samples of bytes with functions that read such bytes and put the result to work. Apart
 * from the material and the style, the samples start from one script with a bit of everything;
 * ofSampleScene() loads it into an engine of its own where a packed or written form is wanted. A
 * reader returns false for bytes it refuses, and a scene it accepts goes through used(), which
 * draws, queries and saves it. Readers work on the current engine, so a caller must have one in
 * scope before it runs them.
 */
#include "engine/fuzz/readers.h"

#include "engine/core/state.h"
#include "engine/files/meshcode.h"
#include "engine/files/modelfile.h"
#include "engine/files/renderfile.h"
#include "engine/lights/scenelights.h"
#include "engine/loadsave.h"
#include "engine/materialblock.h"
#include "engine/motion/poses.h"
#include "engine/pictures.h"
#include "engine/script/scenescript.h"
#include "platform/filecontent.h"

#include <QBuffer>
#include <QTemporaryFile>

using namespace engine;
using namespace Qt::StringLiterals;

namespace
{
QImage smallPicture()
{
    QImage picture(2, 2, QImage::Format_RGB888);
    picture.fill(Qt::red);
    return picture;
}

QByteArray materialBlock()
{
    MaterialBlock block = MaterialBlock::standard();
    block.setMapping({});
    block.setSurface({2, 0.5, 1.5, 0.25});
    block.setHighlight({}, {}, 0.5);
    return block.bytes();
}

/// One of everything.
QByteArray sampleScript(bool binary)
{
    const Section section{{{0, -1}, false}, {{1, -1}, true}, {{0.5, 0}, true}, {{1, 1}, false}, {{0, 1}, false}};
    // The two faces have 5 + 3 corners, hence the eight pairs at the end. The second face belongs
    // to another group and has one edge that is marked differently from the rest.
    const PolygonMesh mesh{{{0, 0, 0}, {2, 0, 0}, {1, 1, 0}, {2, 2, 0}, {0, 2, 1}},
                           {{{0, 1, 2, 3, 4}, {}, 0}, {{0, 4, 1}, {true, false, true}, 1}},
                           std::vector<Vec2>(8, {1, 2})};
    const ShapeParameters kinds[] = {
        PolyhedronParameter{{true, true}, std::make_shared<engine::SurfaceMesh>(engine::surfaceMesh(mesh))},
        SphereParameter{3, 4, 60, 0, 0, 90},
        BoxParameter(),
        CylinderParameter{0.5, 4, 0, 90},
        PoleParameter(),
        RingParameter{0.5, 3, 3, 0, 180, 0, 90},
        RevolveParameter{3, 0, 90, true, true, section},
        PullParameter{true, section},
        SweepParameter{true, {{{0, 0, 0}, true}, {{0, 1, 2}, true}, {{3, 0, 3}, false}}, section},
        WallParameter{2, 0.5, 0.5, 0.1, 0.1},
        RoofParameter{1, 0.2, 0.2, 0.1}};
    RXScene script;
    script.AddColor({});
    script.AddTexture({u"a.bmp"_s, bitmapFile(smallPicture()), materialBlock()});
    RXFrame part(u"家"_s), child;
    for (const ShapeParameters &parameters : kinds) {
        RXPrimitiveShape &shape = part.shapes.emplace_back();
        shape.parameters = parameters;
        // Both are places in the script's lists, where one colour and one texture were added
        // above.
        shape.color = shape.texture = 0;
        // The letters take turns with the kind of shape: the kind with index 6 gets 6 % 5 = 1,
        // which is 'S'.
        shape.wrap.mapping = "DSBCP"[parameters.index() % 5];
    }
    RXPartialWrap face;
    face.texture = u"a.bmp"_s;
    part.shapes[2].AddPartialWrap(face);
    part.shapes[2].blocks[300] = part.blocks[302] = "abcd";
    child.action = RXActionUnit{2, 2, {{0, {}}, {1, {{1, 0, 0}}}}, {}};
    child.environmentMap = 0;
    child.layer = true;
    part.AddChild(child);
    script.SetRoot(part);
    script.AddLight({{}, true, 0, packLight({})});
    script.AddView({});
    script.AddLead({{}, 0, {{{}, 1}, {{}, 1}}});
    script.AddSensor({});
    script.AddBack({1, 0, 0, 0, 1, u"b.bmp"_s, bitmapFile(smallPicture())});
    script.gridLines[0] = {1};
    // The result is taken without a test, so the sample must stay one that Write() accepts in both
    // forms.
    return *script.Write(binary);
}

/// Gives what `make` makes of a scene with one of everything.
template <class F> auto ofSampleScene(F &&make)
{
    // The scene lives in this engine, which is gone when the function returns. What `make` gives
    // must therefore own its data and not refer to the scene.
    Engine engine;
    const EngineScope scope(engine);
    // The script has to be loaded first, as the calls below address its parts by number.
    Qmi_LoadScriptFromMemory(-1, sampleScript(true));
    Qmi_addActionRoute(1, 2);
    Qmi_SetEnableActionView(1, true);
    Qmi_SetShapeHoldTCoord(Qmi_GetPartsModelIndex(1), 3);
    Qmi_CalcPartsTexture(1);
    Qmi_SetPathAction(2, Qmi_CreatePathAction(2), 0.5, 2);
    Qmi_SetWizardEx(1, {2, u"間取り"_s, {}}, "plan");
    Qmi_SetPartsExtendBlockDataEx(0, 332, "sun");
    return make();
}

QByteArray writtenBy(auto &&write)
{
    // The temporary file lends its name to the writer, which opens the path by itself. The content
    // is fetched before `place` goes out of scope and removes the file.
    QTemporaryFile place;
    place.open();
    write(place.fileName());
    return contentOf(place.fileName());
}

/// For readers that take a path.
bool asFile(const QByteArray &bytes, auto &&read)
{
    QTemporaryFile file;
    file.open();
    file.write(bytes);
    // Without this the bytes could still sit in the buffer of `file` when the reader opens the
    // path.
    file.flush();
    return read(file.fileName());
}

/// What the program does with a scene that it has opened. Saved again, the scene must be readable.
bool used(int result)
{
    if (result < 0)
        return false;
    const SceneData &now = scene();
    for (int model = now.models.next(0); model >= 0; model = now.models.next(model + 1))
        for (const Ref<ShapeData> &shape : now.models.get(model)->shapes)
            drawMesh(*shape);
    // The numbers of parts, actions and sensors below are fixed, whatever the scene contains, so
    // these calls also meet scenes that lack them.
    Box3 box;
    View view;
    Qmi_GetPartsBoundary(0, BoxFrame::Own, box);
    Qmi_CheckSensor(0, {0, 0, 0}, false);
    Qmi_GetViewByTime(2, 0.7, view);
    Qmi_DealWithPathAction(2, 0.7);
    Qmi_SetDisplayTime(3);
    currentPoses();
    // The scene is saved straight into the byte array of the closed buffer, which is opened for
    // reading afterwards.
    QBuffer again;
    Qmi_SaveFileToMemory(0, again.buffer());
    again.open(QIODevice::ReadOnly);
    // A FileFault from here is not turned into a refusal, because the callers run used() outside
    // unlessRefused(). It gets out and so shows that a scene was saved in a form that cannot be
    // read.
    readModelFile(again);
    return true;
}

bool unlessRefused(auto &&read)
{
    // A FileFault alone counts as a refusal; any other exception passes through to the caller.
    try {
        read();
        return true;
    } catch (const FileFault &) {
        return false;
    }
}

// The bytes come by value because QBuffer works on an array that it may change and that must
// outlive it.
bool readModel(QByteArray bytes)
{
    QBuffer device(&bytes);
    device.open(QIODevice::ReadOnly);
    SceneFile file;
    return unlessRefused([&] { file = readModelFile(device); }) && used(Qmi_TakeFile(-1, std::move(file), {}));
}

/// The sample with other bytes in its first section of a name, so that they may grow and shrink.
Reader sectionReader(const char *name)
{
    // Packed at the first call and shared by the readers of all sections. The functions below use
    // it long after this call, which its static lifetime allows.
    static const std::vector<FileSection> sample =
        ofSampleScene([] { return packScene(scene(), contentsOf(scene(), 0), {}, 3); });
    // The name must occur in the sample, since both functions use the place without checking it.
    const auto place =
        std::find_if(sample.begin(), sample.end(), [&](const FileSection &s) { return s.name == name; }) -
        sample.begin();
    return {name, [=] { return sample[place].data; },
            [=](const QByteArray &bytes) {
                // The change is made to a copy, so each run starts from the same sections. The
                // container is packed anew around them and set behind a bitmap, which gives a
                // whole model file for readModel().
                std::vector<FileSection> sections = sample;
                sections[place].data = bytes;
                return readModel(bitmapFile(smallPicture()) + packContainer(ModelContainer, sections));
            }};
}

QByteArray sampleModel()
{
    return ofSampleScene([] { return packModelFile(scene(), 0, smallPicture(), u"メモ"_s, 3); });
}

bool readHead(const QString &path)
{
    PictureSize size;
    QString text;
    AttributeText attribute;
    Qmi_GetFileComment(path, text);
    Qmi_GetFileAttribute(path, text, attribute);
    // The comment and the attribute are read for the sake of reading them; the answer depends on
    // the last two calls, the second of which runs only if the size could be read.
    return Qmi_GetBmpSize(path, size) == 0 && Qmi_OpenExtendBlock(path);
}

bool readMaterial(const QString &path)
{
    // Opening the file decides about the result. The calls after it merely exercise what was
    // opened.
    const std::optional<QtbFile> file = OpenQTB(path);
    if (!file)
        return false;
    ColorRecord color;
    QString text;
    Qmi_LoadColorFile(path, color, text);
    Qmi_QTBGetAttributeData(*file, u"金額"_s, text);
    UpdateQtmColorData(color, text, GetQtmData(*file));
    UpdateQtmTextureData(Qmi_CreateTexture(path), GetQtmData(*file));
    return true;
}

bool readRender(QByteArray bytes)
{
    QBuffer device(&bytes);
    device.open(QIODevice::ReadOnly);
    return unlessRefused([&] { readRenderFile(device); });
}

bool readStyle(const QString &path)
{
    // The change and its end follow even if the beginning failed, so that this order of calls is
    // tried as well.
    const bool taken = Qmi_beginChangeMaterial(path) == 0;
    Qmi_ChangeMaterial(0, 5);
    Qmi_endChangeMaterial();
    return taken;
}
} // namespace

const std::vector<Reader> &readers()
{
    const auto script = [](const QByteArray &bytes) { return used(Qmi_LoadScriptFromMemory(-1, bytes)); };
    // The functions made here are kept in the static list, so they hold `read` by value; a
    // reference would outlive this call.
    const auto byPath = [](auto read) { return [=](const QByteArray &bytes) { return asFile(bytes, read); }; };
    // Turns a function that writes to a path into a sample: it runs on the sample scene, and the
    // bytes of its file are the result.
    const auto written = [](auto write) { return [=] { return ofSampleScene([&] { return writtenBy(write); }); }; };
    static const std::vector<Reader> all = {
        {"model", sampleModel, readModel},
        sectionReader("SCEN"),
        sectionReader("MESH"),
        {"head", sampleModel, byPath(readHead)},
        {"script", [] { return sampleScript(true); }, script},
        {"textscript", [] { return sampleScript(false); }, script},
        {"plugin", [] { return sampleScript(true); }, byPath([](const QString &path) {
             // The script needs a shape to go to, so a new model with an empty plug-in shape is
             // made and hung on a new child part. Loading is tried only if that worked.
             const int model = Qmi_CreateModel(), shape = Qmi_CreateShape(model, ShapeKind::Plugin);
             return Qmi_AddModel(Qmi_CreateChildParts(0), model) == 0 && used(Qmi_LoadPluginScript(model, shape, path));
         })},
        {"material", [] { return bitmapFile(smallPicture()) + materialBlock(); }, byPath(readMaterial)},
        {"lights", written(Qmi_SaveLightFile),
         byPath([](const QString &path) { return used(Qmi_LoadLightFile(path)); })},
        {"style", [] { return QByteArray("[5]\n壁=a.bmp\n[*]\n*=b.rxc\n"); }, byPath(readStyle)},
        {"render", written([](const QString &path) { Qmi_RaytraceFileOut(0, path, 64, 48); }), readRender},
    };
    return all;
}
