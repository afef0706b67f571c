#pragma once
// The programs of the desktop, and which of them opens which files.

#include <QList>
#include <QMap>
#include <QString>

namespace office
{
struct Program {
    QString description, path;
};
/// Those that open files, by their descriptions.
QList<Program> installedPrograms();
/// The path of the program for a file of this name; empty when there is none.
QString programFor(const QString &fileName);
/// From endings with their dots to the paths of programs.
QMap<QString, QString> associations();
} // namespace office
