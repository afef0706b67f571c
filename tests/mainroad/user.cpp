/*
 * Drives the real program from outside, through xdotool on the X display. A name goes to find,
 * which asks the lookout sockets in the temporary home what is on show; sees waits until the
 * answer holds still and turns it into pixels of the screen. Mouse and keys then go through act,
 * which pauses and asks the lookouts again before the next step. The folders and the environment
 * have to be there before the program starts, so the constructor makes them.
 */
#include "tests/mainroad/user.h"

#include "platform/files.h"

#include <QDir>
#include <QGuiApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QLocalSocket>
#include <QScreen>
#include <QTest>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace std::string_literals;

namespace
{
// Milliseconds, and for each single wait: ask alone may use them twice, to connect and to get its
// answer.
constexpr int Patience = 120'000;
constexpr int Moment = 100; // between two looks, and two moves of the mouse

// The other side ends its answer by closing the connection, so all of it is read in one go after
// that. No connection or broken JSON gives an empty array, which find takes as nothing seen.
QJsonArray ask(const QString &lookout)
{
    QLocalSocket socket;
    socket.connectToServer(lookout);
    if (socket.waitForConnected(Patience))
        socket.waitForDisconnected(Patience);
    return QJsonDocument::fromJson(socket.readAll()).array();
}
} // namespace

User::User(int scale) : m_scale(scale)
{
    for (const char *folder : {"lookouts", "bin", "mailed"})
        QDir().mkpath(path(folder));
    const QString mailer = path("bin/xdg-email");
    // The empty loop leaves the last argument in $last. HOME is the temporary folder, so the copy
    // lands in its "mailed".
    replaceFile(mailer, "#!/bin/sh\nfor last; do :; done\ncp \"$last\" \"$HOME/mailed\"\n");
    QFile::setPermissions(mailer, QFile::ReadOwner | QFile::ExeOwner);

    // Begins empty, so of the caller's own variables only the two for the display get through.
    QProcessEnvironment environment;
    for (const QString &name : {u"DISPLAY"_s, u"XAUTHORITY"_s})
        environment.insert(name, QProcessEnvironment::systemEnvironment().value(name));
    for (const QString &name : {u"HOME"_s, u"TMPDIR"_s, u"XDG_RUNTIME_DIR"_s})
        environment.insert(name, m_home.path());
    environment.insert(u"LANG"_s, u"C.UTF-8"_s);
    environment.insert(u"QT_SCALE_FACTOR"_s, QString::number(m_scale));
    // The own folder comes first, so that the script above is found before an installed xdg-email.
    environment.insert(u"PATH"_s, path("bin") + u":/usr/bin:/bin"_s);
    environment.insert(u"QT_PLUGIN_PATH"_s, QCoreApplication::applicationDirPath() + u"/../testplugins"_s);
    environment.insert(u"QT_QPA_GENERIC_PLUGINS"_s, u"lookout:"_s + path("lookouts"));
    m_program.setProcessEnvironment(environment);
    m_program.setProcessChannelMode(QProcess::ForwardedChannels);

    m_windowManager.setProcessEnvironment(environment);
    m_windowManager.start(u"openbox"_s, {u"--startup"_s, u"touch "_s + path("managed")});
    waitsUntil("a window manager", [this] { return QFile::exists(path("managed")); });
}

User::~User()
{
    // An exception still on its way is no failure to gtest yet, so it is asked for too. The
    // picture comes before the kill, while the windows are still there.
    if (testing::Test::HasFailure() || std::uncaught_exceptions())
        QGuiApplication::primaryScreen()->grabWindow(0).save(QCoreApplication::applicationDirPath() +
                                                             u"/../mainroad.png"_s);
    for (QProcess *process : {&m_program, &m_windowManager}) {
        process->kill();
        process->waitForFinished();
    }
}

QString User::path(const char *inHome) const { return m_home.filePath(QString::fromUtf8(inHome)); }

void User::startsProgram(const QStringList &arguments)
{
    m_program.start(QCoreApplication::applicationDirPath() + u"/3dkvVE4"_s, arguments);
}

int User::seesProgramEnd()
{
    // The state is asked first because waitForFinished gives false for a process that has already
    // ended. A program still running after all that patience also gives -1.
    const bool ended = m_program.state() == QProcess::NotRunning || m_program.waitForFinished(Patience);
    return ended && m_program.exitStatus() == QProcess::NormalExit ? m_program.exitCode() : -1;
}

void User::waitsUntil(const char *what, const std::function<bool()> &condition)
{
    for (const QDeadlineTimer deadline(Patience); !condition(); QTest::qWait(Moment))
        if (deadline.hasExpired())
            throw std::runtime_error("Waited in vain for "s + what +
                                     ". On the screen: " + m_lastSeen.join(u" | ").toStdString());
}

// An exact name wins over one that only begins with the text, wherever it is listed: asked for 保存,
// it puts 保存先 into similar and a later 保存 into same, and gives the latter. Among equals the first
// one counts.
std::optional<QRect> User::find(const QString &name)
{
    std::optional<QRect> same, similar;
    m_lastSeen.clear();
    // Sockets are listed only as system files.
    for (const QFileInfo &lookout : QDir(path("lookouts")).entryInfoList(QDir::System))
        for (const QJsonValue thing : ask(lookout.filePath())) {
            const QString &its = m_lastSeen.emplace_back(thing[u"name"].toString());
            const QJsonValue area = thing[u"area"];
            if (auto &found = its == name ? same : similar; !found && its.startsWith(name))
                found = QRect(area[0].toInt(), area[1].toInt(), area[2].toInt(), area[3].toInt());
        }
    return same ? same : similar;
}

QPoint User::sees(const Spot &spot)
{
    std::optional<QRect> area, before;
    waitsUntil(qUtf8Printable(spot.name), [&] {
        // After the first success the look before is still empty, so at least two looks have to
        // agree.
        before = std::exchange(area, find(spot.name));
        return area && area == before; // a window that has just appeared may yet be moved
    });
    // With a scale of 2, the middle of an area at (10, 20) of 100 by 40 is (60, 40), and on the
    // screen (120, 80).
    const QPointF within(area->width() * spot.within.x(), area->height() * spot.within.y());
    return ((area->topLeft() + within) * m_scale).toPoint();
}

void User::act(const QStringList &arguments)
{
    if (QProcess::execute(u"xdotool"_s, arguments) != 0)
        throw std::runtime_error("xdotool failed");
    QTest::qWait(Moment);
    find({}); // answered when the program is through with its work
}

void User::moveTo(QPoint place) { act({u"mousemove"_s, QString::number(place.x()), QString::number(place.y())}); }

void User::clicks(const Spot &spot, Button button)
{
    moveTo(sees(spot));
    act({u"click"_s, QString::number(button)});
}

// Each spot is looked for after the click before it, so an entry need not be there until its menu
// is open.
void User::chooses(std::initializer_list<Spot> spots)
{
    for (const Spot &spot : spots)
        clicks(spot);
}

void User::drags(const Spot &from, const Spot &to, Button button)
{
    // Both ends are found before the button goes down, so nothing that the drag changes can shift
    // them.
    const QPoint start = sees(from), end = sees(to);
    moveTo(start);
    act({u"mousedown"_s, QString::number(button)});
    // From 100 to 300 the mouse stops at 120, 200, 290 and 300: a movement instead of one jump,
    // ending exactly on the goal.
    for (const double share : {0.1, 0.5, 0.95, 1.0})
        moveTo(start + (end - start) * share);
    act({u"mouseup"_s, QString::number(button)});
}

// The corners go around the room, so that 0 and 2 lie opposite; the last wall leads from 3 back to
// 0.
void User::drawsRoom(const Spot (&corners)[4])
{
    clicks("床・天井");
    drags(corners[0], corners[2]);
    clicks("壁");
    for (int i = 0; i < 4; ++i)
        drags(corners[i], corners[(i + 1) % 4]);
    presses("Escape");
}

void User::presses(const char *key) { act({u"key"_s, QString::fromUtf8(key)}); }

void User::holds(const char *key, int milliseconds)
{
    act({u"keydown"_s, QString::fromUtf8(key)});
    QTest::qWait(milliseconds);
    act({u"keyup"_s, QString::fromUtf8(key)});
}

void User::types(const char *text)
{
    // To a letter that is on no key xdotool lends one for a moment, which a busy program misses. So it gets one to
    // keep.
    QStringList keys;
    for (const char32_t letter : QString::fromUtf8(text).toUcs4())
        if (letter > 0x7f)
            keys << u"-e"_s << u"keycode any = U%1"_s.arg(uint(letter), 4, 16, QChar(u'0'));
    if (!keys.isEmpty() && QProcess::execute(u"xmodmap"_s, keys) != 0)
        throw std::runtime_error("xmodmap failed");
    act({u"type"_s, QString::fromUtf8(text)});
}

void User::fills(const char *field, const char *text)
{
    clicks(field);
    // Selects the old text, so that typing replaces it.
    presses("ctrl+a");
    types(text);
}
