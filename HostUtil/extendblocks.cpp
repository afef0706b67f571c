/*
 * Each copy reads a block in one place and stores it in the other under the same id, and an empty
 * read ends it before the engine is asked to store anything. The network number is such a block
 * too, and the search for it walks the part tree by recursion.
 */
#include "HostUtil/extendblocks.h"

#include "engine/packed.h"
#include "engine/scene.h"

bool copyExPartsInfoHeadToPartsEx(int part, int id)
{
    const QByteArray data = ReadHeaderExtendBlock(part, id);
    return !data.isEmpty() && Qmi_SetPartsExtendBlockDataEx(part, id, data) >= 0;
}

bool copyExPartsInfoHeadToParts(int part) { return copyExPartsInfoHeadToPartsEx(part, PartsInfoBlock); }

bool copyExPartsInfoToHeadEx(int part, int id)
{
    const QByteArray data = ReadPartsExtendBlock(part, id);
    return !data.isEmpty() && Qmi_SetPartsHeaderExtendBlockDataEx(part, id, data) >= 0;
}

int copyPartsExtendBlockDataEx(int id, int source, int target)
{
    const QByteArray data = ReadPartsExtendBlock(source, id);
    return !data.isEmpty() && Qmi_SetPartsExtendBlockDataEx(target, id, data) >= 0 ? int(data.size()) : 0;
}

int GetPartsNWID(int part)
{
    // A block of any length but four bytes counts as no number.
    const QByteArray block = ReadPartsExtendBlock(part, PartNetworkIdBlock);
    return block.size() == sizeof(qint32) ? PackedReader(block).number() : -1;
}

int FindPartsByNWID(int id, int start)
{
    // Any negative start, say -3, comes back as -1 without a look at its block.
    if (start < 0 || GetPartsNWID(start) == id)
        return std::max(start, -1);
    for (int i = 0; i < Qmi_GetChildPartsNum(start); ++i)
        if (const int found = FindPartsByNWID(id, Qmi_GetChildPartsIndex(start, i)); found >= 0)
            return found;
    return -1;
}
