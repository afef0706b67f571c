/*
 * Pins down the bytes of the blocks in a stream and how they are read. The first test compares
 * built blocks with bytes laid out by hand, the second reads a row of blocks back, and the third
 * feeds blocks whose sizes or counts contradict their bytes. A block begins with two 32-bit
 * numbers, its whole size and its type.
 */
#include "exchange/dataanalyzer.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

static QByteArray built(const std::function<void(DataAnalyzer &)> &build)
{
    DataAnalyzer analyzer;
    build(analyzer);
    return analyzer.MakeSendData();
}

TEST(Blocks, HaveTheBytesThatPartnersExpect)
{
    using A = DataAnalyzer;
    const auto string = [](const char *text) { return built([=](A &a) { a.SetStringVB(QString::fromUtf8(text)); }); };
    // The size counts head, padding and end, the length only the text: "abcde" has length 5, is
    // filled up to 8 and gets four zero bytes, so 12 + 8 + 4 = 24. A script has no such end and
    // takes 20.
    const std::pair<QByteArray, QByteArray> cases[] = {
        {built([](A &a) { a.SetCommand({1001, 4, 0}); }), streamBytes(20, 0, 1001, 4, 0)},
        {string(""), streamBytes(16, 2, 0, 0)},
        {string("a"), streamBytes(20, 2, 1, int('a'), 0)},
        {string("家具"), streamBytes(20, 2, 4) + "\x89\xC6\x8B\xEF" + streamBytes(0)},
        {string("abcde"), streamBytes(24, 2, 5) + "abcd" + streamBytes(int('e'), 0)},
        {built([](A &a) { a.SetDiruva("abcd"); }), streamBytes(16, 3, 4) + "abcd"},
        {built([](A &a) { a.SetScript("abcde"); }), streamBytes(20, 4, 5) + "abcd" + streamBytes(int('e'))},
        {built([](A &a) { a.SetBitMap({}); }), {}},
        {built([](A &a) { a.SetCommoniData(30); }), streamBytes(16, 6, 30.0)},
        {built([](A &a) { a.Set3DPoint(1, 2, 3); }), streamBytes(20, 12, 1.0f, 2.0f, 3.0f)},
        {built([](A &a) { a.EndWizIDTableData(); }), streamBytes(12, 8, 0)},
        {built([](A &a) { a.EndTextureTable(); }), streamBytes(12, 10, 0)},
        {built([](A &a) {
             // The 5 is written as 1, the number of textures that came. Only the block's end is
             // padded here, from 34 bytes to 36.
             a.SetTextureBlock(u"g"_s, 7, 5); // more than it gets
             a.SetTexture(u"ab"_s);
             a.EndTextureTable();
         }),
         streamBytes(36, 10, 1, 1) + "g\0"_ba + streamBytes(7, 1, 2) + "ab\0\0\0\0"_ba},
        {built([](A &a) {
             EXPECT_FALSE(a.SetAddInteriorCheckTexData({}, {}));
             // The next call replaces this one. Texts are nested as whole string blocks: 12 + 16 +
             // 4 + 20 + 20 = 72.
             a.SetInteriorCheckData(1, u"dropped"_s, 0);
             a.SetInteriorCheckData(9, {}, 1);
             a.SetAddInteriorCheckTexData(u"t"_s, u"p"_s);
             a.EndInteriorCheckTexData();
         }),
         streamBytes(72, 11, 9) + string("") + streamBytes(1) + string("p") + string("t")},
    };
    for (const auto &[got, expected] : cases)
        EXPECT_EQ(got.toHex(' ').toStdString(), expected.toHex(' ').toStdString());
}

TEST(Blocks, AreReadBackOneAfterTheOther)
{
    DataAnalyzer a;
    a.SetCommand({105, 2, -1});
    a.SetWinParam({1, -10, 20, 800, 600, 1});
    a.SetStringVB(u"/home/我が家🏠.q3d"_s);
    a.SetScript("script");
    a.SetAddWizIDTableData({1, 2, 3});
    a.EndWizIDTableData();
    a.SetData(a.MakeSendData() + streamBytes(28, 9, 1, 40, 2, 41, 42) + streamBytes(8, 13));

    // Looking at the header doesn't use up the block: the command is still read next.
    EXPECT_EQ(a.FindFirstHeader()->size, 20);
    EXPECT_EQ(a.FindNextDataCommand(), (DataCommand{105, 2, -1}));
    EXPECT_EQ(a.FindNextDataWinParam(), (WinParam{1, -10, 20, 800, 600, 1}));
    EXPECT_EQ(a.FindNextDataStringVB(), u"/home/我が家🏠.q3d"_s);
    EXPECT_EQ(a.FindNextDataScript()->toByteArray(), "script");
    EXPECT_EQ(a.FindNextDataWizIDTableNum(), 1);
    EXPECT_EQ(a.FindNextDataWizIDTableData(), (WizIDEntry{1, 2, 3}));
    // Asking beyond the last entry gives nothing, and the light table behind it can still be read.
    EXPECT_FALSE(a.FindNextDataWizIDTableData());
    EXPECT_EQ(a.FindNextDataLightTableNum(), 1);
    EXPECT_EQ(a.FindNextDataLightDataNum()->count, 2);
    EXPECT_EQ(a.FindNextDataLightData(), 41);
    EXPECT_EQ(a.FindNextDataLightData(), 42);
    EXPECT_EQ(a.FindNextHeader()->type, 13);
    EXPECT_EQ(a.FindNextDataBlock()->size(), 0);
    EXPECT_TRUE(a.atEnd());
}

TEST(Blocks, ThatLieAreRefused)
{
    // In turn: no type, size zero, negative size, more than there is, no room for the length, a
    // negative length, 5 bytes where 4 fit, and a length that would overflow when rounded up.
    for (const QByteArray &stream :
         {streamBytes(20), streamBytes(0, 4, 0), streamBytes(-8, 4, 0), streamBytes(16, 4, 0), streamBytes(8, 4, 0),
          streamBytes(12, 4, -1), streamBytes(16, 4, 5, 0), streamBytes(16, 4, INT_MAX, 0)}) {
        DataAnalyzer a;
        a.SetData(stream);
        EXPECT_FALSE(a.FindNextDataScript() || a.FindNextDataStringVB() || a.FindNextDataCommand() ||
                     a.FindNextDataWizIDTableNum() || a.FindNextDataLightTableNum() || a.FindNextDataLightData());
    }
    DataAnalyzer a;
    // Two values are announced but the block ends after 41. The count itself is refused, although
    // the next block has further bytes.
    a.SetData(streamBytes(24, 9, 1, 40, 2, 41) + streamBytes(8, 13));
    EXPECT_EQ(a.FindNextDataLightTableNum(), 1);
    EXPECT_FALSE(a.FindNextDataLightDataNum());
}
