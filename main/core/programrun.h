#pragma once
// A program of its own that makes something for the design: a plug-in or a wizard.

#include <QStringList>

enum class ProgramEnding { Done, Failed, NotStarted, Crashed, Stopped };

/// Starts the program, by its full path or as `findProgram` knows it, and waits until it has ended. Meanwhile a small
/// window names it, has a button that ends it, and keeps the main window still.
ProgramEnding runProgram(const QString &title, const QString &name, const QString &program,
                         const QStringList &arguments);
