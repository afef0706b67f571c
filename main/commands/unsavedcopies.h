#pragma once
// The copies of work that its user has neither saved nor given up. Beside each lies a note with the name of the file
// that the work belongs to. The program that has the work open holds the note's lock, so another one on the same home
// leaves the copy alone; however that program ends, the lock is free then, and the next start offers the copy.

#include "platform/filelock.h"

#include <QStringList>

class UnsavedCopy
{
public:
    /// A new one in this folder, for the work that is open here and belongs to the file `origin`, if any. It is to take
    /// the place of the `former` one.
    static std::shared_ptr<UnsavedCopy> begin(const QString &folder, const QString &origin, const QString &former = {});
    /// Claims one that is there.
    explicit UnsavedCopy(const QString &copy);

    const QString path;
    /// False when another program has it.
    bool isOurs() const;
    void note(const QString &origin);
    /// The user doesn't want it back now: the file menu offers it from now on, until he opens it.
    void decline();
    /// Its work is open again.
    void resume();
    /// This one can be read, and the program ended before the former one was gone: nobody wants that any more.
    void removeFormer() const;
    /// The work is saved, given up, or in another copy.
    void remove();
    /// Under another name it is not offered any more.
    bool rename(const QString &newPath);

    /// All that are there, newest first.
    static QStringList all();
    /// Those that no running program has open, and that the user is still to be asked about.
    static QStringList abandoned();
    /// Those that he has declined.
    static QStringList declined();
    static QString originOf(const QString &copy);

private:
    QString notePath() const;
    void note(const QString &origin, const QString &former, bool declined = false);
    const FileLock m_lock;
};

/// Earlier versions noted auto-saved files as unsaved, and before that one in the settings: they are offered, too.
void takeOverFormerNotes();

/// What a killed program has left half written or half deleted.
void removeLeftovers();
