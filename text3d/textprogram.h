#pragma once
// One run of the plug-in:  Qw3DChar [script to write] [parameter file]
// It reads the parameters, shows its window, and after OK writes both files. After cancel it writes nothing.

#include <QStringList>

struct CMyCommandLineInfo {
    /// Switches and further arguments are ignored.
    explicit CMyCommandLineInfo(const QStringList &arguments);
    QString scriptPath, settingsPath;
};

namespace CQw3DCharApp
{
/// Gives the exit code: 0, or 1 when the script could not be written.
int InitInstance(const CMyCommandLineInfo &commandLine);
} // namespace CQw3DCharApp
