/*
 * Gathers product texts, power figures, photos and texture mapping from part and picture files
 * into plain structs. Both readers give nothing when their first look at the file fails, and
 * otherwise fill the texts by recordOf(). A part's remaining data comes from two extension blocks,
 * fetched by blockOf() and taken apart field by field; a picture's comes from its QTB block, where
 * there is one.
 */
#include "proppane/record.h"

#include "HostUtil/extendblocks.h"
#include "companions/partattributes.h"
#include "engine/files.h"
#include "engine/materialblock.h"
#include "engine/packed.h"

using namespace Qt::StringLiterals;

namespace proppane
{
namespace
{

PartsDetailRecord recordOf(const PartAttributes &texts)
{
    using R = PartsDetailRecord;
    static const std::pair<QString R::*, QString> fields[] = {
        {&R::Series, u"シリーズ"_s},    {&R::ProductName, u"品名"_s}, {&R::Color, u"色"_s},
        {&R::PriceUnit, u"価格単位"_s}, {&R::SizeW, u"サイズW"_s},    {&R::SizeD, u"サイズD"_s},
        {&R::SizeH, u"サイズT"_s},      {&R::Feature, u"特徴"_s},     {&R::Material, u"材質"_s},
        {&R::Style, u"スタイル"_s},     {&R::Maker, u"メーカー名"_s}, {&R::Name, u"名称"_s},
        {&R::ModelNumber, u"型番"_s},   {&R::Price, u"価格"_s},       {&R::Remarks, u"備考"_s},
    };
    PartsDetailRecord record;
    for (const auto &[field, name] : fields)
        record.*field = texts.value(name);
    return record;
}

enum Owner { TopPart = 0, Header = -1 };

// Tries the preferred owner, then the other one, so a photo kept under the header is found too.
QByteArray blockOf(ExtendBlockFile &file, int id, Owner first = TopPart)
{
    QByteArray block;
    if (file.data(first, id, block) < 0)
        file.data(first == TopPart ? Header : TopPart, id, block);
    return block;
}

void readPower(const QByteArray &bytes, PartsDetailRecord &record)
{
    constexpr int UnitLength = 32;
    PackedReader block(bytes, 8);
    const auto value = [&] {
        const double number = block.number<double>();
        // A NaN or an infinite number counts as 0, so it cannot reach the texts.
        return std::isfinite(number) ? number : 0;
    };
    // Each call reads on from where the last one stopped, so the order of these lines is the
    // layout of the block.
    record.PowerNormal = value();
    record.PowerSummer = value();
    record.PowerWinter = value();
    record.PowerUnit = block.text(UnitLength);
    record.Generation = value();
    record.GenerationUnit = block.text(UnitLength);
    record.PowerStandby = value();
}

QByteArray photoOf(const QByteArray &bytes)
{
    PackedReader block(bytes);
    const int version = block.number();
    block.number();
    const bool present = block.number() != 0;
    block.number();
    // Version 2 has one more counted section ahead of the photo; it must be read to get to the
    // photo's length.
    if (version == 2)
        block.bytes(block.number());
    return present && (version == 1 || version == 2) ? block.bytes(block.number()) : QByteArray();
}

} // namespace

std::optional<PartDetails> readPartDetails(const QString &path)
{
    PartAttributes texts;
    std::optional<ExtendBlockFile> file = Qmi_OpenExtendBlock(path);
    if (!file || !ReadPartAttributes(path, texts))
        return {};
    PartDetails part{recordOf(texts), photoOf(blockOf(*file, PhotoBlock))};
    readPower(blockOf(*file, PartsFixedBlock, Header), part.record);
    return part;
}

std::optional<PictureAttributes> readPictureDetails(const QString &path)
{
    if (PictureSize size; Qmi_GetBmpSize(path, size) != 0)
        return {};
    PartAttributes texts;
    // The result is not looked at: a picture without texts is still reported.
    ReadPictureAttributes(path, texts);
    PictureAttributes picture{recordOf(texts), {}, {}};
    if (const std::optional<QtbFile> file = OpenQTB(path)) {
        picture.mapping = file->block().mapping();
        picture.photos = file->block().photos();
    }
    return picture;
}

} // namespace proppane
