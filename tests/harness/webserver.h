#pragma once
// A web server on loopback. It works on the test's thread, whenever events are processed:
//
//     WebServer server;
//     server.serve("/feed.xml", "<rss>…</rss>");
//     server.on("/login", [](const WebServer::Request &request) { return WebServer::page(request.body); });
//     server.on("/slow", [](auto &) { return WebServer::Silence; });
//     fetch({.url = server.url("/feed.xml")});
//
// A handler gives the bytes as they go over the line, so it can also lie and break off. Other paths get a 404.

#include <QTcpServer>
#include <QTcpSocket>
#include <QUrl>
#include <functional>
#include <map>

class WebServer
{
public:
    struct Request {
        QByteArray method, target, body;      // the target with its query; of a proxy the whole address
        QMap<QByteArray, QByteArray> headers; // by their names in lower case
    };
    using Handler = std::function<QByteArray(const Request &)>;

    /// Never answers and never hangs up.
    static inline const QByteArray Silence = "silence";

    static QByteArray page(const QByteArray &body, int status = 200, const QByteArray &headerLines = {})
    {
        return "HTTP/1.1 " + QByteArray::number(status) +
               " -\r\nConnection: close\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n" + headerLines +
               "\r\n" + body;
    }
    static QByteArray redirection(const QByteArray &to) { return page({}, 302, "Location: " + to + "\r\n"); }

    WebServer()
    {
        m_server.listen(QHostAddress::LocalHost);
        QObject::connect(&m_server, &QTcpServer::newConnection, &m_server, [this] {
            while (QTcpSocket *socket = m_server.nextPendingConnection())
                QObject::connect(socket, &QTcpSocket::readyRead, socket, [this, socket] { answer(*socket); });
        });
    }

    void on(const QByteArray &path, Handler handler) { m_handlers[path] = std::move(handler); }
    void serve(const QByteArray &path, const QByteArray &body)
    {
        on(path, [body](const Request &) { return page(body); });
    }

    int port() const { return m_server.serverPort(); }
    /// "http://127.0.0.1:port" and the path.
    QByteArray address(const QByteArray &path = {}) const
    {
        return "http://127.0.0.1:" + QByteArray::number(port()) + path;
    }
    QUrl url(const QByteArray &path = {}) const { return QUrl::fromEncoded(address(path)); }

    QList<Request> requests; // all so far

private:
    void answer(QTcpSocket &socket)
    {
        const QByteArray bytes = socket.peek(socket.bytesAvailable());
        const qsizetype headEnd = bytes.indexOf("\r\n\r\n");
        if (headEnd < 0)
            return;
        QByteArrayList lines = bytes.left(headEnd).split('\n');
        const QByteArrayList first = lines.takeFirst().split(' ');
        Request request{first.value(0), first.value(1), bytes.mid(headEnd + 4), {}};
        for (const QByteArray &line : lines)
            request.headers[line.left(line.indexOf(':')).toLower()] = line.mid(line.indexOf(':') + 1).trimmed();
        if (request.body.size() < request.headers.value("content-length").toInt())
            return;
        socket.skip(bytes.size());
        requests.append(request);

        const auto handler = m_handlers.find(request.target.split('?').first());
        const QByteArray reply = handler == m_handlers.end() ? page({}, 404) : handler->second(request);
        if (reply != Silence) {
            socket.write(reply);
            socket.disconnectFromHost();
        }
    }

    std::map<QByteArray, Handler> m_handlers;
    QTcpServer m_server;
};
