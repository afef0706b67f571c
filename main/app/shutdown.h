#pragma once
// The end of the program in order. Unsaved work is saved, given up by the user, or kept for the next start, with the
// last seconds before; any other end leaves the copy that is always kept (main/commands/recovery.h).

#include <QStringList>
#include <memory>

class MainWindow;

/// The quit command: asks to save, or whether to end at all. False when the program goes on.
bool quitAfterQuestion();
/// For an end that the user did not ask for. Unsaved work goes into a recovery copy.
void quitWithoutQuestion();
/// The suite is about to end the program: asks to save, and stores the window's place. False when that save has
/// not come about.
bool EndSession();

/// Stores the settings and makes the window tell that it has `ended`. The command line, program first, is started
/// once the lock is free.
void Mai_ExecuteQuit(const QStringList &commandLine = {});
/// After that: frees the window, the engine's scene, the temporary folders and the lock. A step that fails is
/// logged, and the others still run.
void endProgram(std::unique_ptr<MainWindow> window);

/// From now on the program ends in order when the session does, or when a signal asks for it.
void endWithSession();

namespace RX_MAIN
{
/// For an error that nobody can handle: keeps the work, tells the user and ends the process.
[[noreturn]] void HandleFatalError(const QString &description);
} // namespace RX_MAIN
