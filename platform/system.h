#pragma once
// What the desktop gives every program: one instance, temporary folders, sounds, recent documents.

#include <QString>

/// False when another living process of this user holds the lock.
bool Qmi_TakeSynchroObject();
void Qmi_ReleaseSynchroObject();

/// The user's own temporary folder, readable by this user only, without a separator at its end.
QString Qmi_GetTempFolder();

/// Plays a WAV file: mode 0 returns at once, 1 when the sound has ended. Negative when it cannot be played.
int Qmi_PlaySound(const QString &path, int mode);

/// Whether the desktop keeps a list of recent documents, and adding a saved document to it.
bool KvzReg_RegisterAppID();
bool KvzReg_AddToRecentDocs(const QString &path);

/// Whether the user may administer the machine; only shown in the system report.
bool AdministratorLocal();
