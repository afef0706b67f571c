#include "platform/files.h"

#include <QDir>
#include <QFileInfo>
#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {
WriteResult resultOf(int error)
{
    switch (error) {
    case EACCES:
    case EPERM:
    case EROFS:
        return WriteResult::NoPermission;
    case ENOSPC:
    case EDQUOT:
        return WriteResult::DiskFull;
    default:
        return WriteResult::Failed;
    }
}
} // namespace

WriteResult replaceFile(const QString &path, const QByteArray &content)
{
    const QFileInfo info(path);
    const QString target = info.exists() ? info.canonicalFilePath() : info.absoluteFilePath();
    const QByteArray name = QFile::encodeName(target);
    struct stat old;
    const bool existed = ::stat(name.constData(), &old) == 0;
    if (existed && ::access(name.constData(), W_OK) != 0)
        return resultOf(errno);

    QByteArray temporary = name + ".XXXXXX";
    const int file = ::mkostemp(temporary.data(), O_CLOEXEC);
    if (file < 0)
        return resultOf(errno);
    const auto fail = [&] {
        const WriteResult result = resultOf(errno);
        ::close(file);
        ::unlink(temporary.constData());
        return result;
    };
    const mode_t mask = ::umask(0);
    ::umask(mask);
    if (::fchmod(file, existed ? old.st_mode & 07777 : 0666 & ~mask) != 0)
        return fail();
    for (qsizetype written = 0; written < content.size();) {
        const ssize_t step = ::write(file, content.constData() + written, content.size() - written);
        if (step < 0 && errno != EINTR)
            return fail();
        written += std::max<ssize_t>(step, 0);
    }
    if (::fsync(file) != 0)
        return fail();
    if (::rename(temporary.constData(), name.constData()) != 0)
        return fail();
    ::close(file);
    const int folder = ::open(QFile::encodeName(QFileInfo(target).path()).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder >= 0) {
        ::fsync(folder);
        ::close(folder);
    }
    return WriteResult::Done;
}

QString findFile(const QString &path)
{
    if (path.isEmpty() || QFileInfo::exists(path))
        return path;
    const QFileInfo info(path);
    const QString folder = info.path() == path ? QString() : findFile(info.path());
    if (folder.isEmpty())
        return {};
    for (const QString &name : QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot))
        if (name.compare(info.fileName(), Qt::CaseInsensitive) == 0)
            return folder + u'/' + name;
    return {};
}
