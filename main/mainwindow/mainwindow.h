#pragma once
// The frame of the program: menus, toolbars, view panes, palettes, floor tabs and status bar. It lays them out,
// starts and ends. What happens in them belongs to the areas of the program.

#include "main/mainwindow/actions.h"

#include <QMainWindow>
#include <memory>

class MainWindow : public QMainWindow
{
    Q_OBJECT
public:
    MainWindow();
    ~MainWindow() override;

    Actions &actions() { return *m_actions; }

private:
    std::unique_ptr<Actions> m_actions;
};
