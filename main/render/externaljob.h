#pragma once
// Other programs of the suite that work for the main window, which waits for them. There is one job at a time; until
// it ends nothing is saved automatically, and no file is taken over from a second start.

#include <QStringList>
#include <functional>

class MainWindow;

enum ExternalJobCode { ConverterJob = 0, RayTraceJob = -1000 };

struct ExternalJob {
    ExternalJobCode code;
    QString caption;
    QString program; // as `findProgram` gives it
    QStringList arguments;
    bool hidesWindow = true; // or else only switches it off
};

/// Returns at once. `ended` is called exactly once, when the window is back; the user has been told of a failure then.
void RunExternalJob(MainWindow &window, const ExternalJob &job, std::function<void(bool succeeded)> ended);

/// The path of a program; empty, after a message, when it is not installed.
QString programForJob(MainWindow &window, const QString &name, const QString &caption);
