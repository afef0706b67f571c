/*
 * Writes a log that several threads may share. The text methods build a line in code page 932, and
 * `write` puts the bytes into the unbuffered file under the mutex. Before `open` and after `close`
 * nothing is written, though `failure` still reaches the program's run log.
 */
#include "exchange/commlog.h"

#include "platform/codepage.h"
#include "platform/system.h"

#include <QDateTime>

using namespace Qt::StringLiterals;

bool CCommLog::open(const QString &name, int flags, const QString &title)
{
    close();
    {
        const QMutexLocker lock(&m_mutex);
        m_file.setFileName(flags & InTempFolder ? Qmi_GetTempFolder() + u'/' + name : name);
        m_flags = flags;
        m_open = m_file.open(QIODevice::WriteOnly | QIODevice::Unbuffered |
                             (flags & Append ? QIODevice::Append : QIODevice::Truncate));
    }
    // The heading is written after the lock has ended, for `write` takes the same mutex, which is
    // not recursive.
    const QString rule = QString(69, u'-') + u"\r\n"_s;
    const QString date = QDateTime::currentDateTime().toString(u"  yyyy/MM/dd HH:mm:ss:zzz\r\n");
    write(toCp932(rule + u"  "_s + title + u"\r\n"_s + (flags & NoTimes ? QString() : date) + rule));
    return m_open;
}

void CCommLog::close()
{
    const QMutexLocker lock(&m_mutex);
    m_open = false;
    m_file.close();
}

void CCommLog::write(QByteArrayView bytes)
{
    const QMutexLocker lock(&m_mutex);
    // Asked again under the lock, as `close` may have run since the caller looked at `m_open`.
    if (m_open)
        m_file.write(bytes.data(), bytes.size());
}

void CCommLog::line(QStringView text)
{
    if (!m_open)
        return;
    const QString time = m_flags & NoTimes ? QString() : QTime::currentTime().toString(u"HH:mm:ss:zzz ");
    write(toCp932(u"#%1%2\r\n"_s.arg(time, text)));
}

void CCommLog::detail(QStringView name, const QString &value)
{
    if (m_open)
        write(toCp932(u"%1%2\r\n"_s.arg(name, value)));
}

void CCommLog::dump(QByteArrayView bytes)
{
    if (!m_open || bytes.isEmpty())
        return;
    // 33 bytes are logged as 32 and the dots, 32 bytes whole.
    const bool cut = m_flags & ShortDumps && bytes.size() > 32;
    write(cut ? bytes.first(32) : bytes);
    write(cut ? " ...\r\n" : "\r\n");
}

void CCommLog::failure(const QString &text)
{
    qWarning("%s", qUtf8Printable(text));
    line(text);
}
