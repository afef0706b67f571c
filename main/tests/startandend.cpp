/*
 * Starts and ends the program as a user, a command line, another process or a logout would, and
 * checks what is left of the settings, the window, the design and the work folder. The first tests
 * call the functions for options and window places directly; the others use a fixture with a
 * window of its own. A reply to a message box has to be prepared before the action that leads to
 * it. Calling start() again after an end plays the next session, which finds what the former one
 * stored.
 */
#include "engine/files.h"
#include "main/app/handover.h"
#include "main/app/shutdown.h"
#include "main/commands/document.h"
#include "main/commands/unsavedcopies.h"
#include "main/core/exchangeinfo.h"
#include "main/foundation/appstate.h"
#include "main/foundation/workfolder.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/windowplace.h"
#include "main/tests/designer.h"
#include "platform/messages.h"
#include "tests/harness/answers.h"

#include <QMessageBox>
#include <QPushButton>
#include <QTemporaryDir>
#include <sys/inotify.h>

class StartAndEnd : public Designer
{
protected:
    /// Presses this button of the next message box, whose text `asked` then has.
    void reply(QMessageBox::StandardButton button)
    {
        asked.clear();
        // Runs when the box opens. The cast to a reference throws if another kind of dialog comes
        // first, and `asked` stays empty until then, which a test can wait for.
        answerNextDialog([this, button](QDialog &dialog) {
            auto &box = dynamic_cast<QMessageBox &>(dialog);
            asked = box.text();
            box.button(button)->click();
        });
    }
    QString savedDesign()
    {
        addBox({0, 0, 0});
        const QString path = folder.filePath(u"家.Q3D"_s);
        EXPECT_GE(Qmi_SaveFile(0, path, {}), 0);
        FileNew();
        return path;
    }

    /// How often the settings are written meanwhile; each time waits for the disk.
    static int writesOfSettings(const std::function<void()> &act)
    {
        const int watch = ::inotify_init1(IN_NONBLOCK);
        ::inotify_add_watch(watch, QFile::encodeName(configFolder()).constData(), IN_MOVED_TO);
        act();
        QByteArray events(1 << 16, 0);
        // The watch doesn't block, so read() gives -1 when nothing was renamed into the folder;
        // this becomes an empty array and a count of 0.
        events.resize(qMax<qsizetype>(::read(watch, events.data(), events.size()), 0));
        ::close(watch);
        // An event carries the name of the file that was moved in, so counting the name counts the
        // writes.
        return int(events.count("settings.json"));
    }

    QString asked;
    QTemporaryDir folder;
};

TEST(StartOptions, SlashesBeginOptionsAndPaths)
{
    // A leading slash doesn't make an option: the path begins with one too and must end up as the
    // file, while an unknown word such as /foo is dropped.
    const StartOptions options = startOptions({u"/dev"_s, u"/home/太郎/家.q3d"_s, u"/direct"_s});
    EXPECT_TRUE(options.developer && !options.hidden);
    EXPECT_EQ(options.file, u"/home/太郎/家.q3d");
    EXPECT_TRUE(startOptions({u"/COOP"_s}).hidden);
    EXPECT_EQ(startOptions({u"a.q3d"_s}).file, QDir::current().filePath(u"a.q3d"_s));
    EXPECT_EQ(startOptions({u"/foo"_s, u"/3d2002"_s}).file, QString());
}

TEST(StartOptions, TheSuiteLeavesThemBeforeTheFile)
{
    const QString file = u"/home/太郎 花子/家.q3d"_s;
    for (const QString &option : {QString(), u"/coop /dev"_s, u"/3d2002 /foo"_s}) {
        setSetting("ExchangeInfo", "3DFileName", file);
        setSetting("ExchangeInfo", "3DOption", option);
        const QString argument = RX_REG::ReadStartupExchangeInfo();
        EXPECT_EQ(argument, (option + u' ' + file).trimmed());
        EXPECT_EQ(RX_MAIN::GetCommandFileName(argument), file);
    }
    RX_REG::ClearExchangeInfo();
}

TEST(WindowPlace, IsAlwaysOnTheScreen)
{
    const QRect screen(0, 30, 1920, 1050);
    EXPECT_EQ(keptOnScreen({100, 100, 900, 700}, screen), QRect(100, 100, 900, 700));
    // 4000 is brought back to 1020, where a width of 900 ends at the right edge of 1920, and -50
    // to the top at 30. The next window is larger than the screen both ways and gets the whole of
    // it.
    EXPECT_EQ(keptOnScreen({4000, -50, 900, 700}, screen), QRect(1020, 30, 900, 700));
    EXPECT_EQ(keptOnScreen({-300, 900, 3000, 2000}, screen), screen);
}

// Values out of range arrive within it, such as a shadow of 300 as 255, and of 250x the digits
// count.
TEST_F(StartAndEnd, SettingsReachTheEngine)
{
    setSetting("Environment", "SplitMode", 7);
    setSetting("Environment", "GridInterval", u"250x"_s);
    setSetting("Environment", "ShadowFactor", 300);
    setSetting("Environment", "PartsDispMode", 9);
    setSetting("Environment", "FixPersSize", 1);
    setSetting("Environment", "FixPersWidth", 640);
    setSetting("Environment", "FixPersHeight", 480);
    start();
    EXPECT_EQ(g_SplitMode, LayoutTwo);
    EXPECT_EQ(Qmi_GetGridInterval(), 250);
    EXPECT_EQ(baseSize(), 250);
    EXPECT_EQ(Qmi_GetDrawOption(ShadowDarkness), 255);
    EXPECT_EQ(Qmi_GetPartsDispMode(), 2);
    EXPECT_EQ(pane(PanePerspective)->width(), 640);
    EXPECT_EQ(storedNumber("Environment", "GridMode"), 11);
    EXPECT_FALSE(storedNumber("Environment", "MaxUndoLv"));
    EXPECT_FALSE(isDocumentModified());
}

TEST_F(StartAndEnd, WindowComesBackAsItWasLeft)
{
    window->resize(1000, 700);
    window->panes().setLinesInPercent({30, 60});
    choose("SplitBMenu(1)");
    choose("GridModeMenu");
    choose("AlignToGridMenu");
    const QRect top = pane(PaneTop)->geometry();
    reply(QMessageBox::No);
    choose("QuitMenu");
    EXPECT_EQ(asked, u"終了します。よろしいですか？");
    EXPECT_FALSE(window->hasEnded());
    reply(QMessageBox::Yes);
    window->close();
    EXPECT_TRUE(window->hasEnded());

    start();
    EXPECT_EQ(window->size(), QSize(1000, 700));
    EXPECT_EQ(pane(PaneTop)->geometry(), top);
    EXPECT_EQ(paneTitle(PaneFront), u"背面図");
    EXPECT_FALSE(window->actions()["GridModeMenu"]->isChecked());
    EXPECT_FALSE(window->actions()["AlignToGridMenu"]->isChecked());
}

TEST_F(StartAndEnd, TheSettingsAreWrittenOnceAtAStartAndOnceAtTheEnd)
{
    QFile::remove(configFolder() + u"/settings.json"_s); // a new user
    EXPECT_EQ(writesOfSettings([this] {
                  start();
                  openStartDocument(*window, {});
                  // Time for writes that are put off, so that these are counted as well.
                  QTest::qWait(200);
              }),
              1);
    EXPECT_EQ(writesOfSettings([] { Mai_ExecuteQuit(); }), 1);
    EXPECT_EQ(storedNumber("Environment", "SystemAbend"), 0);
}

TEST_F(StartAndEnd, ChangesAreSavedBeforeTheEnd)
{
    const QString path = savedDesign();
    ASSERT_TRUE(OpenHandedOverFile(path));
    addBox({2000, 0, 0});

    RX_UICTL::ChangeMode(ModeShapeDialog);
    EXPECT_FALSE(window->close()) << "the dialog comes first";
    RX_UICTL::ChangeMode(ModeSelect);
    reply(QMessageBox::Cancel);
    EXPECT_FALSE(window->close());
    EXPECT_EQ(asked, u"終了する前に変更を保存しますか？");
    reply(QMessageBox::Yes);
    window->close();
    EXPECT_TRUE(window->hasEnded());

    start();
    ASSERT_TRUE(OpenHandedOverFile(path));
    // One box comes from savedDesign(), the other was added later and saved on closing.
    EXPECT_EQ(Qmi_GetChildPartsNum(0), 2);
}

TEST_F(StartAndEnd, ARestoredDesignIsNotReplacedByTheFileThatItComesFrom)
{
    const QString path = savedDesign();
    ASSERT_TRUE(OpenHandedOverFile(path));
    addBox({2000, 0, 0});
    ASSERT_TRUE(saveRecoveryCopy());
    start();
    openStartDocument(*window, {.file = path});
    const Answers user{press(u"復元する")};
    // The file holds one part and the recovery copy two, so a count of 2 tells which of them is in
    // the scene.
    EXPECT_TRUE(QTest::qWaitFor([] { return Qmi_GetChildPartsNum(0) == 2; }, 60000));
}

TEST_F(StartAndEnd, ARequestToEndWaitsUntilAModalDialogHasReturned)
{
    addBox({0, 0, 0});
    answerNextDialog([](QDialog &) { quitWithoutQuestion(); });
    choose("RegisterView");
    // The request came while the dialog was open. The window is still there when the command
    // returns, with the design already kept as an unsaved copy, and ends once the event loop runs.
    EXPECT_FALSE(window->hasEnded());
    EXPECT_EQ(UnsavedCopy::all().size(), 1);
    EXPECT_TRUE(QTest::qWaitFor([&] { return window->hasEnded(); }, 60000));
}

TEST_F(StartAndEnd, ALogoutWhileAPartnersEndIsBeingAskedAboutIsNoAnswer)
{
    addBox({0, 0, 0});
    answerNextDialog([](QDialog &) { quitWithoutQuestion(); });
    EXPECT_FALSE(EndSession());
    EXPECT_TRUE(QTest::qWaitFor([&] { return window->hasEnded(); }, 60000));
    EXPECT_EQ(UnsavedCopy::all().size(), 1);
}

TEST_F(StartAndEnd, FailingStepDoesNotStopTheEnd)
{
    const QString work = workFolder();
    QDir(work).mkpath(u"a/b"_s);
    QFile(folder.filePath(u"mine"_s)).open(QFile::WriteOnly);
    // A link from the work folder into the test's own folder: clearing the first must remove the
    // link and leave `mine`.
    QFile::link(folder.path(), work + u"/link"_s);
    // Throws while the program is ending; the layout must still be stored and the work folder
    // removed.
    QObject::connect(&events(), &ProgramEvents::closeToolWindows, window.get(),
                     [] { throw std::runtime_error("broken"); });
    choose("SplitAMenu(2)");
    Mai_ExecuteQuit();
    endProgram(std::move(window));
    EXPECT_EQ(storedNumber("Environment", "SplitMode"), LayoutPerspective);
    EXPECT_FALSE(QFile::exists(work));
    EXPECT_TRUE(QFile::exists(folder.filePath(u"mine"_s))) << "links are not followed";
}

TEST_F(StartAndEnd, HandedOverFileOpensUnlessTheUserIsBusy)
{
    const QString path = savedDesign();
    const auto send = [](const QString &file) { return sendMessage(handOverName, HandOverFile, file.toUtf8(), 60000); };
    EXPECT_EQ(send({}), HandOverRefused);
    RX_UICTL::ChangeMode(ModePartDialog);
    EXPECT_EQ(send(path), HandOverBusy);
    RX_UICTL::ChangeMode(ModeSelect);

    reply(QMessageBox::Ok);
    // HandOverTaken says that the message was received, not that the file was good: the complaint
    // about the name comes afterwards in a box of its own.
    EXPECT_EQ(send(u"/tmp/a.qwd"_s), HandOverTaken);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !asked.isEmpty(); }, 60000));
    EXPECT_EQ(asked, u"不正なファイル名が渡されました /tmp/a.qwd");

    EXPECT_EQ(send(path), HandOverTaken);
    EXPECT_TRUE(QTest::qWaitFor([&] { return window->windowTitle() == u"家.Q3D - ３Ｄドミバデザイナー "; }, 60000));
}

TEST_F(StartAndEnd, StylesUndoWithTheScene)
{
    g_UndoInfo.BeginRecording(QME_UNDO_PARTS_PROPERTY, u"外装"_s);
    g_AppState.SetExteriorStyle(u"和風"_s);
    g_UndoInfo.EndRecording();
    undoSteps();
    EXPECT_EQ(g_AppState.ExteriorStyle(), u"");
    redoSteps();
    EXPECT_EQ(g_AppState.ExteriorStyle(), u"和風");
}

TEST_F(StartAndEnd, PerspectiveTakesTheProportionsOfThumbnails)
{
    EXPECT_TRUE(ReSizeDrawArea());
    const QSize size = pane(PanePerspective)->size();
    // The integer division makes this hold just for widths that are multiples of 100, such as 300
    // by 189.
    EXPECT_EQ(size, QSize(100, 63) * (size.width() / 100));
    EXPECT_FALSE(ReSizeDrawArea());
}
