/*
 * Checks the DXF writer and reader, partly against each other and partly against groups written
 * out by hand. everyKind gives a drawing with a wide mix of entities, which is saved, read and
 * saved again, sent to a full device and cut off at many lengths. entityGroups narrows a saved
 * file down to the groups of one entity, so that these can be compared exactly. The reading tests
 * go the other way and feed in short texts with odd, old or broken content.
 */
#include "HostUtil/cad/tests/drawings.h"

#include <random>

namespace
{

// The order matters to the round trip test, which expects the text at index 4 and the last insert
// at 13.
CDxfFile everyKind()
{
    const CDxfPrimitive wall = onLayer(u"躯体 1F"_s, 1);
    CDxfPrimitive special = onLayer(u"Café"_s, 140);
    special.m_lineType = u"DASHED"_s;
    special.m_lineTypeScale = 2.5;
    special.m_thickness = 2400;
    special.m_extrusion = {0, 0, -1};
    const std::vector<CDxfVertex> corners = {{{0, 0, 0}}, {{900, 0, 0}, 0.5}, {{900, 600, 0}}};
    const std::array<CVector, 4> square = {{{0, 0, 0}, {10, 0, 0}, {0, 10, 0}, {10, 10, 0}}};
    // The last vertex has three numbers in place of a point, one of them negative, so the sign has
    // to survive the round trip too.
    const std::vector<CDxfVertex> mesh = {
        {{0, 0, 0}, 0, 192}, {{5, 0, 0}, 0, 192}, {{0, 5, 5}, 0, 192}, {{}, 0, 128, {1, -2, 3}}};
    return drawingOf(
        {CDxfLine{wall, {-1.5, 2, 3}, {4000, 5, 6}}, CDxfPoint{wall, {7, 8, 9}}, CDxfCircle{special, {100, 100, 0}, 50},
         CDxfArc{wall, {0, 0, 0}, 300, 350, 10},
         CDxfText{wall, {1, 2, 0}, {3, 4, 0}, 200, 30, 1, 2, u" 居間 8 畳 é😀?"_s},
         CDxfPolyline{wall, 1, 0, 0, corners}, CDxfLWPolyline{{special, 0, 0, 0, corners}},
         CDxfPolyline{wall, 64, 3, 1, mesh}, CDxfSolid{wall, square}, CDxfTrace{{wall, square}},
         CDxfFace{wall, square, 2}, CDxfDimension{{wall}, {100, 30, 0}, {50, 30, 0}, {}, {}, {100, 0, 0}},
         CDxfInsert{{wall, u"ドア"_s}, {1000, 0, 0}},
         CDxfInsert{{wall, u"ドア"_s}, {0, 900, 0}, {2, 2, 1}, 90, 3, 2, 50, 30}},
        {{wall, u"ドア"_s, {10, 0, 0}, 0, {CDxfLine{wall, {}, {0, 800, 0}}, CDxfArc{wall, {}, 800, 0, 90}}}});
}

QByteArray entityGroups(const CDxfEntity &entity)
{
    // Takes what lies between the ENTITIES line and the closing groups. This relies on ENTITIES
    // being the last section before EOF.
    const QByteArray file = asDxf(drawingOf({entity})), begin = lines("ENTITIES");
    return file.mid(file.indexOf(begin) + begin.size()).chopped(lines("  0|ENDSEC|  0|EOF").size());
}

} // namespace

TEST(Dxf, EveryKindComesBackAsItWasWritten)
{
    const QByteArray file = asDxf(everyKind());
    const CDxfFile drawing = fromDxf(file);
    // The files are compared, not the entities: a CDxfLWPolyline is written as a POLYLINE and so
    // needn't come back as the same type.
    EXPECT_EQ(asDxf(drawing), file);
    EXPECT_EQ(drawing.CollectLayerNames(), QStringList({u"躯体 1F"_s, u"Café"_s}));
    EXPECT_EQ(entityAt<CDxfText>(drawing, 4).m_text, u" 居間 8 畳 é😀?"_s);
    // The name in the file has become an index again: 0 is the only block.
    EXPECT_EQ(entityAt<CDxfInsert>(drawing, 13).m_block, 0);
}

TEST(Dxf, HeaderAndTables)
{
    CDxfFile drawing;
    const QByteArray empty = asDxf(drawing);
    EXPECT_TRUE(empty.startsWith(
        lines("  0|SECTION|  2|HEADER|  9|$INSBASE| 10|0.0| 20|0.0| 30|0.0|  9|$EXTMIN| 10|0.000000")));
    EXPECT_TRUE(empty.contains(lines("Solid line| 72|    65| 73|     0| 40|0.00|  0|LTYPE|  2|BORDER| 70|    64")));
    EXPECT_TRUE(empty.contains(lines(" 73|     2| 40|0.06| 49|0.13| 49|-0.06|  0|LTYPE")));
    EXPECT_TRUE(empty.contains(lines("LAYER| 70|     0|  0|ENDTAB")));

    // These two corners are neither the lowest nor the highest, so the maximum of 420, 297 has to
    // be put together from both.
    drawing.SetLimits({{420, 0, 0}, {0, 297, 0}});
    drawing.GetEntities().append(CDxfLine{onLayer(u"A"_s), {5, -1, 0}, {2, 3, 0}});
    const QByteArray file = asDxf(drawing);
    EXPECT_TRUE(file.contains(lines("$EXTMIN| 10|2.000000| 20|-1.000000")));
    // The line type scale equals a fortieth of the diagonal of the limits: sqrt(420² + 297²) =
    // 514.4016, and 514.4016 / 40 = 12.860040.
    EXPECT_TRUE(file.contains(lines("$LIMMAX| 10|420.000000| 20|297.000000|  9|$LTSCALE| 40|12.860040")));
    EXPECT_TRUE(file.contains(lines("  0|LAYER|  2|A| 70|     0| 62|     7|  6|CONTINUOUS")));
}

TEST(Dxf, EntitiesWriteOnlyWhatIsNotUsual)
{
    CDxfPrimitive marked = onLayer(u"L"_s, 3);
    marked.m_handle = 255;
    // The placement isn't written: the point of this entity is still expected at 0, 0, 0 and not
    // at 9, 9, 9.
    marked.m_matrix = std::make_shared<CMatrix>(translation({9, 9, 9}));
    CDxfPrimitive solid; // as jw_cad drawings come in
    solid.m_lineType = u"SOLID"_s;
    const QByteArray origin = "| 10|0.000000| 20|0.000000| 30|0.000000";
    // Values close to the usual ones count as usual: a rotation of 0.000005 and a scale of
    // 1.000001 are left out, while 1.1 is written. A line break inside a text becomes a space, as
    // it would otherwise split the group.
    const std::pair<CDxfEntity, QByteArray> cases[] = {
        {CDxfPoint{}, "  0|POINT" + origin},
        {CDxfPoint{solid}, "  0|POINT|  6|CONTINUOUS" + origin},
        {CDxfPoint{marked}, "  0|POINT|  8|L|  5|255| 62|3" + origin},
        {CDxfText{{}, {}, {}, 2, 0.000005, -1, 0, u"a\nb"_s}, "  0|TEXT" + origin + "| 40|2.000000|  1|a b| 72|    -1"},
        {CDxfInsert{{{}, u"B"_s}, {}, {1.1, 1.000001, 1}}, "  0|INSERT|  2|B" + origin + "| 41|1.100000"},
        {CDxfLWPolyline{{{}, 9, 0, 0, {{}}}},
         "  0|POLYLINE| 10|0.0| 20|0.0| 30|0.0| 66|     1| 70|     9|  0|VERTEX" + origin + "|  0|SEQEND"}};
    for (const auto &[entity, groups] : cases)
        EXPECT_EQ(entityGroups(entity).toStdString(), lines(groups).toStdString());
}

// snprintf is the yardstick, so the sign of -0.0, the carry in 0.9999995 and values near a
// rounding tie must come out just as it prints them.
TEST(Dxf, NumbersAreRoundedAsPrintfDoes)
{
    std::vector<double> values = {0, -0.0, -1e-9, 0.0000005, 0.9999995, 2.5e-6, 99999999.9999999, 1e15, -1.7e308};
    // The default seed gives the same numbers on each run of a build, so a failure can be
    // repeated.
    std::mt19937 random;
    // Whole numbers are divided by powers of two up to 2^39, which gives both large values and
    // long fractions.
    for (int i = 0; i < 5000; ++i)
        values.push_back(std::ldexp(double(int(random())), -int(random() % 40)));
    CDxfPolyline polyline;
    QByteArray expected;
    for (const double value : values) {
        polyline.m_vertices.push_back({{value, 0, 0}});
        // The longest value, -1.7e308, takes 317 characters with its sign and six decimals. With
        // the 41 around it and the final zero that makes 359.
        char text[400];
        std::snprintf(text, sizeof text, "  0|VERTEX| 10|%.6f| 20|0.000000| 30|0.000000", value);
        expected += lines(text);
    }
    EXPECT_TRUE(entityGroups(polyline).contains(expected));
}

TEST(Dxf, AFailedWriteIsTold)
{
    // On Linux every write to this device fails for lack of space. Without Unbuffered the error
    // might show only when the buffer is flushed, after SaveDxf has returned.
    QFile full(u"/dev/full"_s);
    ASSERT_TRUE(full.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
    EXPECT_EQ(everyKind().SaveDxf(full), CadSaveResult::Failed);
}

TEST(Dxf, IsReadWithAnyLineEndsAndOddGroups)
{
    // The empty line before the first entity is passed over, and spaces around codes and numbers
    // don't count. The later of two groups 10 wins, so x is 15; nan leaves 0, and 2mm gives 2. The
    // HATCH yields no entity, and its group 10 must not spill into the line before it.
    const QByteArray file =
        section("ENTITIES", "999|note||  0 |LINE|10|7| 10 | +1.5e1 |20|nan|2000|x|11|2mm|0|HATCH|10|3") + "\x1A";
    for (const char *lineEnd : {"\r\n", "\n", "\r"}) {
        const CDxfFile drawing = fromDxf(QByteArray(file).replace("\r\n", lineEnd));
        ASSERT_EQ(drawing.GetEntities().size(), 1);
        EXPECT_TRUE(isAt(entityAt<CDxfLine>(drawing, 0).m_start, {15, 0, 0}));
        EXPECT_TRUE(isAt(entityAt<CDxfLine>(drawing, 0).m_end, {2, 0, 0}));
    }
}

TEST(Dxf, TextsAreReadInTheCodeOfTheirVersion)
{
    // The same word comes as Shift-JIS before AC1021 and as UTF-8 from there on. Caf\xE9 is no
    // valid Shift-JIS, because \xE9 lacks its second byte, and is read as Latin text instead. An
    // escape with four hex digits becomes its character, while a malformed one stays as it is.
    const std::tuple<QByteArray, QByteArray, QString> cases[] = {{"AC1018", "\x8B\x8F\x8A\xD4", u"居間"_s},
                                                                 {"AC1021", "居間", u"居間"_s},
                                                                 {"AC1009", "\\U+5C45 \\U+xyz", u"居 \\U+xyz"_s},
                                                                 {"AC1015", "Caf\xE9", u"Café"_s}};
    for (const auto &[version, bytes, text] : cases) {
        const CDxfFile drawing = fromDxf(section("HEADER", "9|$ACADVER|1|" + version) +
                                         section("ENTITIES", "0|TEXT|8|" + bytes + "|1|" + bytes));
        EXPECT_EQ(entityAt<CDxfText>(drawing, 0).m_text, text);
        EXPECT_EQ(entityAt<CDxfText>(drawing, 0).m_layer, text);
    }
}

TEST(Dxf, PolylinesEndWhereTheirVerticesDo)
{
    // The LINE ends the polyline without a SEQEND, and the stray VERTEX after it is dropped. The
    // vertex takes its height of 5 from the POLYLINE. In the LWPOLYLINE each group 10 starts a
    // vertex, so there are two, whatever group 90 claims. The second keeps the y of 2 from the
    // first but not its bulge.
    const CDxfFile drawing = fromDxf(
        section("ENTITIES",
                "0|POLYLINE|30|5|0|VERTEX|10|1|0|LINE|0|VERTEX|0|LWPOLYLINE|90|2000000000|70|1|10|1|20|2|42|1|10|3"));
    ASSERT_EQ(drawing.GetEntities().size(), 3);
    ASSERT_EQ(entityAt<CDxfPolyline>(drawing, 0).m_vertices.size(), 1u);
    EXPECT_TRUE(isAt(entityAt<CDxfPolyline>(drawing, 0).m_vertices[0].m_point, {1, 0, 5}));
    const auto vertices = entityAt<CDxfLWPolyline>(drawing, 2).m_vertices;
    ASSERT_EQ(vertices.size(), 2u);
    EXPECT_TRUE(isAt(vertices[1].m_point, {3, 2, 0}));
    EXPECT_EQ(vertices[1].m_bulge, 0);
}

TEST(Dxf, CurvesAndParagraphsBecomePolylinesAndTexts)
{
    // The first spline is an exact quarter circle of radius 5, by its middle weight of cos 45°;
    // the second has an impossible degree and gives no entity. The paragraph text is joined from
    // groups 3 and 1, loses its font and underline codes and is split at \P.
    const CDxfFile drawing = fromDxf(section(
        "ENTITIES", "0|SPLINE|71|2|40|0|40|0|40|0|40|1|40|1|40|1|41|1|41|0.70710678119|41|1|10|5|10|5|20|5|10|0|20|5|"
                    "0|SPLINE|71|2000000000|10|1|0|ELLIPSE|11|0|21|4|40|0.5|41|0|42|6.283185307179586|"
                    "0|MTEXT|40|3|71|8|3|{\\fArial;\\La|1|b}\\P1\\S1#2;"));
    ASSERT_EQ(drawing.GetEntities().size(), 4);
    for (const CDxfVertex &vertex : entityAt<CDxfPolyline>(drawing, 0).m_vertices)
        EXPECT_NEAR(glm::length(vertex.m_point), 5, 1e-6);
    EXPECT_EQ(entityAt<CDxfPolyline>(drawing, 1).m_flags, CDxfPolyline::Closed);
    // The long axis points to 0, 4 and the ratio is 0.5, so a quarter turn on lies -2, 0. Finding
    // it at vertex 16 means 64 steps for the full turn.
    EXPECT_TRUE(isAt(entityAt<CDxfPolyline>(drawing, 1).m_vertices.at(16).m_point, {-2, 0, 0}));
    EXPECT_EQ(entityAt<CDxfText>(drawing, 2).m_text, u"ab"_s);
    // The two lines stand on the insertion point, so the first is one line spacing up: 3 * 5 / 3 =
    // 5.
    EXPECT_TRUE(isAt(entityAt<CDxfText>(drawing, 2).m_alignment, {0, 5, 0}));
    EXPECT_EQ(entityAt<CDxfText>(drawing, 3).m_text, u"11/2"_s);
}

TEST(Dxf, BinaryFilesAreReadWithShortAndLongCodes)
{
    // A group code takes one byte in the first round and two in the second, with the low byte
    // first.
    for (const QByteArray &high : {QByteArray(), QByteArray(1, '\0')}) {
        const auto group = [&](char code, const QByteArray &value) { return code + high + value; };
        // The \0 written in each literal is part of the data and ends the string in the file.
        const QByteArray file = "AutoCAD Binary DXF\r\n\x1A\0"_ba + group(0, "SECTION\0"_ba) +
                                group(2, "ENTITIES\0"_ba) + group(0, "CIRCLE\0"_ba) + group(62, "\x05\0"_ba) +
                                group(40, "\0\0\0\0\0\0\x04\x40"_ba) + group(0, "ENDSEC\0"_ba);
        EXPECT_EQ(entityAt<CDxfCircle>(fromDxf(file), 0).m_radius, 2.5);
        EXPECT_EQ(entityAt<CDxfCircle>(fromDxf(file), 0).m_color, 5);
        // The ENDSEC group takes 8 or 9 bytes, so cutting off 12 also takes 4 or 3 bytes of the
        // radius.
        fromDxf(file.chopped(12), CadLoadResult::Incomplete);
    }
}

TEST(Dxf, AFileThatIsCutOffSaysSoAndKeepsWhatItHad)
{
    EXPECT_EQ(CDxfFile().LoadDxf(u"/no/such.dxf"_s), CadLoadResult::CannotOpen);
    // This one can be opened but would never come to an end, so it has to be refused before it is
    // read.
    EXPECT_EQ(CDxfFile().LoadDxf(u"/dev/zero"_s), CadLoadResult::CannotOpen);
    EXPECT_FALSE(fromDxf({}).GetDxfHeader().hasSections);
    // The last code has no value, yet the line begun before it is kept.
    EXPECT_EQ(fromDxf(lines("0|SECTION|2|ENTITIES|0|LINE|10|1|0"), CadLoadResult::Incomplete).GetEntities().size(), 1);
    const QByteArray file = asDxf(everyKind());
    // Steps of 7 bytes put the cuts inside codes, values and line ends alike. Up to the last
    // ENDSEC each length must count as incomplete.
    for (qsizetype length = file.indexOf("ENTITIES") + 1; length < file.lastIndexOf("ENDSEC"); length += 7)
        fromDxf(file.first(length), CadLoadResult::Incomplete);
}
