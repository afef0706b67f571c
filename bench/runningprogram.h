#pragma once

#include "bench/emptyhome.h"
#include "controls/style.h"
#include "engine/session.h"
#include "main/app/startup.h"
#include "main/mainwindow/mainwindow.h"
#include "platform/usersettings.h"

#include <QApplication>

/// The design program in a window of 1600 × 1000, without a screen and in an empty home.
class RunningProgram
{
public:
    /// `settings` are values of the key "Environment" that it finds at its start.
    RunningProgram(int &argc, char **argv, std::initializer_list<std::pair<const char *, int>> settings = {})
        : m_application(argc, argv)
    {
        applyStyle(m_application);
        for (const auto &[name, value] : settings)
            setSetting("Environment", name, value);
        m_window = startProgram({});
        m_window->resize(1600, 1000);
    }

private:
    EmptyHome m_home;
    QApplication m_application;
    Engine m_engine;
    std::unique_ptr<MainWindow> m_window;
};
