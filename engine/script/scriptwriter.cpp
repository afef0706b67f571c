/*
 * Appends the values of a script to m_bytes, in the text form as lines ending in CR LF and in the
 * binary form as raw bytes. Values that do not fit their field make fail throw, while real numbers
 * are brought into range instead. Nothing is taken back after a fault, so the bytes are of use
 * only when all calls have succeeded.
 */
#include "engine/script/scriptwriter.h"

#include "platform/codepage.h"

#include <charconv>
#include <cmath>
#include <limits>

using namespace Qt::StringLiterals;

void ScriptWriter::text(const QByteArray &bytes)
{
    if (bytes.contains('\n'))
        m_bytes += QByteArray(bytes).replace('\n', "\r\n");
    else
        m_bytes += bytes;
    m_bytes += "\r\n";
}

void ScriptWriter::tag(const QByteArray &name)
{
    // leftJustified pads but does not cut, so a longer name would shift everything behind it.
    if (name.isEmpty() || name.size() > 4)
        fail(u"タグが不正"_s);
    const QByteArray padded = name.leftJustified(4, ' ');
    m_binary ? void(m_bytes += padded) : text(padded);
}

void ScriptWriter::real64(double value)
{
    if (!std::isfinite(value))
        value = 0; // readers refuse anything else
    if (m_binary)
        return raw(&value, sizeof value);
    // Ample room: the largest double has 309 digits before the point, and sign, point and six
    // decimals make 317. Smaller fractions are rounded away in the text form.
    char digits[400];
    const auto end = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed, 6).ptr;
    m_bytes.append(digits, end - digits).append("\r\n");
}

void ScriptWriter::real(double value)
{
    // Infinities become the largest float here, while NaN passes through clamp and is written as 0
    // below. The text form takes the same rounding to float, so 16777217 becomes 16777216 in both.
    const float shorter =
        float(std::clamp<double>(value, -std::numeric_limits<float>::max(), std::numeric_limits<float>::max()));
    if (m_binary && std::isfinite(shorter))
        raw(&shorter, sizeof shorter);
    else if (m_binary)
        m_bytes.append(4, '\0');
    else
        real64(shorter);
}

template <class T> void ScriptWriter::integer(qint64 value)
{
    // Tested in 64 bits before narrowing: a list of 65536 entries is refused by uint16 instead of
    // being stored as 0.
    if (value < std::numeric_limits<T>::min() || value > std::numeric_limits<T>::max())
        fail(u"値が範囲外: %1"_s.arg(value));
    const T stored = T(value);
    m_binary ? raw(&stored, sizeof stored) : text(QByteArray::number(value));
}
template void ScriptWriter::integer<qint32>(qint64);
template void ScriptWriter::integer<quint32>(qint64);
template void ScriptWriter::integer<qint16>(qint64);
template void ScriptWriter::integer<quint16>(qint64);
template void ScriptWriter::integer<quint8>(qint64);

void ScriptWriter::letter(char value) { m_binary ? raw(&value, 1) : text(QByteArray(1, value)); }

void ScriptWriter::string(const QString &text)
{
    const QByteArray bytes = toStoredText(text);
    if (bytes.size() > std::numeric_limits<quint16>::max())
        fail(u"文字列が長すぎる"_s);
    // The length is that of the stored bytes with line ends of one byte, although text then writes
    // two for each. "A\nB" has the length 3.
    if (!m_binary)
        return this->text(QByteArray::number(bytes.size()) + ' ' + bytes);
    uint16(bytes.size());
    m_bytes += bytes;
}

void ScriptWriter::blob(const QByteArray &data)
{
    uint32(data.size());
    m_binary ? void(m_bytes += data) : text(data.toHex().toUpper());
}

void ScriptWriter::blocks(const QByteArray &name, const std::map<quint32, QByteArray> &data)
{
    // The map gives the numbers in ascending order, so equal blocks produce equal bytes.
    for (const auto &[number, bytes] : data) {
        tag(name);
        uint32(number);
        blob(bytes);
    }
}
