/*
 * Holds one log file behind a mutex. Once OpenLog has run, Qt messages pass through takeMessage to
 * PutLog and then on to the handler that was there before; while no file is open, lines are
 * dropped.
 */
#include "platform/log.h"

#include "platform/folders.h"

#include <QDate>
#include <QFile>
#include <QMutex>
#include <QTime>

using namespace Qt::StringLiterals;

namespace
{
QMutex mutex;
QFile &file = *new QFile; // never destroyed: messages come until the very end
QtMessageHandler formerHandler = nullptr;

void takeMessage(QtMsgType type, const QMessageLogContext &context, const QString &text)
{
    // Debug messages stay out of the log but still reach the former handler.
    if (type != QtDebugMsg)
        DBG_UTIL::PutLog(text);
    if (formerHandler)
        formerHandler(type, context, text);
}

void write(const QString &line) { file.write(line.toUtf8() + '\n'); }
} // namespace

void DBG_UTIL::OpenLog()
{
    const QMutexLocker lock(&mutex);
    // Unbuffered, so that a crash doesn't swallow the last lines.
    const QString name = userDataFolder() + QDate::currentDate().toString(u"/'3dkv'_yyyyMMdd_"_s);
    constexpr int most = 1000;
    // NewOnly fails on a name that exists: with _1 and _2 taken, _3 is opened. A failure without
    // such a file has another cause, so no further number is tried.
    for (int number = 1; number < most && !file.isOpen(); ++number) {
        file.setFileName(name + QString::number(number) + u".log"_s);
        if (!file.open(QFile::WriteOnly | QFile::NewOnly | QFile::Unbuffered) && !file.exists())
            return;
    }
    if (!formerHandler)
        formerHandler = qInstallMessageHandler(takeMessage);
}

void DBG_UTIL::CloseLog()
{
    const QMutexLocker lock(&mutex);
    if (file.isOpen())
        file.remove();
}

void DBG_UTIL::PutLog(const QString &text)
{
    const QMutexLocker lock(&mutex);
    if (file.isOpen())
        write(QTime::currentTime().toString(u"HH:mm:ss.zzz,"_s) + text);
}

void DBG_UTIL::PutLogSection(const QString &text)
{
    {
        // The lock must end with this block, since PutLog takes the same mutex, which isn't
        // recursive.
        const QMutexLocker lock(&mutex);
        if (file.isOpen())
            write(QString(70, u'-'));
    }
    PutLog(text);
}
