// exchange-bench: small commands a second, and the time for a script of 100 MB, between two processes. The clock
// stops when the other process has been handed the last stream and has said so.

#include "exchange/dataanalyzer.h"
#include "exchange/datareceiver.h"
#include "exchange/datasender.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QProcess>

using namespace Qt::StringLiterals;

// The receiver answers only a stream whose command is Last; Work streams go by without a reply.
constexpr int Work = 105, Last = 1000;

// The other process: it says "here" once when it can be found, then once for each Last.
static int receive(const QString &name)
{
    // Output to a pipe is buffered in blocks; without the flush the word would stay here and the
    // sender would go on waiting.
    const auto say = [] { std::puts("here"), std::fflush(stdout); };
    DataReceiver receiver;
    QObject::connect(&receiver, &DataReceiver::OnDataArrived, [&](int, const QByteArray &stream) {
        DataAnalyzer reader;
        reader.SetData(stream);
        if (reader.FindNextDataCommand().value().command == Last)
            say();
    });
    receiver.Initialize(name, {});
    say();
    return QCoreApplication::exec();
}

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    // The same program plays both parts: with a name as argument it is the receiver, without one
    // it starts itself again as the other process.
    if (argc > 1)
        return receive(application.arguments()[1]);
    // The process number keeps two runs at the same time from sharing a receiver name.
    const QString name = u"bench %1"_s.arg(application.applicationPid());
    QProcess other;
    other.start(application.applicationFilePath(), {name});
    DataSender sender;
    if (!other.waitForReadyRead() || sender.SetSendWindow({}, name, {}, 0) != DataSender::Done)
        return 1;

    const auto medianSeconds = [&](int streams, const QByteArray &script) {
        std::vector<double> times;
        for (int run = 0; run < 5; ++run) {
            QElapsedTimer clock;
            clock.start();
            for (int left = streams; left > 0; --left) {
                DataAnalyzer stream;
                // Of 20,000 streams, 19,999 carry Work and the final one Last, so there is one
                // reply to wait for in each run.
                stream.SetCommand({left > 1 ? Work : Last, LinkFloorPlan, 0});
                stream.SetScript(script);
                sender.SendCommand(stream.MakeSendData());
            }
            other.waitForReadyRead();
            times.push_back(clock.nsecsElapsed() / 1e9);
        }
        std::ranges::sort(times);
        // The middle of five sorted times, so one slow run does not shift the result.
        return times[2];
    };
    std::printf("small commands a second: %.0f\n", 20'000 / medianSeconds(20'000, {}));
    std::printf("script of 100 MB: %.3f s\n", medianSeconds(1, QByteArray(100'000'000, 's')));
    other.kill();
    other.waitForFinished();
    // A killed process cannot clean up after itself, so the sender withdraws the name for it.
    ReceiverIdentity{name, {}, {}}.withdraw();
}
