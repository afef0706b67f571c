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

constexpr quint32 longestMessage = 512 * 1024 * 1024;

/// Nothing when no program listens under the name or it does not answer in time. Messages to the sender itself
/// are taken while it waits.
std::optional<int> sendMessage(const QString &name, quint32 kind, const QByteArray &content, int milliseconds = 10000);

/// A line to one receiver that stays open, for many or long messages. Sending blocks the thread, so the receiver has
/// to run on another one.
class MessageLine
{
public:
    explicit MessageLine(const QString &name);
    ~MessageLine();
    MessageLine(const MessageLine &) = delete;
    MessageLine &operator=(const MessageLine &) = delete;

    /// False when no program listens under the name, or the one that did has ended.
    bool isOpen() const;
    /// Nothing when the receiver is gone or stays silent that long; the line is closed then.
    std::optional<int> send(quint32 kind, QByteArrayView content, int milliseconds = 10000);

private:
    void close();

    int m_socket;
};
