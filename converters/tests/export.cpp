#include "HostUtil/cad/dxffile.h"
#include "companions/archives.h"
#include "converters/model/model.h"
#include "engine/files.h"
#include "engine/panelook.h"
#include "engine/pictures.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "engine/shapes.h"
#include "engine/views.h"
#include "platform/folders.h"

#include <QProcess>
#include <bit>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using namespace converters;
using testing::HasSubstr;

namespace
{
class Export : public testing::Test
{
protected:
    /// A box of 2 × 3 × 4 m, and one viewpoint.
    Export()
    {
        Engine engine;
        const EngineScope scope(engine);
        const int part = Qmi_CreateChildParts(0), box = Qmi_CreateModel();
        Qmi_AddModel(part, box);
        Qmi_SetShapeOffset(box, Qmi_CreateShape(box, ShapeKind::Box), {.scale = {2000, 3000, 4000}});
        Qmi_SetView(1, Qmi_CreateView(1), {{0, -9000, 1500}, {0, 1, 0}, 50, 0, 9000, u"玄関 & 庭"_s});
        Qmi_SaveFile(0, path(u"家.q3d"_s), {});
        model = readModel(path(u"家.q3d"_s)).value();
    }
    QString path(const QString &name) const { return folder.filePath(name); }
    std::string content(const QString &name) const
    {
        QFile file(path(name));
        return file.open(QFile::ReadOnly) ? file.readAll().simplified().toStdString() : "";
    }

    QTemporaryDir folder;
    Model model;
};
} // namespace

TEST_F(Export, ColladaHasMetresViewsAndPictures)
{
    QImage red(4, 4, QImage::Format_RGB32);
    red.fill(Qt::red);
    QBuffer bitmap;
    red.save(&bitmap, "bmp");
    model.scene.pictures.push_back(std::make_shared<const engine::Picture>(u"赤.bmp"_s, bitmap.data()));
    model.scene.materials[0] = {.color = {}, .picture = 0, .flags = 2, .opacityBeneath = 0}; // cut out
    for (const QString &name : {u"現在の視点"_s, u"正面から20°"_s, u"斜め左から45°"_s})
        model.views.emplace_back(model.views[0]).view.name = name;
    ASSERT_TRUE(writeCollada(model, path(u"家.dae"_s)));

    const std::string text = content(u"家.dae"_s);
    for (const char *piece : {"meter=\"1\"", "Z_UP", "玄関 &amp; 庭", " 1.5", " -9 ", "<transparent> <texture"})
        EXPECT_THAT(text, HasSubstr(piece));
    QXmlStreamReader xml(QByteArray::fromStdString(text));
    while (!xml.atEnd())
        xml.readNext();
    EXPECT_FALSE(xml.hasError());
    const QString picture = u"textures/"_s + QDir(path(u"textures"_s)).entryList(QDir::Files).value(0);
    EXPECT_THAT(text, HasSubstr(picture.toStdString()));
    EXPECT_EQ(QImage(path(picture)).pixel(0, 0), qRgb(255, 0, 0));
}

TEST_F(Export, ThroughItsCamerasOneSeesAllThatThePaneShows)
{
    struct {
        QSize pane;
        double frame;
        int projection;
    } const cases[] = {{{1000, 1000}, 1, PerspectiveView},
                       {{2400, 900}, 0.9, PerspectiveView},
                       {{400, 900}, 0.7, PerspectiveView},
                       {{1600, 900}, 0.8, ParallelView},
                       {{400, 900}, 0.7, ParallelView}};
    for (const auto &[pane, frame, projection] : cases) {
        Engine engine;
        const EngineScope scope(engine);
        ASSERT_EQ(Qmi_LoadFile(-1, path(u"家.q3d"_s)), 0);
        Qmi_SetScreenSize(PanePerspective, pane.width(), pane.height());
        Qmi_SetPerspectiveFrame(frame);
        Qmi_SetProjectionMode(RegisteredViews, 0, projection);
        View view;
        Qmi_GetView(RegisteredViews, 0, view);
        Qmi_SetView(CurrentView, 0, view);
        Qmi_SetProjectionMode(CurrentView, 0, projection);
        Qmi_SpanPicture(RegisteredViews, 0);
        Qmi_SaveFile(0, path(u"copy.q3d"_s), {});
        ASSERT_TRUE(writeCollada(readModel(path(u"copy.q3d"_s)).value(), path(u"家.dae"_s)));

        const QString text = QString::fromStdString(content(u"家.dae"_s));
        const auto number = [&](const QString &tag) {
            return text.section(u'<' + tag, 1, 1).section(u'>', 1, 1).section(u'<', 0, 0).toDouble();
        };
        const bool parallel = projection == ParallelView;
        EXPECT_EQ(text.contains(u"<orthographic>"), parallel);
        const double across = parallel ? number(u"xmag"_s) : std::tan(glm::radians(number(u"xfov"_s) / 2));
        const double up = across / number(u"aspect_ratio"_s);
        PanePoint corner;
        Qmi_GetVirtualCoordinates(PanePerspective, pane.width(), 0, corner);
        const Vec3 edge = parallel ? (corner.ray.origin - view.eye) / 1000.0
                                   : corner.ray.direction / glm::dot(corner.ray.direction, view.direction);
        EXPECT_GT(across, edge.x - 1e-4);
        EXPECT_NEAR(up, edge.z, 1e-4);
    }
}

TEST_F(Export, WhatIsHalfClearInAPictureStaysSo)
{
    QImage picture(3, 1, QImage::Format_ARGB32);
    picture.setPixel(0, 0, qRgba(255, 0, 0, 255));
    picture.setPixel(1, 0, qRgba(255, 0, 0, 102));
    picture.setPixel(2, 0, qRgba(255, 0, 0, 0));
    QBuffer file;
    picture.save(&file, "png");
    model.scene.pictures.push_back(std::make_shared<const engine::Picture>(u"紋.png"_s, file.data()));
    for (const double beneath : {0.0, 1.0}) {
        model.scene.materials[0] = {.color = {.base = {0, 0, 1}}, .picture = 0, .opacityBeneath = beneath};
        const Files files = colladaFiles(model, u"家.dae"_s);
        const QImage made = QImage::fromData(files.at(1).second);
        EXPECT_EQ(made.pixel(0, 0), qRgb(255, 0, 0));
        EXPECT_EQ(made.pixel(1, 0), beneath > 0 ? qRgb(102, 0, 153) : qRgba(255, 0, 0, 102));
        EXPECT_EQ(made.pixel(2, 0), beneath > 0 ? qRgb(0, 0, 255) : 0u);
        EXPECT_EQ(files[0].second.simplified().contains("<transparent> <texture"), beneath < 1);
    }
}

TEST_F(Export, WhereBlackIsClearTheColourBeneathShows)
{
    QImage black(4, 4, QImage::Format_RGB32);
    black.fill(Qt::black);
    model.scene.pictures.push_back(std::make_shared<const engine::Picture>(u"紋.bmp"_s, bitmapFile(black)));
    model.scene.materials[0] = {.color = {.base = {0, 1, 0}}, .picture = 0, .flags = TextureBlackIsClear};
    ASSERT_TRUE(writeCollada(model, path(u"家.dae"_s)));
    const QDir pictures(path(u"textures"_s));
    EXPECT_EQ(QImage(pictures.filePath(pictures.entryList(QDir::Files).value(0))).pixel(0, 0), qRgb(0, 255, 0));
}

TEST_F(Export, ColladaViewsKeepTheirNamesApart)
{
    model.views.resize(2, model.views[0]);
    model.views[0].view.name = u"view1"_s;
    model.views[1].view.name = u"居間"_s;
    ASSERT_TRUE(writeCollada(model, path(u"家.dae"_s)));
    for (const char *piece : {"id=\"view0\" name=\"view1\"", "id=\"view1\" name=\"居間\"",
                              "id=\"view0-camera\" name=\"view1\"", "id=\"view1-camera\" name=\"居間\""})
        EXPECT_THAT(content(u"家.dae"_s), HasSubstr(piece));
}

TEST_F(Export, KmzHasItsPlaceAndTurnsNorthToNorth)
{
    model.north = 90;
    ASSERT_TRUE(writeKmz(model, {34.5, 135.25}, path(u"家.kmz"_s)));
    QStringList files;
    ASSERT_EQ(UnlhaExtract(path(u"家.kmz"_s), folder.path(), &files), 0);
    EXPECT_EQ(files, QStringList({path(u"doc.kml"_s), path(u"model.dae"_s)}));
    for (const char *piece : {"<latitude>34.5<", "<longitude>135.25<", "<heading>270<", "<href>model.dae<"})
        EXPECT_THAT(content(u"doc.kml"_s), HasSubstr(piece));
}

TEST_F(Export, ADxfBoxHasTwelveFacesWithoutDiagonalsAndTheNearestColour)
{
    model.scene.materials[0].color.base = {0.98, 0.02, 0};
    ASSERT_TRUE(writeDxf(model, path(u"家.dxf"_s)));
    CDxfFile drawing;
    ASSERT_EQ(drawing.LoadDxf(path(u"家.dxf"_s)), CadLoadResult::Read);
    EXPECT_EQ(drawing.RecalcExtents().GetSize(), CVector(2000, 3000, 4000));
    EXPECT_EQ(drawing.GetEntities().size(), 12);
    for (const CDxfEntity &entity : drawing.GetEntities()) {
        const auto &face = std::get<CDxfFace>(entity);
        EXPECT_EQ(face.m_color, 1);
        ASSERT_EQ(std::popcount(unsigned(face.m_hiddenEdges)), 1);
        const int hidden = std::countr_zero(unsigned(face.m_hiddenEdges));
        const CVector edge = face.m_corners[hidden] - face.m_corners[(hidden + 1) % 4];
        EXPECT_EQ((edge.x != 0) + (edge.y != 0) + (edge.z != 0), 2);
    }
}

TEST_F(Export, HiddenPartsStayAwayButForTheRoof)
{
    Engine engine;
    const EngineScope scope(engine);
    ASSERT_EQ(Qmi_LoadFile(-1, path(u"家.q3d"_s)), 0);
    const int variant = Qmi_GetNextPartsIndex(0), box = Qmi_GetPartsModelIndex(variant);
    const auto hide = [box](int parent, const QString &name, const Vec3 &position) {
        const int part = Qmi_CreateChildParts(parent);
        Qmi_AddModel(part, box);
        Qmi_SetPartsName(part, name);
        Qmi_SetPartsOffset(part, {.position = position});
        Qmi_SetPartsDisp(part, 0);
        return part;
    };
    hide(variant, u"案B"_s, {20000, 0, 0});
    hide(0, u"１階屋根"_s, {0, 0, 4000});
    Qmi_SetPartsDisp(hide(hide(0, u"車庫"_s, {-20000, 0, 0}), u"車庫屋根"_s, {0, 0, 4000}), 1);
    Qmi_SaveFile(0, path(u"案.q3d"_s), {});
    ASSERT_TRUE(writeDxf(readModel(path(u"案.q3d"_s)).value(), path(u"案.dxf"_s)));
    CDxfFile drawing;
    ASSERT_EQ(drawing.LoadDxf(path(u"案.dxf"_s)), CadLoadResult::Read);
    EXPECT_EQ(drawing.RecalcExtents().GetSize(), CVector(2000, 3000, 8000));
}

TEST_F(Export, WhiteInADxfFileIsNotTheColourThatPaperTurnsBlack)
{
    model.scene.materials[0].color.base = {1, 1, 1};
    ASSERT_TRUE(writeDxf(model, path(u"家.dxf"_s)));
    CDxfFile drawing;
    ASSERT_EQ(drawing.LoadDxf(path(u"家.dxf"_s)), CadLoadResult::Read);
    EXPECT_EQ(std::get<CDxfFace>(drawing.GetEntities()[0]).m_color, 255);
}

TEST_F(Export, VrmlHasMetresAndViewsWhoseNamesCannotBreakIt)
{
    model.views[0].view.name = u"\"庭\"\n\\"_s;
    ASSERT_TRUE(writeVrml(model, path(u"家.wrl"_s)));
    const std::string text = content(u"家.wrl"_s);
    EXPECT_THAT(text, testing::StartsWith("#VRML V2.0 utf8"));
    EXPECT_THAT(text, HasSubstr(R"(description "\"庭\"\\" position 0 -9 1.5 orientation 1 0 0 1.5708 )"));
    EXPECT_EQ(QByteArray::fromStdString(text).count(" -1 ]"), 1);
}

TEST_F(Export, EveryConverterRunsWithoutAWindow)
{
    for (const QString &program : {u"DAELauncher"_s, u"q3d2kml"_s, u"q3d2dxf"_s, u"q3d2vrml"_s}) {
        EXPECT_EQ(QProcess::execute(findProgram(program), {path(u"家.q3d"_s), u"-o"_s, path(program)}), 0);
        EXPECT_NE(content(program), "");
    }
}

TEST_F(Export, FailuresAreTold)
{
    EXPECT_FALSE(writeKmz(model, {}, path(u"none/家.kmz"_s)));
    EXPECT_FALSE(writeCollada({}, path(u"empty.dae"_s)));
    EXPECT_FALSE(writeDxf(model, path(u"none/家.dxf"_s)));
    QFile::resize(path(u"家.q3d"_s), 100);
    EXPECT_FALSE(readModel(path(u"家.q3d"_s)));
}
