#include "HostUtil/partsinfo.h"

#include "HostUtil/extendblocks.h"
#include "engine/packed.h"
#include "engine/scene.h"
#include "engine/shapes.h"

namespace
{

constexpr int MostStrings = 15, FixedRecordLength = 232;

QVariant fixedField(const QByteArray &record, int field)
{
    static constexpr int offsets[] = {0, 8, 16, 24, 32, 64, 72, 104};
    if (record.isEmpty() || field < 1 || field > int(std::size(offsets)))
        return {};
    PackedReader reader(record, offsets[field - 1]);
    if (field == 1)
        return reader.number();
    return field == 5 || field == 7 ? QVariant(reader.text(32).trimmed()) : QVariant(reader.number<double>());
}

QString attributeOf(int part, int item)
{
    const int attribute = Qmi_GetModelAttributeIndex(Qmi_GetPartsModelIndex(part));
    AttributeText text;
    QString maker;
    bool counted = false;
    Qmi_GetAttribute(attribute, text, counted);
    Qmi_GetMakerAttribute(attribute, maker);
    const QHash<int, QString> items = {
        {1, text.name}, {11, maker}, {13, text.productNumber}, {14, text.price}, {15, text.remarks}};
    return items.value(item).trimmed();
}

QVariant valueOf(const ExtendPartsInfo &info, int selector, bool fallBack)
{
    if (selector == -1) // how many parts the information stands for
        return 1;
    const int block = selector >> 16, n = selector & 0xFFFF;
    if (block == PartsFixedBlock)
        return fixedField(info.fixedRecord, n);
    if (block != 0 && block != PartsInfoBlock)
        return {};
    const QString text = info.strings.value(n - 1).trimmed();
    return text.isEmpty() && fallBack ? attributeOf(info.part, n) : text;
}

} // namespace

std::optional<ExtendPartsInfo> ReadExtendPartsInfo(int part)
{
    ExtendPartsInfo info;
    info.part = part;
    PackedReader block(ReadPartsExtendBlock(part, PartsInfoBlock), 4);
    const int length = block.number();
    while (block.ok() && block.position() < length && info.strings.size() < MostStrings)
        if (const QString text = block.countedText(); block.ok())
            info.strings.append(text);
    if (info.strings.isEmpty())
        return {};
    if (const QByteArray record = ReadPartsExtendBlock(part, PartsFixedBlock); record.size() >= FixedRecordLength)
        info.fixedRecord = record;
    return info;
}

QString GetExtendPartsInfo(const ExtendPartsInfo &info, int selector)
{
    const QVariant value = valueOf(info, selector, false);
    return value.typeId() == QMetaType::Double ? QString::number(value.toDouble(), 'f', 6) : value.toString();
}

QVariant GetExtendPartsInfoVar(const ExtendPartsInfo &info, int selector) { return valueOf(info, selector, true); }

bool SetExtendPartsInfo(int part, const QStringList &strings)
{
    PackedWriter writer;
    for (const QString &text : strings)
        writer.countedText(text);
    return !strings.isEmpty() && Qmi_SetPartsExtendBlockDataEx(part, PartsInfoBlock, writer.block()) >= 0;
}
