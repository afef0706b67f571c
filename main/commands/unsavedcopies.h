#pragma once
// Which copies hold work that its user has neither saved nor given up. A note beside the copy says so. The program that
// has the work open holds the note's lock, so another one on the same home leaves the copy alone; after a crash or a
// logout the lock is free, and the next start offers the copy.

#include "platform/filelock.h"

#include <QStringList>

class UnsavedCopy
{
public:
    /// Claims the copy, which need not be there yet.
    explicit UnsavedCopy(const QString &copy);
    /// False when another program has it.
    bool isOurs() const;
    /// From now on the copy holds the work that is open here, and that belongs to the file `origin`, if any. False when
    /// that can't be written down.
    bool note(const QString &origin);
    /// The work is saved, given up, or in a newer copy. Without this the copy is offered once the program has ended.
    void forget();

    /// All that are noted, newest first.
    static QStringList all();
    /// Those that no running program has open.
    static QStringList abandoned();
    static QString originOf(const QString &copy);

private:
    const QString m_note;
    const FileLock m_lock;
};

/// Earlier versions noted the one copy of unsaved work in the settings: it gets its note, and is offered as any other.
void takeOverFormerNote();

/// Five copies are kept, and beyond them those that are noted. What a killed program has left half written goes, too.
void removeOldCopies();
