#pragma once
#include <QString>

namespace RX_MAIN
{
/// Adds a line with its time to the start-up log "3dkv.log", which the user switches on for the support centre
/// (setting "Logging"); `always` writes it anyway.
void WriteLog(const QString &text, bool always = false);
/// A line of dashes, before and after a longer sequence.
void WriteLogRule();
} // namespace RX_MAIN
