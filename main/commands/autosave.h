#pragma once
// Versions of the design, written by the minute in the background. They lie among the user's data, not in a temporary
// folder, which a restart of the machine would empty, and the file menu opens them after a crash.

#include <QStringList>

QString autoSaveFolder();
/// That one, and where copies of unsaved work lie when the home takes none, because it is full or read-only.
QStringList copyFolders(bool make = false);
/// Whether the file lies there. Such a file goes when newer ones come, so nothing of the user's is saved among them.
bool isAutoSaved(const QString &path);

/// That a copy could not be written, by its `FileCode`; once, until one has been written again.
void tellOfFailedCopy(int code);

/// Where the version's design may be saved under its own name; empty when it had none.
QString placeForVersion(const QString &version);
/// The same as with a file of the user's, but the design has no name.
bool openAutoSavedFile(const QString &path);

/// The minutes count anew, for a design that has just been opened or saved.
void restartAutoSave();
