/*
 * Finds a receiver by its published identity and sends it streams, as a message or, failing that,
 * through a temporary file that a message announces. `SetSendWindow` has to succeed before
 * `SendCommand`. After `SetSyncEvent` with a name, `SendCommand` also begins a wait that does not
 * block: the signal or the timer leads to `endWait`, which reports the outcome. Until then another
 * `SendCommand` is refused as busy.
 */
#include "exchange/datasender.h"

#include "exchange/dataanalyzer.h"
#include "exchange/identity.h"
#include "platform/codepage.h"
#include "platform/messages.h"
#include "platform/system.h"

#include <QTemporaryFile>
#include <QThread>

using namespace Qt::StringLiterals;

// The waiting and the signalling side both derive the socket from the event's name here, so they
// meet without publishing anything.
static QString eventSocket(const QString &name) { return ReceiverIdentity{u"event "_s + name, {}, {}}.socketName(); }

DataSender::DataSender(QObject *parent) : QObject(parent)
{
    m_waitEnd.setSingleShot(true);
    connect(&m_waitEnd, &QTimer::timeout, this, &DataSender::endWait);
}

DataSender::~DataSender() = default;

bool DataSender::BeginLogging(const QString &fileName, int flags)
{
    return m_log.open(fileName, flags, u"ＸＥＬ４ モジュール間送信データログ"_s);
}

DataSender::Result DataSender::SetSendWindow(const QString &title, const QString &className, const QString &property,
                                             int value)
{
    m_log.line(u"SetSendWindow：検索開始");
    m_log.detail(u"Title:", title);
    m_log.detail(u"ClassName:", className);
    m_log.detail(u"PropString:", property + u" HANDLE:"_s + QString::number(value));
    for (const ReceiverIdentity &identity : ReceiverIdentity::published()) {
        // The title may occur anywhere, the class name has to come first. A receiver without the
        // property counts as having 0, so asking for 0 finds it too.
        if (!identity.title.contains(title) || !identity.className.startsWith(className) ||
            (!property.isEmpty() && identity.properties.value(property) != value))
            continue;
        m_line = std::make_unique<MessageLine>(identity.socketName());
        if (m_line->isOpen())
            return Done;
    }
    // Forgets the former target as well, so that `SendCommand` then answers `NoTarget`.
    m_line.reset();
    m_log.line(u"SetSendWindow：指定されたWindowが見つかりません");
    return TargetGone;
}

DataSender::Result DataSender::SendCommand(QByteArrayView stream)
{
    const auto refuse = [this](Result result, QStringView why) {
        m_log.failure(u"SendCommand失敗：%1"_s.arg(why));
        return result;
    };
    m_sendResult = 0;
    m_log.line(u"SendCommand：コマンド送信開始");
    if (m_waiting)
        return refuse(Busy, u"通信中");
    if (!m_line)
        return refuse(NoTarget, u"送信先hWnd未設定");
    if (stream.isEmpty())
        return refuse(BadData, u"データポインタまたはサイズ不正");
    if (!m_line->isOpen())
        return refuse(TargetGone, u"指定されたウィンドウが現在存在しません");

    m_log.line(u"SendCommand：コマンド送信");
    m_log.dump(stream);
    if (stream.size() <= longestMessage)
        m_sendResult = tryToSend(CdsData, stream);
    // Zero means that the stream was too long for a message or that no attempt was accepted.
    // `Done` below doesn't tell; the receiver's answer is in `m_sendResult`.
    if (m_sendResult == 0 && m_line->isOpen()) {
        m_log.line(u"SendCommand：SendMessage失敗 Fileメッセージ開始");
        m_sendResult = SendFileMessage(stream);
    }
    if (m_syncEvent) {
        m_log.line(u"SendCommand：終了待ちスレッド起動");
        m_waiting = true;
        // The signal may have come before the wait began; then the timer fires as soon as the
        // event loop runs. With a negative `Timeout` only the signal ends the wait.
        if (m_signalled || Timeout >= 0)
            m_waitEnd.start(m_signalled ? 0 : Timeout);
    }
    m_log.line(u"SendCommand送信完了");
    return Done;
}

/// Only a stream that was refused is sent again. One that got no answer may have arrived, and must not be obeyed twice.
int DataSender::tryToSend(int kind, QByteArrayView stream)
{
    // A `RetryCount` of 3 allows four attempts with three pauses of 100 ms, during which the
    // calling thread sleeps.
    for (int retries = RetryCount;; --retries) {
        const std::optional<int> answer = m_line->send(quint32(kind), stream);
        if (answer.value_or(0) != 0)
            return *answer;
        if (kind != FileAnnouncement)
            m_log.line(u"SendCommand：SendMessage失敗 retry");
        if (!answer || retries <= 0)
            return 0;
        QThread::msleep(100);
    }
}

int DataSender::SendFileMessage(QByteArrayView stream)
{
    // The file is deleted when this method returns, so the receiver has to read it before it
    // answers, as `AddData` does.
    QTemporaryFile file(u"%1/%2XXXXXX.tmp"_s.arg(Qmi_GetTempFolder(), AnnouncedFilePrefix));
    const auto fail = [&](QStringView what) {
        m_log.failure(u"SendFileMessage 一時ファイルの%1に失敗しました。%2 詳細情報：%3"_s.arg(what, file.fileName(),
                                                                                               file.errorString()));
        return 0;
    };
    if (!file.open())
        return fail(u"作成");
    // The receiver opens the file by its path while it is still open here, so the bytes have to be
    // flushed first.
    if (file.write(stream.data(), stream.size()) != stream.size() || !file.flush())
        return fail(u"書き込み");

    const QByteArray path = toStoredText(file.fileName());
    // Byte 12 is where a leading command block keeps its sender, which the announcement repeats.
    const int length = int(path.size()), sender = stream.size() >= 16 ? int32At(stream, 12) : 0;
    const QByteArray command = streamBytes(20, int(BlockCommand), FileAnnouncement, sender, 0);
    return tryToSend(FileAnnouncement,
                     command + streamBytes(length + 15, int(BlockString), length) + path + streamBytes(0));
}

DataSender::Result DataSender::SetSyncEvent(const QString &name)
{
    if (m_waiting) {
        m_log.line(u"SetSyncEvent失敗：スレッドが起動しています");
        return Busy;
    }
    // The old listener goes first, so that the same name can be used again.
    m_syncEvent.reset();
    m_signalled = false;
    if (name.isEmpty())
        return Done;
    m_syncEvent = std::make_unique<MessageReceiver>(eventSocket(name), [this](quint32, const QByteArray &) {
        m_signalled = true;
        // Replaces the running timeout. `endWait` then runs from the event loop and not inside
        // this callback, where a slot that calls `SetSyncEvent` would destroy the listener at
        // work.
        if (m_waiting)
            m_waitEnd.start(0);
        return 1;
    });
    if (m_syncEvent->isListening())
        return Done;
    m_syncEvent.reset();
    m_log.failure(u"SetSyncEvent失敗：イベントの作成に失敗しました"_s);
    return NoEvent;
}

bool DataSender::SignalSyncEvent(const QString &name) { return sendMessage(eventSocket(name), 0, {}) == 1; }

void DataSender::endWait()
{
    // Cleared before the signal is emitted, so a slot may send the next command at once. The
    // listener stays for that one.
    m_waiting = false;
    emit OnCommandProcessed(std::exchange(m_signalled, false) ? Done : TimedOut);
}
