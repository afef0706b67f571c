#include "dialogs/samples.h"

#include "dialogs/kvzdlg.h"
#include "engine/files.h"
#include "engine/session.h"
#include "platform/codepage.h"
#include "platform/files.h"
#include "tests/harness/answers.h"

using namespace Qt::StringLiterals;

namespace
{
class Samples : public testing::Test
{
protected:
    Samples()
    {
        for (const QString &path : {house, small, flat}) {
            QDir().mkpath(QFileInfo(folder.filePath(path)).path());
            Qmi_SaveFile(0, folder.filePath(path),
                         {.comment = QFileInfo(path).baseName() + u"の説明"_s, .thumbnail = {}});
        }
        const QString rest = u",0"_s.repeated(21) + u"\r\n"_s;
        write(u"Sample.csv"_s, u";注釈,1,1"_s + rest + QString(house).replace(u'/', u'\\') + u",1, 2x"_s + rest +
                                   small + u",1,1"_s + rest + flat + u",2,0"_s + rest + flat + u",1,2,0"_s + rest +
                                   u"gone.q3d,1,2"_s + rest);
        write(u"samplecombo.ini"_s, u"[Combo.9]\r\nx=40\r\ny=200\r\nEnabled=FALSE\r\nItems=階数,二階建て,平屋\r\n\r\n"
                                    "[Combo.1]\r\ny=230\r\n;Items=x\r\nItems=台所,独立,対面\r\n\r\n"
                                    "[Combo.2]\r\nItems=使わない\r\nEnabled=FALSE\r\n"_s);
    }
    void write(const QString &name, const QString &text) { replaceFile(folder.filePath(name), toCp932(text)); }
    static bool says(QWidget &dialog, QStringView text) { return textsOf(dialog).contains(text); }
    bool pick() { return DomivaSampleDiruvaDialogEx(chosen, folder.path(), DesignerRegKey); }

    Engine engine;
    QTemporaryDir folder;
    const QString house = u"01_一戸建て住宅/0340坪～50坪/夫婦＋子供/南向き/大きな家.q3d"_s,
                  small = u"01_一戸建て住宅/20坪未満/小さな家.q3d"_s, flat = u"マンション/3LDK/角部屋.Q3D"_s;
    QString chosen;
};
} // namespace

TEST_F(Samples, WithoutAListOfTheCallerTheInstalledHousesAreOffered)
{
    QFile::remove(folder.filePath(u"Sample.csv"_s));
    const Answers user{[](QWidget &dialog) {
        EXPECT_TRUE(says(dialog, u"3件の間取り"));
        for (QComboBox *list : dialog.findChildren<QComboBox *>())
            list->setCurrentText(u"和室：あり"_s);
        EXPECT_TRUE(says(dialog, u"1件の間取り"));
        clickButton(dialog, u"開く");
    }};
    EXPECT_TRUE(pick());
    EXPECT_TRUE(chosen.endsWith(u"/samples/平屋の家.q3d"));
}

TEST_F(Samples, AnswersLeaveTheSampleThatFits)
{
    const Answers user{[](QWidget &dialog) {
        const QList<QComboBox *> lists = dialog.findChildren<QComboBox *>();
        EXPECT_EQ(lists.size(), 2);
        EXPECT_TRUE(says(dialog, u"3件の間取り"));
        lists.at(0)->setCurrentIndex(2);
        lists.at(1)->setCurrentIndex(2);
        EXPECT_TRUE(says(dialog, u"見つかりませんでした"));
        clickButton(dialog, u"開く");
        lists.at(0)->setCurrentIndex(1);
        EXPECT_TRUE(says(dialog, u"1件の間取り"));
        EXPECT_EQ(dialog.findChild<QPlainTextEdit *>()->toPlainText(), u"大きな家の説明"_s);
        clickButton(dialog, u"開く");
    }};
    EXPECT_TRUE(pick());
    EXPECT_EQ(chosen, folder.filePath(house));
}

TEST_F(Samples, ConditionsChooseFoldersAndAreRememberedAlsoAfterCancel)
{
    const Answers user{[](QWidget &dialog) {
                           dialog.findChild<QTabWidget *>()->setCurrentIndex(0);
                           EXPECT_TRUE(says(dialog, u"2件"));
                           clickButton(dialog, u"20坪未満");
                           EXPECT_TRUE(says(dialog, u"1件"));
                           clickButton(dialog, u"マンション");
                           clickButton(dialog, u"4LDK");
                           EXPECT_TRUE(says(dialog, u"見つかりませんでした"));
                           clickButton(dialog, u"キャンセル");
                       },
                       [](QWidget &dialog) {
                           dialog.findChild<QTabWidget *>()->setCurrentIndex(0);
                           EXPECT_TRUE(says(dialog, u"見つかりませんでした"));
                           clickButton(dialog, u"一戸建て住宅");
                           clickButton(dialog, u"開く");
                       }};
    EXPECT_FALSE(pick());
    EXPECT_TRUE(pick());
    EXPECT_EQ(chosen, folder.filePath(small));
}

TEST_F(Samples, ATitleIsListedOnceAndModelsComeFirst)
{
    write(u"角部屋.qwd"_s, {});
    write(u"a.qwd"_s, {});
    EXPECT_EQ(SearchFolders(folder.path(), {{u"マンション"_s}, {}}),
              (QStringList{folder.filePath(flat), folder.filePath(u"a.qwd"_s)}));
}

TEST(SampleFolders, OnlyTwoDigitsAndAnUnderscoreMayStandBeforeAName)
{
    for (const auto &[name, matches] : {std::pair{u"夫婦"_s, true},
                                        {u"01夫婦"_s, true},
                                        {u"01_夫婦"_s, true},
                                        {u"1_夫婦"_s, false},
                                        {u"01-夫婦"_s, false}})
        EXPECT_EQ(qdFolderCondition{u"夫婦"_s}.Matches(u"/a/"_s + name), matches) << qPrintable(name);
}
