/*
 * Checks how drawings are measured and shown: colours and line types, extents, the figure of a
 * dimension, the walk through nested blocks and the painted pixels. painted and inkOf turn a
 * drawing into a picture whose pixel coordinates match the drawing's, so ink can be held against
 * RecalcExtents. Two tests use blocks that insert each other or multiply enormously, where the
 * walk must still end.
 */
#include "HostUtil/cad/outlines.h"
#include "HostUtil/cad/placed.h"
#include "HostUtil/cad/styles.h"
#include "HostUtil/cad/tests/drawings.h"

#include <QPainter>

namespace
{

/// 200 pixels each way, with the origin at the lower left.
QImage painted(const CDxfFile &drawing)
{
    QImage picture(200, 200, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    // The negative height makes y grow upwards. Mirroring the picture afterwards puts row 0 at y =
    // 0, so pixel(x, y) shows the drawing at about x, y.
    painter.setWindow(0, 200, 200, -200);
    drawing.Draw(painter);
    painter.end();
    return picture.mirrored();
}

QRect inkOf(const QImage &picture)
{
    // Uniting with an empty rectangle changes nothing, so white pixels don't count and a blank
    // picture gives an empty result.
    QRect ink;
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x)
            ink |= picture.pixelColor(x, y) == Qt::white ? QRect() : QRect(x, y, 1, 1);
    }
    return ink;
}

} // namespace

TEST(CadStyles, ColoursAndLineTypes)
{
    // White and black both give 7, and a colour outside the basic ones gives a near one, such as 4
    // for the dark cyan 0x008080.
    const std::pair<QRgb, int> colours[] = {{0xFFFFFF, 7}, {0x000000, 7}, {0xFF0000, 1}, {0xFFFF00, 2},
                                            {0xC0C0C0, 8}, {0x008080, 4}, {0x404040, 7}};
    for (const auto &[rgb, number] : colours)
        EXPECT_EQ(DxfColorFromRgb(rgb), number);
    EXPECT_EQ(IndexedColor(170), qRgb(0, 0, 255));
    EXPECT_EQ(DxfLineTypeName(9), u"CONTINUOUS"_s);
    EXPECT_EQ(LineTypeToPenStyle(DxfLineTypeName(4)), 4);
    EXPECT_EQ(LineTypeToPenStyle(u"HIDDEN2"_s), 0);
}

TEST(CadFigures, Extents)
{
    CDxfPrimitive mirrored;
    mirrored.m_extrusion = {0, 0, -1};
    const CDxfBlock block{{}, u"B"_s, {10, 0, 0}, 0, {CDxfPoint{{}, {20, 0, 0}}}};
    const CDxfBlockReference ofBlock{{}, u"B"_s};
    // An extrusion of -1 mirrors x, so the circle at 10 lies around -10. Equal arc angles mean one
    // point, not a full circle. A bulge of 1 is a half circle, here 5 deep. The text is 10 + 5 + 5
    // = 20 long, as the last two characters are half as wide. The scaled insert takes its point to
    // (20 - 10) * 2 = 20, turns it upwards and adds 100, 50, which gives 100, 70. An insert with 0
    // columns still shows one copy.
    const std::tuple<CDxfEntity, CVector, CVector> cases[] = {
        {CDxfCircle{mirrored, {10, 0, 0}, 2}, {-12, -2, 0}, {-8, 2, 0}},
        {CDxfArc{{}, {}, 10, 270, 90}, {0, -10, 0}, {10, 10, 0}},
        {CDxfArc{{}, {}, 10, 90, 90}, {0, 10, 0}, {0, 10, 0}},
        {CDxfArc{{}, {}, 10, 0, 1e300}, {-10, -10, 0}, {10, 10, 0}},
        {CDxfPolyline{{}, 0, 0, 0, {{{0, 0, 0}, 1}, {{10, 0, 0}}}}, {0, -5, 0}, {10, 0, 0}},
        {CDxfText{{}, {}, {100, 0, 0}, 10, 90, CDxfText::Right, CDxfText::Top, u"居ｱA"_s}, {100, -20, 0}, {110, 0, 0}},
        {CDxfInsert{ofBlock, {100, 50, 0}, {2, 2, 1}, 90}, {100, 70, 0}, {100, 70, 0}},
        {CDxfInsert{ofBlock, {}, CVector(1), 0, 3, 2, 50, 30}, {10, 0, 0}, {110, 30, 0}},
        {CDxfInsert{ofBlock, {}, CVector(1), 90, 3, 1, 50}, {0, 10, 0}, {0, 110, 0}},
        {CDxfInsert{ofBlock, {}, CVector(1), 0, 0}, {10, 0, 0}, {10, 0, 0}},
        {CDxfDimension{ofBlock, {}, {}, {0, 5, 0}}, {30, 5, 0}, {30, 5, 0}}};
    for (const auto &[entity, low, high] : cases) {
        const CDoubleRect extents = drawingOf({entity}, {block}).RecalcExtents();
        EXPECT_TRUE(isAt(extents.GetMin(), low)) << "kind " << entity.index();
        EXPECT_TRUE(isAt(extents.GetMax(), high)) << "kind " << entity.index();
    }
}

TEST(CadFigures, DimensionsWithoutABlock)
{
    // The first measured point is the origin. The dimension line starts where that point is
    // carried over to the line through onLine: in the aligned case 90, 110 less 100, 100 gives
    // -10, 10. Lengths below 1 are written without the leading zero.
    const struct {
        CVector second, onLine;
        double angle;
        bool aligned;
        CVector lineStart;
        QString text;
        double rotation;
    } cases[] = {{{30, 40, 0}, {30, 60, 0}, 0, false, {0, 60, 0}, u"50.0000"_s, 0},
                 {{0, 0.5, 0}, {30, 0.5, 0}, 90, false, {30, 0, 0}, u".5000"_s, 90},
                 {{100, 100, 0}, {90, 110, 0}, 0, true, {-10, 10, 0}, u"141.4214"_s, 45},
                 {{100, 100, 0}, {90, 110, 0}, 45, false, {-10, 10, 0}, u"141.4214"_s, 225}};
    for (const auto &c : cases) {
        const auto figure = dimensionFigure({{}, c.onLine, {}, {}, {}, c.second, c.angle, c.aligned}, CMatrix(1));
        // This relies on the order of the figure's parts: the dimension line is third and the text
        // fourth.
        EXPECT_TRUE(isAt(std::get<CDxfLine>(figure[2]).m_start, c.lineStart));
        EXPECT_TRUE(isAt(std::get<CDxfLine>(figure[2]).m_end, c.onLine));
        EXPECT_EQ(std::get<CDxfText>(figure[3]).m_text, c.text);
        EXPECT_DOUBLE_EQ(std::get<CDxfText>(figure[3]).m_rotation, c.rotation);
    }
}

TEST(CadFigures, BlocksThatInsertEachOtherAreShownOnce)
{
    const CDxfFile drawing =
        fromDxf(section("BLOCKS", "0|BLOCK|2|A|0|LINE|0|INSERT|2|B|0|INSERT|2|A|0|DIMENSION|2|A|0|ENDBLK|"
                                  "0|BLOCK|2|B|0|LINE|0|INSERT|2|A|70|2000000000|0|ENDBLK") +
                section("ENTITIES", "0|INSERT|2|A|0|INSERT|2|missing"));
    int shown = 0;
    EXPECT_TRUE(forEachPlaced(drawing, [&shown](const PlacedEntity &) { ++shown; }));
    // The line of A and the line of B are shown once each. Any reference back to a block that is
    // already being placed is dropped, with its huge column count, and the missing block adds
    // nothing.
    EXPECT_EQ(shown, 2);
    painted(drawing);
}

TEST(CadFigures, AbsurdlyManyCopiesComeToAnEnd)
{
    // Block 0 holds a circle and each later block inserts the one before it, so the copies
    // multiply along the chain.
    const auto chain = [](int length, const QByteArray &counts) {
        QByteArray blocks = "0|BLOCK|2|0|0|CIRCLE";
        for (int i = 1; i <= length; ++i)
            blocks += "|0|BLOCK|2|" + QByteArray::number(i) + "|0|INSERT|2|" + QByteArray::number(i - 1) + counts;
        return fromDxf(section("BLOCKS", blocks) + section("ENTITIES", "0|INSERT|2|" + QByteArray::number(length)));
    };
    // The three chains are too much in different ways: vast counts in one insert, 2^60 copies by
    // doubling 60 times, and a nesting 50,000 deep with a single copy.
    for (const CDxfFile &drawing : {chain(1, "|70|1e300|71|2000000000"), chain(60, "|70|2"), chain(50'000, "")})
        EXPECT_FALSE(canBeResolved(drawing));
}

TEST(CadPainting, SolidsPointsAndWideDashes)
{
    CDxfPrimitive dashed = onLayer({}, 5);
    dashed.m_lineType = u"DASHED"_s;
    dashed.m_lineTypeScale = 10.7;
    const QImage picture =
        painted(drawingOf({CDxfSolid{onLayer({}, 1), {{{0, 0, 0}, {50, 0, 0}, {0, 50, 0}, {50, 50, 0}}}},
                           CDxfPoint{onLayer({}, 3), {100, 100, 0}}, CDxfLine{dashed, {0, 150, 0}, {200, 150, 0}},
                           CDxfLine{{}, {-1e300, 0, 0}, {1e300, 0, 0}}}));
    // The corners of a solid go crosswise, so joining them in the given order would make a bow tie
    // and leave 5, 25 white. The spot at 10, 153 shows that the dash is several pixels wide, and
    // 30, 150 lies in a gap.
    const std::pair<QPoint, Qt::GlobalColor> spots[] = {{{5, 25}, Qt::red},      {{106, 94}, Qt::green},
                                                        {{110, 100}, Qt::white}, {{10, 153}, Qt::blue},
                                                        {{30, 150}, Qt::white},  {{50, 150}, Qt::blue}};
    for (const auto &[at, colour] : spots)
        EXPECT_EQ(picture.pixel(at), QColor(colour).rgb()) << at.x() << ", " << at.y();
}

TEST(CadPainting, TextsFillTheirExtents)
{
    // Turned by 90 degrees, the text runs upwards and ends at y = 100. Two full-width characters
    // of 40 make it 80 long, so with Top it covers 100, 20 to 140, 100. The 8 pixels of tolerance
    // allow for the blank margin around the glyphs.
    for (const int vertical : {CDxfText::Bottom, CDxfText::HalfHeight, CDxfText::Top}) {
        const CDxfFile drawing =
            drawingOf({CDxfText{{}, {}, {100, 100, 0}, 40, 90, CDxfText::Right, vertical, u"間間"_s}});
        const QRect ink = inkOf(painted(drawing));
        EXPECT_TRUE(isAt({ink.left(), ink.top(), 0}, drawing.RecalcExtents().GetMin(), 8));
        EXPECT_TRUE(isAt({ink.right(), ink.bottom(), 0}, drawing.RecalcExtents().GetMax(), 8));
    }
}
