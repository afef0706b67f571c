/*
 * Lays out named sections as one block of bytes, a 32-byte header, a table of 32-byte entries and
 * then the stored sections, and reads such a block back. Writing runs through packSections, then
 * packContainer; layBeside has to come between them, because packContainer fixes the offsets and
 * the table's check sum. Reading starts with ContainerTable, which checks header and table before
 * any section is read; stored then fetches the bytes, and unpackSection checks and unpacks them.
 * Failures found here are thrown as FileFault.
 */
#include "engine/files/container.h"

#include "engine/render/parallel.h"
#include "platform/largememory.h"

#include <zlib.h>
#include <zstd.h>

namespace engine
{

namespace
{
constexpr quint32 Compressed = 1, MustBeKnown = 2, Beside = 4;
constexpr int HeaderSize = 32;
/// A section that shrinks further is stored as it is. So a small file can't make a reader fill the memory.
constexpr quint64 GreatestRatio = 64;

struct Header {
    char magic[8];
    quint32 version, sections;
    quint64 length;
    quint32 tableChecksum, reserved;
};
// The header is written and read as raw bytes, so padding or a new field would change the format.
static_assert(sizeof(Header) == HeaderSize);

quint32 checksumOf(const char *data, qsizetype length)
{
#ifdef FUZZING_BUILD_MODE_UNSAFE_FOR_PRODUCTION
    length = 0; // no fuzzer gets past a check sum
#endif
    return crc32_z(0, reinterpret_cast<const Bytef *>(data), length);
}

void pack(FileSection &section)
{
#ifdef FUZZING_BUILD_MODE_UNSAFE_FOR_PRODUCTION
    section.compress = false;
#endif
    const size_t length = section.data.size();
    if (!section.compress || length < 64) {
        section.compress = false;
        return;
    }
    QByteArray packed(ZSTD_compressBound(length), Qt::Uninitialized);
    const size_t size = ZSTD_compress(packed.data(), packed.size(), section.data.constData(), length, 1);
    // Packing must save more than a sixteenth: 1600 bytes have to come below 1500. It must not
    // shrink beyond GreatestRatio either: 6400 bytes packed into 100 are kept, into 99 they are
    // stored plain, since ContainerTable refuses a greater ratio.
    section.compress = !ZSTD_isError(size) && size < length - length / 16 && size * GreatestRatio >= length;
    if (section.compress) {
        packed.truncate(size);
        // The buffer was allocated for the worst case, and truncate alone would keep that memory
        // while the other sections are packed.
        packed.squeeze();
        section.data = std::move(packed);
    }
}

QByteArray readExactly(QIODevice &file, qint64 start, qint64 length)
{
    if (!file.seek(start))
        throw FileFault{FileUnreadable};
    const QByteArray bytes = file.read(length);
    if (bytes.size() != length)
        throw FileFault{FileUnreadable};
    return bytes;
}
} // namespace

std::vector<PackedSection> packSections(std::vector<FileSection> sections)
{
    std::vector<PackedSection> packed(sections.size());
    for (size_t i = 0; i < sections.size(); ++i) {
        if (sections[i].data.size() > std::numeric_limits<quint32>::max())
            throw FileFault{FileFailed};
        // Taken before pack replaces the data, since unpackSection needs the unpacked length. The
        // field has 32 bits, hence the test above.
        packed[i].entry.length = sections[i].data.size();
    }
    // Each task touches only the elements at its own index, so no lock is needed.
    tbb::parallel_for(size_t(0), sections.size(), [&](size_t i) {
        auto &[entry, data] = packed[i];
        pack(sections[i]);
        data = std::exchange(sections[i].data, {});
        std::memcpy(entry.name, sections[i].name.constData(), 4);
        entry.flags = sections[i].compress ? Compressed : 0;
        entry.stored = data.size();
        entry.checksum = checksumOf(data.constData(), data.size());
    });
    return packed;
}

// Offsets count from the header, not from `before`. Two sections that store 100 and 50 bytes get a
// table of 64, the offsets 96 and 196 and a total length of 246. A section laid beside keeps its
// offset and adds nothing to the length, so its data must be empty by now, or those behind it
// would shift.
QByteArray packContainer(const ContainerKind &kind, std::vector<PackedSection> sections, const QByteArray &before)
{
    const quint64 tableSize = sections.size() * sizeof(SectionEntry);
    quint64 length = HeaderSize + tableSize;
    QByteArray table;
    table.reserve(tableSize);
    for (auto &[entry, data] : sections) {
        if (!(entry.flags & Beside)) {
            entry.offset = length;
            length += entry.stored;
        }
        table.append(reinterpret_cast<const char *>(&entry), sizeof entry);
    }
    Header header{{}, kind.version, quint32(sections.size()), length, checksumOf(table.constData(), table.size()), 0};
    std::memcpy(header.magic, kind.magic, 8);

    constexpr int RoomBehind = 1 << 16; // for a small picture, without another copy of a large file
    QByteArray result;
    result.reserve(before.size() + length + RoomBehind);
    result.append(before).append(reinterpret_cast<const char *>(&header), sizeof header).append(table);
    for (auto &[entry, data] : sections)
        result += std::exchange(data, {});
    return result;
}

QString besideFile(const QString &path) { return path + QStringLiteral(".blocks"); }

void layBeside(SectionEntry &section, quint64 offset)
{
    section.flags |= Beside;
    section.offset = offset;
}

ContainerTable::ContainerTable(QIODevice &file, qint64 start, const ContainerKind &kind, const QList<QByteArray> &known)
    : m_start(start)
{
    const qint64 available = file.size() - start;
    if (available < HeaderSize)
        throw FileFault{FileWrongKind};
    Header header;
    std::memcpy(&header, readExactly(file, start, HeaderSize).constData(), HeaderSize);
    if (std::memcmp(header.magic, kind.magic, 8) != 0)
        throw FileFault{FileWrongKind};
    if (header.version > kind.version)
        throw FileFault{FileTooNew};
    m_version = header.version;
    const quint64 tableSize = quint64(header.sections) * sizeof(SectionEntry);
    // A length below 32 makes the subtraction wrap to a huge number; the second test then passes,
    // and the third refuses it.
    if (header.length > quint64(available) || tableSize > header.length - HeaderSize || header.length < HeaderSize)
        throw FileFault();
    const QByteArray table = readExactly(file, start + HeaderSize, tableSize);
    if (checksumOf(table.constData(), table.size()) != header.tableChecksum)
        throw FileFault();
    // The count is limited by now: its table fits into the file, so a false number can't demand
    // more memory than that.
    m_sections.resize(header.sections);
    std::copy(table.begin(), table.end(), reinterpret_cast<char *>(m_sections.data()));

    // Sections follow one another, so what they unpack to has a bound that goes with the file's length.
    quint64 end = HeaderSize + tableSize, beside = 0;
    for (const SectionEntry &section : m_sections) {
        if (section.flags & Beside) {
            // Stops at the maximum instead of wrapping, so that the comparison with the second
            // file's size below holds for absurd numbers too.
            beside += std::min(section.stored, std::numeric_limits<quint64>::max() - beside);
        } else {
            // Gaps are allowed, overlaps and a different order are not. Testing the offset against
            // the length first keeps the subtraction from wrapping.
            if (section.offset < end || section.offset > header.length ||
                section.stored > header.length - section.offset)
                throw FileFault();
            end = section.offset + section.stored;
        }
        const bool isKnown = known.contains(QByteArray::fromRawData(section.name, 4));
        if (!isKnown && section.flags & MustBeKnown)
            throw FileFault{FileTooNew};
        // A packed section of 100 bytes may claim 6400 at most; a plain one must have equal
        // lengths.
        if (section.flags & Compressed ? section.length > section.stored * GreatestRatio
                                       : section.length != section.stored)
            throw FileFault();
    }
    if (beside == 0)
        return;
    const auto *named = qobject_cast<QFile *>(&file);
    m_beside = std::make_unique<QFile>(named ? besideFile(named->fileName()) : QString());
    if (!m_beside->open(QIODevice::ReadOnly) || beside > quint64(m_beside->size()))
        throw FileFault();
}

// Offsets in the container need m_start added, those in the second file count from its beginning.
QByteArray ContainerTable::stored(QIODevice &file, const SectionEntry &section) const
{
    return section.flags & Beside ? readExactly(*m_beside, section.offset, section.stored)
                                  : readExactly(file, m_start + section.offset, section.stored);
}

QByteArray unpackSection(const SectionEntry &section, const QByteArray &stored)
{
    if (checksumOf(stored.constData(), stored.size()) != section.checksum)
        throw FileFault();
    if (!(section.flags & Compressed))
        return stored;
    QByteArray data(section.length, Qt::Uninitialized);
    preferLargePages(data.data(), data.size());
    // On failure the result is an error code close to the greatest size_t, so this one comparison
    // catches errors as well as a wrong length.
    if (ZSTD_decompress(data.data(), data.size(), stored.constData(), stored.size()) != section.length)
        throw FileFault();
    return data;
}

} // namespace engine
