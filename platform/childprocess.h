#pragma once
#include <QObject>
#include <QStringList>
#include <functional>

/// Starts programs of the suite and tells when they have ended. Their current folder is the program folder.
class ChildProcess : public QObject
{
    Q_OBJECT
public:
    using QObject::QObject;
    /// `program` is a full path. A program that still runs when this object is deleted goes on by itself.
    void start(int job, const QString &program, const QStringList &arguments);

signals:
    /// Exactly once for each start, and never before `start` has returned.
    void ended(int job, int exitCode); // -1: it could not be started, or it crashed
};

/// Starts a program and returns its exit code (as above) when it has ended. Meanwhile windows are painted, but take
/// no input. A program that runs longer than the given time goes on by itself and counts as a success; `endedLater`
/// still gets its exit code, while this program lives.
int runAndWait(const QString &program, const QStringList &arguments, int milliseconds = -1,
               const std::function<void(int exitCode)> &endedLater = {});
