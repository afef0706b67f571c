#pragma once
// The strip of tabs above the panes (floors) and above the bottom palette (folders).

#include <QTabBar>

/// Tabs and gaps are numbered from 0 in the order in which they are added. A tab can carry a menu of sub-items,
/// which opens from the arrow at its right end, with a right click or with the Down key.
/// Calls that name a tab which doesn't exist change nothing, and changes from code raise no signal.
class Tab3DKV3 : public QTabBar
{
    Q_OBJECT
public:
    enum class Look { Floors, Palette };
    /// Floors: Plain is dim, Lit belongs to the current group. Palette: Lit shows a check mark.
    enum State { Plain = 0, Lit = 2, Disabled = 3 };

    explicit Tab3DKV3(Look look, QWidget *parent = nullptr);

    void ClearTabs();
    int AddTab(const QString &caption);
    int AddGap(int width);
    int TabCount() const { return count(); }
    QString TabCaption(int tab) const;
    void SetTabCaption(int tab, const QString &text);
    void SetHint(int tab, const QString &text);
    void SelectTab(int tab);
    int SelectedTab() const { return currentIndex(); }
    void SetTabState(int tab, int state);
    int TabState(int tab) const;

    /// Sub-items are named by (tab + 1) × 100 + position.
    void ClearSubItems(int tab);
    void AddSubItem(int tab, int id, const QString &caption);
    QString SubItemCaption(int id) const;
    void SetSubItemSelected(int tab, int position, bool on);

signals:
    void TabClick(int tab); ///< also for a click on the selected tab
    void SubItemClick(int id);

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    QSize tabSizeHint(int index) const override;
    QSize minimumTabSizeHint(int index) const override { return tabSizeHint(index); }

private:
    struct SubItem {
        int id;
        QString caption;
        bool selected = false;
    };
    struct Tab {
        int gap = 0; ///< width of a gap, 0 for a tab
        int state = Plain;
        std::vector<SubItem> items;
    };
    bool has(int tab) const { return tab >= 0 && tab < int(m_tabs.size()); }
    int add(const QString &caption, const Tab &tab);
    QRect arrowRect(int tab) const;
    void openSubItems(int tab);
    void paintTab(QPainter &painter, int tab) const;

    Look m_look;
    std::vector<Tab> m_tabs;
};
