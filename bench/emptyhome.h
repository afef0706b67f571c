#pragma once

#include <QTemporaryDir>

/// For benchmarks that start the program: settings and library of their own, and no screen. Make it before the
/// application.
class EmptyHome
{
public:
    EmptyHome()
    {
        for (const char *variable : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"})
            qputenv(variable, m_folder.path().toLocal8Bit());
        qputenv("QT_QPA_PLATFORM", "offscreen");
    }

private:
    QTemporaryDir m_folder;
};
