#pragma once
// New content for a file that has to stay the same one, because a new file could not have its owner, its links or its
// place. Its whole new content always lies in a copy meanwhile. Until all is written, the file begins with a line that
// names this copy, so whoever finds that line knows what to do, be it after a power failure.

#include <QByteArray>
#include <QString>

/// For copies of files whose own folder takes no new ones. Ends with a slash.
QByteArray folderOfCopies();

/// Writes the copy, whose content lies on the disk already, into the file, and deletes it then. What it can't do is
/// told by `errno`; the copy stays when the file has changed by then.
bool overwriteFile(const QByteArray &path, const QByteArray &copy);

/// Where to read the file: itself, after finishing what was cut short, or the copy when it can't be written now.
QString wholeVersionOf(const QString &path);

/// Finishes what programs of this user could not, for the start of a program.
void finishOverwriting();
