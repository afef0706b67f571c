#pragma once
// What this program does on a command of the menu program or the floor-plan program.

#include "main/link/link.h"

/// The result of a save, as partners are told.
enum SaveResult { SaveDone = 0, SaveFailed = 1, SaveDiskFull = 300, SaveDenied = 301, SaveTextureMissing = 400 };
SaveResult saveResultOf(int fileCode);

namespace CommandForm
{
/// Carries it out and answers. A command that is meant for another program does nothing.
void CmdProcess(Link &link, Arrival &arrival);

// These are also the answers within conversations that this program has begun.
SaveResult saveForPlan(Link &link, Arrival &arrival);
bool changeExterior(Link &link, Arrival &arrival);
} // namespace CommandForm
