#pragma once
// Toolbars of the main window. A bar is a row or a column of items that are found by their number.

#include <QToolBar>

class QComboBox;

/// Each item shows the same action as its menu entry, so texts, check marks and enabling are always in step:
/// change the action, never the bar. Every added item takes the next number from 0, gaps and separators too.
/// Calls that name an item which the bar doesn't have change nothing.
class Bar3DKV3 : public QToolBar
{
    Q_OBJECT
public:
    explicit Bar3DKV3(const QString &title, QWidget *parent = nullptr);

    int AddButton(QAction *action, const QString &tip = {}); ///< without a tip the action's own one is shown
    int AddSpace();
    int AddSeparator();
    /// The arrow at the side of a button, with a menu of these actions.
    int AddDropArrow(int button, const QList<QAction *> &entries, const QString &tip = {});
    int AddListBox(const QString &tip, int width = 180);
    /// Two small arrows that choose the previous and the next entry of a list.
    int AddSpinButton(int list, const QString &tip);

    int ItemCount() const { return int(m_items.size()); }
    /// The action behind an item: of a list or a spin it shows, hides and enables the item. Null for gaps.
    QAction *ItemAction(int item) const;

    void AddListItem(int item, const QString &text);
    void SetListIndex(int item, int entry);
    int GetListIndex(int item) const; ///< -1 for none
    int GetListCount(int item) const;
    void ClearList(int item);

signals:
    /// The user chose an entry, perhaps the present one again.
    void ListChange(int item, int entry);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    struct Item {
        QAction *action = nullptr;
        QWidget *widget = nullptr;
        QString tip;
    };
    int add(const Item &item);
    int addWidgetItem(QWidget *widget, const QString &tip);
    QComboBox *list(int item) const;

    std::vector<Item> m_items;
};
