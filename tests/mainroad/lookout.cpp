// The eyes of a test that works the real program from outside: a plug-in of Qt that tells whoever connects to its
// socket what is on the screen, as a screen reader would. It changes nothing in the program.
// QT_QPA_GENERIC_PLUGINS=lookout:FOLDER loads it, also into the programs that this one starts; each has its socket
// there.

#include <QAbstractItemView>
#include <QAccessible>
#include <QApplication>
#include <QGenericPlugin>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLabel>
#include <QLocalServer>
#include <QLocalSocket>
#include <QWidget>
#include <QWindow>

using namespace Qt::StringLiterals;

namespace
{

QString nameOf(const QAccessibleInterface &thing)
{
    if (const auto *label = qobject_cast<const QLabel *>(thing.object()); label && label->buddy())
        return {}; // its field has the name
    const QString name = thing.text(QAccessible::Name);
    const auto *widget = qobject_cast<const QWidget *>(thing.object());
    return name.isEmpty() && widget ? widget->toolTip() : name;
}

void add(const QString &name, const QRect &area, QJsonArray &things)
{
    if (!name.isEmpty() && !area.isEmpty())
        things.append(
            QJsonObject{{u"name"_s, name}, {u"area"_s, QJsonArray{area.x(), area.y(), area.width(), area.height()}}});
}

/// Qt keeps the accessible items of a list up to date only while a screen reader runs, so the list itself is asked.
void describeItems(const QAbstractItemView &list, const QRect &within, QJsonArray &things)
{
    for (int row = 0; row < list.model()->rowCount(list.rootIndex()); ++row) {
        const QModelIndex item = list.model()->index(row, 0, list.rootIndex());
        add(item.data().toString(), list.visualRect(item).translated(list.viewport()->mapToGlobal(QPoint())) & within,
            things);
    }
}

void describe(const QAccessibleInterface &thing, const QRect &within, QJsonArray &things)
{
    const QRect area = thing.rect() & within;
    const QAccessible::State state = thing.state();
    if (area.isEmpty() || state.invisible || state.disabled)
        return;
    add(nameOf(thing), area, things);
    if (const auto *list = qobject_cast<const QAbstractItemView *>(thing.object()))
        describeItems(*list, area, things);
    else if (thing.role() != QAccessible::MenuItem) // whose menu is a window of its own
        for (int i = 0; i < thing.childCount(); ++i)
            if (const QAccessibleInterface *child = thing.child(i); child && child->isValid())
                describe(*child, area, things);
}

/// Of the one window that takes the next click, or of all, the active one first. Nothing until one has the keys.
QJsonArray whatCanBeReached()
{
    if (!QApplication::activeWindow())
        return {};
    QWidgetList windows = QApplication::topLevelWidgets();
    if (QWidget *only = QApplication::activePopupWidget())
        windows = {only};
    else if ((only = QApplication::activeModalWidget()))
        windows = {only};
    std::ranges::stable_partition(windows, &QWidget::isActiveWindow);
    QJsonArray things;
    for (QWidget *window : windows) {
        const bool ready = window->isVisible() && window->windowHandle() && window->windowHandle()->isExposed() &&
                           (!window->isModal() || window->isActiveWindow());
        if (ready && window->windowType() != Qt::ToolTip)
            describe(*QAccessible::queryAccessibleInterface(window), window->geometry(), things);
    }
    return things;
}

} // namespace

class Lookout : public QGenericPlugin
{
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QGenericPluginFactoryInterface_iid FILE "lookout.json")
public:
    QObject *create(const QString &, const QString &folder) override
    {
        auto *server = new QLocalServer;
        server->listen(folder + u'/' + QString::number(QCoreApplication::applicationPid()));
        connect(server, &QLocalServer::newConnection, server, [server] {
            while (QLocalSocket *asker = server->nextPendingConnection()) {
                connect(asker, &QLocalSocket::disconnected, asker, &QObject::deleteLater);
                asker->write(QJsonDocument(whatCanBeReached()).toJson(QJsonDocument::Compact));
                asker->disconnectFromServer();
            }
        });
        return server;
    }
};

#include "lookout.moc"
