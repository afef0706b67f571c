#pragma once
// The commands of the main window: one QAction each, found by its name. Menus, toolbars, context menus and
// shortcuts show the same action, so there is nothing to keep in step.
//
// An area connects its commands in its own file and needs no entry anywhere else:
//
//     static const AreaCommands commands([](Actions &actions, MainWindow &window) {
//         actions.on("OpenMenu", [&window] { … });
//         actions.onCheck("GridModeMenu", [](bool shown) { … });
//         actions.onEach("ModelCreate", [](int kind) { … });   // ModelCreate(0), ModelCreate(1) …
//     });
//
// A command that nobody connected stays grey, an entry that this edition does not have is hidden. An unknown name,
// or a second handler for one, stops the program at its start, and so every test.

#include <QAction>
#include <QHash>
#include <QKeySequence>
#include <QObject>
#include <functional>

class MainWindow;
class QActionGroup;
class QMenu;
class QMenuBar;

/// "OpenMenu", "SplitAMenu(2)" or {"SplitAMenu", 2}.
struct ActionName {
    ActionName(const char *name) : text(QString::fromLatin1(name)) {}
    ActionName(const QString &name) : text(name) {}
    ActionName(const char *array, int index) : text(QStringLiteral("%1(%2)").arg(QLatin1String(array)).arg(index)) {}

    QString array() const { return text.section(QLatin1Char('('), 0, 0); }
    int index() const { return text.section(QLatin1Char('('), 1).chopped(1).toInt(); }

    QString text;
};

class Actions : public QObject
{
    Q_OBJECT
public:
    /// Fills the menu bar; `window` gets the keys of the commands that have no entry.
    Actions(QMenuBar &bar, QWidget &window);

    /// To read, or to show in a toolbar. Marks, texts and enabling are set below.
    QAction *operator[](const ActionName &name) const;
    /// The actions of an array of which one is on: SplitAMenu(0), SplitAMenu(1) …
    QList<QAction *> all(const char *array) const;

    void on(const ActionName &name, std::function<void()> command);
    void onCheck(const ActionName &name, std::function<void(bool on)> command);
    void onEach(const char *array, std::function<void(int index)> command);

    /// Whether an area has connected it.
    bool isConnected(const ActionName &name) const
    {
        return m_commands.contains(name.text) || m_commands.contains(name.array());
    }

    /// None of these runs a command. Switching a menu off takes all its commands along.
    void enable(const ActionName &name, bool on);
    /// The main mode's own say, apart from `enable`: a command is usable while both agree.
    void allow(const ActionName &name, bool on);
    /// What the user has to do first, told by the entry while it is grey.
    void explain(const ActionName &name, const QString &whyOff);
    /// The same for its shortcut. Empty while the command runs, and for other keys.
    QString whyOff(const QKeySequence &keys) const;
    void check(const ActionName &name, bool on = true);
    void show(const ActionName &name, bool on);
    void setCaption(const ActionName &name, const QString &caption);

    /// Entries of a list made at run time, such as the recent files. A list without entries isn't seen.
    void fill(const char *list, const QStringList &captions, int checked = -1);

    /// As if the user had chosen it.
    void run(const ActionName &name);

signals:
    /// A command of the user is about to run.
    void starting(const QString &name);

private:
    struct Item {
        QAction *action;
        QString array; // "SplitAMenu" of SplitAMenu(2)
        QString menu;  // the menu around it
        QString whyOff = {};
        bool command = true; // a menu is none
        bool free = false;   // usable while its menu is off
        bool off = false;    // switched off by its area
        bool barred = false; // not for the present main mode
        bool hidden = false;
    };
    struct List {
        QMenu *menu;
        QAction *end; // entries go before it
        int first;    // number of the first one
        QStringList names;
    };

    void addRows(QMenuBar &bar, QWidget &window);
    Item &add(const QString &name, QAction *action, const QString &menu);
    Item &addCommand(const QString &name, const QString &caption, const QString &menu, bool checkable);
    void connectCommand(const QString &key, std::function<void(QAction *)> command);
    void setSwitch(const ActionName &name, bool Item::*which, bool value);
    void followEntries(QMenu *menu, QMenu *parent, const QString &name);
    void updateEnabled();
    void updateEnabled(const Item &item);
    bool menuIsOff(const QString &menu) const;

    QHash<QString, Item> m_items;
    QHash<QString, QActionGroup *> m_groups;
    QHash<QString, List> m_lists;
    QHash<QString, std::function<void(QAction *)>> m_commands; // by the name of the action, or by its array
};

/// Registers the commands of an area; called once for each main window, before it is shown.
class AreaCommands
{
public:
    using Connect = void (*)(Actions &, MainWindow &);
    explicit AreaCommands(Connect connect);
    static void connectAll(Actions &actions, MainWindow &window);
};
