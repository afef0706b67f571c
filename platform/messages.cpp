#include "platform/messages.h"

#include "platform/filelock.h"
#include "platform/folders.h"

#include <QDataStream>
#include <QEventLoop>
#include <QLocalSocket>
#include <QPointer>
#include <QTimer>
#include <sys/socket.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {
// On the wire: length of the content, kind, content; the answer is one number. All 32 bits, big-endian.
constexpr int headLength = 8;

QString socketPath(const QString &name)
{
    return runtimeFolder() + u'/' + name;
}

bool isSameUser(const QLocalSocket &socket)
{
    ucred peer{};
    socklen_t length = sizeof peer;
    return ::getsockopt(int(socket.socketDescriptor()), SOL_SOCKET, SO_PEERCRED, &peer, &length) == 0
           && peer.uid == ::geteuid();
}
} // namespace

MessageReceiver::MessageReceiver(const QString &name, Answer answer, QObject *parent)
    : QObject(parent), m_answer(std::move(answer)), m_name(std::make_unique<FileLock>(socketPath(name) + u".lock"_s))
{
    connect(&m_server, &QLocalServer::newConnection, this, &MessageReceiver::accept);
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
        if (!isSameUser(*socket)) {
            socket->abort();
            continue;
        }
        const auto read = [this, socket] {
            if (socket->bytesAvailable() < headLength)
                return;
            quint32 length, kind;
            QDataStream(socket->peek(headLength)) >> length >> kind;
            if (length > longestMessage)
                return socket->abort();
            if (socket->bytesAvailable() < qint64(length) + headLength)
                return;
            socket->skip(headLength);
            const QByteArray content = socket->read(length);
            const QPointer<QLocalSocket> sender = socket;
            const qint32 answer = m_answer(kind, content);
            if (!sender)
                return;
            QDataStream(socket) << answer;
            socket->disconnectFromServer();
        };
        connect(socket, &QLocalSocket::readyRead, this, read);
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
    QObject::connect(&socket, &QLocalSocket::errorOccurred, &waiting, &QEventLoop::quit);
    QTimer::singleShot(milliseconds, &waiting, &QEventLoop::quit);

    socket.connectToServer(socketPath(name));
    if (!socket.waitForConnected(milliseconds) || !isSameUser(socket))
        return {};
    QDataStream stream(&socket);
    stream << quint32(content.size()) << kind;
    socket.write(content);
    if (socket.state() == QLocalSocket::ConnectedState)
        waiting.exec(QEventLoop::ExcludeUserInputEvents);

    qint32 answer = 0;
    stream >> answer;
    return stream.status() == QDataStream::Ok ? std::optional(answer) : std::nullopt;
}
