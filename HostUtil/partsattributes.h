#pragma once
// All that describes a part, read by one selector (`PartsAttributeId`): the attributes of its model, its extended
// texts and its power data. Blocks are plain values; a change reaches the part by `UpdatePartsAttributeBlock`.

#include "HostUtil/partsinfo.h"

#include <vector>

struct PartsAttributeBlock : ExtendPartsInfo {
    int mergedCount = 1; // how many equal parts it stands for
};

enum PartsAttributeItem {
    MergedCount = -1,
    ItemName = 1,
    ItemSecondName = 2, // shown behind the name
    ItemPriceNote = 4,  // "円", or `Discontinued`
    ItemMaker = 11,
    ItemNumber = 13,
    ItemPrice = 14,
    ItemRemarks = 15
};
constexpr QStringView Discontinued = u"生産終了";
enum CollectFlags { OnlyCounted = 1, MergeIdentical = 2 };
enum ReadFlags { WithoutStrings = 1, WithoutFallback = 2 };

/// Nothing where there is no such part.
std::optional<PartsAttributeBlock> GetPartsAttributeBlock(int part);
/// Of the part and all below it, each before its children.
std::vector<PartsAttributeBlock> CollectPartsAttributeBlocks(int root, int flags);

/// An empty name, maker, product number, price or remark comes from the attributes of the part's model.
QVariant GetPartsAttributeVarEx(const PartsAttributeBlock &block, int selector, int flags);
QString GetPartsAttributeEx(const PartsAttributeBlock &block, int selector, int flags);
inline QVariant GetPartsAttributeVar(const PartsAttributeBlock &b, int id) { return GetPartsAttributeVarEx(b, id, 0); }
inline QString GetPartsAttribute(const PartsAttributeBlock &b, int id) { return GetPartsAttributeEx(b, id, 0); }

/// False where the selector names nothing that can be set; a block never gains texts.
bool SetPartsAttributeVar(PartsAttributeBlock &block, int selector, const QVariant &value);
inline bool SetPartsAttribute(PartsAttributeBlock &b, int id, const QString &text)
{
    return SetPartsAttributeVar(b, id, text);
}
/// `which` is the number of one extension block, or 0 for both. False when the engine refused.
bool UpdatePartsAttributeBlock(const PartsAttributeBlock &block, int which = 0);
