#pragma once
// Where things lie: the installation's folders, the user's, and private ones for short use.
// None has a separator at its end; those of the user are created when missing.

#include <QString>

QString programFolder(); // the running program's
QString dataFolder();    // what is installed for all users: pictures, sounds, samples, machine-wide settings

QString configFolder();   // the user's settings
QString userDataFolder(); // the user's own data and logs

/// Another program of the suite, named as the menus know it ("wizard/texforge/texforge"); empty when it is missing.
QString findProgram(const QString &name);

/// For locks and local sockets; readable by this user only, empty after logging out.
QString runtimeFolder();

/// Makes sure that the folder exists, belongs to this user and is closed to others; empty when it can't be had.
QString privateFolder(const QString &path);
