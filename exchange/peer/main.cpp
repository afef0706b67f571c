// suite-peer CONVERSATION: plays the menu program and the floor-plan program of the suite, for tests of the link.
// The conversation is a text file with one step a line; texts with blanks stand in double quotes.
//
//     as menu | plan | designer     that program is running from now on, and takes the following steps
//     command CODE [RESULT]         begins a stream; these add to it:
//         string TEXT    common NUMBER    window SHOW X Y WIDTH HEIGHT ACTIVE
//         plan FILE      script FILE      records FILE      bitmap FILE
//         block TYPE NUMBER…      any block of whole numbers, such as a light table
//     send menu | plan | designer   waits until that program runs, and sends the stream
//     expect CODE [RESULT]          waits for the next stream, which must begin with this command
//     keep FILE                     writes the stream that was expected last
//     await FILE                    waits until the file is there
//     die                           ends at once, like a crash
//
// It ends with 0 after the last step, and with 1 and the number of the line where the conversation goes wrong.

#include "exchange/dataanalyzer.h"
#include "exchange/datareceiver.h"
#include "exchange/datasender.h"
#include "platform/filecontent.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QProcess>
#include <csignal>
#include <map>

using namespace Qt::StringLiterals;

namespace
{

struct Program {
    DataReceiver receiver;
    QByteArrayList arrived;
};

int targetNamed(const QString &name)
{
    return name == u"menu" ? LinkMenu : name == u"plan" ? LinkFloorPlan : name == u"designer" ? LinkDesigner : 0;
}

bool waitUntil(const std::function<bool()> &done)
{
    QTimer lookAgain;
    lookAgain.start(20);
    for (const QDeadlineTimer patience(60'000); !done(); QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents))
        if (patience.hasExpired())
            return false;
    return true;
}

class Peer
{
public:
    bool take(const QString &step, const QStringList &words);

private:
    bool become(int target);
    bool send(int target);
    bool expect(const QStringList &words);

    std::map<int, Program> m_programs;
    int m_self = 0;
    DataAnalyzer m_stream;
    QByteArray m_earlier; // the blocks before those of m_stream
    DataSender m_sender;
    QByteArray m_expected;
};

bool Peer::become(int target)
{
    m_self = target;
    if (m_programs.contains(target))
        return true;
    Program &program = m_programs[target];
    QObject::connect(&program.receiver, &DataReceiver::OnDataArrived,
                     [&program](int, const QByteArray &stream) { program.arrived.append(stream); });
    const QString name = suiteProperty(target);
    return target && program.receiver.Initialize(name, SuiteTitle.toString(), {{name, 1}});
}

bool Peer::send(int target)
{
    const auto found = [&] { return m_sender.SetSendWindow(SuiteTitle.toString(), {}, suiteProperty(target), 1) == 0; };
    return target && waitUntil(found) && m_sender.SendCommand(m_earlier + m_stream.MakeSendData()) == 0 &&
           m_sender.SendResult() == 1;
}

bool Peer::expect(const QStringList &words)
{
    QByteArrayList &arrived = m_programs[m_self].arrived;
    if (!waitUntil([&] { return !arrived.isEmpty(); }))
        return false;
    DataAnalyzer reader;
    reader.SetData(m_expected = arrived.takeFirst());
    const DataCommand command = reader.FindNextDataCommand().value_or(DataCommand());
    if (command.command == words.value(0).toInt() && (words.size() < 2 || command.result == words[1].toInt()))
        return true;
    qWarning("Command %d came, with result %d", command.command, command.result);
    return false;
}

bool Peer::take(const QString &step, const QStringList &words)
{
    const QString word = words.value(0);
    const auto number = [&](int i) { return words.value(i).toInt(); };
    if (step == u"command") {
        m_earlier.clear();
        m_stream.ClearSendData();
        m_stream.SetCommand({m_sender.CdsData = number(0), m_self, number(1)});
    } else if (step == u"string") {
        m_stream.SetStringVB(word);
    } else if (step == u"common") {
        m_stream.SetCommoniData(word.toDouble());
    } else if (step == u"window") {
        m_stream.SetWinParam({number(0), number(1), number(2), number(3), number(4), number(5)});
    } else if (step == u"block") {
        m_earlier += m_stream.MakeSendData() + streamBytes(int(4 + 4 * words.size()));
        m_stream.ClearSendData();
        for (const QString &value : words)
            m_earlier += streamBytes(value.toInt());
    } else if (step == u"await") {
        return waitUntil([&] { return QFile::exists(word); });
    } else if (step == u"keep") {
        QFile file(word);
        return file.open(QIODevice::WriteOnly) && file.write(m_expected) == m_expected.size();
    } else if (step == u"die") {
        std::raise(SIGKILL);
    } else {
        return step == u"as"        ? become(targetNamed(word))
               : step == u"send"    ? send(targetNamed(word))
               : step == u"expect"  ? expect(words)
               : step == u"plan"    ? m_stream.SetDiruva(contentOf(word))
               : step == u"script"  ? m_stream.SetScript(contentOf(word))
               : step == u"records" ? m_stream.SetPlslink(contentOf(word))
                                    : step == u"bitmap" && m_stream.SetBitMap(contentOf(word));
    }
    return true;
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList lines = QString::fromUtf8(contentOf(application.arguments().value(1))).split(u'\n');
    if (lines == QStringList{QString()}) {
        qWarning("Usage: suite-peer CONVERSATION");
        return 2;
    }
    Peer peer;
    for (int line = 0; line < lines.size(); ++line) {
        const QStringList words = QProcess::splitCommand(lines[line]);
        if (!words.isEmpty() && !words[0].startsWith(u'#') && !peer.take(words[0], words.mid(1))) {
            qWarning("The conversation goes wrong in line %d: %s", line + 1, qUtf8Printable(lines[line]));
            return 1;
        }
    }
    return 0;
}
