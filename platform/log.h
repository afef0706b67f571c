#pragma once
// The run log of the design program: what it did so far, one line each with its time. A normal end deletes
// the log, so that a log that is found tells of a crash.

#include <QString>

namespace DBG_UTIL
{
/// Begins this run's log; from then on it also takes the warnings of all libraries. Before, lines go nowhere.
void OpenLog();
/// The normal end: the log is deleted.
void CloseLog();

void PutLog(const QString &text);
void PutLogSection(const QString &text); // below a line of dashes
} // namespace DBG_UTIL
