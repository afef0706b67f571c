/*
 * Pins the exact strings that the product texts and the web queries are made of. Prices and search
 * terms run through tables of inputs, the rest through single calls. The expected values fix
 * rounding, left-out parts, row breaks and the bytes of both query codes, so a change of wording
 * or format has to be made here as well.
 */
#include "proppane/texts.h"

#include "proppane/web.h"

using namespace Qt::StringLiterals;
using namespace proppane;

TEST(Texts, Prices)
{
    // An empty price gives nothing, like "0". Digits of full width do not count as digits, so "１２"
    // gets neither commas nor a unit.
    const QString cases[][3] = {
        {u"1234567"_s, {}, u"1,234,567円"_s},
        {u"100000"_s, u"円(税別)"_s, u"100,000円(税別)"_s},
        {u"0"_s, u"円"_s, {}},
        {{}, u"円"_s, {}},
        {u"12万"_s, {}, u"12万円"_s},
        {u"オープン価格"_s, {}, u"オープン価格"_s},
        {u"１２"_s, {}, u"１２"_s},
    };
    for (const auto &[price, unit, text] : cases)
        EXPECT_EQ(FormatPrice(price, unit), text);
}

TEST(Texts, SizesAndPowerLeaveOutWhatIsMissing)
{
    // 450.5 rounds up to 451, while 0.2 is below half a millimetre and loses its "H" part.
    EXPECT_EQ(MakeSizeFromBox({600.4, 450.5, 0.2}), u"W600×D451"_s);
    EXPECT_EQ(PictureSizeText(u"900"_s, u"12"_s, {}), u"厚さ12×横900"_s);
    PartsDetailRecord record;
    record.PowerNormal = 100;
    record.PowerWinter = 120.5;
    record.PowerStandby = 1.23456;
    EXPECT_EQ(PowerText(record), u"100W,120.5W(冬),1.235W(待機)"_s);
    EXPECT_EQ(GenerationText(record), QString());
}

TEST(Texts, RowsCountWideCharactersTwiceAndEndAfterNine)
{
    // "あ" brings the first row to three, and "い" would make five. The house is a surrogate pair
    // that counts two, and the blank line keeps its empty row.
    EXPECT_EQ(WrapRows(u"aあいｳｴ🏠\r\n\nb"_s, 4), (QStringList{u"aあ"_s, u"いｳｴ"_s, u"🏠"_s, {}, u"b"_s}));
    EXPECT_EQ(WrapRows(u"木の机です。棚。"_s, 10), (QStringList{u"木の机で"_s, u"す。棚。"_s}));
    EXPECT_EQ(WrapRows(u"大きさ90×910mm"_s, 14), (QStringList{u"大きさ90×"_s, u"910mm"_s}));
    EXPECT_EQ(WrapRows(QString(1000, u'x'), 50).size(), 9);
}

TEST(Texts, PercentForm)
{
    EXPECT_EQ(PercentEncode(u"a b_1-.&"_s, QueryCode::EucJp), "a%20b_1%2D%2E%26");
    EXPECT_EQ(PercentEncode(u"あ"_s, QueryCode::EucJp), "%A4%A2");
    // The last mark follows a blank and has no letter to join, so it is encoded by itself as 81
    // 4A.
    EXPECT_EQ(PercentEncode(u"あｶﾞﾊﾟｳﾞ ﾞ"_s, QueryCode::ShiftJis), "%82%A0%83%4B%83%70%83%94%20%81%4A");
}

TEST(Texts, SearchTerms)
{
    const QString cases[][5] = {
        // maker, name, model number, series
        {u"ABC株式会社"_s, u"洗面台"_s, u" K-1"_s, u"XY"_s, u"ABC K-1"_s},
        {u"株式会社 ABC"_s, u"洗面台"_s, {}, u"XY"_s, u"ABC XY"_s},
        {u"（株式会社ABC"_s, {}, {}, {}, u"ABC"_s},
        {u"ABC（株式会社DEF）"_s, {}, u"K"_s, u"ABCｷｯﾁﾝDEF"_s, u"ABC K DEF"_s},
        {u"東陶機器"_s, u"ｼｽﾃﾑｷｯﾁﾝ"_s, u"K-1"_s, u"システムキッチンXY"_s, u"TOTO システムキッチンXY"_s},
        {{}, u"机"_s, u"K"_s, u"システムキッチンXY"_s, u"机 K XY"_s},
    };
    for (const auto &[maker, name, number, series, terms] : cases) {
        PartsDetailRecord record;
        record.Maker = maker;
        record.Name = name;
        record.ModelNumber = number;
        record.Series = series;
        EXPECT_EQ(searchTerms(record).join(u' '), terms);
    }
}
