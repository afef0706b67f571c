/*
 * Tries out what the program does together with other programs: starting them, locking them out,
 * exchanging messages, handing over mail and sound, and logging. Scripts placed first in PATH take
 * the part of the mail program and the sound player and record their arguments. Forked children
 * take the part of a second instance; a byte through a pipe tells the parent that the child is
 * ready, and SIGKILL ends it without any cleaning up. Ends and answers that come later need the
 * event loop, so the tests let it run while they wait.
 */
#include "platform/childprocess.h"
#include "platform/filelock.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/log.h"
#include "platform/mail.h"
#include "platform/messages.h"
#include "platform/system.h"
#include "platform/tests/helpers.h"

#include <QDir>
#include <QLocalSocket>
#include <QSignalSpy>
#include <QTest>
#include <gtest/gtest.h>
#include <sys/time.h>

using namespace Qt::StringLiterals;

namespace
{
/// Puts a script in front of all other programs of that name; it writes its arguments into the returned file.
QString standIn(const QString &program, int exitCode = 0, const QByteArray &seconds = "0")
{
    const QString folder = Qmi_GetTempFolder() + u"/bin"_s, record = folder + u'/' + program + u".txt"_s;
    QDir().mkpath(folder);
    QFile script(folder + u'/' + program);
    // A bar after each argument shows in the record where one ends and the next begins. The script
    // writes the record before it sleeps, so it can be read while the script still runs.
    if (script.open(QFile::WriteOnly))
        script.write("#!/bin/sh\nprintf '%s|' \"$@\" > " + record.toUtf8() + "\nsleep " + seconds + "\nexit " +
                     QByteArray::number(exitCode) + '\n');
    script.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    // A second script finds the folder already in front and does not add it again.
    if (const QByteArray path = qgetenv("PATH"); !path.startsWith(folder.toUtf8()))
        qputenv("PATH", folder.toUtf8() + ':' + path);
    return record;
}
} // namespace

TEST(ChildProcess, ReportsItsEndOnceWhateverHappens)
{
    ChildProcess process;
    QSignalSpy ended(&process, &ChildProcess::ended);
    const QString shell = u"/bin/sh"_s;
    process.start(1, shell, {u"-c"_s, u"exit 7"_s});
    process.start(2, u"/no/such/program"_s, {});
    process.start(3, shell, {u"-c"_s, u"kill -9 $$"_s});
    // The shell takes the argument after the command as $0, so the exit code is 0 only if the
    // blank and the semicolon arrived in one piece.
    process.start(4, shell, {u"-c"_s, u"test \"$0\" = 'a b;c'"_s, u"a b;c"_s});
    // No end may be reported from within start(), not even that of a program that does not exist.
    EXPECT_TRUE(ended.isEmpty());
    QTest::qWait(500);
    QMap<int, int> codes;
    for (const QList<QVariant> &end : ended)
        codes.insert(end[0].toInt(), end[1].toInt());
    // The map would hide an end reported twice, so the signals are counted as well. A program that
    // never started or was killed gives -1.
    EXPECT_EQ(ended.size(), 4);
    EXPECT_EQ(codes, (QMap<int, int>{{1, 7}, {2, -1}, {3, -1}, {4, 0}}));
}

TEST(SingleInstance, ALockOfALivingProgramCountsAndThatOfAKilledOneDoesNot)
{
    int ready[2];
    ASSERT_EQ(::pipe(ready), 0);
    const pid_t other = inChild([&] {
        // The child sends the result of its attempt, so the parent tries only after the lock is
        // held.
        const char taken = Qmi_TakeSynchroObject();
        ::write(ready[1], &taken, 1);
        ::pause();
    });
    char taken = 0;
    ASSERT_EQ(::read(ready[0], &taken, 1), 1);
    EXPECT_TRUE(taken);
    EXPECT_FALSE(Qmi_TakeSynchroObject());
    ::kill(other, SIGKILL);
    ::waitpid(other, nullptr, 0);
    // The killed child released nothing itself; waitpid makes sure it is gone before the lock is
    // tried again.
    EXPECT_TRUE(Qmi_TakeSynchroObject());
    Qmi_ReleaseSynchroObject();
}

TEST(Messages, GoToTheProgramOfThatNameAndBringItsAnswer)
{
    EXPECT_EQ(sendMessage(u"3dkvVE4"_s, 1, {}), std::nullopt);
    QByteArray received;
    const MessageReceiver receiver(u"3dkvVE4"_s, [&](quint32 kind, const QByteArray &content) {
        received = content;
        // The answer depends on the kind: 9999 gives 10000, and -3 sent as unsigned gives -2, so
        // negative answers must survive the way back.
        return int(kind) + 1;
    });
    // While the first receiver lives, the second may not take over its name; if it did, the
    // answers below would be 0.
    const MessageReceiver second(u"3dkvVE4"_s, [](quint32, const QByteArray &) { return 0; });
    EXPECT_TRUE(receiver.isListening());
    EXPECT_FALSE(second.isListening());

    const QByteArray large(5'000'000, 'x');
    EXPECT_EQ(sendMessage(u"3dkvVE4"_s, 9999, large), 10000);
    EXPECT_EQ(received, large);
    EXPECT_EQ(sendMessage(u"3dkvVE4"_s, quint32(-3), {}), -2);
    EXPECT_TRUE(received.isEmpty());
}

TEST(Messages, ABlockThatIsTooLongOrHalfSentHarmsNobody)
{
    int count = 0;
    const MessageReceiver receiver(u"exchange"_s, [&](quint32, const QByteArray &) { return ++count; });
    QLocalSocket liar, quitter;
    for (QLocalSocket *socket : {&liar, &quitter}) {
        socket->connectToServer(runtimeFolder() + u"/exchange"_s);
        ASSERT_TRUE(socket->waitForConnected());
    }
    // The first four bytes give the length, here far too large, and the next four the kind. Sizes
    // are passed to write() because the bytes contain zeros, at which a plain string would end.
    liar.write("\xFF\xFF\xFF\xFF\0\0\0\1 and more", 18);
    // Announces nine bytes, but only four follow the kind before the connection is dropped.
    quitter.write("\0\0\0\x09\0\0\0\1half", 12);
    EXPECT_TRUE(QTest::qWaitFor([&] { return liar.state() == QLocalSocket::UnconnectedState; }));
    quitter.abort();
    // The answer is the number of calls so far, so 1 shows that neither broken block reached the
    // function.
    EXPECT_EQ(sendMessage(u"exchange"_s, 1, "whole"), 1);
}

TEST(Messages, ASocketOfAKilledProgramIsTakenOver)
{
    int ready[2];
    ASSERT_EQ(::pipe(ready), 0);
    const pid_t other = inChild([&] {
        const MessageReceiver receiver(u"floorplan"_s, {});
        ::write(ready[1], "x", 1);
        ::pause();
    });
    char byte;
    ASSERT_EQ(::read(ready[0], &byte, 1), 1);
    // The name is taken as long as the child lives, although it only sleeps.
    EXPECT_FALSE(MessageReceiver(u"floorplan"_s, {}).isListening());
    ::kill(other, SIGKILL);
    ::waitpid(other, nullptr, 0);
    // A killed process leaves its socket file behind with nobody listening, and the new receiver
    // has to replace it.
    EXPECT_TRUE(MessageReceiver(u"floorplan"_s, {}).isListening());
}

TEST(Mail, IsHandedToTheMailProgramAsItIs)
{
    const QString record = standIn(u"xdg-email"_s);
    EXPECT_EQ(openMail({u"a@example.com"_s, u"間取り; rm"_s, {}, {u"/tmp/家 1.q3d"_s}}), MailResult::Opened);
    // The subject stays one argument with its semicolon and blank, as no shell takes it apart. The
    // empty field after it adds no argument.
    EXPECT_EQ(QString::fromUtf8(contentOf(record)),
              u"--utf8|--to|a@example.com|--subject|間取り; rm|--attach|/tmp/家 1.q3d|");
    // xdg-email ends with 3 when it finds no program to use and with 4 when the action failed.
    standIn(u"xdg-email"_s, 3);
    EXPECT_EQ(openMail({}), MailResult::NoMailProgram);
    standIn(u"xdg-email"_s, 4);
    EXPECT_EQ(openMail({}), MailResult::Failed);
    // After 3.5 seconds openMail no longer waits and has answered Opened; the failure then comes
    // through the callback, once the event loop runs.
    standIn(u"xdg-email"_s, 4, "3.5");
    bool failed = false;
    EXPECT_EQ(openMail({}, [&] { failed = true; }), MailResult::Opened);
    EXPECT_TRUE(QTest::qWaitFor([&] { return failed; }, 60'000));
}

TEST(Mail, KeepsItsAttachmentsForAWeek)
{
    const QString first = newMailFolder(), second = newMailFolder();
    // Sets the folder's own time back by whole days of 86400 seconds.
    const auto age = [](const QString &folder, int days) {
        const timeval then{::time(nullptr) - days * 86400, 0}, times[] = {then, then};
        ::utimes(QFile::encodeName(folder).constData(), times);
    };
    age(first, 8);
    age(second, 6);
    // Making a new folder is what clears away the old ones: eight days is too old, six is not.
    const QString third = newMailFolder();
    EXPECT_FALSE(QFileInfo::exists(first));
    EXPECT_TRUE(QFileInfo::exists(second) && QFileInfo::exists(third));
}

TEST(Sound, OnlyWaveFilesArePlayed)
{
    const QString record = standIn(u"paplay"_s), path = Qmi_GetTempFolder() + u"/a.wav"_s;
    EXPECT_LT(Qmi_PlaySound(path, 1), 0);
    // A wave file starts with RIFF, four bytes of size and then WAVE; the same start with another
    // format must be refused.
    replaceFile(path, "RIFF1234MP3 ");
    EXPECT_LT(Qmi_PlaySound(path, 1), 0);
    replaceFile(path, "RIFF1234WAVE");
    EXPECT_EQ(Qmi_PlaySound(path, 1), 0);
    EXPECT_EQ(QString::fromUtf8(contentOf(record)), path + u'|');
}

TEST(RecentDocuments, GetTheSavedFileWhereTheDesktopKeepsAList)
{
    const QString document = Qmi_GetTempFolder() + u"/家.q3d"_s,
                  list = qEnvironmentVariable("XDG_DATA_HOME") + u"/recently-used.xbel"_s;
    replaceFile(document, "x");
    // Without the desktop's list nothing is registered, and both calls say so.
    EXPECT_FALSE(KvzReg_RegisterAppID());
    EXPECT_FALSE(KvzReg_AddToRecentDocs(document));
    replaceFile(list, "<xbel version=\"1.0\"></xbel>");
    EXPECT_TRUE(KvzReg_RegisterAppID());
    EXPECT_TRUE(KvzReg_AddToRecentDocs(document));
    // The list holds addresses, so 家 appears as its three UTF-8 bytes in percent form.
    EXPECT_TRUE(contentOf(list).contains("%E5%AE%B6.q3d"));
}

TEST(RunLog, IsLeftOnlyByAProgramThatDied)
{
    const auto logs = [] { return QDir(userDataFolder()).entryList({u"3dkv_*.log"_s}); };
    // The child ends through _exit without closing its log, which is what a crash looks like from
    // outside.
    const pid_t crashed = inChild([] {
        DBG_UTIL::OpenLog();
        DBG_UTIL::PutLog(u"開始"_s);
        qWarning("broken");
    });
    ::waitpid(crashed, nullptr, 0);
    ASSERT_EQ(logs().size(), 1);
    const QString log = QString::fromUtf8(contentOf(userDataFolder() + u'/' + logs()[0]));
    // Each line is the time to the millisecond, a comma and the text; Qt's own warnings go into
    // the same log.
    EXPECT_TRUE(QRegularExpression(u"^\\d\\d:\\d\\d:\\d\\d\\.\\d{3},開始\n.*,broken\n$"_s).match(log).hasMatch())
        << qPrintable(log);

    DBG_UTIL::OpenLog();
    EXPECT_EQ(logs().size(), 2);
    DBG_UTIL::CloseLog();
    // Closing removes this program's own log and leaves that of the crashed one.
    EXPECT_EQ(logs().size(), 1);
}

TEST(TemporaryFolder, IsClosedToOthers)
{
    EXPECT_EQ(QFile::permissions(Qmi_GetTempFolder()) &
                  (QFile::ReadGroup | QFile::ExeGroup | QFile::ReadOther | QFile::ExeOther),
              0);
    // The name is already a link to a folder open to everyone; privateFolder must answer with an
    // empty string and not follow it.
    const QString squatted = qEnvironmentVariable("TMPDIR") + u"/squatted"_s;
    QFile::link(u"/tmp"_s, squatted);
    EXPECT_EQ(privateFolder(squatted), QString());
}
