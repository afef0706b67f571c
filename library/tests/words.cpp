// People look for things by everyday words, in the characters that come to hand.

#include "catalog/db/queries.h"
#include "platform/library.h"

#include <QFileInfo>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace
{
// Goes the way of a search: the typed text becomes terms, the index of the generated library is
// queried within the folder, and the file names come back without path and ending, as the tables
// below spell them.
QStringList found(const QString &typed, const QString &folder)
{
    CQX_DBConnection database(generatedFolder() + u"/library/PARTS/index.mdb"_s);
    QStringList names;
    for (const QString &file : findFiles(database, searchTermsOf(typed), folder))
        names += QFileInfo(file).completeBaseName();
    return names;
}
} // namespace

TEST(Words, FindWhatTheLibraryHas)
{
    // Typed text and one name that has to be among the results; further hits do not matter.
    // Half-width ｿﾌｧ and the long ソファー must reach the same sofa, and クーラー must reach エアコン, which
    // shares no letters with it.
    const std::pair<const char *, const char *> cases[] = {
        {"ソファー", "レザーソファ"},
        {"ｿﾌｧ", "レザーソファ"},
        {"ソファ 青", "デニムソファ"},
        {"青いソファー", "デニムソファ"},
        {"一人掛けソファ", "ラウンジチェア"},
        {"コーヒーテーブル", "ガラステーブル"},
        {"ダイニングチェア", "曲げ木チェア"},
        {"つくえ", "学習机"},
        {"テレビボード", "オークのテレビ台"},
        {"ＴＶ台", "オークのテレビ台"},
        {"ほんだな", "5段本棚"},
        {"しょっきだな", "ガラス扉の食器棚"},
        {"箪笥", "桐たんす"},
        {"げたばこ", "下駄箱"},
        {"2段ベット", "二段ベッド"},
        {"ジュータン", "えんじ色の絨毯"},
        {"レースカーテン", "麻のカーテン"},
        {"レースのカーテン", "麻のカーテン"},
        {"カーテン 緑", "麻の腰窓カーテン"},
        {"れいぞうこ", "大型冷蔵庫"},
        {"お風呂", "浴槽"},
        {"クーラー", "エアコン"},
        {"掛時計", "掛け時計"},
        {"電気", "丸形シーリング"},
        {"フロアーランプ", "三脚スタンド"},
        {"吊り下げ照明", "和紙ペンダント"},
        {"引戸", "片引き戸"},
        {"テラス窓", "掃き出し窓"},
        {"柵", "アルミフェンス"},
        {"車", "セダン"},
        {"うえき", "ケヤキ"},
        {"ウイングチェアー", "ウィングチェア"},
        {"カフェ", "カフェテーブル"},
    };
    for (const auto &[typed, name] : cases)
        EXPECT_TRUE(found(QString::fromUtf8(typed), u"/PARTS/"_s).contains(QString::fromUtf8(name))) << typed;
    // Only the first row spells out std::pair: the list takes its type from that row, and the
    // braces after it convert.
    for (const auto &[typed, name] : {std::pair{"クロス", "小花柄"}, {"ウォールナット", "ウォルナット床"}})
        EXPECT_TRUE(found(QString::fromUtf8(typed), u"/TEXTURE/"_s).contains(QString::fromUtf8(name))) << typed;
}

TEST(Words, FindWhatIsMeantBeforeWhatHoldsThemByChance)
{
    const std::tuple<const char *, const char *, const char *> cases[] = {
        {"カー", "カーポート", "麻のカーテン"}, {"ふろ", "浴槽", "フロアスタンド"},
        {"もん", "門扉", "モンステラ"},         {"ライト", "丸形シーリング", "アップライトピアノ"},
        {"ﾛｰ", "ローベッド", "クローゼット扉"}, {"ハイ", "ハイバックソファ", "カウンターチェア"},
    };
    for (const auto &[typed, meant, byChance] : cases) {
        const QString word = QString::fromUtf8(typed), first = QString::fromUtf8(meant),
                      last = QString::fromUtf8(byChance);
        // Both names have to be found, so that the comparison below is between two real hits.
        EXPECT_THAT(found(word, u"/PARTS/"_s), testing::IsSupersetOf({first, last})) << typed;
        // The smaller distance is the better match, and a tie fails.
        EXPECT_LT(distanceOf(first, searchTermsOf(word)), distanceOf(last, searchTermsOf(word))) << typed;
    }
}

TEST(Words, FindNothingElse)
{
    // Only the named part must be missing here. The word itself may have hits: 車 has to find セダン
    // above.
    for (const auto &[typed, name] : {std::pair{"いす", "デスクライト"}, {"車", "石灯籠"}, {"花", "掛け時計"}})
        EXPECT_FALSE(found(QString::fromUtf8(typed), u"/PARTS/"_s).contains(QString::fromUtf8(name))) << typed;
    // These must find nothing at all, even where a part of the word has hits: 車椅子 gives an empty
    // list although 車 alone does not.
    for (const char *typed : {"飛行機", "スマートフォン", "プリンター台", "ペットベッド", "車椅子", "らせん階段"})
        EXPECT_EQ(found(QString::fromUtf8(typed), u"/PARTS/"_s), QStringList()) << typed;
}
