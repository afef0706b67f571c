#pragma once
#include <QString>

/// Adds a line to the day's log of the dialogs, when the product's setting "Logging" asks for it.
void WriteLog(const QString &regKey, const QString &text);
