#pragma once
#include "platform/commandline.h"

#include <QApplication>

/// The application object of every program with windows. It answers the command line, says so where there is no
/// display, has the look of the suite, and names the windows after their desktop entry, by which desktops find their
/// icon and put them together.
class Program : public QApplication
{
public:
    Program(int &argc, char **argv, const ProgramUsage &usage,
            const QString &desktopEntry = QStringLiteral("domiva-designer"));
};
