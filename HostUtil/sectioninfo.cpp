#include "HostUtil/sectioninfo.h"

#include "engine/blocks.h"
#include "engine/scene.h"
#include "platform/filecontent.h"
#include "platform/files.h"

#include <QtEndian>
#include <cstring>

namespace
{
constexpr int Version = 3, HeadSize = 12;
struct Range {
    ExtendSectionInfo record;
    QByteArray picture;
};
std::vector<Range> ranges;

ExtendSectionInfo withCleanName(ExtendSectionInfo record)
{
    const size_t length = strnlen(record.name, size_t(std::clamp(record.nameLength, 0, 258)));
    std::fill(record.name + length, std::end(record.name), 0);
    return record;
}

std::vector<Range> rangesOf(const QByteArray &block)
{
    if (block.size() < HeadSize)
        return {};
    const auto number = [&](qsizetype at) { return qFromLittleEndian<qint32>(block.constData() + at); };
    const int stored = number(0) >= 3 ? 388 : number(0) == 2 ? 380 : 332; // older records end earlier
    std::vector<Range> found;
    for (qsizetype at = HeadSize; std::ssize(found) < number(8);) {
        const qsizetype picture = at + stored + 4, length = picture <= block.size() ? number(at + stored) : -1;
        if (length < 0 || picture + length > block.size())
            return {};
        ExtendSectionInfo record;
        std::memcpy(static_cast<void *>(&record), block.constData() + at, size_t(stored));
        found.push_back({withCleanName(record), block.mid(picture, length)});
        at = picture + length;
    }
    return found;
}

QByteArray int32(qsizetype value)
{
    const qint32 little = qToLittleEndian(qint32(value));
    return {reinterpret_cast<const char *>(&little), sizeof little};
}
} // namespace

int HUTIL_LoadExtendSectionInfo()
{
    ranges = rangesOf(ReadPartsExtendBlock(0, OutputRangesBlock));
    return HUTIL_GetExtendSectionInfoNum();
}

int HUTIL_GetExtendSectionInfoNum() { return int(ranges.size()); }

bool HUTIL_GetExtendSectionInfo(int index, ExtendSectionInfo &record, const QString &path)
{
    if (index < 0 || index >= std::ssize(ranges))
        return false;
    record = ranges[index].record;
    if (!path.isEmpty())
        replaceFile(path, ranges[index].picture);
    return true;
}

bool HUTIL_SetExtendSectionInfo(int index, const ExtendSectionInfo &record, const QString &path)
{
    if (index < -1 || index >= std::ssize(ranges))
        return false;
    (index < 0 ? ranges.emplace_back() : ranges[index]) = Range{record, contentOf(path)};
    return true;
}

bool HUTIL_SaveExtendSectionInfo()
{
    if (ranges.empty()) {
        HUTIL_ClearExtendSectionInfo();
        return false;
    }
    QByteArray body;
    for (const Range &range : ranges) {
        const ExtendSectionInfo record = withCleanName(range.record);
        body.append(reinterpret_cast<const char *>(&record), sizeof record);
        body += int32(range.picture.size()) + range.picture;
    }
    const QByteArray head = int32(Version) + int32(HeadSize + body.size()) + int32(std::ssize(ranges));
    return Qmi_SetPartsExtendBlockDataEx(0, OutputRangesBlock, head + body) >= 0;
}

void HUTIL_ClearExtendSectionInfo()
{
    ranges.clear();
    Qmi_DeletePartsExtendBlockEx(0, OutputRangesBlock);
}
