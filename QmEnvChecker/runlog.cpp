/*
 * Turns a name pattern into a log file name and appends time-stamped lines to that file. One
 * RunLog can serve several files in turn, since Open closes the last one first.
 */
#include "QmEnvChecker/runlog.h"

#include "platform/codepage.h"

#include <QDateTime>

using namespace Qt::StringLiterals;

QString ExpandLogName(QString pattern)
{
    const QDateTime now = QDateTime::currentDateTime();
    pattern.replace("<DATE>"_L1, now.toString(u"yyyyMMdd")).replace("<TIME>"_L1, now.toString(u"HHmmss"));
    // A pattern without "<NO>" comes back in the first round, even if its file exists; otherwise
    // the loop would never end.
    for (int number = 1;; ++number) {
        const QString name = QString(pattern).replace("<NO>"_L1, QString::number(number));
        if (name == pattern || !QFile::exists(name))
            return name;
    }
}

bool RunLog::Open(const QString &pattern, int options)
{
    // Must precede the new m_options, from which Close reads whether to delete the old file.
    Close();
    m_options = options;
    m_file.setFileName(ExpandLogName(pattern));
    const auto mode = options & OnlyNew ? QFile::NewOnly : options & Append ? QFile::Append : QFile::Truncate;
    return !pattern.isEmpty() && m_file.open(QFile::WriteOnly | QFile::Unbuffered | mode);
}

void RunLog::Write(const QString &text, int level)
{
    if (m_file.isOpen() && level >= threshold)
        m_file.write(toCp932(QTime::currentTime().toString(u"HH:mm:ss.zzz, ") + text + u"\r\n"_s));
}

void RunLog::Close()
{
    if (m_file.isOpen() && m_options & DeleteAtClose)
        m_file.remove();
    m_file.close();
}
