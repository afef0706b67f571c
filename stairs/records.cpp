/*
 * Converts the stairs' records from and to bytes by means of tables that pair each field with its
 * offset. Options are read and written through the same table, so the two directions can't drift
 * apart. The plan has a varying length and therefore stands outside the options' table, as a count
 * and a row of segments. The size of the whole block is checked before reading, because the field
 * readers check no bounds.
 */
#include "stairs/records.h"

#include <QtEndian>

// Needs a local alias named Record where it is used; it gives the name, offset and member pointer
// in the order of RecordField's members.
#define FIELD(name, offset) {#name, offset, &Record::name}

std::span<const RecordField<StairsRecord>> stairsRecordFields()
{
    using Record = StairsRecord;
    // The last field ends at byte 96, so both accepted sizes, 112 and 116, hold the whole table.
    // The array is static because the returned span merely points to it.
    static constexpr RecordField<Record> fields[] = {
        FIELD(partsId, 0),      FIELD(groupArg1, 4),  FIELD(groupArg2, 8), FIELD(stairType, 12),
        FIELD(positionX, 16),   FIELD(positionY, 24), FIELD(rotation, 32), FIELD(baseElevation, 56),
        FIELD(totalHeight, 64), FIELD(direction, 72), FIELD(width, 80),    FIELD(nosing, 88),
    };
    return fields;
}

std::span<const RecordField<StairsPlanSegment>> planSegmentFields()
{
    using Record = StairsPlanSegment;
    // The fields take 20 of a segment's 24 bytes.
    static constexpr RecordField<Record> fields[] = {
        FIELD(segmentTag, 0),
        FIELD(steps, 4),
        FIELD(length, 8),
        FIELD(flags, 16),
    };
    return fields;
}

std::span<const RecordField<StairsOptions>> stairsOptionsFields()
{
    using Record = StairsOptions;
    // The member's type sets how many bytes are used: 1 for bool, 4 for int and float, 8 for
    // double. Changing a type in the struct therefore changes the stored form.
    static constexpr RecordField<Record> fields[] = {
        FIELD(risersOn, 0),
        FIELD(stringer1On, 1),
        FIELD(stringer2On, 2),
        FIELD(sideWall1On, 3),
        FIELD(sideWall2On, 4),
        FIELD(underWall1On, 5),
        FIELD(underWall2On, 6),
        FIELD(handrail1On, 7),
        FIELD(handrail2On, 8),
        FIELD(frame1On, 9),
        FIELD(frame2On, 10),
        FIELD(panel1On, 11),
        FIELD(panel2On, 12),
        FIELD(handrail1Height, 16),
        FIELD(handrail2Height, 24),
        FIELD(frameColourSet, 44),
        FIELD(frameTextureSet, 45),
        FIELD(panelColourSet, 46),
        FIELD(panelTextureSet, 47),
        FIELD(frameColourId, 2456),
        FIELD(frameTextureId, 2460),
        FIELD(frameTextureWidth, 3012),
        FIELD(frameTextureHeight, 3016),
        FIELD(panelColourId, 3028),
        FIELD(panelTextureId, 3032),
        FIELD(panelTextureWidth, 3584),
        FIELD(panelTextureHeight, 3588),
        FIELD(skirtingMode, 3600),
        FIELD(skirtingHeight, 3608),
        FIELD(undersideMode, 3616),
        FIELD(lowWall1, 3620),
        FIELD(coping1On, 3621),
        FIELD(endCoping1On, 3622),
        FIELD(lowWall2, 3623),
        FIELD(coping2On, 3624),
        FIELD(endCoping2On, 3625),
        FIELD(side1Thickness, 5352),
        FIELD(side2Thickness, 5360),
        FIELD(side1AgainstWall, 5368),
        FIELD(side2AgainstWall, 5369),
        FIELD(wallHeight, 5376),
        FIELD(underSkirtingOn, 5384),
        FIELD(underSkirtingHeight, 5392),
        FIELD(corniceOn, 5400),
        FIELD(corniceHeight, 5408),
        FIELD(fullTopTread, 5416),
    };
    return fields;
}

namespace
{
constexpr int OptionsSize = 5424;
// 100 segments fill bytes 48 to 2447. One more would start at 2448 and put its length at 2456,
// over frameColourId.
constexpr int SegmentCountAt = 32, SegmentsAt = 48, SegmentSize = 24, MostSegments = 100;

// Chosen over the template for bools, so that any byte other than 0 reads as true.
void read(const char *at, bool &value) { value = *at != 0; }
template <class T> void read(const char *at, T &value) { value = qFromLittleEndian<T>(at); }
void write(char *at, bool value) { *at = value; }
template <class T> void write(char *at, T value) { qToLittleEndian(value, at); }

template <class Record> Record readRecord(const char *at, std::span<const RecordField<Record>> fields)
{
    Record record;
    // The visitor gets the member pointer with its real type, which picks the right read overload.
    // Fields that no table names keep their start values.
    for (const auto &field : fields)
        std::visit([&](auto member) { read(at + field.offset, record.*member); }, field.member);
    return record;
}

template <class Record> void writeRecord(char *at, const Record &record, std::span<const RecordField<Record>> fields)
{
    for (const auto &field : fields)
        std::visit([&](auto member) { write(at + field.offset, record.*member); }, field.member);
}
} // namespace

std::optional<StairsRecord> stairsRecordFromBytes(const QByteArray &bytes)
{
    // Both sizes are read with the same offsets.
    if (bytes.size() != 116 && bytes.size() != 112)
        return {};
    return readRecord(bytes.data(), stairsRecordFields());
}

std::optional<StairsOptions> stairsOptionsFromBytes(const QByteArray &bytes)
{
    if (bytes.size() != OptionsSize)
        return {};
    StairsOptions options = readRecord(bytes.data(), stairsOptionsFields());
    int count = 0;
    read(bytes.data() + SegmentCountAt, count);
    // A negative count gives no segments, and a count of 1000 reads 100, so the loop stays within
    // the block.
    for (int i = 0; i < std::min(count, MostSegments); ++i)
        options.plan.push_back(readRecord(bytes.data() + SegmentsAt + i * SegmentSize, planSegmentFields()));
    return options;
}

QByteArray toBytes(const StairsOptions &options)
{
    // Bytes that belong to no field are written as 0, so whatever a block that was read held there
    // isn't carried over.
    QByteArray bytes(OptionsSize, 0);
    writeRecord(bytes.data(), options, stairsOptionsFields());
    // The shortened count is the one stored, so it matches the segments that follow; those past
    // the hundredth are dropped.
    const int count = std::min(int(options.plan.size()), MostSegments);
    write(bytes.data() + SegmentCountAt, count);
    for (int i = 0; i < count; ++i)
        writeRecord(bytes.data() + SegmentsAt + i * SegmentSize, options.plan[i], planSegmentFields());
    return bytes;
}
