#include "controls/contextmenu.h"

#include <QCursor>
#include <QMenu>

int ContextMenu::AddItem(int command, const QString &caption, bool enabled, bool checked, const QVariantList &values)
{
    m_items.push_back({command, caption, enabled, checked, values, nullptr, false});
    return ItemCount();
}

int ContextMenu::AddItem(QAction *action)
{
    m_items.push_back({0, {}, true, false, {}, action, false});
    return ItemCount();
}

int ContextMenu::AddSeparator()
{
    m_items.push_back({0, {}, true, false, {}, nullptr, true});
    return ItemCount();
}

int ContextMenu::ParameterCount(int item) const
{
    return item >= 0 && item < ItemCount() ? int(m_items[item].values.size()) : -1;
}

QVariant ContextMenu::Parameter(int item, int value) const
{
    return value >= 0 && value < ParameterCount(item) ? m_items[item].values[value] : QVariant();
}

void ContextMenu::Popup(QWidget *owner) { PopupAt(owner, QCursor::pos()); }

void ContextMenu::PopupAt(QWidget *owner, const QPoint &global)
{
    if (!owner || m_items.empty())
        return;
    QMenu menu(owner);
    for (int i = 0; i < ItemCount(); ++i) {
        const Item &item = m_items[i];
        if (item.separator) {
            menu.addSeparator();
        } else if (item.action) {
            menu.addAction(item.action);
        } else {
            QAction *entry = menu.addAction(item.caption);
            entry->setEnabled(item.enabled);
            entry->setCheckable(item.checked);
            entry->setChecked(item.checked);
            entry->setData(i);
        }
    }
    const QAction *chosen = menu.exec(global);
    if (!chosen || chosen->parent() != &menu)
        return;
    const int item = chosen->data().toInt();
    if (item < ItemCount() && m_items[item].command)
        emit Selected(item, m_items[item].command);
}
