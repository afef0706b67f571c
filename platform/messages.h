#pragma once
// Messages between the programs of one user. Each program listens under a name; whoever sends waits for the
// receiver's answer, a number. Other users can neither listen nor send.

#include <QLocalServer>
#include <functional>
#include <memory>
#include <optional>

class FileLock;

class MessageReceiver : public QObject
{
public:
    /// Takes a message and gives the answer. Long work belongs into a later event.
    using Answer = std::function<int(quint32 kind, const QByteArray &content)>;

    /// Check `isListening`: another living program may have the name.
    MessageReceiver(const QString &name, Answer answer, QObject *parent = nullptr);
    ~MessageReceiver() override;
    bool isListening() const { return m_server.isListening(); }

private:
    void accept();

    Answer m_answer;
    std::unique_ptr<FileLock> m_name;
    QLocalServer m_server;
};

constexpr quint32 longestMessage = 64 * 1024 * 1024;

/// Nothing when no program listens under the name or it does not answer in time. Messages to the sender itself
/// are taken while it waits.
std::optional<int> sendMessage(const QString &name, quint32 kind, const QByteArray &content, int milliseconds = 10000);
