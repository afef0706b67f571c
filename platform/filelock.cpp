#include "platform/filelock.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QThread>
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

FileLock::FileLock(const QString &path, int milliseconds)
    : m_file(::open(QFile::encodeName(path).constData(), O_RDWR | O_CLOEXEC))
{
    // Only then with O_CREAT, which a folder like /tmp refuses for files of others.
    if (m_file < 0 && errno == ENOENT)
        m_file = ::open(QFile::encodeName(path).constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    const QDeadlineTimer end(milliseconds);
    while (m_file >= 0 && ::flock(m_file, LOCK_EX | LOCK_NB) != 0 && (errno == EWOULDBLOCK || errno == EINTR)) {
        if (end.hasExpired()) {
            ::close(m_file);
            m_file = -1;
            m_isTaken = true;
        } else {
            QThread::msleep(1);
        }
    }
}

FileLock::~FileLock()
{
    if (m_file < 0)
        return;
    // Unlocked by hand: a child program that is just being started may still share the open file.
    ::flock(m_file, LOCK_UN);
    ::close(m_file);
}
