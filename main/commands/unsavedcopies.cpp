/*
 * Keeps the copies of unsaved work on the disk, each with a note beside it whose lock tells
 * whether a program has it open. begin() finds a free name, claims it through the lock and writes
 * the note; whoever holds the object holds the claim. The note's lines are the origin, the former
 * copy and the mark for declined, and the lists of abandoned and declined copies are sorted out by
 * that mark and by a trial of the lock. The two functions at the end bring older kinds of copies
 * into this form and clear away remains.
 */
#include "main/commands/unsavedcopies.h"

#include "engine/growingfile.h"
#include "main/commands/autosave.h"
#include "main/commands/recentfiles.h"
#include "platform/filecontent.h"
#include "platform/usersettings.h"

#include <QDateTime>
#include <QDir>

using namespace Qt::StringLiterals;

namespace
{
const QString Beginning = u"復元用_"_s, Ending = u".unsaved"_s, Declined = u"declined"_s;

// Looks through all copy folders and gives the newest first. Hidden files are included because
// removeLeftovers() looks for names that begin with a dot.
QFileInfoList entries(const QString &names)
{
    QFileInfoList found;
    for (const QString &folder : copyFolders())
        found += QDir(folder).entryInfoList({names}, QDir::Files | QDir::Hidden);
    // Files written within one tick of the disk's clock have the same time; their names tell the newer one.
    std::ranges::sort(found, std::greater(),
                      [](const QFileInfo &file) { return std::pair(file.lastModified(), file.fileName()); });
    return found;
}

/// The file that the work belongs to, then the former copy, then whether the user has declined this one.
QString lineOfNote(const QString &copy, int line)
{
    // A line that the note doesn't have comes out empty, so a short note means no former copy and
    // not declined.
    return QString::fromUtf8(contentOf(copy + Ending)).section(u'\n', line, line);
}

bool isDeclined(const QString &copy) { return lineOfNote(copy, 2) == Declined; }

/// That no running program has open.
QStringList leftCopies(bool declined)
{
    QStringList copies = UnsavedCopy::all();
    copies.removeIf(
        [declined](const QString &copy) { return isDeclined(copy) != declined || !UnsavedCopy(copy).isOurs(); });
    return copies;
}

void takeOver(const QString &file, const QString &origin)
{
    const std::shared_ptr<UnsavedCopy> copy = UnsavedCopy::begin(autoSaveFolder(), origin);
    // The new path is still free here, since begin() has written only the note. If the move fails,
    // that note goes again and the file stays where it was. The claim ends with this function, so
    // the copy then counts as left behind.
    if (QFile::rename(file, copy->path))
        forgetRecentFile(RecentKind::AutoSaved, file);
    else
        copy->remove();
}
} // namespace

// The lock needs notePath(), which reads `path`, so `path` has to stay declared before m_lock.
UnsavedCopy::UnsavedCopy(const QString &copy) : path(copy), m_lock(notePath()) {}

std::shared_ptr<UnsavedCopy> UnsavedCopy::begin(const QString &folder, const QString &origin, const QString &former)
{
    // Another program on the same home may begin in the same second.
    for (QDateTime time = QDateTime::currentDateTime();; time = time.addSecs(1)) {
        const QString path = folder + u'/' + Beginning + time.toString(u"yyyyMMdd_HHmmss"_s) + u".q3d"_s;
        if (QFile::exists(path))
            continue;
        // A free name isn't enough: another program may have claimed the note and not yet written
        // its copy. Where the note can't be written isOurs() is true as well, so the loop ends in
        // a read-only folder, too.
        if (const auto copy = std::make_shared<UnsavedCopy>(path); copy->isOurs()) {
            copy->note(origin, former);
            return copy;
        }
    }
}

QString UnsavedCopy::notePath() const { return path + Ending; }

// Nobody can hold a lock that can't be taken.
bool UnsavedCopy::isOurs() const { return m_lock || !QFileInfo(notePath()).isWritable(); }

/// Written in place: a new file would not be locked.
void UnsavedCopy::note(const QString &origin, const QString &former, bool declined)
{
    // Ownership is tested first, because opening for writing empties the note at once.
    if (QFile note(notePath()); isOurs() && note.open(QFile::WriteOnly))
        note.write(QStringList{origin, former, declined ? Declined : QString()}.join(u'\n').toUtf8());
}

// The note is written as a whole, so what is to stay is read from it before it is opened for
// writing.
void UnsavedCopy::note(const QString &origin) { note(origin, lineOfNote(path, 1), isDeclined(path)); }
void UnsavedCopy::decline() { note(originOf(path), {}, true); }
void UnsavedCopy::resume() { note(originOf(path), {}); }

void UnsavedCopy::removeFormer() const
{
    // A former copy that another program has open stays.
    if (const QString former = lineOfNote(path, 1); QFile::exists(former))
        if (UnsavedCopy copy(former); copy.isOurs())
            copy.remove();
}

void UnsavedCopy::remove()
{
    // The copy goes before its note. If the program ends in between, removeLeftovers() finds a
    // note without a copy; the other way round the copy would have lost its origin.
    GrowingFile::remove(path);
    QFile::remove(notePath());
}

bool UnsavedCopy::rename(const QString &newPath)
{
    // The note goes only after the copy has moved. `path` still holds the old name afterwards.
    return GrowingFile::rename(path, newPath) && QFile::remove(notePath());
}

QStringList UnsavedCopy::all()
{
    QStringList copies;
    for (const QFileInfo &copy : entries(Beginning + u"*.q3d"_s))
        copies += copy.filePath();
    return copies;
}

QStringList UnsavedCopy::abandoned() { return leftCopies(false); }
QStringList UnsavedCopy::declined() { return leftCopies(true); }

QString UnsavedCopy::originOf(const QString &copy) { return lineOfNote(copy, 0); }

void takeOverFormerNotes()
{
    for (const QFileInfo &note : entries(u"自動保存_*"_s + Ending))
        if (const QString file = note.filePath().chopped(Ending.size()); FileLock(note.filePath())) {
            // An empty note names no work to offer, so it is just deleted.
            if (note.size() > 0 && QFile::exists(file))
                takeOver(file, UnsavedCopy::originOf(file));
            QFile::remove(note.filePath());
        }
    if (const QString file = storedText("Files", "RecoveryFile"); !file.isEmpty()) {
        if (QFile::exists(file))
            takeOver(file, storedText("Files", "RecoveryOrigin"));
        // Cleared even when the file is gone, so this is done once.
        setSetting("Files", "RecoveryFile", QString());
        setSetting("Files", "RecoveryOrigin", QString());
    }
}

void removeLeftovers()
{
    for (const QFileInfo &note : entries(Beginning + u'*' + Ending))
        if (const QString copy = note.filePath().chopped(Ending.size()); !QFile::exists(copy))
            if (UnsavedCopy left(copy); left.isOurs())
                left.remove();
    // A younger part may still be in the making: one last written 59 minutes ago stays.
    const QDateTime longAgo = QDateTime::currentDateTime().addSecs(-3600);
    for (const QFileInfo &part : entries(u".~*"_s))
        if (part.lastModified() < longAgo)
            QFile::remove(part.filePath());
    // The first folder stays even when it is empty.
    for (const QString &elsewhere : copyFolders().mid(1))
        QDir().rmdir(elsewhere); // stays while anything is in it
}
