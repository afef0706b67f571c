#pragma once
// Little-endian layouts of blocks and streams. One list of fields can serve for writing and reading:
//     template <class IO, class T> void layout(IO &io, T &light) { io.float32(light.spotAngle); … }

#include "engine/basics.h"
#include "platform/codepage.h"

#include <QByteArray>
#include <QtEndian>
#include <cmath>
#include <optional>

class PackedWriter
{
public:
    QByteArray bytes;

    template <class T = qint32> PackedWriter &number(std::type_identity_t<T> value)
    {
        value = qToLittleEndian(value);
        bytes.append(reinterpret_cast<const char *>(&value), sizeof value);
        return *this;
    }
    /// Behind their length; that of a text counts its NUL.
    PackedWriter &counted(const QByteArray &data)
    {
        number(qint32(data.size())).bytes += data;
        return *this;
    }
    PackedWriter &countedText(const QString &text) { return counted(toStoredText(text) + '\0'); }
    /// The bytes behind a version and the total length.
    QByteArray block(qint32 version = 1) const
    {
        return PackedWriter().number(version).number(qint32(bytes.size() + 8)).bytes + bytes;
    }

    void byte(int value) { bytes.append(char(value)); }
    void int32(int value) { number(value); }
    void float64(double value) { number<double>(value); }
    void float32(double value) { number<float>(float(value)); }
    void float32(const Color3 &c) { (float32(c.r), float32(c.g), float32(c.b)); }
    void float32(const Vec3 &v) { (float32(v.x), float32(v.y), float32(v.z)); }
};

/// Never reads outside its bytes. What is missing or not finite counts as zero, and `ok` turns false.
class PackedReader
{
public:
    explicit PackedReader(const QByteArray &bytes, qsizetype start = 0) : m_bytes(bytes), m_at(start) {}

    QByteArray bytes(qsizetype count)
    {
        return has(count) ? m_bytes.sliced(std::exchange(m_at, m_at + count), count) : QByteArray();
    }
    template <class T = qint32> T number()
    {
        if (!has(sizeof(T)))
            return {};
        const T value = qFromLittleEndian<T>(m_bytes.constData() + std::exchange(m_at, m_at + qsizetype(sizeof(T))));
        m_ok = std::isfinite(value);
        return m_ok ? value : T();
    }
    template <class T> Vec3 vector()
    {
        const double x = number<T>(), y = number<T>(), z = number<T>();
        return {x, y, z};
    }
    /// Up to the first NUL within so many bytes.
    QString text(qsizetype width) { return fromStoredText(bytes(width).constData()); }
    QString countedText() { return text(number()); }

    void byte(int &value) { value = number<quint8>(); }
    void int32(int &value) { value = number(); }
    void float64(double &value) { value = number<double>(); }
    void float32(double &value) { value = number<float>(); }
    void float32(Color3 &c) { (float32(c.r), float32(c.g), float32(c.b)); }
    void float32(Vec3 &v) { v = vector<float>(); }

    bool ok() const { return m_ok; }
    qsizetype position() const { return m_at; }

private:
    bool has(qsizetype count) { return m_ok = m_ok && count >= 0 && m_at >= 0 && count <= m_bytes.size() - m_at; }

    QByteArray m_bytes;
    qsizetype m_at;
    bool m_ok = true;
};

/// A block of one number. One of another length counts as absent.
template <class T> QByteArray blockOf(T number) { return PackedWriter().number<T>(number).bytes; }
template <class T> std::optional<T> numberIn(const QByteArray &block)
{
    PackedReader reader(block);
    const T number = reader.number<T>();
    return reader.ok() && reader.position() == block.size() ? std::optional(number) : std::nullopt;
}
