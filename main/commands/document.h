#pragma once
// The open design as a document: new, open, save, and the care that no work is lost on the way.
// Every function tells the user by itself what went wrong; a failure leaves the design and its file as they were.

#include "main/core/changes.h"

#include <QString>

extern QString CurrentDocumentComment;

/// Asks only where there is something to lose, and saves on "はい". True when the design may be given up now.
bool askToSaveChanges(const QString &question = {});

/// Into an empty window comes the design that another program has been given, with what is to be known of it. False
/// when there is none.
bool takeBackWork();

/// An empty design in the place of the present one, without a question.
void FileNew();

/// Asks to save the present design, then opens a model file or a scene script.
bool OpenHandedOverFile(const QString &path, const QString &question = {});

enum SaveKind {
    SaveOverwrite = 0, ///< asks for a name only while the design has none
    SaveAs = 1,
    SaveLevel = 2, ///< the current level as a part; the design keeps its name
};
/// True when it was saved.
bool Mai_WriteRxFile(SaveKind kind);

/// A copy for a converter or a mail, without dialogs; the design keeps its name and stays changed.
bool Mai_SaveTempRxmFile(const QString &path);

namespace RX_MAIN
{
/// Saves a copy in the background when one is due and the design has changed. Cheap: call it whenever the user rests.
void Qmb_AutoSave();
} // namespace RX_MAIN

/// Brings the copy of unsaved work up to date, which the next start offers: for an end without questions, which need
/// not lose the last seconds. False only when there is such work and it could not be written.
bool saveRecoveryCopy();
/// That copy; empty when there is none.
QString recoveryCopy();
/// The user has decided to end without saving the design as it is now: its copy goes at the end.
void giveUpWork();

/// At the start, once the window shows: offers what earlier runs have left unsaved, until the user has decided about
/// it. True when he took it.
bool offerRecovery();

/// At every orderly end: sets "SystemAbend" to 0. Work that is neither saved nor given up is left for the next start.
void endDocumentSession();
