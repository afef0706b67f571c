#include "main/mainwindow/actions.h"

#include "main/mainwindow/actiontable.h"

#include <QActionGroup>
#include <QMenu>
#include <QMenuBar>

Actions::Actions(QMenuBar &bar, QWidget &window)
{
    addRows(bar, window);
    for (QAction *action : std::as_const(m_actions))
        updateEnabled(action);
}

void Actions::addRows(QMenuBar &bar, QWidget &window)
{
    QList<QMenu *> open;
    for (const ActionRow &row : actionRows()) {
        const QString name = QString::fromLatin1(row.name);
        const QString caption = QString::fromUtf8(row.caption);
        QAction *action = nullptr;
        switch (row.kind) {
        case ActionRow::Sub: {
            QMenu *menu = open.isEmpty() ? bar.addMenu(caption) : open.last()->addMenu(caption);
            open.append(menu);
            action = menu->menuAction();
            if (!name.isEmpty())
                m_actions.insert(name, action);
            break;
        }
        case ActionRow::End:
            open.removeLast();
            continue;
        case ActionRow::Line:
            action = open.last()->addSeparator();
            if (!name.isEmpty())
                m_actions.insert(name, action);
            break;
        case ActionRow::List: {
            QAction *end = open.last()->addSeparator();
            end->setVisible(false);
            m_lists.insert(ActionName(name).array(), {open.last(), end, ActionName(name).index(), {}});
            continue;
        }
        case ActionRow::Key:
            action = addEntry(name, caption, false);
            window.addAction(action);
            break;
        default:
            action = addEntry(name, caption, row.kind != ActionRow::Cmd);
            open.last()->addAction(action);
            if (row.kind == ActionRow::One) {
                QActionGroup *&group = m_groups[ActionName(name).array()];
                if (!group)
                    group = new QActionGroup(this);
                group->addAction(action);
            }
        }
        if (row.shortcut)
            action->setShortcut(QKeySequence(QString::fromLatin1(row.shortcut)));
        action->setVisible(row.start == ActionRow::Shown);
    }
}

QAction *Actions::addEntry(const QString &name, const QString &caption, bool checkable)
{
    auto *action = new QAction(caption, this);
    action->setObjectName(name);
    action->setCheckable(checkable);
    m_actions.insert(name, action);
    connect(action, &QAction::triggered, this, [this, action] {
        const QString key = action->objectName();
        const auto command = m_commands.value(m_commands.contains(key) ? key : ActionName(key).array());
        emit starting(key);
        if (command)
            command(action);
    });
    return action;
}

QAction *Actions::operator[](const ActionName &name) const
{
    QAction *action = m_actions.value(name.text);
    if (!action)
        qFatal("No command of the main window has the name %s", qUtf8Printable(name.text));
    return action;
}

void Actions::on(const ActionName &name, std::function<void()> command)
{
    connectCommand((*this)[name]->objectName(), [command](QAction *) { command(); });
}

void Actions::onCheck(const ActionName &name, std::function<void(bool)> command)
{
    connectCommand((*this)[name]->objectName(), [command](QAction *action) { command(action->isChecked()); });
}

void Actions::onEach(const char *array, std::function<void(int)> command)
{
    connectCommand(QString::fromLatin1(array),
                   [command](QAction *action) { command(ActionName(action->objectName()).index()); });
}

void Actions::connectCommand(const QString &key, std::function<void(QAction *)> command)
{
    m_commands.insert(key, std::move(command));
    for (QAction *action : std::as_const(m_actions))
        if (action->objectName() == key || ActionName(action->objectName()).array() == key)
            updateEnabled(action);
}

void Actions::updateEnabled(QAction *action)
{
    const QString key = action->objectName();
    const bool runs = key.isEmpty() || m_commands.contains(key) || m_commands.contains(ActionName(key).array());
    action->setEnabled(runs && !m_off.contains(action));
}

void Actions::enable(const ActionName &name, bool on)
{
    QAction *action = (*this)[name];
    if (on)
        m_off.remove(action);
    else
        m_off.insert(action);
    updateEnabled(action);
}

void Actions::check(const ActionName &name, bool on)
{
    (*this)[name]->setChecked(on);
}

void Actions::show(const ActionName &name, bool on)
{
    (*this)[name]->setVisible(on);
}

void Actions::setCaption(const ActionName &name, const QString &caption)
{
    (*this)[name]->setText(caption);
}

void Actions::fill(const char *list, const QStringList &captions, int checked)
{
    List &entries = m_lists[QString::fromLatin1(list)];
    while (!entries.names.isEmpty()) {
        QAction *action = m_actions.take(entries.names.takeLast());
        m_off.remove(action);
        action->deleteLater(); // it may be the one that is running
        entries.menu->removeAction(action);
    }
    for (int i = 0; i < captions.size(); ++i) {
        const ActionName name(list, entries.first + i);
        QAction *action = addEntry(name.text, captions[i], checked >= 0);
        action->setChecked(i == checked);
        entries.menu->insertAction(entries.end, action);
        entries.names.append(name.text);
        updateEnabled(action);
    }
}

void Actions::run(const ActionName &name)
{
    (*this)[name]->trigger();
}

static QList<AreaCommands::Connect> &areas()
{
    static QList<AreaCommands::Connect> list;
    return list;
}

AreaCommands::AreaCommands(Connect connect)
{
    areas().append(connect);
}

void AreaCommands::connectAll(Actions &actions, MainWindow &window)
{
    for (Connect connect : std::as_const(areas()))
        connect(actions, window);
}
