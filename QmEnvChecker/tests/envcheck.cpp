/*
 * Tests the viewer from its single functions up to a run as a program of its own, and the
 * checker's dialog from the first question to the summary. The viewer tests write an order file
 * and compare what comes back: the drawn picture, the exit code or the result file. The samples
 * are read from the envcheck folder and must have been made before.
 */
#include "QmEnvChecker/checker.h"
#include "QmEnvChecker/samples.h"
#include "QmEnvChecker/viewer.h"
#include "controls/style.h"
#include "panes/paneview.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/library.h"
#include "tests/harness/answers.h"
#include "tests/harness/dialogkeys.h"
#include "tests/harness/lookslike.h"

using namespace Qt::StringLiterals;

namespace
{
QString sample(const QString &name) { return generatedFolder() + u"/envcheck/"_s + name; }
} // namespace

TEST(EnvViewer, FlagsBecomeDrawOptions)
{
    // Shadow gives other values alone than together with DirectX, so the cases check combinations
    // and not just single flags.
    EXPECT_EQ(MakeDrawOption({.Shadow = true}), (DrawSetup{0x2, 1}));
    EXPECT_EQ(MakeDrawOption({.DirectX = true, .Shadow = true}), (DrawSetup{0x33020, 3}));
    EXPECT_EQ(MakeDrawOption({.DirectX = true, .AntiAlias = true}), (DrawSetup{0x30120, 2}));
    EXPECT_EQ(MakeDrawOption({.OpenGL4 = true, .Phong = true}), (DrawSetup{0x730020, 4}));
}

TEST(EnvViewer, NumbersItsLogs)
{
    const QTemporaryDir folder;
    // Each RunLog ends with its statement but leaves its file, first a1.log and then a2.log, so 3
    // is the next free number.
    for (int run = 0; run < 2; ++run)
        RunLog().Open(folder.filePath(u"a<NO>.log"_s), RunLog::Append);
    EXPECT_EQ(ExpandLogName(folder.filePath(u"a<NO>.log"_s)), folder.filePath(u"a3.log"_s));
}

TEST(EnvViewer, DrawsWhatTheSampleShows)
{
    const QTemporaryDir folder;
    // The last test sets all the flags that the table uses.
    const DisplayTest &test = displayTests().back();
    TestPatternIni{sample(test.sampleFile), sample(TestModelFile), {}, {}, test.flags}.write(folder.filePath(u"a"_s));
    CQmEnvViewerDlg viewer;
    ASSERT_EQ(viewer.start(folder.filePath(u"a"_s)), TestShown);
    viewer.show();
    const QRect belowCaption(0, 40, 320, 280);
    const QImage drawn = viewer.findChild<PaneView *>()->sharpPicture();
    EXPECT_TRUE(looksLike(drawn.copy(belowCaption), QImage(sample(test.sampleFile)).copy(belowCaption)));
    // Two blank pictures would also look alike, so a point in the middle must differ from one near
    // the upper right corner.
    EXPECT_NE(drawn.pixel(160, 200), drawn.pixel(315, 5));
}

TEST(EnvViewer, ReportsMissingAndBrokenFiles)
{
    const QTemporaryDir folder;
    const QString order = folder.filePath(u"order.ini"_s), result = folder.filePath(u"result.ini"_s);
    // This file exists and so passes the viewer's first check; it fails only when the engine opens
    // it, hence 5 instead of 3.
    replaceFile(folder.filePath(u"broken.q3d"_s), "no design");
    for (const auto &[model, code] : {std::pair{u"missing.q3d"_s, 3}, {u"broken.q3d"_s, 5}}) {
        TestPatternIni{sample(u"plain.bmp"_s), folder.filePath(model), result, {}, {}}.write(order);
        EXPECT_EQ(runAndWait(findProgram(ViewerProgram), {order}), code);
        EXPECT_EQ(readResult(result), code);
    }
}

TEST(EnvChecker, LeadsThroughAllTestsAndSumsUp)
{
    Checker checker;
    checker.show();
    const auto *buttons = checker.findChild<QDialogButtonBox *>();
    // One answer for each of the three tests. The No falls on the second, so the summary must call
    // that one different and the third normal.
    for (const auto answer : {QDialogButtonBox::Yes, QDialogButtonBox::No, QDialogButtonBox::Yes}) {
        ASSERT_TRUE(QTest::qWaitFor([&] { return buttons->button(answer)->isEnabled(); }, 60000));
        buttons->button(answer)->click();
    }
    EXPECT_TRUE(QTest::qWaitFor(
        [&] { return textsOf(checker).contains(u"アンチエイリアス： 見本と異なる<br>影と映り込み： 正常"); }, 60000));
}

TEST(Windows, IsWorkedByKeysAndFitsALaptop)
{
    applyStyle(*qApp);
    Checker checker;
    checker.show();
    // Compared as text, so that a failure prints the complaints themselves.
    EXPECT_EQ(amissInDialog(checker).join(QLatin1Char('\n')).toStdString(), "");
}
