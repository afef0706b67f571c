#include "platform/replacedfile.h"

#include "platform/descriptor.h"
#include "platform/overwriting.h"

#include <QFileInfo>
#include <QMap>
#include <QRandomGenerator>
#include <cerrno>
#include <csignal>
#include <sys/stat.h>
#include <sys/xattr.h>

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

using Attributes = QMap<QByteArray, QByteArray>;

/// Access lists are among them. None where the file system knows none.
Attributes attributesOf(int file)
{
    QByteArray names(std::max<ssize_t>(::flistxattr(file, nullptr, 0), 0), '\0');
    names.truncate(std::max<ssize_t>(::flistxattr(file, names.data(), size_t(names.size())), 0));
    Attributes all;
    for (const QByteArray &name : names.split('\0'))
        if (!name.isEmpty()) {
            QByteArray value(std::max<ssize_t>(::fgetxattr(file, name.constData(), nullptr, 0), 0), '\0');
            value.truncate(
                std::max<ssize_t>(::fgetxattr(file, name.constData(), value.data(), size_t(value.size())), 0));
            all[name] = value;
        }
    return all;
}

bool copyAttributes(int from, int to)
{
    const Attributes wanted = attributesOf(from), given = attributesOf(to);
    for (const QByteArray &name : given.keys()) // a folder may give access lists to its new files
        if (!wanted.contains(name) && ::fremovexattr(to, name.constData()) != 0)
            return false;
    for (const auto &[name, value] : wanted.asKeyValueRange())
        if ((!given.contains(name) || given[name] != value) &&
            ::fsetxattr(to, name.constData(), value.constData(), size_t(value.size()), 0) != 0)
            return false;
    return true;
}

/// Gives a file what another one has beside its content; false when it can't have all. Others are let in only after
/// the group is the right one.
bool makeAlike(int file, int model)
{
    struct stat own, wanted;
    if (::fstat(file, &own) != 0 || ::fstat(model, &wanted) != 0)
        return false;
    const bool hasOwner = own.st_uid == wanted.st_uid || ::fchown(file, wanted.st_uid, gid_t(-1)) == 0;
    return (own.st_gid == wanted.st_gid || ::fchown(file, uid_t(-1), wanted.st_gid) == 0) &&
           copyAttributes(model, file) && ::fstat(file, &own) == 0 &&
           (own.st_mode == wanted.st_mode || ::fchmod(file, wanted.st_mode & 07777) == 0) && hasOwner &&
           wanted.st_nlink == 1;
}

/// The existing file. Never with O_CREAT: in a folder like /tmp the system refuses that for a file of someone else, be
/// it open to all.
int openToWrite(const QByteArray &path)
{
    struct stat found;
    if (::stat(path.constData(), &found) != 0)
        return -1;
    if (!S_ISREG(found.st_mode)) {
        errno = EINVAL;
        return -1;
    }
    return ::open(path.constData(), O_WRONLY | O_CLOEXEC);
}

bool flushFile(int file) { return ::fsync(file) == 0 || errno == EINVAL; } // EINVAL: there is nothing to flush
} // namespace

ReplacedFile::ReplacedFile(const QString &path)
{
    const QFileInfo info(path);
    m_target = QFile::encodeName(info.exists() ? info.canonicalFilePath() : info.absoluteFilePath());
    checked(open());
}

ReplacedFile::~ReplacedFile()
{
    if (m_file >= 0)
        ::close(m_file);
    if (m_named)
        ::unlink(m_temporary.constData());
}

WriteResult ReplacedFile::checked(bool done)
{
    if (!done && m_state == WriteResult::Done)
        m_state = resultOf(errno);
    return m_state;
}

bool ReplacedFile::open()
{
    const Descriptor old(openToWrite(m_target));
    if (old < 0 && errno != ENOENT)
        return false;
    // Nobody else may look into it until it has the rights of the old one.
    const mode_t rights = old < 0 ? 0666 : 0600;
    // A name of its own: the target's may already be as long as names can be.
    const QByteArray name = ".~" + QByteArray::number(QRandomGenerator::system()->generate64(), 36);
    const auto openIn = [&](const QByteArray &folder) {
        m_temporary = folder + name;
        // Without a name at first where the file system can: then nothing is left when the program dies meanwhile.
        m_file = ::open(folder.constData(), O_TMPFILE | O_RDWR | O_CLOEXEC, rights);
        if (m_file < 0) {
            m_file = ::open(m_temporary.constData(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, rights);
            m_named = m_file >= 0;
        }
        return m_file >= 0;
    };
    if (openIn(folderOf(m_target)))
        return true;
    m_isBeside = false;
    return old >= 0 && resultOf(errno) == WriteResult::NoPermission && openIn(folderOfCopies());
}

QString ReplacedFile::name() const { return QStringLiteral("/proc/self/fd/%1").arg(m_file); }

void ReplacedFile::write(const QByteArray &content)
{
    m_written = true;
    for (qsizetype written = 0; written < content.size() && m_state == WriteResult::Done;) {
        const ssize_t step = ::write(m_file, content.constData() + written, size_t(content.size() - written));
        checked(step >= 0 || errno == EINTR);
        written += std::max<ssize_t>(step, 0);
    }
}

bool ReplacedFile::takeName()
{
    return m_named || (m_named = ::linkat(AT_FDCWD, QFile::encodeName(name()).constData(), AT_FDCWD,
                                          m_temporary.constData(), AT_SYMLINK_FOLLOW) == 0);
}

bool ReplacedFile::put(Flush flush)
{
    struct stat content;
    errno = 0;
    if (::fstat(m_file, &content) != 0 || (content.st_size == 0 && !m_written))
        return false;
    // Looked at again: a film takes hours.
    const Descriptor old(openToWrite(m_target));
    if (old < 0 && errno != ENOENT)
        return false;
    const bool isAlike = old < 0 || makeAlike(m_file, old);
    if (((flush == Flush::Now || !isAlike) && !flushFile(m_file)) || !takeName())
        return false;
    const bool renamed = isAlike && m_isBeside && ::rename(m_temporary.constData(), m_target.constData()) == 0;
    if (!renamed && old < 0)
        return false;
    m_named = false;
    if (!renamed)
        return overwriteFile(m_target, m_temporary);
    if (flush == Flush::Now)
        flushFolder(folderOf(m_target));
    return true;
}

WriteResult ReplacedFile::putInPlace(Flush flush)
{
    return m_state == WriteResult::Done ? checked(put(flush)) : m_state;
}

WriteResult replaceFile(const QString &path, const QByteArray &content)
{
    ReplacedFile file(path);
    file.write(content);
    return file.putInPlace();
}

WriteResult tryReplacing(const QString &path) { return ReplacedFile(path).state(); }
