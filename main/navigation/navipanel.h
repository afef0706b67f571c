#pragma once
// The column at the left of the panes: the fold switch, the way back to the floor plan, and the groups of steps, of
// which one is open.

#include <QWidget>

class MainWindow;
class QScrollArea;
class QToolButton;
class SideButton;
struct NaviStep;

class NaviPanel : public QWidget
{
public:
    explicit NaviPanel(MainWindow &window);

    /// Folded or not, the current step, and what is grey.
    void showState();

private:
    struct Group {
        SideButton *head;
        QWidget *body;
        std::vector<std::pair<const NaviStep *, SideButton *>> steps;
    };
    QWidget *makeGroups();
    void openGroup(int group);

    MainWindow &m_window;
    QWidget *m_column;
    QToolButton *m_unfold;
    SideButton *m_return;
    QScrollArea *m_scroll;
    std::vector<Group> m_groups;
    QString m_marked; // the code of the step
};
