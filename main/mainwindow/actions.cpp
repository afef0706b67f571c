/*
 * Turns the rows of the command table into menus and actions, and works out which of them can be
 * chosen. Commands, menus, lists and named separators each get an item in m_items, with its
 * switches and the name of the menu around it. The constructor adds the rows before any handler
 * exists, so commands start grey, and connecting a handler enables the ones it serves. Handlers
 * are looked up when an action is triggered, so they also serve list entries filled in later.
 */
#include "main/mainwindow/actions.h"

#include "main/mainwindow/actiontable.h"

#include <QActionGroup>
#include <QMenu>
#include <QMenuBar>

/// A submenu is seen only with entries to be seen, and grey when none of them can be chosen.
void Actions::followEntries(QMenu *menu, QMenu *parent, const QString &name)
{
    connect(parent, &QMenu::aboutToShow, this, [this, menu, name] {
        QList<QAction *> entries = menu->actions();
        // This filters a copy, so the menu keeps its entries. A menu in which only separators are
        // visible counts as empty.
        entries.removeIf([](QAction *entry) { return !entry->isVisible() || entry->isSeparator(); });
        menu->menuAction()->setVisible(!m_items[name].hidden && !entries.isEmpty());
        menu->menuAction()->setEnabled(std::ranges::any_of(entries, &QAction::isEnabled));
    });
    // The keys of its entries work only while it is shown and enabled.
    connect(parent, &QMenu::aboutToHide, this, [this, name] {
        // Undoes the state set on opening. Otherwise a submenu that was grey then would keep the
        // keys of its entries dead, even after one of them is enabled.
        m_items[name].action->setVisible(!m_items[name].hidden);
        updateEnabled(m_items[name]);
    });
}

Actions::Actions(QMenuBar &bar, QWidget &window)
{
    addRows(bar, window);
    updateEnabled();
}

void Actions::addRows(QMenuBar &bar, QWidget &window)
{
    struct Open {
        QMenu *menu;
        QString name;
    };
    // The submenus still open, innermost last. End, Line and List rows use the last one, so they
    // must stand inside a submenu.
    QList<Open> open;
    for (const ActionRow &row : actionRows()) {
        const QString caption = QString::fromUtf8(row.caption);
        // A row without a name is found by its caption, so two such rows with the same caption
        // stop the program in add().
        const QString name = row.name[0] ? QString::fromLatin1(row.name) : caption;
        // Taken before a submenu is pushed, so that its item names its parent. If it named itself,
        // menuIsOff would never end.
        const QString around = open.isEmpty() ? QString() : open.last().name;
        QAction *action = nullptr;
        switch (row.kind) {
        case ActionRow::Sub: {
            QMenu *menu = open.isEmpty() ? bar.addMenu(caption) : open.last().menu->addMenu(caption);
            // A submenu that starts hidden is left out: its item isn't marked hidden, so
            // followEntries would show it as soon as the parent opens.
            if (!open.isEmpty() && row.start != ActionRow::Hidden)
                followEntries(menu, open.last().menu, name);
            open.append({menu, name});
            action = menu->menuAction();
            add(name, action, around).command = false;
            break;
        }
        case ActionRow::End:
            open.removeLast();
            continue;
        case ActionRow::Line:
            action = open.last().menu->addSeparator();
            if (row.name[0])
                add(name, action, around).command = false;
            break;
        case ActionRow::List: {
            // An invisible separator marks where fill() inserts. A row named Files(3) gives the
            // list Files, whose entries are numbered from 3.
            QAction *end = open.last().menu->addSeparator();
            end->setVisible(false);
            const ActionName first(name);
            m_lists.insert(first.array(), {open.last().menu, end, first.index(), {}});
            add(first.array(), end, around).command = false; // so that the list is switched off as a whole
            continue;
        }
        default: {
            const bool checkable =
                row.kind == ActionRow::Check || row.kind == ActionRow::One || row.kind == ActionRow::Mark;
            Item &item = addCommand(name, caption, around, checkable);
            item.free = row.start == ActionRow::Free;
            action = item.action;
            // Outside a submenu only a Key row is attached to the window, because a shortcut works
            // only for an action that some widget holds.
            if (!open.isEmpty())
                open.last().menu->addAction(action);
            else if (row.kind == ActionRow::Key)
                window.addAction(action);
            if (row.kind == ActionRow::One) {
                // The actions of one array share a group, which is exclusive by default, so
                // checking one clears the others.
                QActionGroup *&group = m_groups[item.array];
                if (!group)
                    group = new QActionGroup(this);
                group->addAction(action);
            }
        }
        }
        if (row.shortcut)
            action->setShortcut(QKeySequence(QString::fromLatin1(row.shortcut)));
        action->setVisible(row.start != ActionRow::Hidden);
    }
}

Actions::Item &Actions::add(const QString &name, QAction *action, const QString &menu)
{
    // Inserting a second item under the same name would replace the first, whose action could then
    // no longer be found.
    if (m_items.contains(name))
        qFatal("Two commands have the name %s", qUtf8Printable(name));
    return *m_items.insert(name, {action, ActionName(name).array(), menu});
}

Actions::Item &Actions::addCommand(const QString &name, const QString &caption, const QString &menu, bool checkable)
{
    auto *action = new QAction(caption, this);
    action->setObjectName(name);
    action->setCheckable(checkable);
    connect(action, &QAction::triggered, this, [this, action, name] {
        // A handler for the exact name goes before one for the array: ModelCreate(1) is looked up
        // first, then ModelCreate.
        const QString array = ActionName(name).array();
        const auto command = m_commands.value(m_commands.contains(name) ? name : array);
        emit starting(name);
        if (command)
            command(action);
    });
    return add(name, action, menu);
}

QAction *Actions::operator[](const ActionName &name) const
{
    const auto item = m_items.constFind(name.text);
    if (item == m_items.constEnd())
        qFatal("No command of the main window has the name %s", qUtf8Printable(name.text));
    return item->action;
}

QList<QAction *> Actions::all(const char *array) const
{
    const QActionGroup *group = m_groups.value(QString::fromLatin1(array));
    return group ? group->actions() : QList<QAction *>();
}

void Actions::on(const ActionName &name, std::function<void()> command)
{
    connectCommand((*this)[name]->objectName(), [command](QAction *) { command(); });
}

void Actions::onCheck(const ActionName &name, std::function<void(bool)> command)
{
    // Qt toggles a checkable action before it emits triggered, so the handler gets the new state.
    connectCommand((*this)[name]->objectName(), [command](QAction *action) { command(action->isChecked()); });
}

void Actions::onEach(const char *array, std::function<void(int)> command)
{
    // The end marker of a run-time list carries the array name too, so a list can be connected
    // while it is still empty.
    if (std::ranges::none_of(m_items, [array](const Item &item) { return item.array == QLatin1String(array); }))
        qFatal("No command of the main window has the name %s", array);
    connectCommand(QString::fromLatin1(array),
                   [command](QAction *action) { command(ActionName(action->objectName()).index()); });
}

void Actions::connectCommand(const QString &key, std::function<void(QAction *)> command)
{
    if (m_commands.contains(key))
        qFatal("The command %s is connected twice", qUtf8Printable(key));
    m_commands.insert(key, std::move(command));
    // The key may be an array, so all items are searched and every entry of that array is updated.
    for (auto item = m_items.cbegin(); item != m_items.cend(); ++item)
        if (item.key() == key || item->array == key)
            updateEnabled(*item);
}

// Climbs from menu to menu until one is off or barred. A top-level menu has an empty name around
// it, which finds no item and ends the climb.
bool Actions::menuIsOff(const QString &menu) const
{
    const auto item = m_items.constFind(menu);
    return item != m_items.constEnd() && (item->off || item->barred || menuIsOff(item->menu));
}

void Actions::updateEnabled(const Item &item)
{
    const bool runs =
        !item.command || m_commands.contains(item.array) || m_commands.contains(item.action->objectName());
    // A free command ignores only the menus around it; its own two switches and a missing handler
    // still make it grey.
    item.action->setEnabled(runs && !item.off && !item.barred && (item.free || !menuIsOff(item.menu)));
    // With an empty tooltip Qt falls back to the action's text.
    if (!item.whyOff.isEmpty())
        item.action->setToolTip(item.action->isEnabled() ? QString() : item.whyOff);
}

void Actions::updateEnabled()
{
    for (const Item &item : std::as_const(m_items))
        updateEnabled(item);
}

// The switches are stored inverted, so a new item is usable. As they are separate, allow(true)
// can't bring back a command that enable(false) switched off.
void Actions::enable(const ActionName &name, bool on) { setSwitch(name, &Item::off, !on); }

void Actions::allow(const ActionName &name, bool on) { setSwitch(name, &Item::barred, !on); }

void Actions::explain(const ActionName &name, const QString &whyOff)
{
    (*this)[name];
    Item &item = m_items[name.text];
    item.whyOff = whyOff;
    // Qt menus hide the tooltips of their entries by default. The command must stand directly in a
    // submenu, since the action around it has to own a menu.
    m_items[item.menu].action->menu()->setToolTipsVisible(true);
    updateEnabled(item);
}

QString Actions::whyOff(const QKeySequence &keys) const
{
    for (const Item &item : m_items)
        if (!item.whyOff.isEmpty() && !item.action->isEnabled() && item.action->shortcuts().contains(keys))
            return item.whyOff;
    return {};
}

void Actions::setSwitch(const ActionName &name, bool Item::*which, bool value)
{
    (*this)[name]; // stops at a wrong name
    Item &item = m_items[name.text];
    // An unchanged switch ends here. A menu or list affects everything inside it, at any depth, so
    // a change there updates all items.
    if (std::exchange(item.*which, value) == value)
        return;
    if (item.command)
        updateEnabled(item);
    else
        updateEnabled();
}

// setChecked doesn't emit triggered, so no handler runs.
void Actions::check(const ActionName &name, bool on) { (*this)[name]->setChecked(on); }

void Actions::show(const ActionName &name, bool on)
{
    (*this)[name]->setVisible(on);
    // Kept apart from the action's own visibility, which followEntries sets anew each time the
    // parent menu opens.
    m_items[name.text].hidden = !on;
}

void Actions::setCaption(const ActionName &name, const QString &caption) { (*this)[name]->setText(caption); }

void Actions::fill(const char *list, const QStringList &captions, int checked)
{
    (*this)[list]; // stops at a wrong name
    List &entries = m_lists[QString::fromLatin1(list)];
    while (!entries.names.isEmpty()) {
        // The old names must leave m_items first, or adding the same numbers again would stop as
        // duplicates.
        QAction *action = m_items.take(entries.names.takeLast()).action;
        entries.menu->removeAction(action);
        action->deleteLater(); // it may be the one that is running
    }
    for (int i = 0; i < captions.size(); ++i) {
        // With first = 3, two captions become entries 3 and 4. A negative `checked` makes them
        // plain entries without marks.
        const ActionName name(list, entries.first + i);
        const Item &item = addCommand(name.text, captions[i], QString::fromLatin1(list), checked >= 0);
        item.action->setChecked(i == checked);
        entries.menu->insertAction(entries.end, item.action);
        entries.names.append(name.text);
        // A new QAction is enabled, so without this an entry would look usable even with no
        // handler or with its list switched off.
        updateEnabled(item);
    }
}

// Takes the same path as a click, including the starting signal. A checkable action toggles, so
// callers who want it on must look at its state first.
void Actions::run(const ActionName &name) { (*this)[name]->trigger(); }

static QList<AreaCommands::Connect> &areas()
{
    // Made on first use, because static AreaCommands objects in other files may be constructed
    // before the statics of this one.
    static QList<AreaCommands::Connect> list;
    return list;
}

AreaCommands::AreaCommands(Connect connect) { areas().append(connect); }

void AreaCommands::connectAll(Actions &actions, MainWindow &window)
{
    // The order across files isn't defined, so an area must not rely on another being connected
    // before it.
    for (Connect connect : std::as_const(areas()))
        connect(actions, window);
}
