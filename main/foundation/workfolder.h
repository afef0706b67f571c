#pragma once
// The temporary folders of a run. They lie in a folder that only this user can enter, and links in them are never
// followed when they are emptied.

#include <QString>

inline const QString workFolderName = QStringLiteral("~rxtempVE4");

/// For files that live no longer than the run. Made when it is missing; empty when that fails.
QString workFolder();
/// For files that go to and come from the suite's menu program.
QString menuExchangeFolder();

/// Whether the file goes with the run, and is no place for the user's work.
bool isTemporary(const QString &path);

/// Deletes the files in the work folder; its subfolders stay.
void Mai_CleanupTempDir();
/// At the end: the work folder goes, as do the attachments of old mails, and the other temporary folders are emptied.
/// False when something stayed.
bool Mai_DeleteTempFolders();
