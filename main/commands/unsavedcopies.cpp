#include "main/commands/unsavedcopies.h"

#include "main/commands/autosave.h"
#include "main/commands/recentfiles.h"
#include "platform/filecontent.h"
#include "platform/usersettings.h"

#include <QDateTime>
#include <QDir>

using namespace Qt::StringLiterals;

namespace
{
const QString Ending = u".unsaved"_s;

QFileInfoList entries(const QString &names)
{
    return QDir(autoSaveFolder()).entryInfoList({names}, QDir::Files | QDir::Hidden, QDir::Time);
}
} // namespace

UnsavedCopy::UnsavedCopy(const QString &copy) : m_note(copy + Ending), m_lock(m_note) {}

// Nobody can hold a lock that can't be taken.
bool UnsavedCopy::isOurs() const { return m_lock || !QFileInfo(m_note).isWritable(); }

bool UnsavedCopy::note(const QString &origin)
{
    // Written in place: a new file would not be locked. An empty one says nothing yet.
    QFile note(m_note);
    return isOurs() && note.open(QFile::WriteOnly) && note.write(origin.toUtf8() + '\n') > 0 && note.flush();
}

void UnsavedCopy::forget()
{
    if (isOurs())
        QFile::remove(m_note);
}

QStringList UnsavedCopy::all()
{
    QStringList noted;
    for (const QFileInfo &copy : entries(u"*.q3d"_s))
        if (QFileInfo(copy.filePath() + Ending).size() > 0)
            noted += copy.filePath();
    return noted;
}

QStringList UnsavedCopy::abandoned()
{
    QStringList copies = all();
    copies.removeIf([](const QString &copy) { return !UnsavedCopy(copy).isOurs(); });
    return copies;
}

QString UnsavedCopy::originOf(const QString &copy)
{
    QString origin = QString::fromUtf8(contentOf(copy + Ending));
    origin.chop(1); // the end of its line, which an empty note lacks
    return origin;
}

void takeOverFormerNote()
{
    const QString copy = storedText("Files", "RecoveryFile");
    if (copy.isEmpty() || (QFile::exists(copy) && !UnsavedCopy(copy).note(storedText("Files", "RecoveryOrigin"))))
        return;
    setSetting("Files", "RecoveryFile", QString());
    setSetting("Files", "RecoveryOrigin", QString());
}

void removeOldCopies()
{
    constexpr int Kept = 5;
    const QStringList unsaved = UnsavedCopy::all();
    for (const QFileInfo &copy : entries(u"自動保存_*.q3d"_s).mid(Kept))
        if (!unsaved.contains(copy.filePath()) && QFile::remove(copy.filePath()))
            forgetRecentFile(RecentKind::AutoSaved, copy.filePath());

    for (const QFileInfo &note : entries(u'*' + Ending))
        if (const QString copy = note.filePath().chopped(Ending.size()); !unsaved.contains(copy))
            if (UnsavedCopy left(copy); left.isOurs())
                left.forget();
    const QDateTime longAgo = QDateTime::currentDateTime().addSecs(-3600);
    for (const QFileInfo &part : entries(u".~*"_s))
        if (part.lastModified() < longAgo)
            QFile::remove(part.filePath());
}
