#include "HostUtil/cad/tests/drawings.h"

namespace
{

constexpr int firstRecord = 2389;

QByteArray asJwCad(const CDxfFile &drawing, CadSaveResult expected = CadSaveResult::Written)
{
    return written([&](QIODevice &file) { return drawing.SaveJwCad(file); }, expected);
}

CDxfFile fromJwCad(const QByteArray &file, CadLoadResult expected = CadLoadResult::Read)
{
    CDxfFile drawing;
    EXPECT_EQ(drawing.ParseJwCad(file), expected);
    return drawing;
}

template <class... T> QByteArray packed(T... values)
{
    return (QByteArray() + ... + QByteArray(reinterpret_cast<const char *>(&values), sizeof values));
}

QByteArray asBinary(const CDxfFile &drawing)
{
    return written([&](QIODevice &file) { return drawing.SaveBinary(file, {}, 0, 1); });
}

/// Tag and length of each chunk behind the font.
std::string recordsOf(const QByteArray &file)
{
    QByteArrayList records;
    qsizetype at = file.indexOf("FONT") + 26;
    for (; at < file.size(); at += 8 + valueAt<qint32>(file, at + 4))
        records << file.mid(at, 4).constData() + QByteArray::number(valueAt<qint32>(file, at + 4));
    EXPECT_EQ(at, file.size());
    return records.join(' ').toStdString();
}

} // namespace

TEST(JwCad, AnEmptyFile)
{
    const QByteArray file = asJwCad(drawingOf({CDxfLine{onLayer(u"in no group"_s, 0, 0)}}));
    EXPECT_EQ(file.size(), 4693);
    EXPECT_TRUE(file.startsWith("jw_cad(c)data.......a...m...............\0"_ba));
    EXPECT_TRUE(file.mid(199).startsWith("\n0,0,0,0,0,1,2,"));
    EXPECT_TRUE(file.mid(599).startsWith("\n656D:0000,656D:0000,"));
    EXPECT_EQ(file.mid(firstRecord - 1), '\xF0' + QByteArray(2304, '\0'));
    EXPECT_TRUE(fromJwCad(file).GetEntities().isEmpty());
}

TEST(JwCad, LinesComeBackAtTheirPlacesAndGroupsBeginGroupsOfLayers)
{
    CDxfPrimitive dashed = onLayer(u"Aあいうえお"_s, 3, 1002);
    dashed.m_lineType = u"HIDDEN"_s;
    const std::vector<CDxfVertex> corners = {{{0, 0, 0}}, {{10, 0, 0}}, {{10, 10, 0}}};
    CDxfFile drawing =
        drawingOf({CDxfLine{dashed, {1000, -2000, 0}, {3640, 910, 0}}, CDxfPolyline{onLayer(u"A"_s), 1, 0, 0, corners},
                   CDxfLWPolyline{{onLayer(u"A"_s), 0, 0, 0, corners}}, CDxfPolyline{onLayer(u"A"_s), 1, 0, 0, {{}}}});
    drawing.SetJwOrigin({100, 0, 0});
    const QByteArray file = asJwCad(drawing);
    ASSERT_EQ(file.size(), 4693 + 6 * 22);
    EXPECT_EQ(file.mid(firstRecord + 5 * 22 + 16, 6), "\x04\x03\x10\0\0\0"_ba);
    EXPECT_EQ(file.right(2304).left(16 * 8), QByteArray("A").leftJustified(16 * 8));

    const auto line = entityAt<CDxfLine>(fromJwCad(file), 5);
    EXPECT_TRUE(isAt(line.m_start, {1100, -2000, 0}, 0.001));
    EXPECT_TRUE(isAt(line.m_end, {3740, 910, 0}, 0.001));
    EXPECT_EQ(line.m_layer, u"Aあいう"_s);
    EXPECT_EQ(line.m_lineType, u"DASHED"_s);
}

TEST(JwCad, TextsShareSizesInTheOrderOfTheirUse)
{
    const auto text = [](double height, double rotation, const QString &content) {
        return CDxfText{onLayer({}), {}, {500, 0, 0}, height, rotation, CDxfText::Left, CDxfText::Bottom, content};
    };
    const QByteArray file = asJwCad(
        drawingOf({text(400, 180, u"x"_s), text(250, 90, u"居間A"_s), text(250.02, 0, u"y"_s), text(9, 0, {})}));
    ASSERT_EQ(file.size(), 4693 + 3 * 24 + 10);
    EXPECT_EQ(valueAt<quint16>(file, 1753 + 2 * 2), 25);
    EXPECT_EQ(valueAt<quint16>(file, 1753 + 2 * 3), 40);
    EXPECT_NEAR(valueAt<float>(file, firstRecord + 24 + 12) * CDxfFile::jwPaperScale, 5 * 125, 0.001);
    EXPECT_EQ(file.mid(firstRecord + 24 + 16, 5), "\x02\0\x6D\x65\x02"_ba);

    const CDxfFile drawing = fromJwCad(file);
    EXPECT_NEAR(std::abs(entityAt<CDxfText>(drawing, 0).m_rotation), 180, 0.001);
    EXPECT_EQ(entityAt<CDxfText>(drawing, 1).m_text, u"居間A"_s);
    EXPECT_EQ(valueAt<quint16>(asJwCad({}), 1753 + 2 * 3), 30) << "sizes of an earlier file";
}

TEST(JwCad, TextsBeyondItsRoomAreLeftOutAndTold)
{
    const CDxfText text{onLayer({}), {}, {}, 200, 0, 0, 0, QString(999, u'x')};
    const QByteArray file = asJwCad(drawingOf(CDxfPrimitiveArray(70, text)), CadSaveResult::Shortened);
    EXPECT_EQ(fromJwCad(file).GetEntities().size(), 65);
}

TEST(JwCad, EllipsesAndPointsOfOtherPrograms)
{
    QByteArray file = asJwCad({});
    file.replace(200, 7, "0,1,0,1").replace(",518,", ",297,");
    file.insert(firstRecord, packed(1.f, 2.f, 3.f, quint16(5000), 0, 0, 90 << 16) + "\x01\x01\x13\0\0\0"_ba +
                                 packed(1.f, 2.f) + "\0\x03\0\0"_ba);
    const CDxfFile drawing = fromJwCad(file);
    EXPECT_EQ(entityAt<CDxfCircle>(drawing, 0).m_layer, u"1-3"_s);
    EXPECT_TRUE(isAt(drawing.RecalcExtents().GetSize(), {300, 600, 0}));
    EXPECT_TRUE(isAt(entityAt<CDxfPoint>(drawing, 1).m_position, {100, 200, 0}));
    EXPECT_EQ(entityAt<CDxfPoint>(drawing, 1).m_color, 11);
}

TEST(JwCad, ADamagedFileAddsNothing)
{
    const QByteArray file =
        asJwCad(drawingOf({CDxfLine{onLayer({})}, CDxfText{onLayer({}), {}, {}, 9, 0, 0, 0, u"ab"_s}}));
    const auto with = [&file](int at, const QByteArray &bytes) {
        return QByteArray(file).replace(at, bytes.size(), bytes);
    };
    for (const QByteArray &damaged :
         {file.first(799), file.first(3000), with(0, "JW"), with(20, "\n"), with(200, "2000000000,0,0,0,"),
          with(200, "-1,0,0,0,"), with(605, "0009"), with(firstRecord, packed(NAN)),
          with(firstRecord + 22 + 16, "\xFF"), with(firstRecord + 46, "abc")})
        EXPECT_TRUE(fromJwCad(damaged, CadLoadResult::Incomplete).GetEntities().isEmpty());
}

TEST(BinaryDrawing, HeaderLayersColoursAndALine)
{
    EXPECT_EQ(asBinary({}).size(), 75 + 26);
    CDxfFile drawing = drawingOf({CDxfPoint{onLayer(u"A"_s, 7)}, CDxfLine{onLayer(u"A"_s, 1), {}, {10, 5, 0}}});
    drawing.SetLimits({{}, {420, 297, 0}});
    const QByteArray file = asBinary(drawing);
    EXPECT_EQ(file.left(75), "QCD\0"_ba + packed(67, '\1', 0, '\0', 1.0, '\xFF', 297.0, 420.0, 1, 0.0, 10.0, 0.0, 5.0));
    EXPECT_EQ(file.mid(75, 40), "LAY\0\x08\0\0\0\0\x01\0\0\0A\xFF\xFF"
                                "COL\0\x04\0\0\0\0\0\0\0COL\0\x04\0\0\0\x01\xFF\0\0"_ba);
    EXPECT_TRUE(file.endsWith(packed(8.0, 8.0, -8.0, -8.0) + "LINE" +
                              packed(45, '\0', '\x30', '\1', 1.0, '\1', '\1', 0.0, 0.0, 10.0, 5.0)));
}

TEST(BinaryDrawing, CurvesBecomeLinesWhenTheyAreTurnedOrScaled)
{
    CDxfFile drawing = drawingOf({CDxfCircle{}, CDxfArc{{}, {}, 1, 45, 45}, CDxfArc{{}, {}, 1, 0, 5}, CDxfSolid{},
                                  CDxfPolyline{}, CDxfDimension{}, CDxfText{{}, {}, {}, 2, 10}});
    drawing.SetMatrix(translation({100, 50, 0}));
    EXPECT_EQ(recordsOf(asBinary(drawing)), "CIRC49 ARC66 ARC66 LINS70 LINE45 LINE45 LINE45 CHAR50 CHAR45");
    drawing.SetMatrix(scaling(CVector(3)));
    const QByteArray file = asBinary(drawing);
    EXPECT_EQ(recordsOf(file), "LINS1078 LINS1062 LINS54 LINS70 LINE45 LINE45 LINE45 CHAR50 CHAR45");
    EXPECT_TRUE(file.endsWith(packed(6.0, 0.0, '\0', '\0', 0.0, 6.0, 100, 0)));
}
