#include "HostUtil/partssearch.h"

#include "platform/codepage.h"
#include "platform/files.h"
#include "tests/harness/answers.h"

using namespace Qt::StringLiterals;

TEST(PartsSearch, findsAllWordsInAnyWidthAndOrder)
{
    const QTemporaryDir root;
    QDir(root.path()).mkdir(u"sub"_s);
    for (const QString &name : {u"sub/red ｿﾌｧ.Q3D"_s, u"red.q3d"_s, u"red ｿﾌｧ.txt"_s, u".red ｿﾌｧ.q3d"_s})
        replaceFile(root.filePath(name), {});
    int count = 10, found = 0;
    QFile results(root.filePath(u"results"_s));
    EXPECT_TRUE(SearchProgressDoModal(nullptr, 0, 0, {}, root.path(), u"そふぁ　ＲＥＤ"_s, u"qtb\tq3d"_s, count,
                                      results.fileName(), found));
    EXPECT_EQ(count, 2);
    EXPECT_EQ(found, 1);
    ASSERT_TRUE(results.open(QFile::ReadOnly));
    EXPECT_EQ(fromStoredText(results.readAll()), u"#そふぁ　ＲＥＤ\r\n%1/sub/red ｿﾌｧ.Q3D\r\n"_s.arg(root.path()));
    EXPECT_FALSE(
        SearchProgressDoModal(nullptr, 0, 0, {}, root.path(), u"　"_s, u"q3d"_s, count, results.fileName(), found));
}

TEST(PartsSearch, aWordMovesToTheTopOfTheHistory)
{
    QString word;
    QStringList offered;
    for (const QString &typed : {u"a"_s, u"b"_s, u" a "_s, u" "_s}) {
        const Answers user{[&](QWidget &dialog) {
            auto *words = dialog.findChild<QComboBox *>();
            offered = {words->itemText(0), words->itemText(1), words->itemText(2)};
            words->setEditText(typed);
            clickButton(dialog, u"検索");
        }};
        EXPECT_EQ(SearchWordDoModal(nullptr, 300, 300, {}, word), typed != u" "_s);
    }
    EXPECT_EQ(word, u"a "_s);
    EXPECT_EQ(offered, (QStringList{u"a"_s, u"b"_s, {}}));
}
