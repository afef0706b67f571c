#pragma once
// Somebody in front of the real program: finds things by what they are called on the screen, and works them with
// the mouse and the keys of the display. Every step waits for what it needs, and throws when that does not come.

#include <QPointF>
#include <QProcess>
#include <QRect>
#include <QTemporaryDir>
#include <functional>
#include <optional>

/// A place within the thing whose name is, or else begins with, this text.
struct Spot {
    Spot(const char *name, double x = 0.5, double y = 0.5) : name(QString::fromUtf8(name)), within(x, y) {}
    QString name;
    QPointF within;
};

class User
{
public:
    /// With an empty home folder, a window manager, and a mail program that fills "mailed". The program's windows have
    /// `scale` times as many pixels as usual.
    explicit User(int scale = 1);
    ~User(); ///< a failed test leaves a picture of the screen in the build folder

    QString path(const char *inHome) const;
    void startsProgram(const QStringList &arguments = {});
    /// Waits for the program's end and gives its exit code; -1 for a crash.
    int seesProgramEnd();

    QPoint sees(const Spot &spot); ///< in pixels of the screen
    void waitsUntil(const char *what, const std::function<bool()> &condition);

    enum Button { Left = 1, Right = 3, WheelDown = 5 };
    void clicks(const Spot &spot, Button button = Left);
    /// One after the other: a menu and its entries, a tab and a button on its page.
    void chooses(std::initializer_list<Spot> spots);
    void drags(const Spot &from, const Spot &to, Button button = Left);
    void drawsRoom(const Spot (&corners)[4]); ///< its floor, and the walls around
    void presses(const char *key);
    void holds(const char *key, int milliseconds);
    void types(const char *text); ///< \t is the Tab key, \r Enter
    void fills(const char *field, const char *text);

private:
    std::optional<QRect> find(const QString &name);
    void act(const QStringList &arguments);
    void moveTo(QPoint place);

    const int m_scale;
    QTemporaryDir m_home;
    QProcess m_windowManager, m_program;
    QStringList m_lastSeen;
};
