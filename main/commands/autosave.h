#pragma once
// Copies of unsaved work, written by the minute in the background and offered after a crash. They lie among the
// user's data, not in a temporary folder, which a restart of the machine would empty.

#include <QString>

/// In the home, or elsewhere while that takes no copies.
QString autoSaveFolder();
/// Whether the file lies there. Such a copy goes when newer ones come, so nothing of the user's is saved among them.
bool isAutoSaved(const QString &path);
/// When the last save before the end has failed: the next one goes to another disk. False when there is no more.
bool saveCopiesElsewhere();
/// At the start: fetches what the last run had to leave there. What finds no room stays, and new copies join it.
void bringCopiesHome();

/// Whether the run before this one has left unsaved work or did not end in order.
bool lastRunEndedAbnormally();

/// Opens the copy as a changed design without a name: saved into this folder, work would go with the oldest copy.
bool openCopy(const QString &path);
/// A copy that holds the present design takes the place of the one that would be written next.
void continueCopy(const QString &path);
/// The same after the question whether to save the present design.
bool openAutoSavedFile(const QString &path);

/// The work that the copies hold is saved or given up: none is offered any more, and the minutes count anew.
void restartAutoSave();
