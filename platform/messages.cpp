/*
 * Carries messages over local sockets in the runtime folder. MessageReceiver gathers the bytes of
 * each connection with readOn, calls its Answer when a message is whole and writes the number
 * back. sendMessage connects for a single message and runs an event loop while it waits, whereas
 * MessageLine keeps a plain socket and blocks its thread. Both ends compare the user of the other
 * one before they exchange a message.
 */
#include "platform/messages.h"

#include "platform/filelock.h"
#include "platform/folders.h"

#include <QDataStream>
#include <QEventLoop>
#include <QFile>
#include <QLocalSocket>
#include <QPointer>
#include <QTimer>
#include <QtEndian>
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace
{
// On the wire: length of the content, kind, content; the answer is one number. All 32 bits, big-endian.
constexpr int headLength = 8;

QString socketPath(const QString &name) { return runtimeFolder() + u'/' + name; }

bool isSameUser(qintptr socket)
{
    // The kernel supplies these credentials, not the peer. If they can't be had, the peer counts
    // as another user.
    ucred peer{};
    socklen_t length = sizeof peer;
    return ::getsockopt(int(socket), SOL_SOCKET, SO_PEERCRED, &peer, &length) == 0 && peer.uid == ::geteuid();
}

struct Incoming {
    quint32 kind = 0;
    qsizetype missing = -1; // bytes of the content; -1 while the head is awaited
    QByteArray content;
};

/// Takes what has come of the message; true when it is whole.
bool readOn(QLocalSocket &socket, Incoming &message)
{
    // An incomplete head stays in the socket's buffer until the next call, so the stream below
    // never reads a part of it.
    if (message.missing < 0) {
        if (socket.bytesAvailable() < headLength)
            return false;
        quint32 length;
        QDataStream(&socket) >> length >> message.kind;
        if (length > longestMessage) {
            qWarning("A message of %u bytes is refused", length);
            socket.abort();
            return false;
        }
        message.content = QByteArray(length, Qt::Uninitialized); // takes memory only as it is filled
        message.missing = length;
    }
    // The place to write is counted from the end: with 4 of 10 bytes missing, reading goes on at
    // offset 6. A failed read gives -1, which must not raise the count. Empty content is whole at
    // once.
    if (message.missing > 0)
        message.missing -= std::max<qint64>(0, socket.read(message.content.end() - message.missing, message.missing));
    return message.missing == 0;
}
} // namespace

MessageReceiver::MessageReceiver(const QString &name, Answer answer, QObject *parent)
    : QObject(parent), m_answer(std::move(answer)), m_name(std::make_unique<FileLock>(socketPath(name) + u".lock"_s))
{
    connect(&m_server, &QLocalServer::newConnection, this, &MessageReceiver::accept);
    // Without the lock the socket belongs to a living program and must not be removed; this
    // receiver then stays without listening.
    if (!*m_name)
        return;
    // With the name's lock in hand, a socket that lies there was left by a program that has died.
    QLocalServer::removeServer(socketPath(name));
    m_server.setSocketOptions(QLocalServer::UserAccessOption);
    if (!m_server.listen(socketPath(name)))
        qWarning("No messages can be received as %s: %s", qUtf8Printable(name), qUtf8Printable(m_server.errorString()));
}

MessageReceiver::~MessageReceiver() = default;

void MessageReceiver::accept()
{
    while (QLocalSocket *const socket = m_server.nextPendingConnection()) {
        connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        if (!isSameUser(socket->socketDescriptor())) {
            qWarning("A program of another user is refused");
            socket->abort();
            continue;
        }
        // Shared by both handlers below, so it lives as long as either of them is connected.
        const auto incoming = std::make_shared<Incoming>();
        connect(socket, &QLocalSocket::disconnected, this, [incoming] {
            if (incoming->missing > 0)
                qWarning("A message whose sender has gone is dropped: %lld bytes are missing",
                         qint64(incoming->missing));
        });
        const auto read = [this, sender = QPointer(socket), incoming] {
            // Several messages may have come with one signal, so this goes on until one is
            // incomplete.
            while (sender && readOn(*sender, *incoming)) {
                // The state is reset before the answer is worked out, so that the next head finds
                // a fresh one even if events run meanwhile.
                const Incoming message = std::exchange(*incoming, {});
                const qint32 answer = m_answer(message.kind, message.content);
                // The answer may have run events in which the sender disconnected and was deleted.
                if (!sender)
                    return;
                QDataStream(sender) << answer;
                sender->flush();
            }
        };
        connect(socket, &QLocalSocket::readyRead, this, read);
        // Bytes that came before the connection was made may raise no further signal.
        read();
    }
}

std::optional<int> sendMessage(const QString &name, quint32 kind, const QByteArray &content, int milliseconds)
{
    if (content.size() > longestMessage)
        return {};
    QLocalSocket socket;
    QEventLoop waiting;
    QObject::connect(&socket, &QLocalSocket::disconnected, &waiting, &QEventLoop::quit);
    QObject::connect(&socket, &QLocalSocket::readyRead, &waiting, &QEventLoop::quit);
    QObject::connect(&socket, &QLocalSocket::errorOccurred, &waiting, &QEventLoop::quit);
    // Started before connecting, so the time spent on that counts towards the limit.
    QTimer::singleShot(milliseconds, &waiting, &QEventLoop::quit);

    socket.connectToServer(socketPath(name));
    if (!socket.waitForConnected(milliseconds) || !isSameUser(socket.socketDescriptor()))
        return {};
    QDataStream stream(&socket);
    stream << quint32(content.size()) << kind;
    socket.write(content);
    // Had the connection ended during the write, its signal would have come before the loop began,
    // and the loop would wait for the timer.
    if (socket.state() == QLocalSocket::ConnectedState)
        waiting.exec(QEventLoop::ExcludeUserInputEvents);

    qint32 answer = 0;
    // This also sorts out why the loop ended: with fewer than four bytes there, the status is no
    // longer Ok and nothing is returned.
    stream >> answer;
    return stream.status() == QDataStream::Ok ? std::optional(answer) : std::nullopt;
}

MessageLine::MessageLine(const QString &name)
    : m_socket(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0))
{
    sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
    qstrncpy(address.sun_path, QFile::encodeName(socketPath(name)).constData(), sizeof address.sun_path);
    // After a failure m_socket is -1, which isOpen and send take as closed.
    if (::connect(m_socket, reinterpret_cast<sockaddr *>(&address), sizeof address) != 0 || !isSameUser(m_socket))
        close();
}

MessageLine::~MessageLine() { close(); }

void MessageLine::close()
{
    if (m_socket >= 0)
        ::close(std::exchange(m_socket, -1));
}

bool MessageLine::isOpen() const
{
    // Asks without waiting whether the other end has hung up; no event means that the line is
    // open.
    pollfd hungUp{m_socket, POLLRDHUP, 0};
    return m_socket >= 0 && ::poll(&hungUp, 1, 0) <= 0;
}

std::optional<int> MessageLine::send(quint32 kind, QByteArrayView content, int milliseconds)
{
    if (m_socket < 0 || content.size() > longestMessage)
        return {};
    // Must directly follow the failed call, as it reads errno. An interrupted call is repeated,
    // and a full or empty buffer is waited for; only a poll that times out gives 0. The limit
    // holds for each wait, not for the whole message.
    const auto mayGoOn = [&](short when) {
        pollfd ready{m_socket, when, 0};
        return errno == EINTR || (errno == EAGAIN && ::poll(&ready, 1, milliseconds) != 0);
    };
    const auto write = [&](QByteArrayView rest) {
        while (!rest.isEmpty()) {
            // With MSG_NOSIGNAL a receiver that has gone gives an error instead of a SIGPIPE,
            // which would end the program.
            const ssize_t sent = ::send(m_socket, rest.data(), size_t(rest.size()), MSG_NOSIGNAL);
            if (sent < 0 && !mayGoOn(POLLOUT))
                return false;
            // After a wait `sent` is -1, so the same rest is tried again.
            rest = rest.sliced(std::max<ssize_t>(sent, 0));
        }
        return true;
    };

    // A short message goes with its head in one piece, which wakes the receiver once.
    const qsizetype withHead = std::min<qsizetype>(content.size(), 4096);
    QByteArray first;
    QDataStream(&first, QIODevice::WriteOnly) << quint32(content.size()) << kind;
    first.append(content.first(withHead));
    // Content of 10000 bytes goes as 8 + 4096 and then 5904; up to 4096 bytes, the second write
    // has nothing to do.
    if (write(first) && write(content.sliced(withHead))) {
        qint32_be answer;
        ssize_t got = 0;
        do
            got = ::recv(m_socket, &answer, sizeof answer, 0);
        while (got < 0 && mayGoOn(POLLIN));
        if (got == sizeof answer)
            return answer;
    }
    // An answer that came late would otherwise be taken for that of the next message.
    close();
    return {};
}
