#pragma once
// What the random user does next. Of commands and controls he prefers those that he has used least, which takes him
// into the windows and modes that can be reached only in rare states.

#include "tests/random/hands.h"

#include <QHash>
#include <QRandomGenerator>

class MainWindow;

class Whims
{
public:
    Whims(MainWindow &window, Hands &hands, quint32 seed) : m_window(window), m_hands(hands), m_random(seed) {}

    /// Each plans one action and tells what it is.
    QString anything();
    /// In the panes, by mouse or command: a gesture that must not change the design, whatever goes on.
    QString look();
    /// Towards a main window without another window and without a mode that forbids a new design.
    QString wayOut();

    int below(int bound) { return m_random.bounded(std::max(bound, 1)); }
    /// The commands that are connected and shown, and were never chosen.
    QStringList unusedCommands() const;

private:
    bool percent(int chance) { return below(100) < chance; }
    template <class List> auto oneOf(const List &list) { return std::data(list)[below(int(std::size(list)))]; }
    int leastUsed(const QStringList &names);
    Qt::KeyboardModifiers heldKeys();
    Spot somewhereIn(const QWidget &widget);
    std::optional<QPoint> somethingIn(int pane);
    Spot somewhereInPanes();
    void dragOn(const std::function<Spot()> &next);

    QString inMainWindow();
    QString inPopup(QWidget &popup);
    QString inWindow(QWidget &window);
    QString leave(QWidget &window, bool accept);
    QString command();
    QString run(const QString &command);
    QString selectAt(const Spot &spot);
    QString drawShape();
    QString workOnHouse();
    QString changeHeight();
    QString carry();
    QString carryItem();
    QString control(QWidget &window);
    QString mouse(const std::function<Spot()> &next);
    QString key(QWidget &window);

    MainWindow &m_window;
    Hands &m_hands;
    QRandomGenerator m_random;
    QHash<QString, int> m_used;
};
