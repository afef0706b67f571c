/*
 * Sends requests through fetch to a WebServer whose answers each test registers by path, then
 * looks at both the reply and the requests the server recorded. The proxy test saves its settings
 * first, since fetch takes them from there and not from the request. The last test scrambles a
 * text and shows that it depends on a key kept in a file of its own.
 */
#include "platform/http.h"

#include "platform/folders.h"
#include "platform/proxy.h"
#include "platform/secrets.h"
#include "tests/harness/webserver.h"

#include <QFile>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using Error = HttpReply::Error;

namespace
{
// Allows a long time to connect, so that a busy machine fails no test, but only 1000 bytes of
// answer.
HttpRequest patient(const QUrl &url) { return {.url = url, .longest = 1000, .connectTime = 60000}; }
} // namespace

TEST(Http, getsAndPosts)
{
    WebServer server;
    server.on("/old", [](auto &) { return WebServer::redirection("/new"); });
    server.on("/new", [](auto &request) { return WebServer::page(request.method + request.body); });
    const HttpReply reply = fetch(patient(server.url("/old")));
    EXPECT_TRUE(reply.ok());
    EXPECT_EQ(reply.body, "GET");
    EXPECT_EQ(reply.url, server.url("/new"));

    HttpRequest post = patient(server.url("/new"));
    // The text is encoded in code page 932, where イ is the bytes 83 43. The second is the letter C
    // and needs no escape, hence %83C.
    post.form = "a=" + formEncoded(u"x y&=+~*-._イ"_s);
    EXPECT_EQ(fetch(post).body, "POSTa=x+y%26%3D%2B%7E*-._%83C");
    EXPECT_EQ(server.requests.last().headers["content-type"], "application/x-www-form-urlencoded");
}

TEST(Http, badServersGiveErrorsAndNoBody)
{
    // The first promises 900 bytes and sends four, the second exceeds the limit of 1000, and the
    // third leads back to itself. A 404 is a complete answer and so no Error, yet ok() is false.
    const std::pair<QByteArray, Error> cases[] = {
        {"HTTP/1.1 200 OK\r\nContent-Length: 900\r\n\r\nhalf", Error::CutOff},
        {"HTTP/1.1 200 OK\r\n\r\n" + QByteArray(5000, 'x'), Error::TooLong},
        {WebServer::redirection("/"), Error::Redirections},
        {WebServer::redirection("file:///etc/passwd"), Error::Redirections},
        {"", Error::NoConnection},
        {WebServer::page({}, 404), Error::None},
    };
    for (const auto &[bytes, error] : cases) {
        WebServer server;
        server.on("/", [answer = bytes](auto &) { return answer; });
        const HttpReply reply = fetch(patient(server.url("/")));
        EXPECT_EQ(reply.error, error) << bytes.left(60).constData();
        EXPECT_FALSE(reply.ok());
        EXPECT_TRUE(reply.body.isEmpty());
    }
    // The same address is a BadAddress when asked for directly, but counts under Redirections when
    // a server leads there.
    EXPECT_EQ(fetch({.url = QUrl(u"file:///etc/passwd"_s)}).error, Error::BadAddress);
}

TEST(Http, aSilentServerIsLeftOrCancelled)
{
    WebServer server;
    server.on("/", [](auto &) { return WebServer::Silence; });
    HttpRequest request = patient(server.url("/"));
    // The callback returns whether to go on: true until the server has seen the request, then
    // false, which cancels.
    EXPECT_EQ(fetch(request, [&](qint64, qint64) { return server.requests.isEmpty(); }).error, Error::Cancelled);
    request.silence = 50;
    EXPECT_EQ(fetch(request).error, Error::TimedOut);
}

TEST(Http, theProxyAloneGetsItsPasswordWhichIsNotStoredInTheClear)
{
    WebServer proxy;
    // A proxy is asked for the whole address, so that is the path to register. Names under
    // .invalid never resolve, so only the proxy can answer. The 407 makes fetch come with the
    // password.
    proxy.on("http://parts.invalid/a", [](auto &request) {
        return request.headers.contains("proxy-authorization")
                   ? WebServer::page("through")
                   : WebServer::page({}, 407, "Proxy-Authenticate: Basic realm=\"office\"\r\n");
    });
    ProxySettings{true, true, {u"127.0.0.1"_s, proxy.port(), u"taro"_s, u"himitsu"_s}, {}}.save();
    EXPECT_EQ(fetch(patient(QUrl(u"http://parts.invalid/a"_s))).body, "through");
    EXPECT_EQ(proxy.requests.last().headers["proxy-authorization"], "Basic " + "taro:himitsu"_ba.toBase64());
    EXPECT_FALSE(proxy.requests.last().headers.contains("authorization"));

    QFile settings(configFolder() + u"/settings.json"_s);
    ASSERT_TRUE(settings.open(QFile::ReadOnly));
    EXPECT_FALSE(settings.readAll().contains("himitsu"));
    // Puts the default settings back, or later requests would still go to this proxy.
    ProxySettings().save();
}

TEST(Secrets, comeBackOnlyWithTheUsersKey)
{
    const QString password = u"ひみつ & a rather long password of more than one block"_s,
                  stored = ScrambleText(password);
    // Scrambling the same text twice gives different results, so equal passwords cannot be told
    // from what is stored.
    EXPECT_NE(stored, ScrambleText(password));
    EXPECT_EQ(UnscrambleText(stored), password);
    EXPECT_EQ(UnscrambleText(stored.mid(4)), QString());

    QFile key(configFolder() + u"/private/key"_s);
    EXPECT_FALSE(key.permissions() & (QFile::ReadGroup | QFile::ReadOther));
    // Without the key file the stored text can no longer be read and gives an empty string.
    ASSERT_TRUE(key.remove());
    EXPECT_EQ(UnscrambleText(stored), QString());
}
