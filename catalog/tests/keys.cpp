/*
 * Tests how folder paths become key columns, how texts are folded for the search, which spellings
 * meet, and how bitmaps are loaded and saved. The key tests are tables of input and expected
 * result. The bitmap test is one chain on files in a temporary folder, where each step uses what
 * the one before has written.
 */
#include "catalog/pictures.h"
#include "catalog/tests/shelf.h"
#include "engine/materials.h"
#include "tests/harness/answers.h"

TEST(Keys, splitIntoThreeColumns)
{
    // The last `PARTS` of a path starts the key. A single folder below the kind goes to the third
    // column, but to the second when another follows: 99MYPRTS alone is third, before SUB it is
    // second. With TEXTUREA the first column ends at `PARTS`.
    const std::pair<QString, FolderColumns> cases[] = {
        {u"/lib/Parts/Door/01Genkan/Sub/Deep/"_s, {u"\\PARTS\\DOOR\\"_s, u"01GENKAN"_s, u"SUB\\DEEP"_s}},
        {u"C:\\LIB\\PARTS\\DOOR\\X\\PARTS\\WINDOW\\"_s, {u"\\PARTS\\WINDOW\\"_s, {}, {}}},
        {u"/PARTS/DOOR/99MYPRTS/"_s, {u"\\PARTS\\DOOR\\"_s, {}, u"99MYPRTS"_s}},
        {u"/PARTS/DOOR/99MYPRTS/SUB/"_s, {u"\\PARTS\\DOOR\\"_s, u"99MYPRTS"_s, u"SUB"_s}},
        {u"/PARTS/KIGO/ARROW/"_s, {u"\\PARTS\\KIGO\\"_s, {}, u"ARROW"_s}},
        {u"/PARTS/TEXTUREA/B/"_s, {u"\\PARTS\\"_s, u"TEXTUREA"_s, u"B"_s}},
    };
    for (const auto &[path, columns] : cases)
        EXPECT_TRUE(SplitCatalogueFolder(CatalogueKeyOfPath(path, SearchKind::Parts)) == columns) << qPrintable(path);
}

TEST(Keys, textsAreFolded)
{
    // Outer blanks go and wide ones become ordinary, katakana of either width becomes hiragana,
    // and Latin letters, digits and signs become wide capitals and wide forms.
    EXPECT_EQ(NormaliseForSearch(u"　ｿﾌｧｰﾍﾞｯﾄﾞ　ヴィラ sofa-1 "_s), u"そふぁーべっど ゔぃら ＳＯＦＡ－１"_s);
    EXPECT_EQ(NormaliseForSearch(u"a−1〜2"_s), NormaliseForSearch(u"A-1~2"_s)) << "as Japanese input types them";
    EXPECT_EQ(halfWidth(u"ドミバ家具　ＡＢ・ナチュラル"_s), u"ﾄﾞﾐﾊﾞ家具 AB･ﾅﾁｭﾗﾙ"_s);
    // A wide character takes two of the four places, so nothing is left for the third one.
    EXPECT_EQ(columnText(u"a家具"_s, 4), u"Ａ家"_s);
    EXPECT_TRUE(columnText(u" 　"_s, 64).isNull());
}

TEST(Keys, aWordHasManySpellings)
{
    const std::pair<QString, QString> cases[] = {
        {u"ソファー"_s, u"ソファ"_s},     {u"ドアー"_s, u"ドア"_s},   {u"ウォールナット"_s, u"ウォルナット"_s},
        {u"カウンター"_s, u"カウンタ"_s}, {u"トレー"_s, u"トレイ"_s}, {u"ジュータン"_s, u"じゅうたん"_s},
        {u"ウイング"_s, u"ウィング"_s},   {u"ヴィラ"_s, u"ビラ"_s},   {u"2段ベッド"_s, u"二段ベッド"_s},
        {u"三人掛け"_s, u"3人掛け"_s},
    };
    for (const auto &[typed, other] : cases)
        EXPECT_TRUE(spellingsOf(NormaliseForSearch(typed)).contains(NormaliseForSearch(other))) << qPrintable(typed);
    for (const QString &word : {u"カラー"_s, u"カード"_s, u"机"_s}) // から and かど are words of their own
        EXPECT_EQ(spellingsOf(NormaliseForSearch(word)), QStringList{NormaliseForSearch(word)}) << qPrintable(word);
}

TEST(Bitmaps, keepTheirBlockAndFindAPalette)
{
    const QTemporaryDir folder;
    const QString plain = folder.filePath(u"a.bmp"_s), texture = folder.filePath(u"a.qtb"_s);
    CDib dib{QImage(64, 64, QImage::Format_RGB32)};
    // Red grows with x and green with y in steps of four, from 0 to 252. That makes 4096 different
    // colours, far more than a palette holds, and red 120 at the point 30, 30.
    for (int at = 0; at < 64 * 64; ++at)
        dib.picture.setPixel(at % 64, at / 64, qRgb(at % 64 * 4, at / 64 * 4, 99));
    EXPECT_LE(dib.Quantize().size(), 236);
    ASSERT_TRUE(dib.Save(plain));
    ASSERT_GE(QXTEXFORGE_CreateTexture(plain, texture), 0);

    CDib loaded;
    ASSERT_TRUE(loaded.Load(texture));
    // Saves over the file it came from, so what `OpenQTB` opens next was written by `Save`.
    ASSERT_TRUE(loaded.Save(texture, true));
    EXPECT_TRUE(OpenQTB(texture));
    EXPECT_EQ(QImage(texture, "BMP").depth(), 8);
    // The palette only comes near the colours, hence the tolerance of 20.
    EXPECT_NEAR(qRed(QImage(texture, "BMP").pixel(30, 30)), 120, 20);

    QFile file(plain);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    // Without the 14 bytes of its file header a bitmap file is a packed one. The plain file has 24
    // bits, so the colour below must be exact.
    EXPECT_TRUE(loaded.LoadPackedDib(file.readAll().mid(14)));
    EXPECT_EQ(loaded.picture.pixel(1, 2), qRgb(4, 8, 99));
    EXPECT_FALSE(loaded.LoadPackedDib("short"));

    QBuffer wide;
    // One pixel wider than the limit.
    loaded.picture.scaled(4097, 1).save(&wide, "BMP");
    const Answers user{press(QMessageBox::Ok, u"4096x4096より大きい")};
    EXPECT_FALSE(loaded.LoadPackedDib(wide.data().mid(14)));
}
