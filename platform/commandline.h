#pragma once
// What every program of the suite answers on the console.

#include <QString>

struct ProgramUsage {
    QString arguments;        // after the program's name
    QString purpose;          // then a line for each argument that isn't plain
    bool readsDashes = false; // takes or passes over words with one dash itself
};

/// Answers "--help" and "--version", refuses other words with two dashes, and ends the program then. Call it first in
/// main(): it needs neither an application object nor a display.
void answerCommandLine(int argc, char **argv, const ProgramUsage &usage);

/// Says that there is no such option, and ends the program.
[[noreturn]] void refuseOption(const QString &option);
