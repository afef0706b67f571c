#pragma once
// Takes the streams that other programs of the suite send to this one. A thread of its own answers at once, so no
// sender waits for this program's work and two programs may send to each other at the same moment. The streams are
// then handed over on the receiver's own thread, in the order of their arrival.

#include "exchange/commlog.h"
#include "exchange/identity.h"

#include <QThread>

class DataReceiver : public QObject
{
    Q_OBJECT
public:
    using QObject::QObject;
    ~DataReceiver() override;

    /// Begins to listen, in the place of former names. False when a running program has that class name.
    /// With its `properties` from the first moment, a program that follows a crashed one is never missed.
    bool Initialize(const QString &className, const QString &windowName, const QMap<QString, int> &properties = {});
    /// Streams that have not been handed over yet are dropped.
    void Terminate();

    /// Senders choose by properties. False before `Initialize`.
    bool SetProperty(const QString &name, int value);
    int GetProperty(const QString &name) const { return m_identity.properties.value(name); }

    /// `flags` are those of `CCommLog`.
    bool BeginLogging(const QString &fileName, int flags);
    void EndLogging() { m_log.close(); }

signals:
    /// `dataType` is the sender's `CdsData`, or the first command of a stream that came as a file.
    void OnDataArrived(int dataType, const QByteArray &stream);

private:
    bool AddData(int dataType, QByteArray stream);
    QByteArray ReadDataFromFile(const QByteArray &announcement);
    void handOver(int dataType, const QByteArray &stream);

    ReceiverIdentity m_identity;
    CCommLog m_log;
    QThread m_listening;
};
