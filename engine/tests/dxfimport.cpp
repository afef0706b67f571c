/*
 * Writes small DXF texts to a file, reads them with Qmi_DXFRead and checks the polygons, boxes,
 * colours, names and result codes that come out. The snippets start with "|" and end without one,
 * so a test can string them together and wrap them with section(). import() returns a part number
 * or an error code, and shape() and mesh() find from the number what was built. Imports within one
 * test share a scene, so a later one meets the colours of an earlier one.
 */
#include "engine/files.h"
#include "engine/geometry/polygons.h"
#include "engine/session.h"
#include "engine/shapes/shapeedit.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace engine;
using namespace Qt::StringLiterals;

namespace
{

// The last two corners coincide, which makes the face a triangle.
const QByteArray face = "|0|3DFACE|11|10|12|10|22|10|13|10|23|10";
const QByteArray square = "|0|LWPOLYLINE|70|1|10|0|20|0|10|0|20|10|10|10|20|10|10|10|20|0";
// Three points and two faces. The minus in -2 only hides an edge, while the second face names a
// point 99 that does not exist, so one polygon remains.
const QByteArray polyface = "|0|POLYLINE|70|64|0|VERTEX|70|192|0|VERTEX|70|192|10|5|0|VERTEX|70|192|30|5"
                            "|0|VERTEX|70|128|71|1|72|-2|73|3|0|VERTEX|70|128|71|1|72|2|73|99|0|SEQEND";
// Two rows of three points span (2 - 1) * (3 - 1) = 2 quads.
const QByteArray grid = "|0|POLYLINE|70|16|71|2|72|3|0|VERTEX|0|VERTEX|10|1|0|VERTEX|10|2"
                        "|0|VERTEX|20|1|0|VERTEX|10|1|20|1|0|VERTEX|10|2|20|1|0|SEQEND";

QByteArray section(const QByteArray &name, const QByteArray &content)
{
    return "0|SECTION|2|" + name + content + "|0|ENDSEC|";
}

class DxfImport : public testing::Test
{
protected:
    /// Lines are parted by "|".
    int import(QByteArray text, const DxfOptions &options = {}, std::map<QString, int> *leftOut = nullptr)
    {
        QFile file(m_folder.filePath(u"机.dxf"_s));
        file.open(QIODevice::WriteOnly);
        file.write(text.replace('|', '\n'));
        file.close();
        return Qmi_DXFRead(0, file.fileName(), options, leftOut);
    }
    static const ShapeData &shape(int part, int index = 0) { return *shapeOf(Qmi_GetPartsModelIndex(part), index); }
    static const SurfaceMesh &mesh(int part) { return *shape(part).body->surface().mesh; }

private:
    Engine m_engine;
    QTemporaryDir m_folder;
};

} // namespace

TEST_F(DxfImport, TakesTheSurfacesThatTheOptionsAskFor)
{
    const QByteArray strokes = "|0|LINE|11|5|0|CIRCLE|40|5|0|TEXT|1|a|39|5" + face + "|67|1";
    // Adds up to 9: one face, the closed square, the wall under the thick line, three walls of the
    // reopened square (its later 70 wins), one polyface triangle and two grid quads. The strokes
    // add nothing, the last face because 67 puts it in paper space.
    const QByteArray file =
        section("ENTITIES", face + square + "|0|LINE|11|5|39|2" + square + "|70|0|39|1" + polyface + grid + strokes);
    const std::pair<DxfOptions, int> cases[] = {{{1, 0, 0}, 1}, {{0, 1, 0}, 5}, {{0, 0, 1}, 3}, {{}, 9}};
    for (const auto &[options, polygons] : cases)
        EXPECT_EQ(mesh(import(file, options)).polygons(), polygons);
    EXPECT_EQ(import(file, {0, 0, 0}), FileFailed);
}

TEST_F(DxfImport, ReadsMeshesAndTellsWhatItLeavesOut)
{
    // A square and a pentagon that share an edge.
    const QByteArray points = "|92|7|10|0|20|0|30|0|10|10|20|0|30|0|10|10|20|10|30|0|10|0|20|10|30|0"
                              "|10|15|20|0|30|5|10|20|20|5|30|5|10|15|20|10|30|5";
    // 93 counts the whole face list with its sizes: (1 + 4) + (1 + 5) = 11.
    const QByteArray mesh = "|0|MESH|71|2|91|0" + points +
                            "|93|11|90|4|90|0|90|1|90|2|90|3|90|5|90|1|90|4|90|5|90|6|90|2" +
                            "|94|1|90|0|90|1|95|1|140|0";
    std::map<QString, int> leftOut;
    const int part =
        import(section("ENTITIES", mesh + "|0|3DSOLID|1|x|0|3DSOLID|1|x|0|TEXT|1|a|0|LINE|11|5"), {}, &leftOut);
    ASSERT_GE(part, 0);
    const SurfaceMesh &read = this->mesh(part);
    EXPECT_EQ(read.polygons(), 3); // the pentagon in two pieces
    EXPECT_EQ(read.vertices.size(), 7u);
    // The cut through the pentagon is an edge of both pieces, so it is hidden twice.
    EXPECT_EQ(std::ranges::count_if(read.inner, [](auto hidden) { return hidden != 0; }), 2);
    EXPECT_EQ(leftOut, (std::map<QString, int>{{u"3DSOLID"_s, 2}, {u"LINE"_s, 1}, {u"TEXT"_s, 1}}));
}

TEST_F(DxfImport, AClosedPolylineWithAThicknessIsABodyInTheUnitOfTheDrawing)
{
    const QByteArray file = section("HEADER", "|9|$INSUNITS|70|5") +
                            section("BLOCKS", "|0|BLOCK|2|B" + square + "|39|3|0|ENDBLK") +
                            section("ENTITIES", "|0|INSERT|2|B|41|-1|30|1");
    // The insert mirrors the square to x -10..0 and lifts it by 1, so a thickness of 3 spans z
    // 1..4. Unit 0 keeps these numbers; below, centimetres make them ten times as large.
    EXPECT_EQ(boxAround(mesh(import(file, {.unit = 0}))), (Box3{{-10, 0, 1}, {0, 10, 4}}));
    const SurfaceMesh &body = mesh(import(file));
    EXPECT_EQ(boxAround(body), (Box3{{-100, 0, 10}, {0, 100, 40}}));
    EXPECT_EQ(body.vertices.size(), 8u);
    ASSERT_EQ(body.polygons(), 6);
    for (int i = 0; i < 6; ++i) {
        // Mirroring reverses the winding, so each side is tested against the centre of the box for
        // facing outwards.
        const Vec3 outwards = body.vertices[body.polygon(i)[0]] - Vec3(-50, 50, 25);
        EXPECT_GT(glm::dot(areaVector(body.vertices, body.polygon(i)), outwards), 0);
    }
}

TEST_F(DxfImport, EachColourOfALayerIsAShape)
{
    // Layer names match regardless of case. The face in the block, on layer 0 with colour 0, takes
    // layer and colour from its insert.
    const QByteArray file = section("TABLES", "|0|LAYER|2|Roof|62|1") +
                            section("BLOCKS", "|0|BLOCK|2|B" + face + "|8|0|62|0|0|ENDBLK") +
                            section("ENTITIES", face + "|8|ROOF|0|INSERT|2|B|8|Door|62|5");
    const int part = import(file);
    EXPECT_EQ(Qmi_GetPartsName(part), u"机"_s);
    ASSERT_EQ(Qmi_GetShapeNum(Qmi_GetPartsModelIndex(part)), 2);
    EXPECT_EQ(shape(part, 1).name, u"Door"_s);
    EXPECT_EQ(scene().colors.get(shape(part, 0).color)->record.base, (Color3{1, 0, 0}));
    EXPECT_EQ(scene().colors.get(shape(part, 1).color)->record.base, (Color3{0, 0, 1}));
    EXPECT_EQ(shape(import(file)).color, shape(part).color);

    const int chair =
        import(section("ENTITIES", face + "|8|椅子|62|1" + face + "|8|椅子|62|5" + face + "|8|椅子|62|1"));
    ASSERT_EQ(Qmi_GetShapeNum(Qmi_GetPartsModelIndex(chair)), 2);
    EXPECT_EQ(mesh(chair).polygons(), 2);
    EXPECT_EQ(shape(chair, 1).color, shape(part, 1).color);
}

TEST_F(DxfImport, AFailedOrCancelledImportLeavesNothing)
{
    const QByteArray file = section("ENTITIES", face);
    // 1e9 by 1e9 copies could never be worked through, so the import has to give up.
    const QByteArray endless =
        section("BLOCKS", "|0|BLOCK|2|B|0|POINT") + section("ENTITIES", face + "|0|INSERT|2|B|70|1e9|71|1e9");
    EXPECT_EQ(Qmi_DXFRead(0, u"/no/such.dxf"_s, {}), FileUnreadable);
    EXPECT_EQ(import("Dear Sir,"), FileWrongKind);
    // Takes off the ten characters of the closing record and the last value, so the text ends in a
    // group code 23 with nothing after it.
    EXPECT_EQ(import(file.chopped(12)), FileDamaged);
    EXPECT_EQ(import(endless), FileDamaged);

    Qmi_BeginRecord(21, {});
    const int color = shape(import(file)).color;
    Qmi_CancelRecord();
    EXPECT_EQ(Qmi_GetChildPartsNum(0), 0);
    EXPECT_FALSE(scene().colors.get(color));
}
