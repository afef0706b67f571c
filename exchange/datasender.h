#pragma once
// Hands streams to another program of the suite: directly, and when that fails again and again, as a temporary file.

#include "exchange/commlog.h"

#include <QTimer>
#include <memory>

class MessageLine;
class MessageReceiver;

class DataSender : public QObject
{
    Q_OBJECT
public:
    enum Result { Done = 0, TargetGone = -1, Busy = -2, BadData = -3, NoTarget = -5, NoEvent = -6, TimedOut = -7 };

    explicit DataSender(QObject *parent = nullptr);
    ~DataSender() override;

    int CdsData = 0;    // tells the receiver what kind of stream comes
    int RetryCount = 0; // further tries, 100 ms apart
    int Timeout = -1;   // milliseconds until `OnCommandProcessed` gives up; -1 never

    /// Chooses the first running receiver whose title contains `title`, whose class name begins with `className` and
    /// whose property has that value; what is empty is not asked. `TargetGone` when there is none.
    Result SetSendWindow(const QString &title, const QString &className, const QString &property, int value);

    /// `Done` says that it was tried; `SendResult` is then 1 when the receiver has the stream.
    Result SendCommand(QByteArrayView stream);
    int SendResult() const { return m_sendResult; }

    /// From now on the sender is busy after each stream, until the partner calls `SignalSyncEvent` with that name.
    /// An empty name ends this.
    Result SetSyncEvent(const QString &name);
    static bool SignalSyncEvent(const QString &name);

    /// `flags` are those of `CCommLog`.
    bool BeginLogging(const QString &fileName, int flags);
    void EndLogging() { m_log.close(); }

signals:
    void OnCommandProcessed(int waitCode); // `Done` or `TimedOut`

private:
    int tryToSend(int kind, QByteArrayView stream);
    int SendFileMessage(QByteArrayView stream);
    void endWait();

    std::unique_ptr<MessageLine> m_line;
    int m_sendResult = 0;
    std::unique_ptr<MessageReceiver> m_syncEvent;
    bool m_waiting = false, m_signalled = false;
    QTimer m_waitEnd;
    CCommLog m_log;
};
