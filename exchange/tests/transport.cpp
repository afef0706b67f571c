/*
 * Tests sender and receiver over the real link. The fixture makes this process the designer, and
 * `suite-peer` plays the other programs by a written conversation, whose success its exit code
 * tells. Waiting runs the event loop, and `arrived` records each stream that the receiver reports,
 * as its kind and its bytes.
 */
#include "exchange/dataanalyzer.h"
#include "exchange/datareceiver.h"
#include "exchange/datasender.h"
#include "platform/codepage.h"
#include "platform/filecontent.h"
#include "platform/folders.h"
#include "platform/messages.h"
#include "platform/system.h"

#include <QSignalSpy>
#include <QTest>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace
{

// The file is closed on return, so its content is written before anyone uses the path.
QString fileWith(const QString &path, const QByteArray &content)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
    return path;
}

// A stream of a single command block, laid out by hand, with the designer (4) as its sender and
// the result 0.
QByteArray command(int code) { return streamBytes(20, 0, code, 4, 0); }

// `arrived` needs `receiver` before it. Members go in reverse order, so the process of `peer` is
// ended before `folder`, from which it reads its conversation, is deleted.
class Transport : public testing::Test
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(receiver.Initialize(suiteProperty(LinkDesigner), SuiteTitle.toString()));
        receiver.SetProperty(suiteProperty(LinkDesigner), 1);
    }
    void startPeer(const QString &conversation)
    {
        // Shows the peer's warnings, with the line where the conversation went wrong, in the
        // output of the test.
        peer.setProcessChannelMode(QProcess::ForwardedChannels);
        peer.start(programFolder() + u"/suite-peer"_s, {fileWith(folder.filePath(u"talk"_s), conversation.toUtf8())});
    }
    // Asks again until the peer, which needs time to start, has made itself known. Success leaves
    // it chosen in `sender`.
    bool findPartner(int target)
    {
        return QTest::qWaitFor([&] { return sender.SetSendWindow(u"ドミバ"_s, {}, suiteProperty(target), 1) == 0; },
                               60'000);
    }
    // Counts all streams since the start of the test, not the new ones.
    bool waitFor(int streams)
    {
        return QTest::qWaitFor([&] { return arrived.size() >= streams; }, 60'000);
    }

    QTemporaryDir folder;
    DataReceiver receiver;
    DataSender sender;
    QSignalSpy arrived{&receiver, &DataReceiver::OnDataArrived};
    QProcess peer;
};

} // namespace

TEST_F(Transport, TwoProcessesTalkInOrder)
{
    // The length isn't a multiple of four, so the block needs padding; the single "x" would betray
    // bytes that were displaced.
    QByteArray script(5'000'001, 's');
    script[4'000'000] = 'x';
    startPeer(uR"(
        as menu
        command 102
        string "新しい 家"
        send designer
        as plan
        command 105
        script %1
        send designer
        expect 1001 0
        as menu
        expect 1000)"_s.arg(fileWith(folder.filePath(u"script"_s), script)));
    ASSERT_TRUE(waitFor(2));
    EXPECT_EQ(arrived[0][0], 102);
    DataAnalyzer reader;
    reader.SetData(arrived[1][1].toByteArray());
    EXPECT_EQ(reader.FindNextDataCommand(), (DataCommand{105, LinkFloorPlan, 0}));
    EXPECT_TRUE(reader.FindNextDataScript() == QByteArrayView(script));

    // The menu is served first although the peer expects the plan's stream first: each of its
    // roles keeps its own list of arrivals.
    for (const auto &[target, code] : {std::pair(LinkMenu, 1000), {LinkFloorPlan, 1001}}) {
        ASSERT_TRUE(findPartner(target));
        EXPECT_EQ(sender.SendCommand(command(code)), DataSender::Done);
        EXPECT_EQ(sender.SendResult(), 1);
    }
    ASSERT_TRUE(peer.waitForFinished(60'000));
    EXPECT_EQ(peer.exitCode(), 0);
}

TEST_F(Transport, ARefusedStreamIsTriedAgainAndThenComesAsAFile)
{
    startPeer(u"as plan\nexpect 105\nkeep %1\nexpect 1000"_s.arg(folder.filePath(u"kept"_s)));
    ASSERT_TRUE(findPartner(LinkFloorPlan));
    sender.BeginLogging(folder.filePath(u"log"_s), CCommLog::NoTimes | CCommLog::ShortDumps);
    // Further tries, all of them refused, before the file is used.
    sender.RetryCount = 3;
    sender.CdsData = FileAnnouncement; // which this stream is not, so the receiver refuses it
    // 12 bytes of head and 5,000,000 of script; no padding is needed.
    const QByteArray stream = command(105) + streamBytes(5'000'012, 4, 5'000'000) + QByteArray(5'000'000, 's');
    sender.SendCommand(stream);
    EXPECT_EQ(sender.SendResult(), 1);
    // The temporary file must be gone once the stream has been delivered.
    EXPECT_THAT(QDir(Qmi_GetTempFolder()).entryList({u"KVS*"_s}), testing::IsEmpty());
    // The short dump stops after 32 bytes: the command block of 20 and the script's head of 12.
    EXPECT_TRUE(contentOf(folder.filePath(u"log"_s))
                    .contains(toCp932(u"#SendCommand：コマンド送信\r\n"_s) + stream.first(32) + " ...\r\n"));

    // An ordinary stream must still pass after the detour; it also meets the peer's last step, so
    // that it ends.
    sender.CdsData = 1000;
    sender.SendCommand(command(1000));
    ASSERT_TRUE(peer.waitForFinished(60'000));
    EXPECT_TRUE(contentOf(folder.filePath(u"kept"_s)) == stream);
}

TEST_F(Transport, OnlyFilesOfTheTemporaryFolderAreRead)
{
    // The name has the right prefix, so only the folder speaks against this file.
    const QString temp = Qmi_GetTempFolder(), secret = fileWith(folder.filePath(u"KVSsecret"_s), command(1));
    QFile::link(secret, temp + u"/KVSlink"_s);
    QDir(temp).mkdir(u"KVSfolder"_s);
    // Talks to the socket directly, because `DataSender` takes a stream and no path of a file to
    // announce. The socket's name needs only the class name.
    MessageLine line(ReceiverIdentity{suiteProperty(LinkDesigner), {}, {}}.socketName());
    // `lie` is added to the length told for the path, while the bytes stay the same.
    const auto announce = [&](const QString &path, int lie = 0) {
        const QByteArray name = toStoredText(path);
        return line.send(FileAnnouncement, command(9999) + streamBytes(0, 2, int(name.size()) + lie) + name);
    };
    // A file elsewhere, a link that leads out, a folder, a missing file, a way out through "..",
    // and a wrong prefix.
    for (const QString &path :
         {secret, temp + u"/KVSlink"_s, temp + u"/KVSfolder"_s, temp + u"/KVSmissing"_s,
          temp + u"/KVSfolder/../"_s + QDir(temp).relativeFilePath(secret), fileWith(temp + u"/other"_s, command(1))})
        EXPECT_EQ(announce(path), 0) << path.toStdString();

    const QString good = fileWith(temp + u"/KVSgood"_s, command(77));
    // One byte more than there is, then a negative length.
    EXPECT_EQ(announce(good, 1), 0);
    EXPECT_EQ(announce(good, -1000), 0);
    EXPECT_EQ(announce(good), 1);
    ASSERT_TRUE(waitFor(1));
    // Only the good file got through, and its kind is the command inside it, 77, not 9999.
    EXPECT_EQ(arrived, (QList<QVariantList>{{77, command(77)}}));
    for (const QString &name : {u"KVSlink"_s, u"KVSgood"_s})
        QDir(temp).remove(name);
    QDir(temp).rmdir(u"KVSfolder"_s);
}

TEST_F(Transport, APartnerThatDiedIsMissedAndFoundAgainAfterItsRestart)
{
    EXPECT_EQ(sender.SendCommand(command(1)), DataSender::NoTarget);
    // The peer kills itself and so can't withdraw its file. The second run shows that what is left
    // behind doesn't hinder a new start under the same name.
    for (int run = 0; run < 2; ++run) {
        startPeer(u"as plan\nexpect 1\ndie"_s);
        ASSERT_TRUE(findPartner(LinkFloorPlan));
        // An empty stream isn't sent: the peer's next arrival must be the command 1.
        EXPECT_EQ(sender.SendCommand({}), DataSender::BadData);
        sender.SendCommand(command(1));
        ASSERT_TRUE(peer.waitForFinished(60'000));
        EXPECT_EQ(sender.SendCommand(command(1)), DataSender::TargetGone);
        EXPECT_EQ(sender.SetSendWindow({}, {}, suiteProperty(LinkFloorPlan), 1), DataSender::TargetGone);
    }
}

TEST_F(Transport, ANameBelongsToOneReceiver)
{
    DataReceiver second;
    EXPECT_FALSE(second.Initialize(suiteProperty(LinkDesigner), {}));
    EXPECT_FALSE(second.SetProperty(u"x"_s, 1));
    EXPECT_EQ(sender.SetSendWindow({}, u"3DD"_s, {}, 0), DataSender::Done);

    // The receiver changes its name before the event loop runs, so this stream must no longer be
    // reported.
    sender.SendCommand(command(1));
    receiver.Initialize(u"other"_s, {});
    QCoreApplication::processEvents();
    EXPECT_TRUE(arrived.isEmpty());
    EXPECT_EQ(sender.SetSendWindow({}, u"3DD"_s, {}, 0), DataSender::TargetGone);
}

TEST_F(Transport, WithAnEventTheSenderIsBusyUntilItIsSignalledOrTheTimeIsUp)
{
    QSignalSpy processed(&sender, &DataSender::OnCommandProcessed);
    // The partner is the fixture's own receiver; no peer is started.
    ASSERT_TRUE(findPartner(LinkDesigner));
    sender.SetSyncEvent(u"done"_s);
    sender.SendCommand(command(1));
    EXPECT_EQ(sender.SendCommand(command(2)), DataSender::Busy);
    EXPECT_TRUE(DataSender::SignalSyncEvent(u"done"_s));
    ASSERT_TRUE(QTest::qWaitFor([&] { return processed.size() == 1; }));

    // Until here the timeout was -1 and only the signal could end the wait. Nobody signals the
    // third stream, so the list ends with `TimedOut`, -7.
    sender.Timeout = 1;
    sender.SendCommand(command(3));
    ASSERT_TRUE(processed.wait());
    EXPECT_EQ(processed, (QList<QVariantList>{{0}, {-7}}));
}
