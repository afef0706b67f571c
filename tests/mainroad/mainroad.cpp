// A day's work in the real program, from an empty home folder, on a small screen.
#include "engine/files.h"
#include "engine/lights.h"
#include "engine/materials.h"
#include "engine/motion.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "engine/views.h"
#include "tests/mainroad/user.h"

#include <QDir>
#include <QImage>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

// The steps of the day, worked from outside through the user, and helpers that read the resulting
// files in the test's own process. Each step goes on in the window as the one before has left it,
// so their order in the test matters.
class MainRoad : public testing::Test
{
protected:
    /// A point of the first plan, in metres from its middle.
    static Spot plan(double x, double y) { return {"上面図", 0.5 + x / 6, 0.5 - y / 5.24}; }

    void place(const char *tab, const char *item, const Spot &where)
    {
        // The tab comes first, as the item is dragged out of the list that it opens.
        user.chooses({"分類の一覧", tab});
        user.drags(item, where);
    }

    void drawHouse()
    {
        // Heights grow upwards in the plan and downwards on the screen: plan(-2, 2) lies at 0.17
        // of the pane's width and 0.12 of its height.
        const Spot corners[] = {plan(-2, 2), plan(2, 2), plan(2, -2), plan(-2, -2)};
        user.drawsRoom(corners);

        place("ドア", "スリットドア右吊元", plan(0, -2));
        // The first part brings up a question. "次回から" is chosen before OK, and the parts placed
        // after it wait for no answer.
        user.chooses({"次回から", "OK"});
        place("窓", "腰窓", plan(2, 0));

        user.clicks("屋根");
        user.drags(corners[0], corners[2]);
        user.presses("Escape");
        user.clicks("プロパティ");
        user.fills("Ｚ", "2700");
        // Tabs lead from field to field and the return closes the entry, so the order of the
        // fields in the window matters here.
        user.fills("幅", "4800\t4800\t1200\r");
    }

    void furnishAndLight()
    {
        place("リビング", "2人掛けソファ", plan(0, 1));
        place("照明", "丸形シーリング", plan(0, 0));
        user.clicks("テクスチャ");
        place("外壁", "焼杉", {"パース図", 0.25, 0.45});
        user.chooses({"診断", "日当たりチェック", "冬", "イメージ", "昼夕夜設定", "夕"});
    }

    void walkAndFilm()
    {
        user.chooses({"歩く", "ウォークスルー", "記録開始"});
        user.holds("Up", 1000);
        user.clicks("停止");
        user.sees("軌跡名称");
        user.types("tour\r");

        user.clicks("動画ファイル出力");
        // The two tabs pass over one field and leave it as it is; then come the width and the
        // height.
        user.fills("終了", "0.3\t\t160\t90\r");
        user.sees("ビデオ出力が終了しました。");
        user.clicks("OK");
        user.sees("記録開始");
        user.presses("Escape");
    }

    void renderPrintAndMail()
    {
        user.chooses({"イメージ", "高画質イメージ作成"});
        // The test looks for this width in picture.png.
        user.fills("横", "80");
        user.clicks("OK");
        user.sees("完了しました");
        user.clicks("保存");
        user.sees("イメージの保存");
        user.types("picture\r");
        user.clicks("閉じる");

        user.clicks("パース図印刷");
        user.fills("大きさ", "20\r");
        user.sees("ファイル名");
        user.types("print\r");
        user.sees("印刷を終了しました");

        // The design has no name yet, which is why the attachment is later looked up as 名称未設定.q3d.
        user.chooses({"ファイル(F)", "メール送信", "OK"});
        user.waitsUntil("the mail", [this] { return !QDir(user.path("mailed")).isEmpty(); });
    }

    void quit()
    {
        user.chooses({"ファイル(F)", "３Ｄドミバデザイナーの終了", "はい"});
        EXPECT_EQ(user.seesProgramEnd(), 0);
    }

    /// Loads a design here, and tells the names of the parts on its top level.
    static QStringList partsOf(const QString &file)
    {
        // The design stays loaded after the return, and the caller's further questions to the
        // engine are about it.
        Qmi_Initialize();
        EXPECT_EQ(Qmi_LoadFile(-1, file), 0);
        QStringList names;
        for (int i = 0; i < Qmi_GetChildPartsNum(0); ++i)
            names << Qmi_GetPartsName(Qmi_GetChildPartsIndex(0, i));
        return names;
    }
    QByteArray start(const char *file, int bytes) const
    {
        QFile content(user.path(file));
        // A file that can't be opened gives no bytes, so the comparison fails.
        return content.open(QFile::ReadOnly) ? content.read(bytes) : QByteArray();
    }

    Engine engine;
    User user;
};

TEST_F(MainRoad, FromAnEmptySceneToAFilmedAndPrintedHouse)
{
    user.startsProgram();
    drawHouse();
    furnishAndLight();
    walkAndFilm();
    renderPrintAndMail();
    user.clicks("上書き保存");
    user.sees("名前を付けて保存");
    user.types("house\r");
    quit();

    const QString design = user.path("Documents/house.q3d");
    const QStringList parts{u"スリットドア右吊元"_s, u"腰窓"_s, u"2人掛けソファ"_s, u"丸形シーリング"_s};
    EXPECT_EQ(partsOf(user.path("mailed/名称未設定.q3d")), parts);
    // Loaded last, so that what follows asks the saved house and not the mailed one. An assertion,
    // because the lamp is found below by its place in this list.
    ASSERT_EQ(partsOf(design), parts);
    const std::vector<PickHit> fromAbove = Qmi_Select(0, {{0, 100, 9000}, {0, 0, -1}});
    ASSERT_FALSE(fromAbove.empty());
    // The roof starts at 2700 and rises 1200 over half its width of 4800. The ray comes down 100
    // beside the middle, where it is 100 * 1200 / 2400 = 50 below the ridge at 3900.
    EXPECT_NEAR(fromAbove[0].point.z, 3850, 10); // the roof, and not the lamp
    // Looks from the front at x = -1500, beside the door in the middle, and so meets the wall that
    // got the texture. Without a hit, at() throws and the test fails.
    const PickHit front = Qmi_Select(0, {{-1500, -9000, 1000}, {0, 1, 0}}).at(0);
    EXPECT_GE(Qmi_GetPrimitiveTexture(front.model, front.shape, front.face), 0);
    PartsLightInfo lamp;
    EXPECT_TRUE(Qmi_GetExtendLightInfoEx(Qmi_GetChildPartsIndex(0, 3), lamp) == 0 && lamp.on);
    EXPECT_EQ(Qmi_GetPathNum(), 2);
    EXPECT_EQ(QImage(user.path("picture.png")).width(), 80);
    EXPECT_EQ(start("print.pdf", 4), "%PDF");
    EXPECT_EQ(start("無題.avi", 4), "RIFF");

    // The next day: two chairs are tried, and the second is taken back.
    user.startsProgram();
    user.chooses({"開く", "house"});
    user.presses("Return");
    user.sees("house.q3d - ");
    user.chooses({"二面図表示", "パーツ"});
    place("リビング", "オットマン", {"上面図", 0.45, 0.6});
    place("リビング", "ウィングチェア", {"上面図", 0.6, 0.6});
    // One step back takes away the second chair alone, and the save must keep that state.
    user.chooses({"元に戻す", "上書き保存"});
    quit();
    EXPECT_EQ(partsOf(design), parts + QStringList{u"オットマン"_s});
}
