#pragma once
// What the commands on documents share among themselves; everyone else needs only document.h.

#include <QString>

enum class OpenAs {
    Document, ///< the file is the design's own from now on
    Copy,     ///< the design has no name and counts as changed
};

namespace CommandForm
{
/// A model file or a scene script in the place of the present design, which stays when the file cannot be read.
bool OpenFile(const QString &path, OpenAs kind);
/// The same for a partner of the suite: no window tells of a failure.
bool openUntold(const QString &path, OpenAs kind);
} // namespace CommandForm

/// Whether there is nothing to see. It may have been changed all the same.
bool isDesignEmpty();
bool fileExistsOrTell(const QString &path);

/// The file holds the design as it is now, and is the design's own. Empty: a new design.
void adoptFile(const QString &path, const QString &comment);
/// Whether the design's file is no longer the one that was opened or saved here.
bool replacedByOthers();

/// What the save dialog proposes: the design's file, or the one that it comes from. May be empty.
QString suggestedPath();
void setSuggestedPath(const QString &path);

/// A `FileCode` in the user's words.
QString readFault(int code);
QString saveFault(int code, const QString &folder);
