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

/// A new file that takes the target's place once it is whole. What it can't do is told by `errno`.
class Replacement
{
public:
    explicit Replacement(const QString &path)
    {
        const QFileInfo info(path);
        const QFileInfo target(info.exists() ? info.canonicalFilePath() : info.absoluteFilePath());
        m_target = QFile::encodeName(target.filePath());
        m_folder = QFile::encodeName(target.path());
        // A name of its own: the target's may already be as long as names can be.
        m_temporary = m_folder + "/.~" + QByteArray::number(QRandomGenerator::system()->generate64(), 36);
        m_existed = ::stat(m_target.constData(), &m_old) == 0;
        if (m_existed && S_ISDIR(m_old.st_mode)) {
            errno = EISDIR;
            return;
        }
        if (m_existed && ::access(m_target.constData(), W_OK) != 0)
            return;
        // Without a name at first where the file system can: then nothing is left when the program dies meanwhile.
        m_file = ::open(m_folder.constData(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0666);
        if (m_file < 0) {
            m_file = ::open(m_temporary.constData(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0666);
            m_named = m_file >= 0;
        }
    }
    ~Replacement()
    {
        if (m_file >= 0)
            ::close(m_file);
        if (m_named)
            ::unlink(m_temporary.constData());
    }
    Replacement(const Replacement &) = delete;
    Replacement &operator=(const Replacement &) = delete;

    bool isOpen() const { return m_file >= 0; }

    bool write(const QByteArray &content)
    {
        if ((m_existed && ::fchmod(m_file, m_old.st_mode & 07777) != 0 && errno != EPERM && errno != ENOTSUP) ||
            !writeAll(m_file, content) || !takeName() || ::rename(m_temporary.constData(), m_target.constData()) != 0)
            return false;
        m_named = false;
        if (const int folder = ::open(m_folder.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC); folder >= 0) {
            ::fsync(folder);
            ::close(folder);
        }
        return true;
    }

private:
    bool takeName()
    {
        const QByteArray unnamed = "/proc/self/fd/" + QByteArray::number(m_file);
        return m_named || (m_named = ::linkat(AT_FDCWD, unnamed.constData(), AT_FDCWD, m_temporary.constData(),
                                              AT_SYMLINK_FOLLOW) == 0);
    }

    QByteArray m_target, m_folder, m_temporary;
    struct stat m_old;
    bool m_existed = false, m_named = false;
    int m_file = -1;
};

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
    Replacement file(path);
    return file.isOpen() && file.write(content) ? WriteResult::Done : resultOf(errno);
}

WriteResult tryReplacing(const QString &path)
{
    return Replacement(path).isOpen() ? WriteResult::Done : resultOf(errno);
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
