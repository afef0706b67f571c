/*
 * Checks characters on their way from text through outlines and polygons to the finished scene.
 * Some tests count pieces and holes, one compares painted pixels, and one feeds in outlines made
 * by hand, which need no font. The tests that start from text depend on the installed fonts. Piece
 * order and numbering matter throughout, as the names in the scene are made from them.
 */
#include "text3d/contours.h"
#include "text3d/textsolid.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace
{
std::vector<int> holesOfPieces(const TextSettings &settings)
{
    std::vector<int> holes;
    for (const ContourRecord &contour : OutlinesToContours(GetGlyphOutlines(settings), settings.height))
        holes.push_back(contour.holes);
    return holes;
}

/// A line of text, 200 pixels high whatever its size.
QImage painted(const TextSettings &settings, const std::function<void(QPainter &)> &paint)
{
    QImage image(2400, 240, QImage::Format_Grayscale8);
    image.fill(Qt::white);
    QPainter painter(&image);
    // Glyphs have y up and their line's top at 0, so the negative scale brings them down into the
    // image: a line fills rows 0 to 200 of 240.
    painter.scale(200 / settings.height, -200 / settings.height);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::black);
    paint(painter);
    return image;
}
} // namespace

TEST(Letters, HaveTheirPiecesAndHolesAtEverySize)
{
    // 回 is two rings, one inside the other, so it gives two pieces with a hole each rather than
    // one piece with nested holes. Blanks and line ends give no piece.
    const std::pair<QString, std::vector<int>> cases[] = {{u"回"_s, {1, 1}}, {u"い"_s, {0, 0}}, {u"田"_s, {4}},
                                                          {u"B"_s, {2}},     {u"i"_s, {0, 0}},  {u" \t　\r\n"_s, {}}};
    // The polygon measures shrink below a height of 500: the shortest step of 4 becomes 0.008 at
    // height 1. Above 500 they stay as they are.
    for (const double height : {1, 50, 500, 5000})
        for (const auto &[text, holes] : cases)
            EXPECT_EQ(holesOfPieces({.text = text, .height = height}), holes) << qPrintable(text) << height;
}

TEST(Letters, CoverWhatTheFontFills)
{
    for (const QString &face : {u"Noto Sans CJK JP"_s, u"Noto Serif CJK JP"_s, u"DejaVu Sans"_s})
        for (const double height : {20, 500}) {
            const TextSettings settings{
                .text = u"鬱蒼たる園ぱ8%g®"_s, .faceName = face, .italic = height < 100, .height = height};
            const std::vector<GlyphRecord> glyphs = GetGlyphOutlines(settings);
            const QImage wanted = painted(settings, [&](QPainter &painter) {
                for (GlyphRecord glyph : glyphs) {
                    // Strokes of one glyph may overlap. The odd-even rule that a path starts with
                    // would leave gaps there.
                    glyph.path.setFillRule(Qt::WindingFill);
                    painter.drawPath(glyph.path);
                }
            });
            const QImage built = painted(settings, [&](QPainter &painter) {
                for (const ContourRecord &contour : OutlinesToContours(glyphs, height))
                    painter.drawPolygon(contour.points);
            });
            int ink = 0, wrong = 0;
            // Bytes can be counted as pixels: each is one grey value, and rows of 2400 need no
            // padding. Without antialiasing they are either black or white.
            for (qsizetype i = 0; i < wanted.sizeInBytes(); ++i) {
                ink += wanted.constBits()[i] == 0;
                wrong += wanted.constBits()[i] != built.constBits()[i];
            }
            // Curves become four straight pieces each, so a few edge pixels differ; up to 4
            // percent of the ink is allowed.
            EXPECT_LT(wrong, ink / 25) << qPrintable(face) << height;
        }
}

TEST(Letters, OutlinesMayGoEitherWayRound)
{
    QPainterPath frame, hole, speck;
    frame.addRect(0, 0, 300, 200);
    hole.addRect(100, 50, 100, 100);
    // A rectangle without height encloses nothing, so it must not appear as a third or fourth
    // contour.
    speck.addRect(400, 0, 100, 0);
    frame.addPath(hole.toReversed());
    frame.addPath(speck);
    const auto contours = OutlinesToContours({{u"a"_s, frame}, {u"b"_s, frame.toReversed()}}, 500);
    ASSERT_EQ(contours.size(), 2u);
    for (const ContourRecord &contour : contours) {
        double clockwiseArea = 0;
        // Adds the area under each edge, which counts as positive from left to right, so the sum
        // is above 0 only for a clockwise outline. The bridge is walked once each way and cancels
        // out, leaving 60000 - 10000 = 50000.
        for (qsizetype i = 1; i < contour.points.size(); ++i)
            clockwiseArea += (contour.points[i].x() - contour.points[i - 1].x()) *
                             (contour.points[i].y() + contour.points[i - 1].y()) / 2;
        EXPECT_DOUBLE_EQ(clockwiseArea, 300 * 200 - 100 * 100) << "the bridge cuts nothing out";
    }
}

TEST(Letters, StandOnTheirLinesAndMissingOnesShow)
{
    const auto glyphs = GetGlyphOutlines({.text = u"H H\r\nH\n𠮷か\u3099\U0010FFFD〓\r\n"_s});
    // H, blank, H, then H, then 𠮷, か with its mark, the character without a glyph, and 〓. The
    // three line ends add nothing.
    ASSERT_EQ(glyphs.size(), 8u);
    const auto box = [&](int i) { return glyphs[i].path.boundingRect(); };
    EXPECT_TRUE(glyphs[1].path.isEmpty());
    EXPECT_GT(box(2).left(), box(0).right() + 50);
    // With y up, bottom() is the upper edge of the letter, and it lies below the line's top at 0.
    EXPECT_LT(box(0).bottom(), 0);
    EXPECT_DOUBLE_EQ(box(3).left(), box(0).left());
    EXPECT_NEAR(box(0).top() - box(3).top(), 500, 50);
    EXPECT_EQ(glyphs[4].character, u"𠮷"_s);
    EXPECT_FALSE(glyphs[4].missing || glyphs[5].missing);
    EXPECT_TRUE(glyphs[6].missing);
    EXPECT_EQ(box(6).size(), box(7).size());
}

TEST(Letters, BecomeAPartEachWithNumberedExtrusions)
{
    const std::optional<RXScene> scene = BuildScene({.text = u"A 回"_s});
    ASSERT_TRUE(scene);
    EXPECT_TRUE(
        scene->Write(false)->startsWith("9\r\nSHAP\r\nUNIT\r\n0\r\nCOLR\r\n1\r\n8 \x82\x52\x82\x63\x95\xb6\x8e\x9a\r\n"
                                        "204\r\n204\r\n204\r\n128\r\n128\r\n128\r\n"));
    EXPECT_EQ(scene->root->name, u"３Ｄ文字"_s);
    QStringList names;
    for (const RXFrame &letter : scene->root->children) {
        names += letter.name;
        for (const RXPrimitiveShape &shape : letter.shapes) {
            names += shape.name;
            EXPECT_EQ(shape.placement.scale.z, 100);
            EXPECT_EQ(shape.placement.position.z, -50);
            QPolygonF section;
            for (const SectionPoint &corner : std::get<PullParameter>(shape.parameters).section)
                section += QPointF(corner.point.x, corner.point.y);
            // The section is stored in a square from -1 to 1, so the letter's real size has to
            // come from the placement.
            EXPECT_EQ(section.boundingRect(), QRectF(-1, -1, 2, 2));
        }
    }
    // The blank keeps its frame but has no shapes. The hole of A takes number 2, so 回 starts at
    // 003, and the hole of its first piece takes 4, which leaves 005 for the second.
    EXPECT_THAT(names, ElementsAre(u"A"_s, u"001"_s, u" "_s, u"回"_s, u"003"_s, u"005"_s));
    // Blanks alone leave nothing to extrude, so there is no scene.
    EXPECT_FALSE(BuildScene({.text = u"  \r\n"_s}));
}
