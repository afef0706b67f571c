#pragma once
// The programs of the desktop, and which of them opens which files. Those that need a terminal are left out.

#include <QList>
#include <QMap>
#include <QString>

namespace office
{
struct Program {
    QString description, command; // the whole one of its desktop entry, like "soffice --calc %U"
};
/// Those that open files, by their descriptions.
QList<Program> installedPrograms();
/// The command of the program for this file; empty when there is none.
QString programFor(const QString &file);
/// From endings with their dots to commands.
QMap<QString, QString> associations();

/// The command of a `.desktop` file; empty when it can't be started.
QString commandOfEntry(const QString &file);

/// Starts a command of a desktop entry, or the program at a path, with the file if one is given. False when it doesn't
/// start.
bool openWith(const QString &command, const QString &file = {});
} // namespace office
