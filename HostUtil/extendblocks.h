#pragma once
// Data of the program that the engine keeps and saves with a part without looking inside: numbered blocks of bytes.
// A part has blocks of its own, and header blocks, which are those of the file that it is saved to or was loaded from.
// docs/hostutil.md lists all numbers.

#include <QByteArray>

enum PartBlockId {
    PartNetworkIdBlock = 302,
    PartsViewBlock = 307,
    ShasenScriptBlock = 308,
    PartsInfoBlock = 321,
    PartsFixedBlock = 322,
    SunnyInfoBlock = 332,
    BackImageBlock = 340,
};

/// Empty when the block is absent.
QByteArray ReadPartsExtendBlock(int part, int id);
QByteArray ReadHeaderExtendBlock(int part, int id);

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
