#include "platform/files.h"

#include <QDir>
#include <QFileInfo>
#include <QHash>
#include <QMutex>
#include <QRandomGenerator>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace
{
/// A file that reaches the limit of its size is a failed write, which can be told, and not the end of the program.
[[maybe_unused]] const auto formerAnswer = std::signal(SIGXFSZ, SIG_IGN);

WriteResult resultOf(int error)
{
    switch (error) {
    case EACCES:
    case EPERM:
    case EROFS:
        return WriteResult::NoPermission;
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
        return WriteResult::DiskFull;
    default:
        return WriteResult::Failed;
    }
}

bool writeAll(int file, const QByteArray &content)
{
    for (qsizetype written = 0; written < content.size();) {
        const ssize_t step = ::write(file, content.constData() + written, content.size() - written);
        if (step < 0 && errno != EINTR)
            return false;
        written += std::max<ssize_t>(step, 0);
    }
    return ::fsync(file) == 0 || errno == EINVAL; // EINVAL: a file system that has nothing to flush
}

/// The names in a folder by their lower-case form. Folders of ten thousand files are read once, not for each file.
class FolderNames
{
public:
    QString find(const QString &folder, const QString &name)
    {
        struct stat now;
        if (::stat(QFile::encodeName(folder).constData(), &now) != 0)
            return {};
        const qint64 changed = now.st_mtim.tv_sec * second + now.st_mtim.tv_nsec;
        const QMutexLocker lock(&m_mutex);
        Listing &listing = m_folders[folder];
        if (listing.changed != changed) {
            listing.names.clear();
            for (const QString &entry :
                 QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot))
                listing.names.insert(entry.toCaseFolded(), entry);
            for (const auto &[former, present] : renamedFiles(folder))
                if (const QString entry = listing.names.value(present.toCaseFolded());
                    !entry.isEmpty() && !listing.names.contains(former.toCaseFolded()))
                    listing.names.insert(former.toCaseFolded(), entry);
            // A folder's time moves in steps. One that has changed just now may change again within the same step.
            const qint64 step = now.st_mtim.tv_nsec == 0 ? 2 * second : second / 50;
            using namespace std::chrono;
            const qint64 time = duration_cast<nanoseconds>(system_clock::now().time_since_epoch()).count();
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

WriteResult replaceFile(const QString &path, const QByteArray &content)
{
    const QFileInfo info(path);
    const QFileInfo target(info.exists() ? info.canonicalFilePath() : info.absoluteFilePath());
    const QByteArray name = QFile::encodeName(target.filePath());
    const QByteArray folder = QFile::encodeName(target.path());
    // A name of its own: the target's may already be as long as names can be.
    const QByteArray temporary = folder + "/.~" + QByteArray::number(QRandomGenerator::system()->generate64(), 36);

    struct stat old;
    const bool existed = ::stat(name.constData(), &old) == 0;
    if (existed && ::access(name.constData(), W_OK) != 0)
        return resultOf(errno);

    // Without a name at first where the file system can: then nothing is left when the program dies meanwhile.
    int file = ::open(folder.constData(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0666);
    bool named = file < 0;
    if (named)
        file = ::open(temporary.constData(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0666);
    if (file < 0)
        return resultOf(errno);
    const QByteArray unnamed = "/proc/self/fd/" + QByteArray::number(file);
    const bool done = (!existed || ::fchmod(file, old.st_mode & 07777) == 0 || errno == EPERM || errno == ENOTSUP) &&
                      writeAll(file, content) &&
                      (named || (named = ::linkat(AT_FDCWD, unnamed.constData(), AT_FDCWD, temporary.constData(),
                                                  AT_SYMLINK_FOLLOW) == 0)) &&
                      ::rename(temporary.constData(), name.constData()) == 0;
    const int error = errno;
    ::close(file);
    if (!done) {
        if (named)
            ::unlink(temporary.constData());
        return resultOf(error);
    }
    if (const int directory = ::open(folder.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC); directory >= 0) {
        ::fsync(directory);
        ::close(directory);
    }
    return WriteResult::Done;
}

QList<std::pair<QString, QString>> renamedFiles(const QString &folder)
{
    QList<std::pair<QString, QString>> names;
    QFile list(folder + u'/' + RenamedList);
    if (list.open(QIODevice::ReadOnly))
        for (const QString &line : QString::fromUtf8(list.readAll()).split(u'\n', Qt::SkipEmptyParts))
            names.append({line.section(u'/', 0, 0), line.section(u'/', 1)});
    return names;
}

QString findFile(const QString &path)
{
    static FolderNames names;
    if (path.isEmpty() || QFileInfo::exists(path))
        return path;
    if (const QString clean = QDir::cleanPath(QString(path).replace(u'\\', u'/')); clean != path)
        return findFile(clean);
    const QFileInfo info(path);
    const QString folder = info.path() == path ? QString() : findFile(info.path());
    const QString name = folder.isEmpty() ? QString() : names.find(folder, info.fileName());
    return name.isEmpty() ? QString() : QDir(folder).filePath(name);
}
