/*
 * Reads and writes a part's texts and its fixed record, both kept as extension blocks, through
 * selectors with the block in the upper 16 bits and the item in the lower. Reading goes from
 * infoOf, which unpacks the blocks, to valueOf, which picks one item, and on to textOf for callers
 * that want text. Changes are made in a block value first and reach the part when
 * UpdatePartsAttributeBlock stores it.
 */
#include "HostUtil/partsinfo.h"

#include "HostUtil/extendblocks.h"
#include "HostUtil/partsattributes.h"
#include "engine/packed.h"
#include "engine/scene.h"
#include "engine/shapes.h"

namespace
{

constexpr int MostStrings = 15, FixedRecordLength = 232;
// Field 1 is a 32-bit integer, fields 5 and 7 are texts of 32 bytes, the others doubles. Bytes
// from 112 on belong to no field and are carried along as they are.
constexpr int FieldOffsets[] = {0, 8, 16, 24, 32, 64, 72, 104}, TextWidth = 32;

QVariant fixedField(const QByteArray &record, int field)
{
    if (record.isEmpty() || field < 1 || field > int(std::size(FieldOffsets)))
        return {};
    PackedReader reader(record, FieldOffsets[field - 1]);
    if (field == 1)
        return reader.number();
    return field == 5 || field == 7 ? QVariant(reader.text(TextWidth).trimmed()) : QVariant(reader.number<double>());
}

QString attributeOf(int part, int item)
{
    const int attribute = Qmi_GetModelAttributeIndex(Qmi_GetPartsModelIndex(part));
    AttributeText text;
    QString maker;
    bool counted = false;
    Qmi_GetAttribute(attribute, text, counted);
    Qmi_GetMakerAttribute(attribute, maker);
    const std::pair<int, const QString &> items[] = {{ItemName, text.name},
                                                     {ItemMaker, maker},
                                                     {ItemNumber, text.productNumber},
                                                     {ItemPrice, text.price},
                                                     {ItemRemarks, text.remarks}};
    for (const auto &[number, value] : items)
        if (number == item)
            return value.trimmed();
    return {};
}

QVariant valueOf(const ExtendPartsInfo &info, int selector, bool fallBack)
{
    // Comes before the split, since -1 would fall apart into block -1 and item 65535.
    if (selector == -1) // how many parts the information stands for
        return 1;
    const int block = selector >> 16, n = selector & 0xFFFF;
    if (block == PartsFixedBlock)
        return fixedField(info.fixedRecord, n);
    if (block != 0 && block != PartsInfoBlock)
        return {};
    // Out of range, value() gives an empty text, so a missing text falls back just like a blank
    // one.
    const QString text = info.strings.value(n - 1).trimmed();
    return text.isEmpty() && fallBack ? attributeOf(info.part, n) : text;
}

QString textOf(const QVariant &value)
{
    return value.typeId() == QMetaType::Double ? QString::number(value.toDouble(), 'f', 6) : value.toString();
}

/// With all texts, also those that no selector of today names: writing them back must lose none.
ExtendPartsInfo infoOf(int part)
{
    ExtendPartsInfo info;
    info.part = part;
    PackedReader block(ReadPartsExtendBlock(part, PartsInfoBlock), 4);
    const int length = block.number();
    // The reader is asked again after each text, so one that could not be read is not appended.
    while (block.ok() && block.position() < length)
        if (const QString text = block.countedText(); block.ok())
            info.strings.append(text);
    // A shorter record counts as none, which keeps all field offsets inside the data.
    if (const QByteArray record = ReadPartsExtendBlock(part, PartsFixedBlock); record.size() >= FixedRecordLength)
        info.fixedRecord = record;
    return info;
}

/// Never ends in half a character.
QByteArray textField(QString text)
{
    // Leaves room for at least one zero byte. Of 40 characters that take two bytes each, 31 remain
    // here and 15 after the loop: 30 bytes, filled up to 32.
    text.truncate(TextWidth - 1);
    while (toStoredText(text).size() >= TextWidth)
        text.chop(1);
    return toStoredText(text).leftJustified(TextWidth, '\0');
}

} // namespace

std::optional<ExtendPartsInfo> ReadExtendPartsInfo(int part)
{
    ExtendPartsInfo info = infoOf(part);
    // SetExtendPartsInfo writes the text block anew as a whole, so storing this shortened list
    // would drop any text after the 15th. GetPartsAttributeBlock gives them all.
    info.strings = info.strings.mid(0, MostStrings);
    return info.strings.isEmpty() ? std::nullopt : std::optional(info);
}

QString GetExtendPartsInfo(const ExtendPartsInfo &info, int selector) { return textOf(valueOf(info, selector, false)); }

QVariant GetExtendPartsInfoVar(const ExtendPartsInfo &info, int selector) { return valueOf(info, selector, true); }

bool SetExtendPartsInfo(int part, const QStringList &strings)
{
    PackedWriter writer;
    for (const QString &text : strings)
        writer.countedText(text);
    return !strings.isEmpty() && Qmi_SetPartsExtendBlockDataEx(part, PartsInfoBlock, writer.block()) >= 0;
}

std::optional<PartsAttributeBlock> GetPartsAttributeBlock(int part)
{
    return Qmi_CheckPartsIndex(part) == 0 ? std::optional(PartsAttributeBlock{infoOf(part)}) : std::nullopt;
}

std::vector<PartsAttributeBlock> CollectPartsAttributeBlocks(int root, int flags)
{
    std::vector<PartsAttributeBlock> blocks;
    QHash<QStringList, size_t> places;
    std::vector<int> waiting;
    if (Qmi_CheckPartsIndex(root) == 0)
        waiting.push_back(root);
    while (!waiting.empty()) {
        const int part = waiting.back(), attribute = Qmi_GetModelAttributeIndex(Qmi_GetPartsModelIndex(part));
        waiting.pop_back();
        // Children go on the stack from last to first, so the first is taken next, with all below
        // it before its sibling. This happens before the test for counted parts, so an uncounted
        // part does not hide those below it.
        for (int i = Qmi_GetChildPartsNum(part); i-- > 0;)
            waiting.push_back(Qmi_GetChildPartsIndex(part, i));
        AttributeText text;
        QString maker;
        bool counted = false;
        Qmi_GetAttribute(attribute, text, counted);
        Qmi_GetMakerAttribute(attribute, maker);
        if (flags & OnlyCounted && !counted)
            continue;
        const PartsAttributeBlock block{infoOf(part)};
        // The fixed record takes no part in the comparison. Merged parts keep the index and record
        // of the first one found; three equal ones give one block with a mergedCount of 3.
        const QStringList identity =
            QStringList{maker, text.name, text.productNumber, text.price, text.remarks} + block.strings;
        if (flags & MergeIdentical && places.contains(identity)) {
            ++blocks[places[identity]].mergedCount;
        } else {
            places[identity] = blocks.size();
            blocks.push_back(block);
        }
    }
    return blocks;
}

QVariant GetPartsAttributeVarEx(const PartsAttributeBlock &block, int selector, int flags)
{
    // Has to be answered here, as valueOf knows no count and would give 1.
    if (selector == MergedCount)
        return block.mergedCount;
    // Without the strings the name, maker, number, price and remarks come from the model; with
    // both flags they are empty. The fixed record is not affected by either flag.
    const ExtendPartsInfo info{block.part, flags & WithoutStrings ? QStringList() : block.strings, block.fixedRecord};
    return valueOf(info, selector, !(flags & WithoutFallback));
}

QString GetPartsAttributeEx(const PartsAttributeBlock &block, int selector, int flags)
{
    return textOf(GetPartsAttributeVarEx(block, selector, flags));
}

bool SetPartsAttributeVar(PartsAttributeBlock &block, int selector, const QVariant &value)
{
    const int source = selector >> 16, n = selector & 0xFFFF;
    if ((source == 0 || source == PartsInfoBlock) && n >= 1 && n <= block.strings.size()) {
        block.strings[n - 1] = value.toString();
        return true;
    }
    if (source != PartsFixedBlock || n < 1 || n > int(std::size(FieldOffsets)))
        return false;
    // infoOf leaves out a record that is too short, so it is read again here: its bytes stay, and
    // zeros fill it up to 232. Without a block it starts as all zeros.
    if (block.fixedRecord.isEmpty())
        block.fixedRecord = ReadPartsExtendBlock(block.part, PartsFixedBlock).leftJustified(FixedRecordLength, '\0');
    const QByteArray field = n == 1             ? blockOf<qint32>(value.toInt())
                             : n == 5 || n == 7 ? textField(value.toString())
                                                : blockOf<double>(value.toDouble());
    block.fixedRecord.replace(FieldOffsets[n - 1], field.size(), field);
    return true;
}

bool UpdatePartsAttributeBlock(const PartsAttributeBlock &block, int which)
{
    // The texts go first: a refusal here leaves the fixed record unwritten, while a refusal of the
    // record comes after the texts are stored. An empty half is skipped and counts as done.
    if (which != PartsFixedBlock && !block.strings.isEmpty() && !SetExtendPartsInfo(block.part, block.strings))
        return false;
    return which == PartsInfoBlock || block.fixedRecord.isEmpty() ||
           Qmi_SetPartsExtendBlockDataEx(block.part, PartsFixedBlock, block.fixedRecord) >= 0;
}
