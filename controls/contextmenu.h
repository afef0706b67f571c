#pragma once
// A pop-up menu that a window fills anew each time before it is shown.

#include <QObject>
#include <QPointer>
#include <QVariant>

class QAction;
class QWidget;

/// Items are numbered from 0, separators too. An item is either a number with values that its owner reads back when
/// the choice arrives, so that it can act on what was under the pointer, or an action of the menu bar.
class ContextMenu : public QObject
{
    Q_OBJECT
public:
    using QObject::QObject;

    void ClearItems() { m_items.clear(); }
    /// All of these give the number of items after it.
    int AddItem(int command, const QString &caption, bool enabled = true, bool checked = false,
                const QVariantList &values = {});
    int AddItem(QAction *action);
    int AddSeparator();

    int ItemCount() const { return int(m_items.size()); }
    int ParameterCount(int item) const; ///< -1 when there is no such item
    QVariant Parameter(int item, int value) const;

    void Popup(QWidget *owner);                         ///< at the pointer
    void PopupAt(QWidget *owner, const QPoint &global); ///< returns after the choice

signals:
    void Selected(int item, int command); ///< the user chose an item with a number other than 0

private:
    struct Item {
        int command = 0;
        QString caption;
        bool enabled = true, checked = false;
        QVariantList values;
        QPointer<QAction> action;
        bool separator = false;
    };
    std::vector<Item> m_items;
};
