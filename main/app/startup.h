#pragma once
// The start of the program.

#include <QStringList>
#include <memory>

class MainWindow;

struct StartOptions {
    QString file;           // opened once the window is there
    bool developer = false; // /dev
    bool hidden = false;    // /coop: the suite shows the window later
    bool direct = false;    // /direct: without the suite, even while it runs
    int wizard = 0;         // a number: this wizard makes the first design
};
/// From the arguments of the command line, without the program's name.
StartOptions startOptions(const QStringList &arguments);

/// The main window with an empty document, as the user left it. An engine must be current.
std::unique_ptr<MainWindow> startProgram(const StartOptions &options);

/// Once the window can be seen: offers what the last run left unsaved, then opens the file or runs the wizard.
void openStartDocument(MainWindow &window, const StartOptions &options);
