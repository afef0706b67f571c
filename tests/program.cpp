// The real program as a process of its own.
#include "engine/files.h"
#include "engine/session.h"
#include "main/commands/autosave.h"
#include "main/commands/unsavedcopies.h"
#include "main/foundation/workfolder.h"
#include "platform/folders.h"
#include "platform/system.h"
#include "platform/usersettings.h"

#include <QProcess>
#include <QTemporaryDir>
#include <QTest>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>

using namespace Qt::StringLiterals;

// Settings, auto-saves and logs lie in folders that the started programs use as well. TearDown
// therefore clears them after each test, or the next one would find them.
class Program : public testing::Test
{
protected:
    static constexpr int patience = 120000;

    void SetUp() override
    {
        // The limit passes on to the started processes, so the intended crash leaves no core file.
        const rlimit noCoreFiles{0, 0};
        ::setrlimit(RLIMIT_CORE, &noCoreFiles);
        // This one child part is what workIsKept recognises the design by.
        Qmi_CreateChildParts(0);
        ASSERT_GE(Qmi_SaveFile(0, design, {}), 0);
    }
    void TearDown() override
    {
        // The program has to be gone before its files are removed.
        running.kill();
        running.waitForFinished();
        QFile::remove(configFolder() + u"/settings.json"_s);
        QDir(autoSaveFolder()).removeRecursively();
        for (const QFileInfo &log : runLogs())
            QFile::remove(log.filePath());
    }

    static void start(QProcess &process, const QStringList &arguments = {})
    {
        process.start(programFolder() + u"/3dkvVE4"_s, arguments);
    }
    static QFileInfoList runLogs() { return QDir(userDataFolder()).entryInfoList({u"3dkv_*.log"_s}); }
    // Searches all logs anew at each try, whichever process wrote them. So it can only wait for a
    // text that hasn't been logged before.
    static bool logs(const char *text)
    {
        return QTest::qWaitFor(
            [text] {
                return std::ranges::any_of(runLogs(), [text](const QFileInfo &log) {
                    QFile file(log.filePath());
                    return file.open(QFile::ReadOnly) && file.readAll().contains(text);
                });
            },
            patience);
    }
    /// As the suite's menu program hands over work that no file of the user holds.
    void startWithUnsavedWork()
    {
        // The settings have to be written before the start, for the program to find them there.
        setSetting("ExchangeInfo", "3DFileName", design);
        setSetting("ExchangeInfo", "3DOption", u"/3d2002"_s); // which only other versions know
        setSetting("ExchangeInfo", "3DEditFlg", 2);
        start(running);
        ASSERT_TRUE(logs("起動終了"));
    }
    void endBy(int signal)
    {
        ::kill(pid_t(running.processId()), signal);
        ASSERT_TRUE(running.waitForFinished(patience));
    }
    static bool workIsKept()
    {
        return Qmi_LoadFile(-1, UnsavedCopy::abandoned().value(0)) >= 0 && Qmi_GetChildPartsNum(0) == 1;
    }

    Engine engine;
    QTemporaryDir folder;
    // Needs the folder, which is therefore declared before it.
    const QString design = folder.filePath(u"家.q3d"_s);
    QProcess running;
};

TEST_F(Program, SecondStartHandsItsFileToTheFirst)
{
    start(running);
    ASSERT_TRUE(logs("起動終了"));
    QProcess second;
    start(second, {design});
    // The second process has to end by itself, while the first goes on and opens the file.
    ASSERT_TRUE(second.waitForFinished(patience));
    EXPECT_EQ(second.exitCode(), 0);
    EXPECT_TRUE(logs("OpenFile 終了"));
}

TEST_F(Program, RequestToEndKeepsTheWorkAndLeavesNothingBehind)
{
    const QString work = workFolder();
    startWithUnsavedWork();
    endBy(SIGTERM);
    // QProcess calls an end by an uncaught signal a crash, so this shows that the program took
    // SIGTERM and left in its own way.
    EXPECT_EQ(running.exitStatus(), QProcess::NormalExit);
    EXPECT_TRUE(workIsKept());
    EXPECT_FALSE(QFile::exists(work));
    // Can be taken only if the ended program no longer holds it; given back at once for whoever
    // comes next.
    EXPECT_TRUE(Qmi_TakeSynchroObject());
    Qmi_ReleaseSynchroObject();
}

TEST_F(Program, CrashKeepsTheWork)
{
    startWithUnsavedWork();
    // A crash leaves no time for saving, so the signal waits until a copy exists. The test with
    // SIGTERM needs no such wait.
    ASSERT_TRUE(QTest::qWaitFor([] { return !UnsavedCopy::all().isEmpty(); }, patience));
    endBy(SIGABRT);
    EXPECT_EQ(running.exitStatus(), QProcess::CrashExit);
    EXPECT_TRUE(workIsKept());
}
