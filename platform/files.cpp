/*
 * Finds files whatever the case of their letters, and reads the list of renamed ones. findFile
 * works its way up the path until a folder exists, then down again, looking up one name at a time
 * in a listing shared by all callers. A listing is kept as long as the folder's time of change
 * stays the same.
 */
#include "platform/files.h"

#include <QDir>
#include <QFileInfo>
#include <QHash>
#include <QMutex>
#include <chrono>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace
{
/// The names in a folder by their lower-case form. Folders of ten thousand files are read once, not for each file.
class FolderNames
{
public:
    QString find(const QString &folder, const QString &name)
    {
        // The time is taken before the names are read: a change in between gives the folder
        // another time, and the next call reads it again.
        struct stat now;
        if (::stat(QFile::encodeName(folder).constData(), &now) != 0)
            return {};
        const qint64 changed = now.st_mtim.tv_sec * second + now.st_mtim.tv_nsec;
        // Held while the folder is read, too, since callers on all threads share the listings.
        const QMutexLocker lock(&m_mutex);
        Listing &listing = m_folders[folder];
        if (listing.changed != changed) {
            listing.names.clear();
            for (const QString &entry :
                 QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot))
                listing.names.insert(entry.toCaseFolded(), entry);
            // Comes after the real entries, so that a former name never hides a file that has it
            // now.
            for (const auto &[former, present] : renamedFiles(folder))
                if (const QString entry = listing.names.value(present.toCaseFolded());
                    !entry.isEmpty() && !listing.names.contains(former.toCaseFolded()))
                    listing.names.insert(former.toCaseFolded(), entry);
            // A folder's time moves in steps. One that has changed just now may change again within the same step.
            const qint64 step = now.st_mtim.tv_nsec == 0 ? 2 * second : second / 50;
            using namespace std::chrono;
            const qint64 time = duration_cast<nanoseconds>(system_clock::now().time_since_epoch()).count();
            // -1 fits no folder's time, so the next call reads again. With a step of 20 ms, a
            // folder changed 10 ms ago isn't kept yet, one changed 30 ms ago is.
            listing.changed = time - changed > step ? changed : -1;
        }
        return listing.names.value(name.toCaseFolded());
    }

private:
    static constexpr qint64 second = 1'000'000'000;
    struct Listing {
        qint64 changed = -1;
        QHash<QString, QString> names;
    };
    QMutex m_mutex;
    QHash<QString, Listing> m_folders;
};
} // namespace

QList<std::pair<QString, QString>> renamedFiles(const QString &folder)
{
    QList<std::pair<QString, QString>> names;
    QFile list(folder + u'/' + RenamedList);
    if (list.open(QIODevice::ReadOnly))
        for (const QString &line : QString::fromUtf8(list.readAll()).split(u'\n', Qt::SkipEmptyParts))
            names.append({line.section(u'/', 0, 0), line.section(u'/', 1)});
    return names;
}

QCollator naturalOrder()
{
    QCollator natural{QLocale(QLocale::Japanese)};
    natural.setNumericMode(true);
    natural.setCaseSensitivity(Qt::CaseInsensitive);
    return natural;
}

QString findFile(const QString &path)
{
    static FolderNames names;
    // An exact path needs no listing; an empty one comes back empty.
    if (path.isEmpty() || QFileInfo::exists(path))
        return path;
    // Goes on with the cleaned path, which cleaning leaves as it is, so this happens once for each
    // path.
    if (const QString clean = QDir::cleanPath(QString(path).replace(u'\\', u'/')); clean != path)
        return findFile(clean);
    const QFileInfo info(path);
    // The folder is found first, by the same rules: for "/Data/PIC/a.bmp" first "/Data/PIC", then
    // "a.bmp" in what was found. A path that is its own folder ends the climb.
    const QString folder = info.path() == path ? QString() : findFile(info.path());
    const QString name = folder.isEmpty() ? QString() : names.find(folder, info.fileName());
    return name.isEmpty() ? QString() : QDir(folder).filePath(name);
}
