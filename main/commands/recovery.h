#pragma once
// The copy of unsaved work that outlasts every end of the program. A few seconds after each change it is written beside
// the work, over the former one, and the next start offers it. It goes when the work is saved or given up.
// More of it, for everyone, is in document.h.

#include <QString>

/// Whether the run before this one has left unsaved work or did not end in order.
bool lastRunEndedAbnormally();

/// Opens a copy as a changed design without a name: saved among the copies, work would go with them.
bool openCopy(const QString &path);
/// The copy holds the present design, and follows it from now on.
void continueCopy(const QString &path);
/// The work is saved or given up. Without waiting for a copy that is just being written.
void dropRecoveryCopy();
