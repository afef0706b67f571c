#pragma once

#include <QTemporaryDir>

/// For benchmarks that start the program: settings, library and work folders of their own. Make it before the
/// application.
class EmptyHome
{
public:
    enum Screen { NoScreen, OnScreen };

    explicit EmptyHome(Screen screen = NoScreen)
    {
        for (const char *variable : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR", "TMPDIR"})
            qputenv(variable, m_folder.path().toLocal8Bit());
        if (screen == NoScreen)
            qputenv("QT_QPA_PLATFORM", "offscreen");
    }

private:
    QTemporaryDir m_folder;
};
