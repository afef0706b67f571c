#pragma once
#include <QString>
#include <functional>

namespace RX_MAIN
{
/// Adds a line with its time to the start-up log "3dkv.log", which the user switches on for the support centre
/// (setting "Logging"); `always` writes it anyway.
void WriteLog(const QString &text, bool always = false);
/// A line of dashes, before and after a longer sequence.
void WriteLogRule();
} // namespace RX_MAIN

/// Does a step of the start or the end between the lines "NAME開始" and "NAME終了" of that log.
void logStep(const QString &name, const std::function<void()> &step);
