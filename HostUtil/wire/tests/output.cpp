/*
 * Checks what leaves a drawing: the dimension lines worked out from binary blocks, and the
 * metafile, board file, clipboard and CAD files written from it. A test fills a drawing by hand,
 * often with two sides of a frame of 10 by 5 metres, attaches dimensions, pictures or captions,
 * writes it into the fixture's folder and reads it back. Metafiles are taken apart into the
 * numbers of their records, and CAD files are loaded again with `CDxfFile`. Lengths in the
 * metafiles are hundredths of a millimetre, with y up.
 */
#include "HostUtil/cad/dxffile.h"
#include "HostUtil/wire/labels.h"
#include "HostUtil/wire/tests/drawings.h"

#include <QtWidgets>

using namespace testing;

namespace
{
const std::vector<WireLine> Frame = {{0, 0, 10000, 0}, {10000, 0, 10000, 5000}};

// The binary form of dimensions: the counts as 32-bit numbers, then without a gap the values as
// doubles, in the machine's byte order.
QByteArray block(const std::vector<qint32> &counts, const std::vector<double> &values)
{
    return QByteArray(reinterpret_cast<const char *>(counts.data()), 4 * std::ssize(counts)) +
           QByteArray(reinterpret_cast<const char *>(values.data()), 8 * std::ssize(values));
}

QStringList textsOf(int drawing)
{
    QStringList texts;
    for (const WireLineSet &set : Qmc_Items::Find(drawing)->shownDimensions())
        for (const WireDimensionText &text : set.texts)
            texts += text.text;
    return texts;
}

/// The records of a metafile by their type, each as the numbers behind type and length.
struct Records {
    enum {
        Header = 1,
        Polyline = 4,
        Window = 9,
        Viewport = 11,
        Pen = 38,
        Ellipse = 42,
        Bitmap = 81,
        Font = 82,
        Text = 84
    };
    std::map<int, std::vector<std::vector<qint32>>> of;

    explicit Records(const QByteArray &file)
    {
        std::vector<qint32> words(size_t(file.size() / 4));
        std::memcpy(words.data(), file.data(), 4 * words.size());
        int count = 0;
        // A record is its type, its length in bytes and its numbers, so the length leads to the
        // next one. `at` throws where a wrong length would lead past the end.
        for (size_t at = 0; at < words.size(); at += words.at(at + 1) / 4, ++count)
            of[words[at]].emplace_back(&words.at(at + 2), &words.at(at + words[at + 1] / 4 - 1) + 1);
        // The header tells the size of the file and the number of records, found at 10 and 11 once
        // type and length are cut off.
        EXPECT_EQ(of[Header].at(0)[10], file.size());
        EXPECT_EQ(of[Header].at(0)[11], count);
    }
};

class Output : public Drawings
{
protected:
    Records metafile(int drawing, const WireOutputOptions &options = {})
    {
        EXPECT_EQ(OutputWireDataToFile(drawing, path, options, &result), WireDone);
        return Records(contentOf(path));
    }
    const QString path = folder.filePath(u"drawing"_s);
    WireOutputResult result;
};

TEST(DimensionValue, IsWrittenWithGroupsAndDecimals)
{
    // Trailing zeros are dropped, so 1.9996, rounded to 2.000, becomes 2. 1234.5 without decimals
    // gives 1,234, not 1,235, and a wish for 8 decimals gives none.
    const std::tuple<double, int, const char *> cases[] = {
        {1234.5, 1, "1,234.5"}, {1234.5, 0, "1,234"}, {1234.5, 3, "1,234.5"},   {1234.05, 2, "1,234.05"},
        {1234.001, 2, "1,234"}, {1.9996, 3, "2"},     {123.456, 8, "123"},      {-1500, 0, "-1,500"},
        {-0.0004, 2, "-0"},     {999, 0, "999"},      {1234567, 0, "1,234,567"}};
    for (const auto &[value, decimals, text] : cases)
        EXPECT_EQ(FormatDimensionValue(value, decimals, true, false).toStdString(), text);
    EXPECT_EQ(FormatDimensionValue(1234.5, 2, false, true), u"1234.50");
}

TEST_F(Output, AChainHasTextsWhereTheyFit)
{
    const int drawing = drawingOf(Frame);
    // A plan has four counts, one for each side; only the second has values here. They are
    // positions: 0, 300 and 3000 give spans of 300 and 2700 and a total of 3000, and the text 300
    // finds no room.
    ASSERT_EQ(AttachDimensionData(drawing, WireFromAbove, block({0, 3, 0, 0}, {0, 300, 3000})), WireDone);
    EXPECT_THAT(textsOf(drawing), ElementsAre(u"2,700", u"3,000"));
    const WireLineSet &top = Qmc_Items::Find(drawing)->shownDimensions()[1];
    EXPECT_THAT(top.circles, SizeIs(5));
    EXPECT_THAT(top.lines,
                AllOf(SizeIs(6), IsSupersetOf({WireLine{0, 6900, 3000, 6900}, WireLine{300, 5750, 300, 6500}})));
    EXPECT_EQ(top.texts[0].position, WirePoint(1650, 6550));

    SetWireDataMetricsI(drawing, WireDecimals, WireUnitNumber, 2);
    AttachDimensionData(drawing, WireFromAbove, block({0, 0, 2, 0}, {0, 1234.5}));
    // Meant for another view, so the texts remain those of the plan. Its single span shows twice,
    // as itself and as the total.
    AttachDimensionData(drawing, WireFromFront, block({2, 0, 0, 0, 0, 0}, {0, 999}));
    EXPECT_THAT(textsOf(drawing), ElementsAre(u"1,234.5", u"1,234.5"));
}

TEST_F(Output, AnElevationBorrowsTheBottomChainAndShowsSlopes)
{
    const int drawing = drawingOf(Frame, WireFromLeft);
    // An elevation has six counts. The fifth holds the heights 0 and 2400; the sixth counts
    // slopes, which take three numbers each: here 4 in 10, at x 100 and height 3000.
    const std::vector<WireDimensionEntry> entries = {{WireFromLeft, block({0, 0, 0, 0, 2, 1}, {0, 2400, 4, 100, 3000})},
                                                     {WireFromRight, block({2, 0, 0, 0, 0, 0}, {0, 9100})},
                                                     {WireFromAbove, {}}};
    ASSERT_EQ(AttachAllDimensionData(drawing, entries), WireDone);
    EXPECT_THAT(textsOf(drawing), ElementsAre(u"9,100", u"9,100", u"2,400", u"2,400", u"4", u"10"));
    const auto sets = Qmc_Items::Find(drawing)->shownDimensions();
    // The right view's chain from 0 to 9100 is turned over, as the left view has -y to the right.
    EXPECT_EQ(sets[0].lines[0], (WireLine{0, -1500, -9100, -1500}));
    EXPECT_THAT(sets[5].lines[1], FieldsAre(DoubleNear(364.24, 0.01), 3000, _, DoubleNear(2628.61, 0.01)));

    EXPECT_THAT(metafile(drawing).of[Records::Text], SizeIs(6));
    SetWireDataMetricsI(drawing, WireSlopeMarks, WireUnitNumber, 0);
    EXPECT_THAT(metafile(drawing).of[Records::Text], SizeIs(4));
    EXPECT_THAT(metafile(drawing, {.content = WireContentLines}).of[Records::Polyline], SizeIs(2));
}

TEST_F(Output, DamagedDimensionsAreRefused)
{
    const int drawing = drawingOf(Frame);
    // In turn: more values counted than given, a negative count, a count far beyond the data, too
    // few counts, and a value that is no number.
    for (const QByteArray &bad : {block({3, 0, 0, 0}, {0, 900}), block({-1, 0, 0, 0}, {}),
                                  block({INT_MAX, 0, 0, 0}, {0}), block({0, 0}, {}), block({2, 0, 0, 0}, {0, NAN})})
        EXPECT_EQ(AttachDimensionData(drawing, WireFromAbove, bad), WireBadDimensions);
    EXPECT_THAT(Qmc_Items::Find(drawing)->dimensions, IsEmpty());
}

TEST_F(Output, TenMetresAreATenthOfAMetreOnPaper)
{
    Records records = metafile(drawingOf(Frame));
    // 10000 mm at 1:100 are 100 mm on paper, which at 96 dots to the inch makes 377.95 dots.
    EXPECT_NEAR(result.dotsWide, 377, 2);
    EXPECT_NEAR(result.width, 10000 + 13 + 2 * 96 / 25.4, 0.01);
    EXPECT_NEAR(records.of[Records::Header][0][6], 10000, 40); // hundredths of a millimetre
    EXPECT_THAT(records.of[Records::Window][0], ElementsAre(1000000, 1000000));
    // Both directions have the same size, whatever the drawing's height, so the scale is even; the
    // minus turns y upwards.
    EXPECT_THAT(records.of[Records::Viewport][0], ElementsAre(377, -377));
    EXPECT_EQ(records.of[Records::Pen][0][2], 1300);

    records = metafile(drawingOf({{0.9, 0.9, 10.6, -3.7}}), {.resolution = 0, .scale = 0});
    // Here the ends are cut to whole millimetres towards zero: 10.6 becomes 10 and -3.7 becomes
    // -3, written in hundredths.
    EXPECT_THAT(records.of[Records::Polyline][0], ElementsAre(_, _, _, _, 2, 0, 0, 1000, -300));
    EXPECT_EQ(result.dotsWide, 11);
}

TEST_F(Output, TheBoardsFileAndTheClipboardHoldTheSameMetafile)
{
    const int drawing = drawingOf(Frame);
    ASSERT_EQ(OutputWireDataToFile(drawing, u"<CLIPBOARD>"_s), WireDone);
    OutputWireDataToFile(drawing, path, {.format = WireOutputOptions::BoardFile}, &result);
    // The length 4 takes the closing zero of the text along. Then come 1000, the size as two
    // doubles and the metafile unchanged.
    EXPECT_EQ(contentOf(path), QByteArray("qxm", 4) + block({1000}, {result.width, result.height}) +
                                   QApplication::clipboard()->mimeData()->data(u"image/emf"_s));
}

TEST_F(Output, PicturesAndCaptionsArePlaced)
{
    const int drawing = drawingOf({});
    // Nothing has been written to `path` yet, so there is no picture to read.
    EXPECT_EQ(AttachExtImage(drawing, path, {}), WireBadPicture);
    AttachExtImage(drawing, pictureFile(u"a.png"_s, Qt::red, {200, 100}), {0, 10, 20, 100, 50, 1000, 500});
    AttachCaptionText(drawing, u"南面\r\nA"_s, 500, 0, {}, 0, WireCaptionCentre | WireCaptionBottom);
    AttachCaptionText(drawing, u"見本"_s, 0, 0, {}, 0, WireCaptionFitted | WireCaptionCentre | WireCaptionMiddle);
    Records records = metafile(drawing);
    const std::vector<qint32> &bitmap = records.of[Records::Bitmap].at(0);
    // 100 pixels for 1000 mm make 10 mm to a pixel, so the picture is 2000 by 1000 mm. The point
    // 10 pixels from its left and 20 from its bottom lies at 0, 0, which puts the left edge at
    // -100 and the top at 800.
    EXPECT_THAT((std::array{bitmap[4], bitmap[5], bitmap[16], bitmap[17]}),
                ElementsAre(-10000, 80000, 200000, -100000));
    const auto &texts = records.of[Records::Text];
    ASSERT_THAT(texts, SizeIs(3));
    // Two full-width letters of 12 mm centred at 500 begin at 488. Lines are placed by their upper
    // edges, the last at 12 and the one above at 24.
    EXPECT_THAT((std::array{texts[0][7], texts[0][8], texts[1][8]}), ElementsAre(48800, 2400, 1200));
    EXPECT_NEAR(records.of[Records::Font].at(1)[1], -100300, 2); // two letters as wide as the drawing
}

TEST_F(Output, CadFilesHoldLinesDimensionsAndCaptions)
{
    const int drawing = drawingOf(Frame);
    AttachCaptionText(drawing, u"平面図\n1階"_s, 5, 6, {}, 0, WireCaptionRight);
    AttachDimensionData(drawing, WireFromAbove, block({0, 0, 2, 0}, {0, 5000}));
    ASSERT_EQ(OutputWireDataToDXF(drawing, path, {.factor = 2}), WireDone);
    CDxfFile dxf;
    ASSERT_EQ(dxf.LoadDxf(path), CadLoadResult::Read);
    EXPECT_THAT(dxf.CollectLayerNames(), ElementsAre(u"躯体", u"寸法線", u"その他"));
    const auto &entities = dxf.GetEntities();
    EXPECT_EQ(std::get<CDxfLine>(entities[1]).m_end, CVector(20000, 10000, 0));
    const auto &number = std::get<CDxfText>(entities[entities.size() - 2]),
               &caption = std::get<CDxfText>(entities.back());
    // The factor 2 doubles places and heights, but the text still gives the true length of 5,000.
    EXPECT_THAT(std::tie(number.m_text, number.m_height, number.m_rotation, number.m_hAlign, number.m_vAlign),
                FieldsAre(u"5,000", 400, 90, 1, 1));
    EXPECT_THAT(std::tie(caption.m_text, caption.m_height, caption.m_hAlign, caption.m_vAlign),
                FieldsAre(u"平面図 1階", 24, 2, 3));
    EXPECT_TRUE(contentOf(path).contains("$DWGCODEPAGE\r\n  3\r\nANSI_932\r\n"));

    OutputWireDataToDXF(drawing, path, {.numberedLayers = true});
    EXPECT_TRUE(contentOf(path).contains("$DWGCODEPAGE"));
    OutputWireDataToDXF(drawing, path, {.numberedLayers = true, .content = WireContentLines | WireContentDimensions});
    // With numbers as layer names and no caption, no text needs Japanese letters, so the code page
    // is left out.
    EXPECT_FALSE(contentOf(path).contains("$DWGCODEPAGE"));

    OutputWireDataToDXF(drawing, path, {.format = WireDxfOptions::JwCad, .content = WireContentLines});
    CDxfFile jw;
    ASSERT_EQ(jw.LoadJwCad(path), CadLoadResult::Read);
    EXPECT_THAT(jw.RecalcExtents().GetSize(), isAt({10000, 5000, 0}, 1));
    EXPECT_THAT(jw.RecalcExtents().GetMin(), isAt({-5000, -2500, 0}, 1));
}

TEST_F(Output, AFailureLeavesTheOldFile)
{
    const int drawing = drawingOf(Frame);
    write(u"drawing"_s, "old");
    // An unknown format, a factor too small and one too large.
    for (const WireDxfOptions &bad : {WireDxfOptions{.format = 2}, {.factor = 0.5e-9f}, {.factor = 2e6f}})
        EXPECT_EQ(OutputWireDataToDXF(drawing, path, bad), WireBadArgument);
    EXPECT_EQ(OutputWireDataToFile(drawing + 1, path), WireBadArgument);
    // `path` is a file, so nothing can be made below it.
    EXPECT_EQ(OutputWireDataToFile(drawing, path + u"/below"_s), WireWriteFailed);
    EXPECT_EQ(OutputWireDataToDXF(drawing, path + u"/below"_s, {}), WireWriteFailed);
    EXPECT_EQ(contentOf(path), "old");
}
} // namespace
