#pragma once
// The frame of the program: menus, toolbars, view panes, palettes, floor tabs and status bar. It lays them out,
// starts and ends. What happens in them belongs to the areas of the program.

#include "main/mainwindow/actions.h"

#include <QMainWindow>
#include <memory>

class Bar3DKV3;
class MainStatusBar;
class PaneArea;
class QGridLayout;
class Tab3DKV3;

/// Frames around the panes that other areas fill.
enum class PanelPlace { Navigation, NavigationSwitch, Palette };

class MainWindow : public QMainWindow
{
    Q_OBJECT
public:
    MainWindow();
    ~MainWindow() override;

    /// The one main window; null before it is there and after its end.
    static MainWindow *instance();

    Actions &actions() { return *m_actions; }
    PaneArea &panes() { return *m_panes; }
    Bar3DKV3 &mainToolBar() { return *m_toolBar; }
    Tab3DKV3 &floorTab() { return *m_floorTab; }
    MainStatusBar &status() { return *m_status; }

    /// Puts the widget of an area into a frame beside the panes. While it is hidden, the panes take the room.
    void setPanel(PanelPlace place, QWidget *content);

    /// A warning that waits while the window is hidden or busy painting. Of several, the first one is shown.
    void DelayDispMessage(const QString &text);
    void DelayDispMessageClear() { m_warning.clear(); }

    /// False while a dialog of the present mode has to be finished first.
    bool mayClose() const;
    /// The last step of `Mai_ExecuteQuit`.
    void end();
    bool hasEnded() const { return m_ended; }

signals:
    /// Once, when the window can be seen for the first time.
    void appeared();
    /// The close box was used, and nothing has to be finished first.
    void closeAsked();
    void ended();

protected:
    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void addFrames();
    void showWarningSoon();

    std::unique_ptr<Actions> m_actions;
    PaneArea *m_panes = nullptr;
    Bar3DKV3 *m_toolBar = nullptr, *m_modelingToolBar = nullptr;
    Tab3DKV3 *m_floorTab = nullptr;
    MainStatusBar *m_status = nullptr;
    QGridLayout *m_grid = nullptr;
    QString m_warning;
    bool m_appeared = false, m_ended = false;
};
