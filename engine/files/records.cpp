/*
 * Packs and unpacks nested records: tag, length, length of the fixed fields, those fields, then
 * the records inside. The writer leaves zeros for both lengths and patches them once they are
 * known; the reader checks them against the bytes at hand and from then on only moves views along,
 * copying nothing.
 */
#include "engine/files/records.h"

#include <limits>

namespace engine
{

void RecordWriter::begin(const char *tag)
{
    // Before the push, since the fields to close are those of the record around the new one.
    closeFixed();
    m_open.push_back({m_bytes.size()});
    m_bytes.append(tag, 4);
    number(quint32(0)); // length, known at the end
    number(quint32(0)); // length of the fixed fields
}

void RecordWriter::end()
{
    closeFixed();
    // Counts from behind the length itself: a record with one qint32 and nothing inside has 16
    // bytes and length 8.
    const qsizetype start = m_open.back().start, length = m_bytes.size() - start - 8;
    if (length > std::numeric_limits<quint32>::max())
        throw FileFault{FileFailed};
    const quint32 stored = length;
    std::memcpy(m_bytes.data() + start + 4, &stored, 4);
    m_open.pop_back();
}

void RecordWriter::add(const QByteArray &records)
{
    closeFixed();
    m_bytes += records;
}

void RecordWriter::closeFixed()
{
    if (m_open.empty() || !m_open.back().fixed)
        return;
    m_open.back().fixed = false;
    const qsizetype start = m_open.back().start;
    const quint32 length = m_bytes.size() - start - 12;
    std::memcpy(m_bytes.data() + start + 8, &length, 4);
}

void RecordWriter::sized(const QByteArray &bytes)
{
    number(quint32(bytes.size()));
    m_bytes += bytes;
}

Record Record::take(QByteArrayView &bytes)
{
    Record record;
    quint32 length, fixed;
    if (bytes.size() < 12)
        throw FileFault();
    std::memcpy(record.m_tag, bytes.data(), 4);
    std::memcpy(&length, bytes.data() + 4, 4);
    std::memcpy(&fixed, bytes.data() + 8, 4);
    // A length below 4 must fail first, or the unsigned length - 4 would wrap and let a wrong
    // fixed pass.
    if (length < 4 || length > bytes.size() - 8 || fixed > length - 4)
        throw FileFault();
    record.m_fixed = bytes.sliced(12, fixed);
    record.m_inner = bytes.sliced(12 + fixed, length - 4 - fixed);
    bytes = bytes.sliced(8 + length);
    return record;
}

bool Record::next(Record &inner)
{
    if (m_inner.isEmpty())
        return false;
    inner = take(m_inner);
    return true;
}

QByteArrayView Record::sized()
{
    const quint32 length = number<quint32>();
    if (length > m_fixed.size())
        throw FileFault();
    const QByteArrayView bytes = m_fixed.first(length);
    m_fixed = m_fixed.sliced(length);
    return bytes;
}

} // namespace engine
