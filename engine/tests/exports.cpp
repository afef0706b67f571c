/*
 * Saves parts and scenes to files and checks what comes back out of them. The first tests ask a
 * saved file or a picture for its comment, attribute, size and extra data without loading it into
 * the scene. The later ones write the scene with Qmi_RaytraceFileOut, decode it with
 * readRenderFile() and compare materials, lights and meshes with the settings made before. A
 * render file holds the scene as it was when written, so a changed setting shows only in a new
 * one.
 */
#include "bench/house/house.h"
#include "engine/core/state.h"
#include "engine/files/renderfile.h"
#include "engine/tests/inengine.h"
#include "platform/codepage.h"

#include <QImageReader>

using namespace engine;

namespace
{
using Exports = InEngine;

TEST_F(Exports, AFileTellsAboutItselfWithoutBeingLoaded)
{
    const int part = addPart(), attribute = Qmi_CreateAttribute();
    const AttributeText sofa{u"ソファ"_s, u"S-1"_s, u"9800"_s, {}};
    Qmi_SetPartsName(part, u"𠮷田家"_s);
    Qmi_AddAttribute(modelOf(part), attribute);
    Qmi_SetAttribute(attribute, sofa, true);
    Qmi_SetPartsExtendBlockDataEx(part, 321, "part");
    Qmi_SetExtendBlockDataEx(part, 321, "header");
    const QString path = folder.filePath(u"sofa.rxm"_s);
    Qmi_SaveFile(part, path, {u"メモ"_s, QImage(320, 100, QImage::Format_RGB32)});

    QString comment, maker;
    AttributeText text;
    PictureSize size;
    QByteArray data;
    EXPECT_TRUE(Qmi_GetFileComment(path, comment) && comment == u"メモ"_s);
    EXPECT_TRUE(Qmi_GetFileAttribute(path, maker, text) && text == sofa);
    EXPECT_EQ(Qmi_GetBmpSize(path, size), 0);
    // The bitmap has 24 bits a pixel: a row takes 320 * 3 = 960 bytes, 100 rows take 96000, and
    // the headers add 54.
    EXPECT_EQ(std::tuple(size.width, size.height, size.bits, size.length), std::tuple(320, 100, 24, 96054));
    auto file = Qmi_OpenExtendBlock(path);
    ASSERT_TRUE(file);
    EXPECT_EQ(file->name(), u"𠮷田家"_s);
    EXPECT_TRUE(file->data(0, 321, data) == 0 && data == "part");
    // Index 0 finds what the call for the part has set and -1 what the other call has set,
    // although both used the number 321.
    EXPECT_TRUE(file->data(-1, 321, data) == 0 && data == "header");
    EXPECT_TRUE(file->data(0, 322, data) < 0 && data.isEmpty());

    // The thumbnail stands at the front of the file and alone takes 96054 bytes, so 50000 end
    // within it. The variables still hold the former answers, which the failing calls must clear.
    const QString cut = write(u"cut.rxm"_s, contentOf(path).left(50000));
    EXPECT_TRUE(Qmi_GetBmpSize(cut, size) < 0 && size.width == 0);
    EXPECT_TRUE(!Qmi_GetFileComment(cut, comment) && comment.isEmpty());
    EXPECT_FALSE(Qmi_OpenExtendBlock(pictureFile(u"plain.bmp"_s, Qt::red)));
}

TEST_F(Exports, AFileWithoutAThumbnailShowsItsPart)
{
    // Far from the origin, so the picture has to be framed around the part to show it.
    const int part = addPart(0, {{90000, 0, 0}}), red = Qmi_CreateColor();
    Qmi_SetColor(red, {.dark = {1, 0, 0}, .base = {1, 0, 0}}, {});
    Qmi_SetShapeColor(modelOf(part), addBox(part, {0, 0, 0}, {500, 500, 500}), red);
    const auto before = Qmi_Snapshot();
    Qmi_SaveFile(part, folder.filePath(u"box.rxm"_s), {});
    // The format is named because the suffix does not tell that the file starts as a bitmap.
    const QImage picture(folder.filePath(u"box.rxm"_s), "BMP");
    ASSERT_EQ(picture.size(), QSize(200, 150));
    // Shading changes the red, so the channels are compared with each other and not with a fixed
    // value.
    EXPECT_GT(picture.pixelColor(100, 75).red(), 2 * picture.pixelColor(100, 75).blue());
    EXPECT_EQ(picture.pixelColor(2, 2), Qmi_GetBackColor(3));
    // Drawing the thumbnail must leave no trace in the scene.
    EXPECT_TRUE(before->isSame(*Qmi_Snapshot()));
}

TEST_F(Exports, PicturesAreToldByTheirContent)
{
    const QString jpeg = write(u"sky.qbp"_s, contentOf(pictureFile(u"a.jpg"_s, Qt::red)));
    PictureSize size;
    EXPECT_EQ(Qmi_GetBmpSize(jpeg, size), 0);
    EXPECT_EQ(std::tuple(size.width, size.length), std::tuple(8, contentOf(jpeg).size()));
}

TEST_F(Exports, APaperedMirrorIsDullForTheRayTracerToo)
{
    const int part = addPart(), model = modelOf(part), box = addBox(part, {0, 0, 0}, {1, 1, 1});
    Qmi_SetColor(0, {.mirror = 0.5}, {});
    Qmi_SetShapeTexture(model, box, Qmi_CreateTexture(pictureFile(u"paper.png"_s, Qt::white)));
    const int lost = create(&SceneData::textures); // its picture was not found: the shape's shows instead
    Qmi_SetPrimitiveTexture(model, box, 0, lost);
    QFile file(folder.filePath(u"a.rxb"_s));
    ASSERT_EQ(Qmi_RaytraceFileOut(0, file.fileName(), 640, 480), 0);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const RenderScene written = readRenderFile(file);
    // A single material shows that the side with the lost texture falls back to the paper of the
    // shape; otherwise it would need a second one.
    ASSERT_EQ(written.materials.size(), 1u);
    EXPECT_EQ(written.materials[0].color.mirror, 0);
}

TEST_F(Exports, ALampThatIsOffGlowsInNoPicture)
{
    const int lamp = addPart(), light = Qmi_CreateLight();
    addBox(lamp, {0, 0, 0}, {1, 1, 1});
    Qmi_SetColor(0, {.emission = {1, 1, 1}}, {});
    Qmi_SetLightParts(light, lamp);
    for (const bool on : {false, true}) {
        Qmi_SetLightSwitch(light, on);
        QFile file(folder.filePath(u"a.rxb"_s));
        ASSERT_EQ(Qmi_RaytraceFileOut(0, file.fileName(), 640, 480), 0);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        // The colour keeps its emission throughout; the switch alone makes the written value 0 or
        // 1.
        EXPECT_EQ(readRenderFile(file).materials.at(0).color.emission.r, on);
    }
}

TEST_F(Exports, TheRayTracerGetsWhatTheViewShows)
{
    const House house = makeHouse();
    const auto written = [&] {
        QFile file(folder.filePath(u"a.rxb"_s));
        EXPECT_EQ(Qmi_RaytraceFileOut(0, file.fileName(), 640, 480), 0);
        file.open(QIODevice::ReadOnly);
        return readRenderFile(file);
    };
    // Gives 0 when no mesh bears the mark, which the checks below take as the sign that the roof
    // is absent.
    const auto highest = [](const RenderScene &scene, quint32 mark) {
        float z = 0;
        for (const RenderMesh &mesh : scene.meshes)
            for (const DrawMesh::Vertex &vertex : mesh.vertices)
                z = mesh.mark == mark ? std::max(z, vertex.position[2]) : z;
        return z;
    };
    Qmi_SetShapeAttribute(modelOf(house.roof), 1, 303);
    EXPECT_EQ(highest(written(), 303), 0);
    EXPECT_EQ(written().lights.size(), 2u);

    Qmi_SetDrawOption(UprightLines, 1);
    EXPECT_TRUE(written().upright);
    // Clipping overrules the option, which is still switched on.
    Qmi_SetClippingMode(1);
    EXPECT_FALSE(written().upright);

    Qmi_SetCurrentDispMode(1);
    lightLamps(house);
    Box3 box;
    Qmi_GetPartsBoundary(0, BoxFrame::Own, box);
    const RenderScene withRoof = written();
    EXPECT_EQ(highest(withRoof, 303), box.max.z);
    EXPECT_EQ(withRoof.lights.back().record.location.z, 2900 + 2450 - 520);
    std::set<int> pictures; // each once, however many shapes show it
    for (int texture = 0; texture < Qmi_GetMaxTextureNum(); ++texture)
        if (Qmi_GetTextureUsed(texture))
            pictures.insert(Qmi_GetImageIndex(texture));
    EXPECT_EQ(withRoof.pictures.size(), pictures.size());

    Qmi_SetCurrentDispMode(0);
    Qmi_SetPartsDrawTypeEnabled(true);
    // Leaves the draw type set, so the counts between the calls see the roof as last drawn: the
    // one of shadows needs DrawnAsWire, the one of materials DrawnGrey.
    const auto roofDrawn = [&](int type) { // its opacity, 0 when it is absent
        Qmi_SetPartsDrawType(house.roof, type);
        const RenderScene scene = written();
        const auto mesh = std::ranges::find(scene.meshes, 303u, &RenderMesh::mark);
        return mesh == scene.meshes.end() ? 0 : scene.materials[mesh->material].color.opacity;
    };
    EXPECT_EQ(roofDrawn(DrawnAsItIs), 1);
    EXPECT_EQ(roofDrawn(DrawnTranslucent), 0.3);
    EXPECT_EQ(roofDrawn(DrawnNot), 0);
    EXPECT_EQ(roofDrawn(DrawnAsWire), 0); // its lines are a mesh of their own
    EXPECT_EQ(std::ranges::count(written().meshes, PartsRenderInfo{true, true}, &RenderMesh::shadows), 1);
    EXPECT_EQ(roofDrawn(DrawnGrey), 1);
    EXPECT_GT(std::ranges::count(written().materials, int(DrawnGrey), &RenderMaterial::drawnAs), 0);
    Qmi_SetPartsDrawType(house.roof, 0);

    Qmi_SetShapeOption(modelOf(house.roof), 1, 0x01000000);
    Qmi_SetExtEnv(13, int(0xFE000000));
    EXPECT_EQ(highest(written(), 303), 0);
}
} // namespace
