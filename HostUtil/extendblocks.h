#pragma once
// Carries extension blocks between parts and the headers of their files.

#include "engine/blocks.h"

// Copies give false, and leave the target's block as it is, when the source has none.

/// After a part file was loaded: its information goes from the file's header into the part.
bool copyExPartsInfoHeadToPartsEx(int part, int id);
bool copyExPartsInfoHeadToParts(int part);
/// The other way, before a part is saved as a file of its own.
bool copyExPartsInfoToHeadEx(int part, int id);
/// Gives the length that was copied, 0 for none.
int copyPartsExtendBlockDataEx(int id, int source, int target);

/// The number by which the floor-plan program knows the part; -1 none.
int GetPartsNWID(int part);
/// The first part with this number from `start` down, parents before their children; -1 none.
int FindPartsByNWID(int id, int start);
