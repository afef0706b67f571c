/*
 * Runs programs through QProcess and reports each end as one exit code through a queued signal.
 * runAndWait builds on it with an event loop of its own, which ends with the program or when the
 * time is over.
 */
#include "platform/childprocess.h"

#include "platform/folders.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QProcess>
#include <QTimer>

void ChildProcess::start(int job, const QString &program, const QStringList &arguments)
{
    // Without a parent: a QProcess that is deleted kills its program.
    auto *const process = new QProcess;
    process->setProcessChannelMode(QProcess::ForwardedChannels);
    process->setStandardInputFile(QProcess::nullDevice());
    process->setWorkingDirectory(programFolder());

    connect(process, &QProcess::finished, process, &QObject::deleteLater);
    // Queued, because a failure may be reported while QProcess::start is still running, and
    // `ended` must not come before our own start has returned.
    connect(
        process, &QProcess::finished, this,
        [this, job](int exitCode, QProcess::ExitStatus status) {
            emit ended(job, status == QProcess::NormalExit ? exitCode : -1);
        },
        Qt::QueuedConnection);
    connect(
        process, &QProcess::errorOccurred, this,
        [this, job, process](QProcess::ProcessError error) {
            if (error != QProcess::FailedToStart) // all others come with `finished`, too
                return;
            // After a failed start `finished` doesn't come, so the process is deleted here.
            process->deleteLater();
            emit ended(job, -1);
        },
        Qt::QueuedConnection);
    process->start(program, arguments);
}

int runAndWait(const QString &program, const QStringList &arguments, int milliseconds,
               const std::function<void(int)> &endedLater)
{
    // Belongs to the application, not to this call, because it must outlive a wait that runs out
    // of time.
    auto *const process = new ChildProcess(qApp);
    QObject::connect(process, &ChildProcess::ended, process, &QObject::deleteLater);
    QEventLoop loop;
    std::optional<int> result;
    QObject::connect(process, &ChildProcess::ended, &loop, [&](int, int exitCode) {
        result = exitCode;
        loop.quit();
    });
    // A negative time sets no timer. The loop is the timer's context, so a late one does nothing
    // once the loop is gone.
    if (milliseconds >= 0)
        QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
    process->start(0, program, arguments);
    loop.exec(QEventLoop::ExcludeUserInputEvents);
    // Without a result `ended` hasn't come, so the object still exists; with one it is already due
    // for deletion and must not be used.
    if (!result && endedLater)
        QObject::connect(process, &ChildProcess::ended, process, [endedLater](int, int code) { endedLater(code); });
    return result.value_or(0);
}
