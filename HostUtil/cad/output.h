#pragma once
// What the writers put their bytes through: appends to a file in large pieces and remembers whether that failed.

#include "HostUtil/cad/dxffile.h"

#include <QIODevice>
#include <QtEndian>

namespace cad
{

class Output
{
public:
    explicit Output(QIODevice &file) : m_file(file), m_failed(!file.isSequential() && !file.seek(file.size())) {}

    void bytes(QByteArrayView data)
    {
        if (data.size() > capacity) {
            flush();
            write(data);
        } else if (!data.isEmpty()) {
            advance(std::ranges::copy(data, room(data.size())).out);
        }
    }
    void fill(char value, qsizetype count) { bytes(QByteArray(count, value)); }
    /// Little-endian.
    template <class T> void put(std::type_identity_t<T> value)
    {
        char *at = room(sizeof value);
        qToLittleEndian(value, at);
        advance(at + sizeof value);
    }

    /// A place for up to this many bytes; `advance` tells where those that were put there end.
    char *room(qsizetype length)
    {
        if (m_used + length > capacity)
            flush();
        return m_buffer.data() + m_used;
    }
    void advance(const char *end) { m_used = end - m_buffer.data(); }

    CadSaveResult finish(bool complete = true)
    {
        flush();
        return m_failed ? CadSaveResult::Failed : complete ? CadSaveResult::Written : CadSaveResult::Shortened;
    }

private:
    static constexpr qsizetype capacity = 1 << 18;

    void write(QByteArrayView data) { m_failed = m_failed || m_file.write(data.data(), data.size()) != data.size(); }
    void flush() { write({m_buffer.data(), std::exchange(m_used, 0)}); }

    QIODevice &m_file;
    bool m_failed;
    std::vector<char> m_buffer = std::vector<char>(capacity);
    qsizetype m_used = 0;
};

} // namespace cad
