#pragma once
// Reading and writing the little-endian numbers and counted texts of extension blocks.

#include "engine/basics.h"
#include "platform/codepage.h"

#include <QtEndian>

/// Never reads outside the block: what is missing counts as zero, and `ok` turns false.
class BlockReader
{
public:
    explicit BlockReader(const QByteArray &block, qsizetype start = 0) : m_block(block), m_at(start) {}

    QByteArray bytes(qsizetype count)
    {
        m_ok = m_ok && count >= 0 && m_at >= 0 && count <= m_block.size() - m_at;
        return m_ok ? m_block.sliced(std::exchange(m_at, m_at + count), count) : QByteArray();
    }
    template <class T = qint32> T number()
    {
        const QByteArray raw = bytes(sizeof(T));
        return m_ok ? qFromLittleEndian<T>(raw.constData()) : T();
    }
    template <class T> Vec3 vector()
    {
        const double x = number<T>(), y = number<T>(), z = number<T>();
        return {x, y, z};
    }
    /// Up to the first NUL within so many bytes.
    QString text(qsizetype width) { return fromStoredText(bytes(width).constData()); }
    QString countedText() { return text(number()); }

    bool ok() const { return m_ok; }
    qsizetype position() const { return m_at; }

private:
    QByteArray m_block;
    qsizetype m_at;
    bool m_ok = true;
};

/// A block that begins with its version and its total length.
class BlockWriter
{
public:
    BlockWriter &number(qint32 value)
    {
        char raw[4];
        qToLittleEndian(value, raw);
        m_body.append(raw, 4);
        return *this;
    }
    BlockWriter &counted(const QByteArray &bytes)
    {
        number(qint32(bytes.size())).m_body += bytes;
        return *this;
    }
    BlockWriter &countedText(const QString &text) { return counted(toStoredText(text) + '\0'); }
    QByteArray block(qint32 version = 1) const
    {
        return BlockWriter().number(version).number(qint32(m_body.size() + 8)).m_body + m_body;
    }

private:
    QByteArray m_body;
};
