#include "companions/archives.h"
#include "converters/model/model.h"
#include "engine/files.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "engine/shapes.h"
#include "engine/views.h"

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
    model.scene.materials[0].picture = 0;
    for (const QString &name : {u"現在の視点"_s, u"正面から20°"_s, u"斜め左から45°"_s})
        model.views.emplace_back().name = name;
    ASSERT_TRUE(writeCollada(model, path(u"家.dae"_s)));

    const std::string text = content(u"家.dae"_s);
    for (const char *piece : {"meter=\"1\"", "Z_UP", "玄関 &amp; 庭", ">50</xfov>", " 1.5", " -9 "})
        EXPECT_THAT(text, HasSubstr(piece));
    QXmlStreamReader xml(QByteArray::fromStdString(text));
    while (!xml.atEnd())
        xml.readNext();
    EXPECT_FALSE(xml.hasError());
    const QString picture = u"textures/"_s + QDir(path(u"textures"_s)).entryList(QDir::Files).value(0);
    EXPECT_THAT(text, HasSubstr(picture.toStdString()));
    EXPECT_EQ(QImage(path(picture)).pixel(0, 0), qRgb(255, 0, 0));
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

TEST_F(Export, FailuresAreTold)
{
    EXPECT_FALSE(writeKmz(model, {}, path(u"none/家.kmz"_s)));
    EXPECT_FALSE(writeCollada({}, path(u"empty.dae"_s)));
    QFile::resize(path(u"家.q3d"_s), 100);
    EXPECT_FALSE(readModel(path(u"家.q3d"_s)));
}
