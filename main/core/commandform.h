#pragma once
// What all long operations on files and with other programs of the suite share: the wait window and the error report.

#include <QString>
#include <functional>

/// An operation is under way: nothing may replace the design or save it meanwhile.
extern bool g_LinkBusy;

namespace CommandForm
{
/// Runs the work on another thread and gives its result. Where it takes a while, the wait window shows, and the
/// program's windows are painted but take no input. The work must not touch the engine.
int ShowCommandFrm(const std::function<int()> &work);

/// `operation` says what has failed, `detail` why.
void ErrorProc(const QString &operation, const QString &detail);
} // namespace CommandForm
